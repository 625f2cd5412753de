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

void ScrollMoveChangedBg::OnLateFrame() {
  if (!tabScrollRect || !pathScrollBg) return;
  pathScrollBg->area.position = {tabScrollRect->NormalizedPosition().x * bgRule * bgmoveRange, 0};
}

void ScrollMoveChangedBg::Describe(Fields& fields) {
  fields("tabScrollRect", tabScrollRect)("pathScrollBg", pathScrollBg)("bgmoveRange", bgmoveRange)("bgRule", bgRule);
}

REGISTER_COMPONENT(GridRow);
REGISTER_COMPONENT(ScrollMoveChangedBg);
