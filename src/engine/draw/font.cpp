/*
 * Lays out text in canvas units and paints it with letters rasterised by FreeType. Layout takes
 * the parsed letters, gives them advances taken from unscaled font metrics, breaks them into lines
 * and places them on base lines; it needs no texture for this. Drawing works out how many pixels a
 * letter covers, fetches a glyph of that size from a cache, and hands a textured quad to the
 * renderer. Glyphs are made when first wanted and packed into texture pages. Cache and pages refer
 * to each other, so they are emptied together.
 */
#include "engine/draw/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <optional>
#include <unordered_map>

#include "engine/draw/rich_text.h"
#include "engine/draw/shelves.h"

namespace {
// Fractions of the letters' size. Letters of all four languages look centred in a line with these.
constexpr float kLineHeight = 1.2f;
constexpr float kBaseLine = 0.97f;  // from the line's top
constexpr float kBold = 0.045f;     // how much wider bold letters are

constexpr int kLargestExact = 64;  // pixels; larger letters are made in steps and stretched
constexpr int kPageSize = 1022;    // with the gap around it a quarter of a texture page
constexpr size_t kMostPages = 8;

// What makes two glyphs different pictures. A letter and its outline are separate entries, as are
// its bold and plain forms.
struct GlyphKey {
  char32_t character;
  uint16_t size;     // pixels
  uint16_t outline;  // quarters of a pixel; 0: the letter itself
  bool bold;
  auto operator<=>(const GlyphKey&) const = default;
};

struct Glyph {
  TextureId texture;
  Rect pixels;
  Vec2f offset;  // of the lower left corner from the place on the base line, in pixels
};

// Chinese breaks between any two characters; Korean, as Latin, at blanks.
bool IsWide(char32_t c) { return c >= 0x2e80 && !(c >= 0xac00 && c <= 0xd7a3); }
bool StaysWithLast(char32_t c) {
  constexpr std::u32string_view kClosing = U"、。，．！？：；）】》」』”’…％,.!?:;)]}%";
  return kClosing.find(c) != kClosing.npos;
}
bool StaysWithNext(char32_t c) {
  constexpr std::u32string_view kOpening = U"（【《「『“‘([{";
  return kOpening.find(c) != kOpening.npos;
}
// After blanks a line may break only before the next character that is none, so a run of blanks
// stays at the end of its line. Elsewhere one side must be wide, and punctuation keeps to its
// neighbour: a closing bracket never begins a line through this rule, nor does an opening one end
// it.
bool MayBreakBetween(char32_t last, char32_t next) {
  if (last == ' ') return next != ' ';
  return (IsWide(last) || IsWide(next)) && !StaysWithLast(next) && !StaysWithNext(last) && next != ' ';
}

// Its colour comes when it is drawn.
Image WhiteLetter(const FT_Bitmap& bitmap) {
  Image image(int(bitmap.width), int(bitmap.rows));
  std::ranges::fill(image.pixels, 255);
  // The coverage that FreeType computed becomes the alpha. Rows are stepped by the pitch, as they
  // may be longer than the width.
  for (int y = 0; y < image.height; y++)
    for (int x = 0; x < image.width; x++) image.At(x, y)[3] = bitmap.buffer[y * bitmap.pitch + x];
  return image;
}

}  // namespace

struct Fonts::Data {
  struct Face {
    char32_t character;
    FT_Face face = nullptr;
    FT_UInt glyph = 0;
    float advance = 0;  // of size 1
  };
  struct Page {
    Texture texture;
    Shelves shelves{kPageSize, kPageSize};
  };

  explicit Data(Renderer& renderer) : renderer(renderer) {}

  Renderer& renderer;
  FT_Library library = nullptr;
  FT_Stroker stroker = nullptr;
  std::vector<FT_Face> faces;
  std::unordered_map<char32_t, Face> characters;
  // A map's entries stay where they are while others are added, so a reference from GlyphOf()
  // holds until the cache is emptied.
  std::map<GlyphKey, Glyph> glyphs;
  std::vector<Page> pages;

  const Face& FaceOf(char32_t character);
  const Glyph& GlyphOf(const GlyphKey& key);
  Glyph Make(const GlyphKey& key);
  Glyph Keep(const Image& image);
};

std::vector<std::string> Fonts::DefaultPaths() {
  return {"/usr/share/fonts/truetype/wqy/wqy-microhei.ttc", "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"};
}

