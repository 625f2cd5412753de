#include "ui/weapon/rune_table.h"

#include <algorithm>
#include <cmath>

#include "config/tables/runelist.h"
#include "engine/app.h"
#include "engine/ui/interface.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/framework/reward_light.h"

namespace {
constexpr int kBagColumns = 6;

Area CellArea(RuneCell place, float cell) {
  return Area::At({0, 1}, {static_cast<float>(place.x) * cell, -static_cast<float>(place.y) * cell}, {cell, cell});
}
std::string NameOf(RuneCell cell) { return Format("{0},{1}", cell.x, cell.y); }
}  // namespace

// ----- RunePiece

void RunePiece::Show(int rune, float cell) {
  GetObject().DestroyChildren();
  const auto row = GetConfigDic<RunelistData>().Find(rune);
  if (!row) return;
  for (std::size_t i = 0; i < ShapeOf(rune).size(); ++i) {
    Kit::AddImage(GetObject(), "stone").Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(row->icon);
  }
  Resize(rune, cell);
}

void RunePiece::Resize(int rune, float cell) {
  std::size_t i = 0;
  for (const RuneCell offset : ShapeOf(rune)) GetObject().Children()[i++]->area = CellArea(offset, cell);
}

bool RunePiece::Takes(PointerEvent::Kind kind) const {
  using enum PointerEvent::Kind;
  return onPointer && (kind == Click || kind == BeginDrag || kind == Drag || kind == EndDrag);
}
REGISTER_COMPONENT(RunePiece);

// ----- RuneTable

float RuneTable::CellSize() const {
  return board.GetObject().Size().x / static_cast<float>(std::max(1, cells_.Width()));
}

Object& RuneTable::Layer(std::string_view name) {
  Weak<Object> layer = board.GetObject().Find(name);
  if (!layer) {
    layer = &board.GetObject().NewChild(name);
    layer->area = Area::Fill();
  }
  layer->DestroyChildren();
  return *layer;
}

RunePiece& RuneTable::AddPiece(Object& parent, std::uint64_t id, int rune, float cell, RuneCell place) {
  Object& object = parent.NewChild(std::to_string(rune));
  object.area = CellArea(place, cell);
  RunePiece& piece = object.Add<RunePiece>();
  piece.Show(rune, cell);
  piece.onPointer = [this, id, rune](const PointerEvent& event) { OnPiece(id, rune, event); };
  pieces_[id] = &object;
  return piece;
}

void RuneTable::Show(const RuneBoard& cells, std::vector<Placed> placed, int most) {
  cells_ = cells;
  placed_ = std::move(placed);
  most_ = most;
  pieces_.clear();
  drag.GetObject().DestroyChildren();
  ShowCells(most);
  Layer("marks");
  Object& runes = Layer("runes");
  for (const Placed& rune : placed_) {
    cells_.Put(ShapeOf(rune.rune), rune.cell);
    AddPiece(runes, rune.id, rune.rune, CellSize(), rune.cell);
  }
  ShowBag();
}

void RuneTable::ShowCells(int most) {
  Object& layer = Layer("cells");
  for (int y = 0; y < cells_.Height(); ++y) {
    for (int x = 0; x < cells_.Width(); ++x) {
      const RuneCell cell{x, y};
      const bool isOpen = cells_.At(cell) != RuneBoard::kClosed;
      Kit::AddDrawing(layer, "cell", isOpen ? "RuneIcon|cellOpen" : "RuneIcon|cellClosed", CellArea(cell, CellSize()));
      if (!cells_.CanOpen(cell, most)) continue;
      Object& add = Kit::AddImage(layer, NameOf(cell), "RuneIcon|cellAdd");
      add.area = CellArea(cell, CellSize());
      add.Add<ClickListener>().onClick = [this, cell](const PointerEvent&) { onOpen(cell); };
    }
  }
}

