#include "ui/framework/lists.h"

#include "engine/ui/kit.h"

Object& AddCellObject(Object& row, Vec2f size, std::string_view card) {
  Object& cell = card.empty() ? row.NewChild("Cell") : Kit::AddImage(row, "Cell", card);
  cell.area.size = size;
  return cell;
}

void StackWidgets(Object& row) {
  LineLayout& layout = row.Add<LineLayout>();
  layout.vertical = true;
  layout.padding = {16, 10, 16, 10};
  layout.spacing = {0, 4};
}

void BelowRows::OnLateFrame() {
  constexpr float kHalfLine = 34;  // of that word, and a gap
  const ListWidget& list = *GetObject().Parent()->Get<ListWidget>();
  const float room = list.GetObject().Size().y, height = GetObject().area.size.y;
  const float rows = list.RowCount() > 0 ? list.content->Size().y : room / 2 + kHalfLine;
  GetObject().area.position.y = -std::min(rows, room - height) - height / 2;
}

void ScrollMoveChangedBg::OnLateFrame() {
  if (!tabScrollRect || !pathScrollBg) return;
  pathScrollBg->area.position = {tabScrollRect->NormalizedPosition().x * bgRule * bgmoveRange, 0};
}

void ScrollMoveChangedBg::Describe(Fields& fields) {
  fields("tabScrollRect", tabScrollRect)("pathScrollBg", pathScrollBg)("bgmoveRange", bgmoveRange)("bgRule", bgRule);
}

REGISTER_COMPONENT(GridRow);
REGISTER_COMPONENT(BelowRows);
REGISTER_COMPONENT(ScrollMoveChangedBg);