Fonts::Fonts(Renderer& renderer, const std::vector<std::string>& paths) : data_(std::make_unique<Data>(renderer)) {
  FT_Init_FreeType(&data_->library);
  FT_Stroker_New(data_->library, &data_->stroker);
  for (const std::string& path : paths) {
    FT_Face face = nullptr;
    // FreeType returns 0 for success. A file that can't be opened is passed over, and the others
    // keep their order.
    if (!FT_New_Face(data_->library, path.c_str(), 0, &face)) data_->faces.push_back(face);
  }
}

Fonts::~Fonts() {
  // The stroker was made from the library and must go before it. The faces need no call of their
  // own: the library frees them.
  FT_Stroker_Done(data_->stroker);
  FT_Done_FreeType(data_->library);
}

// ---------------------------------------------------------------------------------------------------------------------
// Letters

const Fonts::Data::Face& Fonts::Data::FaceOf(char32_t character) {
  auto [entry, isNew] = characters.try_emplace(character);
  Face& found = entry->second;
  if (!isNew) return found;
  found.character = character;
  for (FT_Face face : faces) {
    found.glyph = FT_Get_Char_Index(face, character);
    // The first face is taken for want of a better one, then replaced by the first that has the
    // character. If none has it, the first face stays with glyph 0, its sign for a missing
    // character.
    if (!found.face || found.glyph) found.face = face;
    if (found.glyph) break;
  }
  // Without scaling, metrics come in the font's own units. An advance of 1024 with 2048 units to
  // the em gives 0.5, so 10 at size 20, with no rounding to pixels.
  if (found.face && !FT_Load_Glyph(found.face, found.glyph, FT_LOAD_NO_SCALE))
    found.advance = float(found.face->glyph->metrics.horiAdvance) / float(found.face->units_per_EM);
  return found;
}

const Glyph& Fonts::Data::GlyphOf(const GlyphKey& key) {
  auto entry = glyphs.find(key);
  if (entry == glyphs.end()) {
    // With so many letters made, most belong to screens long closed.
    if (pages.size() > kMostPages) {
      // Glyphs hold the texture ids of the pages, so neither may outlive the other. This happens
      // at the first letter not in the cache once a ninth page exists.
      glyphs.clear();
      pages.clear();
    }
    entry = glyphs.emplace(key, Make(key)).first;
  }
  return entry->second;
}

