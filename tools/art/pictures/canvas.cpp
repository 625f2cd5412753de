/*
 * Turns shapes into pixels by way of distance fields. Shape::Distances measures a grid, first
 * without a sign and then with the inside made negative; Add blends the paint into `pixels_` by
 * that field and lowers the distances of the innermost open part. Finish reads only the first
 * part, the whole, to lay shadow and outline beneath the painted pixels. Parts opened with
 * BeginPart therefore have to be closed before Finish, or their shapes get neither.
 */
#include "canvas.h"

#include <algorithm>
#include <cmath>

namespace {

// How much of a pixel is covered whose middle is `distance` from the edge.
float Cover(float distance) { return std::clamp(0.5f - distance, 0.0f, 1.0f); }

// Flat at both ends, so fades begin and stop without a visible line: 0.25 gives 0.156, 0.5 stays
// 0.5.
float Smooth(float t) {
  t = std::clamp(t, 0.0f, 1.0f);
  return t * t * (3 - 2 * t);
}

struct Segment {
  Vec2f from, along;
  float lengthSquared;

  // The nearest point is the projection onto the segment, held between its ends. A segment of no
  // length would divide by zero, so its start is taken.
  float DistanceSquared(Vec2f p) const {
    Vec2f to = p - from;
    float t = lengthSquared > 0 ? std::clamp(Dot(to, along) / lengthSquared, 0.0f, 1.0f) : 0;
    Vec2f rest = to - along * t;
    return Dot(rest, rest);
  }
};

std::vector<Segment> SegmentsOf(const Shape& shape) {
  std::vector<Segment> segments;
  for (const std::vector<Vec2f>& outline : shape.outlines) {
    // Four points give four segments when closed, three when open. A single point gives one of no
    // length even when open, or a dot would vanish.
    size_t count = outline.size(), last = count == 1 || !shape.open ? count : count - 1;
    for (size_t i = 0; i < last; i++) {
      Vec2f along = outline[(i + 1) % count] - outline[i];
      segments.push_back({outline[i], along, Dot(along, along)});
    }
  }
  return segments;
}

constexpr int kBlock = 16;

// How far the points of a block of a grid are from the nearest segment. Only few segments can be the nearest to any
// point of a small block.
void MeasureBlock(const std::vector<Segment>& segments, Vec2f corner, std::pair<int, int> across,
                  std::pair<int, int> down, float* distances, int columns) {
  constexpr float kReach = kBlock * 0.7072f;  // from its middle to its corners
  // Blocks cut off at the right or bottom use the middle of a full block too; their points still
  // lie within reach of it.
  Vec2f middle = corner + Vec2f{float(across.first) + kBlock / 2.0f, -float(down.first) - kBlock / 2.0f};
  std::vector<float> far;
  for (const Segment& segment : segments) far.push_back(std::sqrt(segment.DistanceSquared(middle)));
  float nearest = far.empty() ? ArtCanvas::kFar : *std::ranges::min_element(far);
  // Over the block a distance changes by at most kReach, about 11.3. With the nearest segment 5
  // from the middle, one beyond 27.6 can't be the nearest anywhere in the block.
  std::vector<const Segment*> near;
  for (size_t i = 0; i < segments.size(); i++)
    if (far[i] <= nearest + 2 * kReach) near.push_back(&segments[i]);

  for (int y = down.first; y < down.second; y++)
    for (int x = across.first; x < across.second; x++) {
      // Squares are compared and the root is taken once per point. Without segments the result is
      // kFar.
      float best = ArtCanvas::kFar * ArtCanvas::kFar;
      for (const Segment* segment : near)
        best = std::min(best, segment->DistanceSquared(corner + Vec2f{float(x), -float(y)}));
      distances[size_t(y) * columns + x] = std::sqrt(best);
    }
}

}  // namespace

