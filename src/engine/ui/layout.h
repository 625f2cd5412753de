#pragma once
#include "engine/component.h"

// Layouts place the children of their object; inactive ones are passed over. They run once a frame before drawing, and
// at once where RebuildLayout is called.

struct Margins {
  float left = 0, bottom = 0, right = 0, top = 0;
};

class LayoutGroup : public Component {
 public:
  Margins padding;
  Vec2f spacing;
  Vec2f alignment{0, 1};  // of the children in what is left over: {0, 1} is the upper left corner

  virtual Vec2f PreferredSize(float width) const = 0;
  virtual void Arrange() = 0;
  void Describe(Fields& fields) override;
};

// Children side by side or one below the other. Those that stretch share what is left over.
class LineLayout final : public LayoutGroup {
 public:
  bool vertical = false;
  bool fill = true;  // children take up the whole breadth of the line

  Vec2f PreferredSize(float width) const override;
  void Arrange() override;
  void Describe(Fields& fields) override;
};

// Cells of one size, row by row.
class GridLayout final : public LayoutGroup {
 public:
  Vec2f cell{100, 100};
  int columns = 0;  // 0: as many as fit

  Vec2f PreferredSize(float width) const override;
  void Arrange() override;
  void Describe(Fields& fields) override;

 private:
  int Columns(float width) const;
};

// What an object asks of the layout around it, in place of what its content would.
class LayoutSize final : public Component {
 public:
  float width = -1, height = -1;  // negative: the content's
  float stretch = 0;              // share of what is left over in a line
  bool ignore = false;            // it stands where it stands

  void Describe(Fields& fields) override;
};

// Gives its object the size of its content: of a layout, text or image.
class FitContent final : public Component {
 public:
  bool width = false, height = true;

  void Describe(Fields& fields) override;
};

// What an object asks for; a width of 0 has no limit.
Vec2f PreferredSize(const Object& object, float width);

// Everything below the object has its final place and size on return.
void RebuildLayout(Object& object);
