/*
 * Keeps a picture and the list of its sprites in one PNG file, the list as JSON in a text chunk
 * that other readers of PNG pass over. Reading takes the size from the header and the list from
 * its chunk at once, while the pixels are decoded later by the function given to the renderer.
 * Writing encodes the picture and then slips the chunk in behind the header.
 */
#include "engine/draw/sprite_sheet.h"

#include <algorithm>

#include "base/json.h"

namespace {
constexpr std::string_view kSignature = "\x89PNG\r\n\x1a\n";
constexpr std::string_view kKeyword{"sprites\0", 8};
constexpr int kLargest = 8192;  // pixels; a file that says more is broken

// The sprite as the file has it.
struct Entry {
  std::string name;
  float x = 0, y = 0, width = 0, height = 0;
  float pivotX = 0.5f, pivotY = 0.5f, pixelsPerUnit = 1;
  float left = 0, bottom = 0, right = 0, top = 0;
};
JSON_FIELDS(Entry, name, x, y, width, height, pivotX, pivotY, pixelsPerUnit, left, bottom, right, top)

uint32_t Number(std::string_view file, size_t at) {
  uint32_t number = 0;
  // Highest byte first; bytes beyond the end count as 0, so a file cut short gives a size of 0 and
  // is refused.
  for (size_t i = at; i < at + 4; i++) number = number << 8 | (i < file.size() ? uint8_t(file[i]) : 0);
  return number;
}

std::string Bytes(uint32_t number) {
  return {char(number >> 24), char(number >> 16 & 255), char(number >> 8 & 255), char(number & 255)};
}

// The CRC-32 that PNG asks for, over a chunk's kind and content but not its length.
uint32_t Checksum(std::string_view bytes) {
  uint32_t sum = ~0u;
  for (char byte : bytes) {
    sum ^= uint8_t(byte);
    for (int bit = 0; bit < 8; bit++) sum = sum >> 1 ^ (sum & 1 ? 0xedb88320u : 0);
  }
  return ~sum;
}

// A PNG is a chain of chunks: length, kind, content, checksum. Empty where there is no text of ours.
std::string_view FindSprites(std::string_view file) {
  for (size_t at = kSignature.size(); at + 12 <= file.size();) {
    size_t length = Number(file, at);
    // The loop's condition keeps this subtraction from wrapping; 12 is the length, kind and
    // checksum around the content.
    if (length > file.size() - at - 12) break;
    std::string_view content = file.substr(at + 8, length);
    if (file.substr(at + 4, 4) == "tEXt" && content.starts_with(kKeyword)) return content.substr(kKeyword.size());
    at += length + 12;
  }
  return {};
}

}  // namespace

SpriteSheet ReadSpriteSheet(Renderer& renderer, std::string_view file) {
  SpriteSheet sheet;
  // The signature takes 8 bytes, the first chunk's length and kind 8 more. A number too large for
  // an int turns negative and is refused below.
  int width = int(Number(file, 16)), height = int(Number(file, 20));
  if (!file.starts_with(kSignature) || width <= 0 || height <= 0 || width > kLargest || height > kLargest) return sheet;
  // The function owns a copy of the file, as it may run when the caller's bytes are gone.
  sheet.texture = renderer.NewTexture(
      width, height, [file = std::string(file)] { return DecodeImage(std::as_bytes(std::span(file))); });

  std::vector<Entry> entries;
  if (std::string_view list = FindSprites(file); !list.empty()) ReadJson(list, entries);
  // The size in units is divided by pixelsPerUnit, so a 0 from the file is lifted to 0.001.
  for (const Entry& e : entries)
    sheet.sprites.push_back({.name = e.name,
                             .texture = sheet.texture.Id(),
                             .pixels = {e.x, e.y, e.width, e.height},
                             .pivot = {e.pivotX, e.pivotY},
                             .pixelsPerUnit = std::max(0.001f, e.pixelsPerUnit),
                             .left = e.left,
                             .bottom = e.bottom,
                             .right = e.right,
                             .top = e.top});
  std::ranges::sort(sheet.sprites, {}, &Sprite::name);
  return sheet;
}

std::string WriteSpriteSheet(const Image& picture, const std::vector<Sprite>& sprites) {
  std::vector<Entry> entries;
  // Filled by position: the order must be that of Entry's fields.
  for (const Sprite& s : sprites)
    entries.push_back({s.name, s.pixels.x, s.pixels.y, s.pixels.width, s.pixels.height, s.pivot.x, s.pivot.y,
                       s.pixelsPerUnit, s.left, s.bottom, s.right, s.top});
  std::string file = EncodePng(picture);
  std::string chunk = "tEXt" + std::string(kKeyword) + WriteJson(entries);
  // The 25 are length 4, kind 4, content 13 and checksum 4.
  constexpr size_t kHeaderEnd = 8 + 25;  // after the chunk that has the size
  // The length leaves out the four letters of the kind, which the checksum includes.
  file.insert(kHeaderEnd, Bytes(uint32_t(chunk.size() - 4)) + chunk + Bytes(Checksum(chunk)));
  return file;
}