std::vector<float> Shape::Distances(Vec2f corner, int columns, int rows) const {
  std::vector<Segment> segments = SegmentsOf(*this);
  std::vector<float> distances(size_t(columns) * rows);
  for (int top = 0; top < rows; top += kBlock)
    for (int left = 0; left < columns; left += kBlock)
      MeasureBlock(segments, corner, {left, std::min(left + kBlock, columns)}, {top, std::min(top + kBlock, rows)},
                   &distances[0], columns);

  // A point lies inside where the outlines turn around it: where more of them pass upwards to its right than downwards.
  std::vector<std::pair<float, int>> passing;
  for (int y = 0; y < rows; y++) {
    float height = corner.y - float(y);
    passing.clear();
    for (const Segment& s : segments) {
      float end = s.from.y + s.along.y;
      // An end exactly at this height counts as below it, so a corner shared by two segments isn't
      // counted twice. Level segments drop out as well, which keeps the division below from
      // meeting zero. Open lines have no inside.
      if (open || (s.from.y <= height) == (end <= height)) continue;
      passing.push_back({s.from.x + s.along.x * (height - s.from.y) / s.along.y, end > s.from.y ? 1 : -1});
    }
    for (int x = 0; x < columns; x++) {
      // An inner outline that runs the other way brings the sum to 0 and makes a hole; one that
      // runs the same way gives 2 and stays filled.
      int turns = 0;
      for (auto [at, turn] : passing)
        if (at > corner.x + float(x)) turns += turn;
      float& distance = distances[size_t(y) * columns + x];
      distance = (turns ? -distance : distance) - radius;
      // With a rim of 4, a point 1 inside stays at -1, while one 10 inside becomes 6 and so lies
      // outside.
      if (hollow > 0) distance = std::max(distance, -distance - hollow);
    }
  }
  return distances;
}

Rect Shape::Bounds() const {
  Vec2f min{ArtCanvas::kFar, ArtCanvas::kFar}, max = -min;
  for (const std::vector<Vec2f>& outline : outlines)
    for (Vec2f p : outline) {
      min = {std::min(min.x, p.x), std::min(min.y, p.y)};
      max = {std::max(max.x, p.x), std::max(max.y, p.y)};
    }
  return Rect::Between(min, max).Grown(radius);
}

// `pixels_` must have its size before BeginPart, which makes the part as large. This first part
// stands for the whole and stays open.
ArtCanvas::ArtCanvas(int width, int height) : width_(width), height_(height), pixels_(size_t(width) * height) {
  BeginPart();
}

// The smaller distance wins, which joins the part's shapes with those of the part around it. Needs
// a BeginPart before it, as the first part must remain.
void ArtCanvas::EndPart() {
  std::vector<float> part = std::move(parts_.back());
  parts_.pop_back();
  for (size_t i = 0; i < part.size(); i++) parts_.back()[i] = std::min(parts_.back()[i], part[i]);
}

// Takes the middle of the pixel: in a picture 64 wide and high, pixel 0, 0 lies at -31.5, 31.5.
Vec2f ArtCanvas::PointOf(int x, int y) const {
  return {float(x) + 0.5f - float(width_) / 2, float(height_) / 2 - float(y) - 0.5f};
}

// `below` is premultiplied and `color` is not, so the colour is multiplied by its alpha here.
void ArtCanvas::Over(Pixel& below, const Color& color, float cover) {
  float a = color.a * cover, rest = 1 - a;
  below = {color.r * a + below.r * rest, color.g * a + below.g * rest, color.b * a + below.b * rest,
           a + below.a * rest};
}

