#include "engine/ui/layout.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/graphics.h"

REGISTER_COMPONENT(LineLayout);
REGISTER_COMPONENT(GridLayout);
REGISTER_COMPONENT(LayoutSize);
REGISTER_COMPONENT(FitContent);

void DescribeFields(Fields& fields, Margins& margins) {
  fields("left", margins.left)("bottom", margins.bottom)("right", margins.right)("top", margins.top);
}
void LayoutGroup::Describe(Fields& fields) { fields("padding", padding)("spacing", spacing)("alignment", alignment); }
void LineLayout::Describe(Fields& fields) {
  LayoutGroup::Describe(fields);
  fields("vertical", vertical)("fill", fill);
}
void GridLayout::Describe(Fields& fields) {
  LayoutGroup::Describe(fields);
  fields("cell", cell)("columns", columns);
}
void LayoutSize::Describe(Fields& fields) {
  fields("width", width)("height", height)("stretch", stretch)("ignore", ignore);
}
void FitContent::Describe(Fields& fields) { fields("width", width)("height", height); }

namespace {
// A line goes along one axis; across is the other.
float& Along(Vec2f& v, bool vertical) { return vertical ? v.y : v.x; }
float Along(const Vec2f& v, bool vertical) { return vertical ? v.y : v.x; }

std::vector<Object*> ChildrenInLayout(const Object& object) {
  std::vector<Object*> children = object.Children();
  std::erase_if(children, [](const Object* child) {
    const Weak<LayoutSize> size = child->Get<LayoutSize>();
    return !child->ActiveSelf() || (size && size->ignore);
  });
  return children;
}

// Puts a child into a box given from the parent's upper left corner, y downwards.
void Put(Object& child, Vec2f corner, Vec2f size) {
  child.area.anchorMin = child.area.anchorMax = {0, 1};
  child.area.size = size;
  child.area.position = {corner.x + child.area.pivot.x * size.x, -corner.y - (1 - child.area.pivot.y) * size.y};
}

float Stretch(const Object& child) {
  const Weak<LayoutSize> size = child.Get<LayoutSize>();
  return size ? size->stretch : 0;
}
}  // namespace

Vec2f PreferredSize(const Object& object, float width) {
  const Weak<LayoutSize> own = object.Get<LayoutSize>();
  if (own && own->width >= 0) width = own->width;
  Vec2f size = object.Size();
  if (const Weak<LayoutGroup> group = object.Get<LayoutGroup>()) {
    size = group->PreferredSize(width);
  } else if (const Weak<TextWidget> text = object.Get<TextWidget>()) {
    size = text->PreferredSize(width);
  } else if (const Weak<FitContent> fit = object.Get<FitContent>()) {
    const Weak<Graphic> graphic = object.Get<Graphic>();
    if (graphic) size = graphic->PreferredSize(width);
  }
  if (own && own->width >= 0) size.x = own->width;
  if (own && own->height >= 0) size.y = own->height;
  return size;
}

Vec2f LineLayout::PreferredSize(float width) const {
  const float inner = width > 0 ? std::max(1.0f, width - padding.left - padding.right) : 0;
  Vec2f total{};
  const std::vector<Object*> children = ChildrenInLayout(GetObject());
  for (const Object* child : children) {
    const Vec2f size = ::PreferredSize(*child, vertical ? inner : 0);
    Along(total, vertical) += Along(size, vertical);
    Along(total, !vertical) = std::max(Along(total, !vertical), Along(size, !vertical));
  }
  if (!children.empty()) Along(total, vertical) += Along(spacing, vertical) * float(children.size() - 1);
  return total + Vec2f{padding.left + padding.right, padding.top + padding.bottom};
}

void LineLayout::Arrange() {
  const std::vector<Object*> children = ChildrenInLayout(GetObject());
  if (children.empty()) return;
  const Vec2f room = GetObject().Size() - Vec2f{padding.left + padding.right, padding.top + padding.bottom};
  const float breadth = Along(room, !vertical);

  std::vector<Vec2f> sizes;
  float left = Along(room, vertical) - Along(spacing, vertical) * float(children.size() - 1), stretch = 0;
  for (const Object* child : children) {
    sizes.push_back(::PreferredSize(*child, vertical && fill ? room.x : 0));
    left -= Along(sizes.back(), vertical);
    stretch += Stretch(*child);
  }
  // Upwards on a canvas is backwards in reading order.
  const float start = vertical ? 1 - alignment.y : alignment.x, across = vertical ? alignment.x : 1 - alignment.y;
  float at = stretch > 0 ? 0 : std::max(0.0f, left) * start;
  for (size_t i = 0; i < children.size(); ++i) {
    Vec2f size = sizes[i], corner{padding.left, padding.top};
    if (stretch > 0 && left > 0) Along(size, vertical) += left * Stretch(*children[i]) / stretch;
    if (fill) Along(size, !vertical) = breadth;
    Along(corner, vertical) += at;
    Along(corner, !vertical) += (breadth - Along(size, !vertical)) * across;
    Put(*children[i], corner, size);
    at += Along(size, vertical) + Along(spacing, vertical);
  }
}

int GridLayout::Columns(float width) const {
  if (columns > 0) return columns;
  const float room = width - padding.left - padding.right + spacing.x;
  return std::max(1, int((room + 0.01f) / std::max(1.0f, cell.x + spacing.x)));
}

Vec2f GridLayout::PreferredSize(float width) const {
  const int count = int(ChildrenInLayout(GetObject()).size());
  const int across = std::min(Columns(width > 0 ? width : GetObject().Size().x), std::max(1, count));
  const int down = (count + across - 1) / across;
  const auto length = [](int cells, float size, float gap) {
    return cells > 0 ? float(cells) * (size + gap) - gap : 0;
  };
  return {length(across, cell.x, spacing.x) + padding.left + padding.right,
          length(down, cell.y, spacing.y) + padding.top + padding.bottom};
}

void GridLayout::Arrange() {
  const std::vector<Object*> children = ChildrenInLayout(GetObject());
  const Vec2f room = GetObject().Size();
  const int across = Columns(room.x);
  const Vec2f left = room - PreferredSize(room.x);
  const Vec2f start{padding.left + std::max(0.0f, left.x) * alignment.x,
                    padding.top + std::max(0.0f, left.y) * (1 - alignment.y)};
  for (int i = 0; i < int(children.size()); ++i) {
    Put(*children[i], start + (cell + spacing) * Vec2f{float(i % across), float(i / across)}, cell);
  }
}

void RebuildLayout(Object& object) {
  if (!object.ActiveSelf()) return;
  if (const Weak<FitContent> fit = object.Get<FitContent>()) {
    const Vec2f now = object.Size(), content = PreferredSize(object, fit->width ? 0 : now.x);
    object.SetSize({fit->width ? content.x : now.x, fit->height ? content.y : now.y});
  }
  if (const Weak<LayoutGroup> group = object.Get<LayoutGroup>()) group->Arrange();
  for (Object* child : object.Children()) RebuildLayout(*child);
}