void RuneTable::ShowBag() {
  std::vector<const WeaponRuneData*> spare;
  std::vector<RuneShape> shapes;
  for (const WeaponRuneData& rune : UserInfoManager::Instance().playerInfo.ownWeaponRuneList) {
    const bool isHere = std::ranges::find(placed_, rune.dataId, &Placed::id) != placed_.end();
    if (rune.weaponPos >= 1 || isHere || !GetConfigDic<RunelistData>().Find(rune.tplId)) continue;
    spare.push_back(&rune);
    shapes.push_back(ShapeOf(rune.tplId));
  }
  nothing.Show(spare.empty());
  Object& content = *bag->content;
  content.DestroyChildren();
  const float cell = content.Size().x / kBagColumns;
  const std::vector<RuneCell> places = PackRunes(shapes, kBagColumns);
  int rows = 0;
  for (std::size_t i = 0; i < spare.size(); ++i) {
    AddPiece(content, spare[i]->dataId, spare[i]->tplId, cell, places[i]);
    for (const RuneCell offset : shapes[i]) rows = std::max(rows, places[i].y + offset.y + 1);
  }
  content.SetSize({content.Size().x, static_cast<float>(rows) * cell});
}

void RuneTable::Flash(std::uint64_t rune) {
  if (const auto piece = pieces_.find(rune); piece != pieces_.end() && piece->second) PopIn(*piece->second);
}

// ----- Dragging: the finger holds the first stone

RuneCell RuneTable::CellAt(Vec2f screen) const {
  const Object& object = board.GetObject();
  const Vec2f place = Interface::ScreenToLocal(object, screen);
  const Rect area = object.Rectangle();
  return {static_cast<int>(std::floor((place.x - area.Min().x) / CellSize())),
          static_cast<int>(std::floor((area.Max().y - place.y) / CellSize()))};
}

void RuneTable::OnPiece(std::uint64_t id, int rune, const PointerEvent& event) {
  const RuneShape shape = ShapeOf(rune);
  switch (event.kind) {
    case PointerEvent::Click:
      if (event.dragging) return;
      return OpenScreen(ViewType::RuneInfoPopView, rune);
    case PointerEvent::BeginDrag:
      return BeginDrag(id, rune);
    case PointerEvent::Drag: {
      const Vec2f place = Interface::ScreenToLocal(drag.GetObject(), event.position);
      const Vec2f corner{drag.GetObject().Rectangle().Min().x, drag.GetObject().Rectangle().Max().y};
      pieces_.at(id)->area.position = place - corner - Vec2f{CellSize() / 2, -CellSize() / 2};
      return Mark(shape, CellAt(event.position));
    }
    case PointerEvent::EndDrag:
      return Drop(id, shape, CellAt(event.position));
    default:
      return;
  }
}

void RuneTable::BeginDrag(std::uint64_t id, int rune) {
  Object& object = *pieces_.at(id);
  object.SetParent(&drag.GetObject());
  object.area = CellArea({}, CellSize());
  object.Get<RunePiece>()->Resize(rune, CellSize());
  const auto placed = std::ranges::find(placed_, id, &Placed::id);
  if (placed != placed_.end()) cells_.Put(ShapeOf(rune), placed->cell, RuneBoard::kFree);
}

void RuneTable::Mark(const RuneShape& shape, RuneCell first) {
  Object& marks = Layer("marks");
  for (const RuneCell offset : shape) {
    const RuneCell cell = first + offset;
    if (cells_.At(cell) != RuneBoard::kFree) continue;
    Kit::AddDrawing(marks, "mark", "RuneIcon|cellFree", CellArea(cell, CellSize()));
  }
}

// A rune that doesn't fit goes back into the bag.
void RuneTable::Drop(std::uint64_t id, const RuneShape& shape, RuneCell cell) {
  Layer("marks");
  const auto placed = std::ranges::find(placed_, id, &Placed::id);
  const bool isPlaced = placed != placed_.end();
  const bool isNew = !isPlaced || placed->cell != cell;
  if (cells_.Fits(shape, cell) && isNew) return onPut(id, cell);
  if (!cells_.Fits(shape, cell) && isPlaced) return onTakeOff(id);
  RuneBoard cells = cells_;
  for (const Placed& rune : placed_) cells.Put(ShapeOf(rune.rune), rune.cell, RuneBoard::kFree);
  Show(cells, placed_, most_);
}
REGISTER_COMPONENT(RuneTable);
