#pragma once
#include <functional>
#include <vector>

#include "engine/tween.h"
#include "engine/ui/pointer.h"

// Shows a part of a content that is larger than its own rectangle. A drag moves it, and it glides on; so do the wheel
// and code. A Mask beside it hides the rest.
class ScrollWidget : public PointerListener {
 public:
  Weak<Object> content;  // moved about; its rectangle says how much there is
  bool horizontal = false, vertical = true;
  Weak<Object> moreBefore, moreAfter;               // shades at the two ends: they tell that more follows there
  std::function<void(Vec2f)> onScroll;              // gets the normalised position
  std::function<void(const PointerEvent&)> onDrag;  // begin, drag and end, when the content has moved

  // {0, 1} shows the upper left corner, {1, 0} the lower right one. What fits in entirely stands at the former.
  Vec2f NormalizedPosition() const;
  void SetNormalizedPosition(Vec2f position);
  void ShowStart() { SetNormalizedPosition({0, 1}); }

  // How far the content has moved left and up, in units.
  Vec2f Offset() const;
  void SetOffset(Vec2f offset);  // clamped
  void StopMoving() { speed_ = {}; }

  bool Takes(PointerEvent::Kind kind) const override;
  void OnPointer(const PointerEvent& event) override;
  void OnLateFrame() override;
  void Describe(Fields& fields) override;

 protected:
  Vec2f Furthest() const;  // offset at which the end shows

 private:
  void Move(Vec2f offset);
  void ShowMore();

  Vec2f speed_;
  bool dragging_ = false;
};

class ListWidget;

// What a list shows. Rows can have different sizes; only those that can be seen have a view.
class ListSource {
 public:
  virtual ~ListSource() = default;
  virtual int RowCount(ListWidget& list) = 0;
  virtual float RowSize(ListWidget& list, int row) = 0;
  virtual Object& RowView(ListWidget& list, int row) = 0;                // one from list.TakeView, filled
  virtual void FillAgain(ListWidget&, int /*row*/, Object& /*view*/) {}  // which stays with its row
};

// A list of any length: views of rows that scroll out of sight are used again.
class ListWidget final : public ScrollWidget {
 public:
  float spacing = 0;
  float marginStart = 0, marginEnd = 0;
  float marginSide = 0;  // of a list that scrolls down

  void SetSource(ListSource* source) { source_ = source; }  // which outlives the list, or is taken back
  Object& TakeView(Object& rowTemplate);                    // a free copy, active

  void Reload(float position = 0);  // 0: from the first row, 1: at the last
  // What the source tells has changed. Position and views stay, and those in sight are filled as they are. Under a
  // finger that may become a tap all waits, or it would hit what has moved there.
  void Renew();
  int RowCount() const { return int(starts_.empty() ? 0 : starts_.size() - 1); }

  struct Jump {
    float listOffset = 0;  // where in the list's rectangle the row shall stand, from 0 (start) to 1 (end)...
    float rowOffset = 0;   // ...and which part of the row
    bool useSpacing = true;
    float seconds = 0;  // 0: at once
    std::function<void()> onDone{};
  };
  void JumpTo(int row, const Jump& jump);
  void JumpTo(int row) { JumpTo(row, Jump()); }

  float ScrollPosition() const;  // units from the start
  void SetScrollPosition(float position);
  std::vector<Object*> VisibleRows() const;  // in their order

  void OnLateFrame() override;
  void Describe(Fields& fields) override;

 private:
  struct Row {
    int index;
    Weak<Object> view, rowTemplate;
  };
  float RowLength(int row) const { return float(starts_[row + 1] - starts_[row]) - spacing; }
  void MeasureRows();
  void ShowRows();
  void PlaceRow(int row, Object& view) const;
  void Release(Row& row);
  void ClearViews();

  ListSource* source_ = nullptr;
  std::vector<double> starts_;  // of each row, and of one more behind the last
  std::vector<Row> rows_;       // that have a view, in their order
  std::vector<Row> free_;
  Weak<Object> lastTemplate_;
  bool isBehind_ = false;  // it waits for a finger
};
