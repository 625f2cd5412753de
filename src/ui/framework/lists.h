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
    RowList::Show(
        Rows(), [this, fill = std::move(fill)](GridRow& row, int i) { FillRow(row.GetObject(), i, fill); }, position);
  }
  void Renew(int count, std::function<void(Cell&, int)> fill) {
    count_ = count;
    RowList::Renew(Rows(), [this, fill = std::move(fill)](GridRow& row, int i) { FillRow(row.GetObject(), i, fill); });
  }

  bool centred = false;  // a short line stands in the middle, as rewards do

  int Columns() const { return std::max(1, int((GetObject().Size().x - gap_) / (cell_.x + gap_))); }

 private:
  int Rows() const { return (count_ + Columns() - 1) / Columns(); }

  void FillRow(Object& row, int index, const std::function<void(Cell&, int)>& fill) {
    const int columns = Columns(), first = index * columns;
    for (int i = 0; i < columns; ++i) {
      const bool isThere = first + i < count_;
      if (isThere && i == int(row.Children().size())) NewCell(row);
      if (i == int(row.Children().size())) return;
      Object& cell = *row.Children()[i];
      cell.SetActive(isThere);
      const int inLine = centred ? std::min(columns, count_ - first) : columns;
      const float step = cell_.x + gap_, left = (gap_ - float(inLine) * step) / 2;  // from the middle of the row
      cell.area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0, 0.5f}, {left + float(i) * step, 0}, cell_};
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

  int count_ = 0;
  Vec2f cell_;
  float gap_;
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
