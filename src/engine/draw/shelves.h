#pragma once
#include <optional>
#include <vector>

// Finds room for rectangles in a larger one: they stand side by side on shelves, each as high as its first. Nothing is
// taken back; start anew instead.
class Shelves {
 public:
  struct Place {
    int x, y;
  };
  Shelves(int width, int height) : width_(width), height_(height) {}

  std::optional<Place> Add(int width, int height) {
    if (width > width_ || height > height_) return {};
    Shelf* best = nullptr;
    for (Shelf& shelf : shelves_)
      if (shelf.height >= height && shelf.used + width <= width_ && (!best || shelf.height < best->height))
        best = &shelf;
    bool newFits = top_ + height <= height_;
    if (!best && !newFits) return {};
    // A shelf much too high wastes more than a new one, as long as there is room for that.
    if (!best || (newFits && best->height > height + height / 4 + 2)) {
      best = &shelves_.emplace_back(Shelf{top_, height, 0});
      top_ += height;
    }
    best->used += width;
    return Place{best->used - width, best->y};
  }

 private:
  struct Shelf {
    int y, height, used;
  };
  int width_, height_, top_ = 0;
  std::vector<Shelf> shelves_;
};
