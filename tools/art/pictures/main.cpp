// Makes the pictures of the sample data. A sheet "ItemIcon" becomes <output>/Common/Atlas/ItemIcon.png, which the
// packer puts into the bundle of its folder, as if it were a file of the data.

#include <algorithm>
#include <future>

#include "drawing.h"
#include "engine/draw/shelves.h"
#include "engine/draw/sprite_sheet.h"
#include "workshop.h"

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

Assets MakeAll(const ArtBook& book) {
  Assets pictures;
  for (const auto& sheet : book.sheets) {
    const std::string& name = sheet.first;
    pictures["Common/Atlas/" + name + ".png"] = std::async([&] { return MakeSheet(book, name, book.SpritesOf(name)); });
  }
  for (const auto& [folder, sheet] : book.folders) {
    for (const ArtSprite& sprite : book.SpritesOf(sheet)) {
      pictures[folder + "/" + sprite.name + ".png"] =
          std::async([&book, sprite] { return MakeSheet(book, sprite.name, {sprite}); });
    }
  }
  return pictures;
}

}  // namespace

int main(int count, char** arguments) {
  ArtBook book;
  return Practise({".art", std::bind_front(&ArtBook::Read, &book), [&book] { return MakeAll(book); }}, count,
                  arguments);
}
