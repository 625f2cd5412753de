#pragma once
#include <algorithm>
#include <array>

// Whether upright or turned rectangles and lines in a plane meet. The vectors can be the battle's (base/vector.h) or
// those of scenes (engine/geometry.h).

// Corners in this order: opposite ones are the first and the last.
template <class Vector>
using Corners = std::array<Vector, 4>;

// Points on an edge are inside.
template <class Vector>
bool IsPointInRect(const Corners<Vector>& r, Vector point) {
  return !(Dot(r[0] - r[1], point - r[1]) < 0 || Dot(r[0] - r[2], point - r[2]) < 0 ||
           Dot(r[3] - r[2], point - r[2]) < 0 || Dot(r[3] - r[1], point - r[1]) < 0);
}

template <class Vector>
bool IsBoxContain(const Corners<Vector>& outer, const Corners<Vector>& inner) {
  return std::ranges::all_of(inner, [&](Vector corner) { return IsPointInRect(outer, corner); });
}

// Whether the lines a-b and c-d meet, if only in an end.
template <class Vector>
bool IsLineCrossLine(Vector a, Vector b, Vector c, Vector d) {
  if (std::min(a.x, b.x) > std::max(c.x, d.x) || std::max(a.x, b.x) < std::min(c.x, d.x) ||
      std::min(a.y, b.y) > std::max(c.y, d.y) || std::max(a.y, b.y) < std::min(c.y, d.y)) {
    return false;
  }
  // The ends of neither line lie on the same side of the other.
  const auto sameSide = [](Vector from, Vector to, Vector p, Vector q) {
    const auto side = [&](Vector point) {
      const Vector line = to - from, way = point - from;
      return line.x * way.y - line.y * way.x;
    };
    const auto one = side(p), other = side(q);
    return (one > 0 && other > 0) || (one < 0 && other < 0);
  };
  return !sameSide(c, d, a, b) && !sameSide(a, b, c, d);
}

// The rectangle that reaches size.x from the middle of its back edge along the direction, and is size.y wide.
template <class Vector>
Corners<Vector> TurnedRect(Vector back, Vector direction, Vector size) {
  const Vector along = direction.Normalized();
  const Vector side = Vector{-along.y, along.x} * (size.y / 2);
  return {back - side, back + side, back - side + along * size.x, back + side + along * size.x};
}

template <class Vector>
Corners<Vector> UprightRect(Vector minimum, Vector maximum) {
  return {minimum, Vector{minimum.x, maximum.y}, Vector{maximum.x, minimum.y}, maximum};
}

template <class Vector>
bool IsBoxIntersect(const Corners<Vector>& one, const Corners<Vector>& other) {
  if (IsBoxContain(one, other) || IsBoxContain(other, one)) return true;
  constexpr std::array<std::array<int, 2>, 4> kEdges{{{0, 1}, {0, 2}, {1, 3}, {3, 2}}};
  for (const auto& [a, b] : kEdges) {
    for (const auto& [c, d] : kEdges) {
      if (IsLineCrossLine(one[a], one[b], other[c], other[d])) return true;
    }
  }
  return false;
}
