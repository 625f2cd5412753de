#pragma once
#include <algorithm>
#include <functional>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/app.h"
#include "engine/ui/layout.h"
#include "engine/ui/widgets.h"

// Long lists for what RowList doesn't do: several cells in a row, and rows as high as their content.

// A row of a GridList: its cells are its children.
class GridRow final : public Component {
 public:
  static constexpr bool kHasCard = false;
};

// Keeps a text that lies in a list right below its rows, or below the word that there are none.
class BelowRows final : public Component {
 public:
  void OnLateFrame() override;
};

Object& AddCellObject(Object& row, Vec2f size, std::string_view card);

// How a cell is made that the data has no template for. It stands on the drawing that its class names, if any:
//
//   static constexpr std::string_view kCard = "glass";
template <class Cell>
Cell& AddCell(Object& row, Vec2f size) {
  std::string_view card;
  if constexpr (requires { Cell::kCard; }) card = Cell::kCard;
  return AddCellObject(row, size, card).template Add<Cell>();
}

// Cells of one class and size, as many side by side as fit: a bag, a page of rewards. The template can have a cell as
// "Row/Cell" of the list.
//
//   GridList<PropsItem> bag{*this, "bag"};
//   bag.Show(count, [this](PropsItem& cell, int i) { cell.SetData({.item = items_[i]}); });
template <class Cell>
class GridList : public RowList<GridRow> {
 public:
  GridList(Widgets& owner, std::string_view name, Vec2f cell = {150, 150}, float gap = 16)
      : RowList(owner, name, cell.y), cell_(cell), gap_(gap) {}

  using Widget::Show;
  void Show(int count, std::function<void(Cell&, int)> fill, float position = 0) {
    count_ = count;
    FillRoom();
    RowList::Show(
        Rows(), [this, fill = std::move(fill)](GridRow& row, int i) { FillRow(row.GetObject(), i, fill); }, position);
  }
  void Renew(int count, std::function<void(Cell&, int)> fill) {
    count_ = count;
    FillRoom();
    RowList::Renew(Rows(), [this, fill = std::move(fill)](GridRow& row, int i) { FillRow(row.GetObject(), i, fill); });
  }

  bool centred = false;  // a short line stands in the middle, as rewards do
  float growth = 0;      // few cells grow up to so much to fill the list, and stand in its middle

  int Columns() const {
    return columns_ ? columns_ : std::max(1, int((GetObject().Size().x - gap_) / (cell_.x + gap_)));
  }
  // Of the first column, from the middle.
  float LeftEdge() const { return (gap_ - float(Columns()) * (cell_.x + gap_)) / 2; }

 private:
  int Rows() const { return RowsOf(Columns()); }
  int RowsOf(int columns) const { return (count_ + columns - 1) / columns; }
  float RowSize(ListWidget&, int) override { return cell_.y * scale_; }

  // The size at which the cells are largest, and how many then stand side by side.
  void FillRoom() {
    constexpr float kWorth = 1.1f;  // fewer columns have to make them that much larger
    if (growth == 0) return;
    ListWidget& list = **this;
    const Vec2f room = GetObject().Size() - Vec2f{gap_, 2 * list.marginSide};
    columns_ = 0;
    scale_ = 1;
    for (int columns = std::min(Columns(), count_); columns > 0; --columns) {
      const Vec2f taken{float(columns) * (cell_.x + gap_), float(RowsOf(columns)) * (cell_.y + list.spacing)};
      const float fits = std::min({growth, room.x / taken.x, room.y / taken.y});
      if (fits < scale_ * (columns_ ? kWorth : 1)) continue;
      columns_ = columns;
      scale_ = fits;
    }
    const float rows = float(Rows()) * (cell_.y * scale_ + list.spacing) - list.spacing;
    list.marginStart = list.marginEnd = std::max((GetObject().Size().y - rows) / 2, list.marginSide);
  }

  void FillRow(Object& row, int index, const std::function<void(Cell&, int)>& fill) {
    const int columns = Columns(), first = index * columns;
    row.scale = {scale_, scale_, 1};
    for (int i = 0; i < std::max(columns, int(row.Children().size())); ++i) {
      const bool isThere = i < columns && first + i < count_;
      if (isThere && i == int(row.Children().size())) NewCell(row);
      if (i == int(row.Children().size())) return;
      Object& cell = *row.Children()[i];
      cell.SetActive(isThere);
      const int inLine = centred || growth > 0 ? std::min(columns, count_ - first) : columns;
      const float step = cell_.x + gap_, left = (gap_ - float(inLine) * step) / 2;  // from the middle of the row
      const float rise = cell_.y * (scale_ - 1) / 2;  // rows grow downwards from their upper edge
      cell.area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0, 0.5f}, {left + float(i) * step, rise}, cell_};
      if (isThere) fill(*cell.Get<Cell>(), first + i);
    }
  }

  void NewCell(Object& row) {
    const std::vector<Object*> ofData = Template().Children();
    if (ofData.empty()) {
      AddCell<Cell>(row, cell_);
    } else {
      row.GetApp().scenes.Copy(*ofData.front(), &row);
    }
  }

  int count_ = 0, columns_ = 0;  // 0: as many as fit
  Vec2f cell_;
  float gap_, scale_ = 1;
};

void StackWidgets(Object& row);  // from now on

// Rows as high as what they show: chat lines, long texts. The widgets of a row that the data has no template for stand
// one below the other. Each row is measured once.
template <class Row>
class MeasuredList : public RowList<Row> {
 public:
  using RowList<Row>::RowList;

  using Widget::Show;
  void Show(int count, std::function<void(Row&, int)> fill, float position = 0) {
    heights_.clear();
    RowList<Row>::Show(count, std::move(fill), position);
  }
  // Rows before `firstChanged` are as high as they were.
  void Renew(int count, std::function<void(Row&, int)> fill, int firstChanged = 0) {
    const float width = this->GetObject().Size().x;
    if (std::exchange(width_, width) != width) firstChanged = 0;
    heights_.resize(std::min(heights_.size(), std::size_t(firstChanged)));
    RowList<Row>::Renew(count, std::move(fill));
  }

 protected:
  float RowSize(ListWidget& list, int row) override {
    while (int(heights_.size()) <= row) heights_.push_back(Measure(list, int(heights_.size())));
    return heights_[row];
  }

 private:
  float Measure(ListWidget& list, int row) {
    if (!measured_) {
      Object& rowTemplate = this->Template();
      if (!rowTemplate.template Get<LayoutGroup>()) StackWidgets(rowTemplate);
      measured_ = &list.GetApp().scenes.Copy(rowTemplate, list.content.get());
    }
    measured_->SetActive(true);
    this->Fill(*measured_, row);
    const float height = PreferredSize(*measured_, measured_->Size().x).y;
    measured_->SetActive(false);
    return height;
  }

  std::vector<float> heights_;
  float width_ = 0;  // of the list, as they were measured
  Weak<Object> measured_;
};

// A background that moves along with a list that scrolls sideways, but more slowly or faster, which gives depth.
class ScrollMoveChangedBg final : public Component {
 public:
  Weak<ScrollWidget> tabScrollRect;
  Weak<Object> pathScrollBg;
  float bgmoveRange = 0, bgRule = 10;  // their product is the way, in units, from one end of the list to the other

  void OnLateFrame() override;
  void Describe(Fields& fields) override;
};