void ArtCanvas::Add(const Shape& shape, const Paint& paint) {
  Rect bounds = shape.Bounds();
  // The outline and shadow of the whole need distances some way beyond the shape.
  Rect area = bounds.Grown(paint.free ? paint.soft + paint.edge + 2 : 24);
  // Only this window, cut to the picture, is measured and painted. Distances outside it stay as
  // they were, so outline and shadow must fit into the margin. The right and bottom ends are
  // exclusive.
  int left = std::max(0, int(area.x + float(width_) / 2)),
      right = std::min(width_, int(area.Max().x + float(width_) / 2) + 1);
  int top = std::max(0, int(float(height_) / 2 - area.Max().y)),
      bottom = std::min(height_, int(float(height_) / 2 - area.y) + 1);
  int columns = right - left, rows = bottom - top;
  if (columns <= 0 || rows <= 0) return;

  std::vector<float> field = shape.Distances(PointOf(left, top), columns, rows);
  // Mixes two rows, so that fractions count: 2.5 higher than row 10 is halfway between rows 7 and
  // 8.
  auto shifted = [&](int x, int y, float by) {  // what lies `by` higher
    float row = std::clamp(float(y) - by, 0.0f, float(rows - 1));
    int low = int(row), high = std::min(low + 1, rows - 1);
    return Mix(field[size_t(low) * columns + x], field[size_t(high) * columns + x], row - float(low));
  };

  std::vector<float>& distances = parts_.back();
  for (int y = 0; y < rows; y++)
    for (int x = 0; x < columns; x++) {
      size_t at = size_t(top + y) * width_ + left + x;
      float distance = field[size_t(y) * columns + x];
      float clip = paint.inside ? Cover(distances[at]) : 1;
      // Covers the whole grown shape, not just a ring; the fill painted over it next leaves only
      // the edge to be seen.
      if (paint.edge > 0) Over(pixels_[at], paint.edgeColor, Cover(distance - paint.edge) * clip);
      // The fade lies inside the edge: with a width of 8 the cover is 1 at -8, a half at -4 and 0
      // at the edge.
      float cover = paint.soft > 0 ? 1 - Smooth((distance + paint.soft) / paint.soft) : Cover(distance);
      if (cover > 0) {
        float down =
            std::clamp((bounds.Max().y - PointOf(left + x, top + y).y) / std::max(1.0f, bounds.height), 0.0f, 1.0f);
        Color color = Mix(paint.top, paint.bottom, down);
        // Where the point `light` higher is already outside, the pixel is near the top and turns
        // paler; the same look downwards darkens the lower rim. Both colours carry the paint's own
        // alpha, so only the hue changes.
        if (paint.light > 0) {
          color = Mix(color, Color{1, 1, 1, color.a}, 0.32f * (1 - Cover(shifted(x, y, paint.light))));
          color =
              Mix(color, Color{0.08f, 0.05f, 0.2f, color.a}, 0.2f * (1 - Cover(shifted(x, y, -paint.light * 1.3f))));
        }
        Over(pixels_[at], color, cover * clip);
      }
      if (!paint.free && !paint.inside) distances[at] = std::min(distances[at], distance);
    }
}

Image ArtCanvas::Finish(const Outline& outline) const {
  Image image(width_, height_);
  const std::vector<float>& distances = parts_[0];
  for (int y = 0; y < height_; y++)
    for (int x = 0; x < width_; x++) {
      size_t at = size_t(y) * width_ + x;
      Pixel pixel;
      if (outline.shadow > 0) {
        // Looks up the distance `shadow` rows higher, which moves the shape's shadow down by as
        // much.
        float above = distances[size_t(std::max(0, y - int(outline.shadow))) * width_ + x] - outline.width;
        // With a shadow of 10 it is full from 4 inside the outline's edge and gone 10 outside it.
        Over(pixel, {0.05f, 0.03f, 0.12f, 0.38f},
             1 - Smooth((above + outline.shadow * 0.4f) / (outline.shadow * 1.4f)));
      }
      if (outline.width > 0) Over(pixel, outline.color, Cover(distances[at] - outline.width));
      const Pixel& over = pixels_[at];
      float rest = 1 - over.a, alpha = over.a + pixel.a * rest;
      float color[] = {over.r + pixel.r * rest, over.g + pixel.g * rest, over.b + pixel.b * rest};
      // The image takes colours that aren't premultiplied, so alpha is divided out; where it is 0
      // the colour is simply 0. Adding 0.5 rounds to the nearest step.
      for (int i = 0; i < 3; i++)
        image.At(x, y)[i] = alpha > 0 ? uint8_t(std::clamp(color[i] / alpha, 0.0f, 1.0f) * 255 + 0.5f) : 0;
      image.At(x, y)[3] = uint8_t(std::clamp(alpha, 0.0f, 1.0f) * 255 + 0.5f);
    }
  return image;
}