Glyph Fonts::Data::Make(const GlyphKey& key) {
  const Face& source = FaceOf(key.character);
  // Letter and outline are loaded alike: hinting would move them apart.
  if (!source.face || FT_Set_Pixel_Sizes(source.face, 0, key.size) ||
      FT_Load_Glyph(source.face, source.glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP))
    return {};
  // Outlines are measured in 64ths of a pixel. At size 32 this is 32 * 0.045 * 64, cut to 92, or
  // about 1.4 pixels.
  if (key.bold) FT_Outline_Embolden(&source.face->glyph->outline, FT_Pos(float(key.size) * kBold * 64));
  FT_Glyph shape = nullptr;
  if (FT_Get_Glyph(source.face->glyph, &shape)) return {};
  if (key.outline) {
    // The radius is in 64ths of a pixel too, so a quarter is 16. The border call below keeps the
    // outer border only and frees the shape that it replaces.
    FT_Stroker_Set(stroker, key.outline * 16, FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
    FT_Glyph_StrokeBorder(&shape, stroker, false, true);
  }
  Glyph glyph;
  // On success the bitmap takes the place of the shape and the old one is freed, so the single
  // FT_Done_Glyph below is right in both cases.
  if (!FT_Glyph_To_Bitmap(&shape, FT_RENDER_MODE_NORMAL, nullptr, true)) {
    const auto* painted = reinterpret_cast<FT_BitmapGlyph>(shape);
    glyph = Keep(WhiteLetter(painted->bitmap));
    // FreeType gives the top edge above the base line, while the offset wants the lower one. With
    // a top of 20 and 26 rows it is -6: the letter reaches six pixels below the line.
    glyph.offset = {float(painted->left), float(painted->top) - float(painted->bitmap.rows)};
  }
  FT_Done_Glyph(shape);
  return glyph;
}

// On a texture page, with a gap around it. A blank needs no place, and what is larger than a page gets none.
Glyph Fonts::Data::Keep(const Image& image) {
  // One pixel on either side, so that linear filtering at a letter's edge does not pick up its
  // neighbour. The place therefore includes the gap, and the picture goes one pixel further in.
  int width = image.width + 2, height = image.height + 2;
  if (!image || width > kPageSize || height > kPageSize) return {};
  std::optional<Shelves::Place> place;
  // Only the newest page is asked; room left on earlier ones is not used again.
  if (!pages.empty()) place = pages.back().shelves.Add(width, height);
  if (!place) {
    pages.push_back({renderer.NewTexture(kPageSize, kPageSize)});
    place = pages.back().shelves.Add(width, height);
  }
  TextureId page = pages.back().texture.Id();
  renderer.Update(page, place->x + 1, place->y + 1, image);
  return {page, {float(place->x + 1), float(place->y + 1), float(image.width), float(image.height)}, {}};
}

// ---------------------------------------------------------------------------------------------------------------------
// Layout

namespace {
struct Line {
  size_t first, end;
  float width, size;  // without the blanks at its end; of its largest letter
};

// A broken word is one cut where no break is allowed, because it alone was wider than the limit.
// Layout() counts that as not fitting.
struct Lines {
  std::vector<Line> lines;
  float width = 0, height = 0;
  bool brokenWord = false;
};

// Fills lines greedily and goes back to the last allowed break when one overflows. With advances
// of 10 and a limit of 45, "ab cde" overflows at the d: the first line ends after the blank with a
// width of 20, and c and d are carried over as 20.
Lines BreakLines(const std::vector<Letter>& letters, float normalSize, float limit, float lineSpacing) {
  Lines result;
  auto end = [&](size_t first, size_t last) {
    Line line{first, last, 0, 0};
    float x = 0;
    for (size_t i = first; i < last; i++) {
      x += letters[i].advance;
      if (letters[i].character != ' ' && letters[i].character != '\n') line.width = x;
      line.size = std::max(line.size, letters[i].size);
    }
    // An empty text, or the end of one that closes with a line feed, still makes a line of the
    // normal height.
    if (first == last) line.size = normalSize;
    result.lines.push_back(line);
    result.width = std::max(result.width, line.width);
    result.height += line.size * kLineHeight * (result.lines.size() > 1 ? lineSpacing : 1);
  };

  size_t first = 0, breakAt = 0;
  float x = 0;
  for (size_t i = 0; i < letters.size(); i++) {
    const Letter& letter = letters[i];
    if (letter.character == '\n') {
      end(first, i + 1);
      first = breakAt = i + 1;
      x = 0;
      continue;
    }
    if (i > first && MayBreakBetween(letters[i - 1].character, letter.character)) breakAt = i;
    x += letter.advance;
    // A little tolerance: a text measured before must fit into exactly what it measured.
    if (limit <= 0 || x <= limit + 0.01f || letter.character == ' ' || i == first) continue;
    if (breakAt == first) {
      breakAt = i;
      result.brokenWord = true;
    }
    end(first, breakAt);
    first = breakAt;
    x = 0;
    for (size_t k = first; k <= i; k++) x += letters[k].advance;
  }
  end(first, letters.size());
  return result;
}

}  // namespace

TextLayout Fonts::Layout(std::string_view text, const TextStyle& style, const Rect& area) {
  TextLayout layout;
  layout.outline = style.outline;
  layout.outlineColor = style.outlineColor;
  layout.letters = ReadRichText(text, style, layout.links);

  auto scaleTo = [&](float scale) {
    for (Letter& letter : layout.letters) {
      // Sizes are changed in place, so the scale is relative to the pass before: going from 24 to
      // 23 takes 23/24, not a share of the original size.
      letter.size *= scale;
      letter.advance = letter.character == '\n'
                           ? 0
                           : (data_->FaceOf(letter.character).advance + (letter.bold ? kBold : 0)) * letter.size;
    }
    return BreakLines(layout.letters, style.size * scale, style.wrap ? area.width : 0, style.lineSpacing);
  };
  Lines lines = scaleTo(1);
  if (style.fitDownTo > 0) {
    auto fits = [&] {
      return (area.width <= 0 || lines.width <= area.width + 0.01f) &&
             (area.height <= 0 || lines.height <= area.height + 0.01f) && !lines.brokenWord;
    };
    // One unit smaller at a time, as a person would try.
    for (float size = style.size; !fits() && size > style.fitDownTo;) {
      float next = std::max(style.fitDownTo, size - 1);
      lines = scaleTo(next / size);
      size = next;
    }
  }
  layout.size = {lines.width, lines.height};
  layout.lines = int(lines.lines.size());

  float y = area.y + area.height;
  if (style.down == TextStyle::Down::Middle) y -= (area.height - lines.height) / 2;
  if (style.down == TextStyle::Down::Bottom) y -= area.height - lines.height;
  for (const Line& line : lines.lines) {
    // The same sum as in BreakLines(); if the two differed, the lines would not fill the height
    // that the alignment above assumes.
    float height = line.size * kLineHeight * (&line != &lines.lines[0] ? style.lineSpacing : 1);
    float x = area.x;
    if (style.across == TextStyle::Across::Center) x += (area.width - line.width) / 2;
    if (style.across == TextStyle::Across::Right) x += area.width - line.width;
    // The base line lies 0.23 of the size above the line's lower edge, 4.6 for size 20. Additional
    // line spacing thus falls above the letters.
    float baseLine = y - height + (kLineHeight - kBaseLine) * line.size;
    int link = -1;
    for (size_t i = line.first; i < line.end; i++) {
      Letter& letter = layout.letters[i];
      letter.place = {x, baseLine};
      x += letter.advance;
      if (letter.link < 0) continue;
      std::vector<Rect>& areas = layout.links[letter.link].areas;
      // The link is forgotten at each new line, so one that wraps starts another area there. An
      // area begins with no width and grows to the end of its latest letter.
      if (letter.link != link) areas.push_back({letter.place.x, y - height, 0, height});
      areas.back().width = x - areas.back().x;
      link = letter.link;
    }
    y -= height;
  }
  return layout;
}

const TextLink* TextLayout::LinkAt(Vec2f point) const {
  for (const TextLink& link : links)
    for (const Rect& area : link.areas)
      if (area.Contains(point)) return &link;
  return nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Drawing

void Fonts::Draw(const TextLayout& text, const Placement& place, const Color& tint, const Material* material) {
  Renderer& renderer = data_->renderer;
  if (!renderer.HasDevice()) return;
  Placement view = renderer.View(), toPixels = view * place;
  float scale = toPixels.up.Length();
  bool upright = toPixels.right.y == 0 && toPixels.up.x == 0 && toPixels.up.y > 0 &&
                 std::abs(toPixels.right.x - toPixels.up.y) < 0.01f * scale;
  if (scale <= 0) return;
  // The corners below are already in pixels, so the renderer must not apply its view again. The
  // early returns come before this, since the view is only put back at the end.
  renderer.SetView({});

  auto draw = [&](bool outlines) {
    for (const Letter& letter : text.letters) {
      if (letter.character <= ' ') continue;
      float wanted = letter.size * scale;
      int size = std::max(1, int(wanted + 0.5f));
      // Large sizes share steps of 16, so growing text does not fill the pages with a glyph for
      // every pixel of size: 70 becomes 80. The limit is 255.
      if (size > kLargestExact) size = std::min((size + 15) / 16 * 16, kPageSize / 4);
      // In quarters of a pixel of the glyph, hence the correction for its size. A width of 2 at
      // scale 1 is 8; for a letter of 70 made at 80 it is 9.1. It is at least 1, because 0 in the
      // key means the letter itself.
      float outline = outlines ? std::max(1.0f, text.outline * scale * 4 * float(size) / wanted) : 0;
      const Glyph& glyph = data_->GlyphOf({letter.character, uint16_t(size), uint16_t(outline + 0.5f), letter.bold});
      if (!glyph.texture) continue;

      bool exact = upright && size <= kLargestExact;
      float unit = exact ? 1 / scale : letter.size / float(size);  // of a pixel of the glyph
      Vec2f low = letter.place + glyph.offset * unit, high = low + glyph.pixels.Size() * unit;
      Quad quad{Corner{toPixels * low},
                {toPixels * Vec2f{high.x, low.y}},
                {toPixels * high},
                {toPixels * Vec2f{low.x, high.y}}};
      if (exact) {
        // Pixel upon pixel.
        Vec2f shift = Vec2f{std::round(quad[0].position.x), std::round(quad[0].position.y)} - quad[0].position;
        // One shift for the four corners keeps the quad's size; rounding them singly could stretch
        // it.
        for (Corner& corner : quad) corner.position += shift;
      }
      Vec2f min = glyph.pixels.Min(), max = glyph.pixels.Max();
      // Rows of the page count downwards and the quad's corners upwards, so the lower corners take
      // the larger y.
      quad[0].pixel = {min.x, max.y};
      quad[1].pixel = max;
      quad[2].pixel = {max.x, min.y};
      quad[3].pixel = min;
      // White letters take the tint of their text, others keep their colour and fade with it.
      for (int i = 0; i < 4; i++) {
        const Color& own = letter.colors[i];
        quad[i].color = outlines         ? text.outlineColor.WithAlpha(text.outlineColor.a * own.a) * tint
                        : own == Color() ? tint
                                         : own.WithAlpha(own.a * tint.a);
      }
      renderer.Draw({&quad, 1}, glyph.texture, material);
    }
  };
  // All outlines come first, so that none covers the letter next to it.
  if (text.outline > 0) draw(true);
  draw(false);
  renderer.SetView(view);
}
