// Makes the pictures and sounds of the sample data: art <folder of descriptions> <output folder>.
//
// The file "<output folder>.made" says that nothing was wrong. Else the art from before stays, so that the game can be
// played, and the next build says it again.
//
// A sheet "ItemIcon" becomes <output>/Common/Atlas/ItemIcon.png, a sound its path with ".sound". The packer puts
// both into the bundles of their folders, as if they were files of the data.

#include <algorithm>
#include <future>
#include <iostream>
#include <map>

#include "base/files.h"
#include "drawing.h"
#include "engine/draw/shelves.h"
#include "engine/draw/sprite_sheet.h"
#include "synthesizer.h"

namespace {

constexpr int kGap = 2;  // pixels between sprites, which repeat their edge
constexpr int kLargestSheet = 2048;
constexpr int kMargin = 2;  // less than a power of two, so that the renderer's pages hold several with a gap between

// Copies the sprite and repeats its outermost pixels in the gap, for edges that stay even when enlarged.
void Paste(Image& sheet, const Image& image, int left, int top) {
  for (int y = -kGap / 2; y < image.height + kGap / 2; y++)
    for (int x = -kGap / 2; x < image.width + kGap / 2; x++)
      std::copy_n(image.At(std::clamp(x, 0, image.width - 1), std::clamp(y, 0, image.height - 1)), 4,
                  sheet.At(left + x, top + y));
}

std::string MakeSheet(const ArtBook& book, const std::string& name, const std::vector<ArtSprite>& sprites) {
  std::vector<std::future<Drawn>> work;
  for (const ArtSprite& sprite : sprites) work.push_back(std::async([&] { return Draw(book, sprite); }));
  std::vector<Drawn> drawn;
  for (std::future<Drawn>& one : work) drawn.push_back(one.get());
  std::ranges::stable_sort(drawn, std::greater(), [](const Drawn& d) { return d.image.height; });

  // The smallest sheet that holds them all.
  for (int width = 64, height = 64; width <= kLargestSheet; (width <= height ? width : height) *= 2) {
    Shelves shelves(width - kMargin, height - kMargin);
    bool fits = std::ranges::all_of(drawn, [&](Drawn& d) {
      auto place = shelves.Add(d.image.width + kGap, d.image.height + kGap);
      if (place)
        d.sprite.pixels = {float(place->x + kGap / 2), float(place->y + kGap / 2), float(d.image.width),
                           float(d.image.height)};
      return place.has_value();
    });
    if (!fits) continue;
    Image sheet(width - kMargin, height - kMargin);
    std::vector<Sprite> list;
    for (const Drawn& d : drawn) {
      Paste(sheet, d.image, int(d.sprite.pixels.x), int(d.sprite.pixels.y));
      list.push_back(d.sprite);
    }
    return WriteSpriteSheet(sheet, list);
  }
  throw ArtError{"The sheet " + name + " is too large; split it"};
}

std::map<std::string, std::string> MakeAll(const std::string& input) {
  ArtBook art;
  SoundBook sounds;
  for (const std::string& path : ListFiles(input)) {
    std::string text = ReadFile(input + "/" + path).value();
    if (path.ends_with(".art")) art.Read(path, text);
    if (path.ends_with(".sounds")) sounds.Read(path, text);
  }
  std::map<std::string, std::future<std::string>> files;
  for (const auto& sheet : art.sheets) {
    const std::string& name = sheet.first;
    files["Common/Atlas/" + name + ".png"] = std::async([&] { return MakeSheet(art, name, art.SpritesOf(name)); });
  }
  for (const auto& [folder, sheet] : art.folders)
    for (const ArtSprite& sprite : art.SpritesOf(sheet))
      files[folder + "/" + sprite.name + ".png"] =
          std::async([&, sprite] { return MakeSheet(art, sprite.name, {sprite}); });
  for (const auto& sound : sounds.sounds)
    files[sound.first + ".sound"] = std::async([&] { return WriteSound(Synthesize(sound.second)); });
  std::map<std::string, std::string> made;
  for (auto& [path, file] : files) made[path] = file.get();
  return made;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) {
    std::cerr << "usage: art <folder of descriptions> <output folder>\n";
    return 2;
  }
  const std::string output = arguments[2], stamp = output + ".made";
  RemoveFile(stamp);
  try {
    const std::map<std::string, std::string> files = MakeAll(arguments[1]);
    RemoveFolder(output);
    for (const auto& [path, bytes] : files) WriteFile(output + "/" + path, bytes, FileSync::Later);
    WriteFile(stamp, "", FileSync::Later);
    return 0;
  } catch (const ArtError& error) {
    std::cerr << error.message << "\n";
    return ListFiles(output).empty() ? 1 : 0;
  }
}
