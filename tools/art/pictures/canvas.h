#pragma once
#include <vector>

#include "engine/draw/image.h"
#include "engine/geometry.h"

// Paints vector shapes into a picture. Each shape is asked how far every pixel is from its edge, and all looks follow
// from that distance: smooth edges, outlines, soft shadows, and the light that falls from above.

// One or more closed outlines, or an open line; grown by `radius` on all sides. A single point with a radius is a
// circle. Coordinates start in the middle of the picture, y upwards.
struct Shape {
  std::vector<std::vector<Vec2f>> outlines;
  bool open = false;
  float radius = 0;
  float hollow = 0;  // leaves only a rim of this width, inside the edge

  Rect Bounds() const;
  // How far the points of a grid are from the edge, negative inside: rows from the top, a pixel apart, the first point
  // at `corner`.
  std::vector<float> Distances(Vec2f corner, int columns, int rows) const;
};

struct Paint {
  Color top, bottom;  // from the shape's upper to its lower end
  float soft = 0;     // width over which the edge fades out
  float edge = 0;     // a darker line around the shape
  Color edgeColor;
  float light = 0;      // width of the bright rim at the top and of the dark one at the bottom
  bool inside = false;  // only where something was painted before
  bool free = false;    // takes no part in the outline of the whole
};

struct Outline {
  float width = 0;
  Color color;
  float shadow = 0;  // how far the whole throws a soft shadow downwards
};

class ArtCanvas {
 public:
  static constexpr float kFar = 1e6f;

  ArtCanvas(int width, int height);

  void Add(const Shape& shape, const Paint& paint);
  // Between these, only what is added counts as painted for shapes that stay inside.
  void BeginPart() { parts_.emplace_back(pixels_.size(), kFar); }
  void EndPart();
  Image Finish(const Outline& outline) const;

 private:
  struct Pixel {
    float r = 0, g = 0, b = 0, a = 0;  // premultiplied
  };
  static void Over(Pixel& below, const Color& color, float cover);
  Vec2f PointOf(int x, int y) const;

  int width_, height_;
  std::vector<Pixel> pixels_;
  std::vector<std::vector<float>> parts_;  // distances to the nearest shape: of the whole, and of each open part
};
