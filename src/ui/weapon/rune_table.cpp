#include "ui/weapon/rune_table.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "config/tables/item.h"
#include "config/tables/runelist.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/runeinfopopview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/interface.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/rewards/reward_light.h"

namespace {
Area CellArea(RuneCell place, float cell) {
  return Area::At({0, 1}, {static_cast<float>(place.x) * cell, -static_cast<float>(place.y) * cell}, {cell, cell});
}
std::string NameOf(RuneCell cell) { return Format("{0},{1}", cell.x, cell.y); }
}  // namespace

// ----- RunePiece

void RunePiece::Show(int rune, float cell) {
  constexpr float kGap = 0.03f, kLine = 0.05f;  // of a cell: to the next rune, and around this one
  GetObject().DestroyChildren();
  const auto row = GetConfigDic<RunelistData>().Find(rune);
  if (!row) return;
  const RuneShape shape = ShapeOf(rune);
  // Stones of one rune touch each other.
  const auto areaOf = [&](RuneCell stone, float margin) {
    const auto inset = [&](int x, int y) {
      return std::ranges::find(shape, stone + RuneCell{x, y}) == shape.end() ? margin * cell : 0.f;
    };
    const float left = inset(-1, 0), right = inset(1, 0), top = inset(0, -1), bottom = inset(0, 1);
    return Area::At({0, 1}, {static_cast<float>(stone.x) * cell + left, -static_cast<float>(stone.y) * cell - top},
                    {cell - left - right, cell - top - bottom});
  };
  for (const RuneCell stone : shape) {
    Kit::AddDrawing(GetObject(), "line", "white", areaOf(stone, kGap), Color::Hex(0xe9eefc));
  }
  for (const RuneCell stone : shape) {
    Object& image = Kit::AddImage(GetObject(), "stone");
    image.area = areaOf(stone, kGap + kLine);
    image.Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(row->icon);
  }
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
  std::vector<Placed> spare = Spare(placed);
  Content content{cells, std::move(placed), most, std::move(spare)};
  if (held_ == Held::Rune || shown_ == content) return;
  shown_ = std::move(content);
  cells_ = cells;
  pieces_.clear();
  drag.GetObject().DestroyChildren();
  ShowCells(most);
  Layer("marks");
  Object& runes = Layer("runes");
  for (const Placed& rune : shown_->placed) {
    cells_.Put(ShapeOf(rune.rune), rune.cell);
    AddPiece(runes, rune.id, rune.rune, CellSize(), rune.cell);
  }
  ShowBag();
  const auto flashed = pieces_.find(std::exchange(flashed_, 0));
  if (flashed != pieces_.end()) PopIn(*flashed->second);
}

// The runes that lie on no board, equal ones side by side.
std::vector<RuneTable::Placed> RuneTable::Spare(const std::vector<Placed>& placed) {
  std::vector<Placed> spare;
  for (const WeaponRuneData& rune : User().playerInfo.ownWeaponRuneList) {
    const bool isHere = std::ranges::find(placed, rune.dataId, &Placed::id) != placed.end();
    if (rune.weaponPos >= 1 || isHere || !GetConfigDic<RunelistData>().Find(rune.tplId)) continue;
    spare.push_back({rune.dataId, rune.tplId, {}});
  }
  std::ranges::stable_sort(spare, {}, &Placed::rune);
  return spare;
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

// Equal runes are one heap, of which the first can be taken.
void RuneTable::ShowBag() {
  constexpr int kColumns = 2;
  constexpr float kHeight = 250, kGap = 12, kStone = 62, kMiddle = 112;  // of the stones, below the card's upper edge
  nothing.Show(shown_->spare.empty());
  Object& content = *bag->content;
  content.DestroyChildren();
  const float width = content.Size().x / kColumns;
  int heaps = 0;
  for (auto rune = shown_->spare.begin(), next = rune; rune != shown_->spare.end(); rune = next, ++heaps) {
    next = std::find_if(rune, shown_->spare.end(), [&](const Placed& other) { return other.rune != rune->rune; });
    const Vec2f corner{static_cast<float>(heaps % kColumns) * width, -static_cast<float>(heaps / kColumns) * kHeight};
    Object& card = Kit::AddDrawing(content, "heap", "Page|slot",
                                   Area::At({0, 1}, corner + Vec2f{kGap / 2, 0}, {width - kGap, kHeight - kGap}));
    const std::string_view name = ConfigUtility::GetItemData(rune->rune)->nameTextPath;
    Kit::AddText(card, "name", Utility::GetLangValueByLine(name), Kit::kSmallText).area =
        Area::At({0.5f, 0}, {0, 10}, {width - 3 * kGap, 44});
    if (next - rune > 1) {
      Kit::AddText(card, "count", std::to_string(next - rune), Kit::kText, Kit::kAccent).area =
          Area::At({1, 1}, {-8, -8}, {64, 44});
    }
    const RuneShape shape = ShapeOf(rune->rune);
    if (shape.empty()) continue;
    const auto [left, right] = std::ranges::minmax(shape, {}, &RuneCell::x);
    const int lowest = std::ranges::max(shape, {}, &RuneCell::y).y;
    const Vec2f middle{static_cast<float>(left.x + right.x + 1) / 2, -static_cast<float>(lowest + 1) / 2};
    AddPiece(content, rune->id, rune->rune, kStone, {}).GetObject().area.position =
        corner + Vec2f{width / 2, -kMiddle} - middle * kStone;
  }
  content.SetSize({content.Size().x, static_cast<float>((heaps + kColumns - 1) / kColumns) * kHeight});
}

// ----- Dragging: along the list it moves the list, out of it it lifts the rune

void RuneTable::OnPiece(std::uint64_t id, int rune, const PointerEvent& event) {
  if (event.kind == PointerEvent::Click) {
    if (!event.dragging) OpenScreen(Screens::RuneInfoPopView{.rune = rune});
    return;
  }
  if (event.kind != PointerEvent::BeginDrag && held_ == Held::Nothing) return;  // the page has closed meanwhile
  Object& piece = *pieces_.at(id);
  if (event.kind == PointerEvent::BeginDrag) {
    const Vec2f way = event.position - event.pressPosition;
    const bool isAlong = piece.IsBelow(*bag->content) && std::abs(way.y) > std::abs(way.x);
    held_ = isAlong ? Held::List : Held::Rune;
    if (!isAlong) BeginDrag(id, rune);
  }
  if (held_ == Held::List) {
    bag->OnPointer(event);
    if (event.kind == PointerEvent::EndDrag) held_ = Held::Nothing;
    return;
  }
  const RuneShape shape = ShapeOf(rune);
  MoveTo(piece, shape, event.position);
  event.kind == PointerEvent::EndDrag ? Drop(id, shape, CellBelow(piece)) : Mark(shape, CellBelow(piece));
}

void RuneTable::BeginDrag(std::uint64_t id, int rune) {
  Object& object = *pieces_.at(id);
  object.SetParent(&drag.GetObject());
  object.area = CellArea({}, CellSize());
  object.Get<RunePiece>()->Show(rune, CellSize());
  const auto placed = std::ranges::find(shown_->placed, id, &Placed::id);
  if (placed != shown_->placed.end()) cells_.Put(ShapeOf(rune), placed->cell, RuneBoard::kFree);
}

// It floats above the finger, which would hide it.
void RuneTable::MoveTo(Object& piece, const RuneShape& shape, Vec2f finger) {
  constexpr float kAbove = 0.7f;  // cells between the finger and the middle of the lowest stone
  const auto lowest = static_cast<float>(std::ranges::max(shape, {}, &RuneCell::y).y);
  const Rect area = drag.GetObject().Rectangle();
  const Vec2f place = Interface::ScreenToLocal(drag.GetObject(), finger) - Vec2f{area.Min().x, area.Max().y};
  piece.area.position = place + Vec2f{-0.5f, 0.5f + lowest + kAbove} * CellSize();
}

// Where the middle of its first stone is seen.
RuneCell RuneTable::CellBelow(const Object& piece) const {
  const Object& object = board.GetObject();
  const Vec2f place = Interface::ScreenToLocal(object, Interface::LocalToScreen(piece, piece.Rectangle().Center()));
  const Rect area = object.Rectangle();
  return {static_cast<int>(std::floor((place.x - area.Min().x) / CellSize())),
          static_cast<int>(std::floor((area.Max().y - place.y) / CellSize()))};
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
  held_ = Held::Nothing;
  Layer("marks");
  const std::vector<Placed> before = std::exchange(shown_, std::nullopt)->placed;
  const auto placed = std::ranges::find(before, id, &Placed::id);
  const bool isPlaced = placed != before.end(), fits = cells_.Fits(shape, cell);
  if (fits && !(isPlaced && placed->cell == cell)) return onPut(id, cell);
  const bool isOnTable =
      std::ranges::any_of(shape, [&](RuneCell stone) { return cells_.At(cell + stone) == RuneBoard::kFree; });
  if (!fits && isOnTable) ScreenManager::Instance().ShowTip(Lang::HeroInfo::RuneNeedsRoom.Get());
  isPlaced && !fits ? onTakeOff(id) : onBack();
}
REGISTER_COMPONENT(RuneTable);
