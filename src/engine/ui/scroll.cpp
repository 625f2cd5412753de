#include "engine/ui/scroll.h"

#include <algorithm>
#include <cmath>

#include "base/guard.h"
#include "engine/app.h"
#include "engine/ui/graphics.h"

REGISTER_COMPONENT(ScrollWidget);
REGISTER_COMPONENT(ListWidget);

namespace {
constexpr float kWheelStep = 120;   // units a notch
constexpr float kGlideLeft = 0.1f;  // share of the speed that is left after a second of gliding
constexpr float kReturnSpeed = 12;  // how fast a content that was pulled too far comes back
constexpr float kSlowest = 8;       // units a second
}  // namespace

Vec2f ScrollWidget::Offset() const {
  const Rect window = GetObject().Rectangle(), inner = content->Rectangle();
  const Vec2f place = content->LocalPosition().Flat();
  return {window.x - (place.x + inner.x), place.y + inner.Max().y - window.Max().y};
}

Vec2f ScrollWidget::Furthest() const {
  const Vec2f left = content->Size() - GetObject().Size();
  return {horizontal ? std::max(0.0f, left.x) : 0, vertical ? std::max(0.0f, left.y) : 0};
}

void ScrollWidget::Move(Vec2f offset) {
  const Vec2f by = offset - Offset();
  const Vec2f allowed{horizontal ? by.x : 0, vertical ? by.y : 0};
  if (allowed == Vec2f{}) return;
  content->area.position += Vec2f{-allowed.x, allowed.y};
  if (onScroll) onScroll(NormalizedPosition());
}

void ScrollWidget::SetOffset(Vec2f offset) {
  const Vec2f end = Furthest();
  Move({std::clamp(offset.x, 0.0f, end.x), std::clamp(offset.y, 0.0f, end.y)});
}

Vec2f ScrollWidget::NormalizedPosition() const {
  const Vec2f end = Furthest(), offset = Offset();
  return {end.x > 0 ? offset.x / end.x : 0, end.y > 0 ? 1 - offset.y / end.y : 1};
}

void ScrollWidget::SetNormalizedPosition(Vec2f position) {
  StopMoving();
  SetOffset(Furthest() * Vec2f{position.x, 1 - position.y});
}

bool ScrollWidget::Takes(PointerEvent::Kind kind) const {
  using enum PointerEvent::Kind;
  return kind == BeginDrag || kind == Drag || kind == EndDrag || kind == Scroll;
}

void ScrollWidget::OnPointer(const PointerEvent& event) {
  if (!content) return;
  const auto toUnits = [&](Vec2f pixels) {
    return Interface::ScreenToLocal(GetObject(), pixels) - Interface::ScreenToLocal(GetObject(), {});
  };
  if (event.kind == PointerEvent::Scroll) {
    StopMoving();
    return SetOffset(Offset() + Vec2f{event.delta.x, -event.delta.y} * kWheelStep);
  }
  dragging_ = event.kind != PointerEvent::EndDrag;
  if (event.kind == PointerEvent::Drag) {
    const Vec2f offset = Offset(), end = Furthest();
    Vec2f by = toUnits(event.delta) * Vec2f{-1, 1};
    // Beyond its ends the content follows the finger half the way.
    if (offset.x < 0 || offset.x > end.x) by.x /= 2;
    if (offset.y < 0 || offset.y > end.y) by.y /= 2;
    Move(offset + by);
    const float seconds = std::max(0.001f, GetApp().clock.realDelta);
    speed_ = Mix(speed_, by / seconds, 0.5f);
  }
  if (event.kind == PointerEvent::BeginDrag) StopMoving();
  if (onDrag) onDrag(event);
}

// They fade in over the first finger's breadth.
void ScrollWidget::ShowMore() {
  constexpr float kWay = 60;
  const Vec2f offset = Offset(), left = Furthest() - offset;
  const auto show = [](const Weak<Object>& shade, float way) {
    if (shade) shade->Get<ImageWidget>()->color.a = std::clamp(way / kWay, 0.0f, 1.0f);
  };
  show(moreBefore, horizontal ? offset.x : offset.y);
  show(moreAfter, horizontal ? left.x : left.y);
}

void ScrollWidget::OnLateFrame() {
  if (content) ShowMore();
  if (GetApp().input.Touches().empty()) dragging_ = false;  // the finger was lifted while the page was closed
  if (!content || dragging_) return;
  const float seconds = GetApp().clock.realDelta;
  const Vec2f offset = Offset(), end = Furthest();
  const Vec2f inside{std::clamp(offset.x, 0.0f, end.x), std::clamp(offset.y, 0.0f, end.y)};
  if (offset != inside) {
    StopMoving();
    const Vec2f way = inside - offset;
    Move(way.Length() < 0.5f ? inside : offset + way * std::min(1.0f, kReturnSpeed * seconds));
  } else if (speed_.Length() > kSlowest) {
    Move(offset + speed_ * seconds);
    speed_ = speed_ * std::pow(kGlideLeft, seconds);
  } else {
    StopMoving();
  }
}

void ScrollWidget::Describe(Fields& fields) {
  fields("content", content)("horizontal", horizontal)("vertical", vertical);
}

// ---------------------------------------------------------------------------------------------------------------------

Object& ListWidget::TakeView(Object& rowTemplate) {
  lastTemplate_ = &rowTemplate;
  const auto found =
      std::ranges::find_if(free_, [&](const Row& row) { return row.view && row.rowTemplate.get() == &rowTemplate; });
  if (found == free_.end()) {
    Object& view = GetApp().scenes.Copy(rowTemplate, content.get());
    view.SetActive(true);
    return view;
  }
  const Weak<Object> view = found->view;
  free_.erase(found);
  view->SetActive(true);
  return *view;
}

void ListWidget::Release(Row& row) {
  if (!row.view) return;
  row.view->SetActive(false);
  free_.push_back(row);
}

void ListWidget::ClearViews() {
  for (Row& row : rows_) Release(row);
  rows_.clear();
}

void ListWidget::Reload(float position) {
  ClearViews();
  isBehind_ = false;
  if (!source_ || !content) return;
  content->area.position = {};
  MeasureRows();
  SetNormalizedPosition({position, 1 - position});
  ShowRows();
}

void ListWidget::Renew() {
  if (!source_ || !content) return;
  if (starts_.empty()) return Reload();
  isBehind_ = GetApp().interface.MayClick(*content);
  if (isBehind_) return;
  MeasureRows();
  for (Row& row : rows_) {
    if (row.index >= RowCount()) Release(row);
  }
  std::erase_if(rows_, [this](const Row& row) { return !row.view || row.index >= RowCount(); });
  for (const Row& row : rows_) {
    PlaceRow(row.index, *row.view);
    source_->FillAgain(*this, row.index, *row.view);
  }
  ShowRows();
}

void ListWidget::MeasureRows() {
  const auto setLength = [this](float length) {
    const Vec2f place = content->area.position;
    content->area = horizontal ? Area{{0, 0}, {0, 1}, {0, 0.5f}, place, {length, 0}}
                               : Area{{0, 1}, {1, 1}, {0.5f, 1}, place, {-2 * marginSide, length}};
  };
  setLength(0);  // rows may be measured in it
  const int count = std::max(0, source_->RowCount(*this));
  starts_.assign(1, 0);
  starts_.reserve(size_t(count) + 1);
  for (int i = 0; i < count; ++i) starts_.push_back(starts_.back() + double(source_->RowSize(*this, i)) + spacing);
  const float rows = float(starts_.back()) - (count > 0 ? spacing : 0), margins = marginStart + marginEnd;
  // Rows that fit in don't scroll for their margins alone.
  const float room = (horizontal ? GetObject().Size().x : GetObject().Size().y) - rows;
  const float shownMargins = room >= 0 ? std::min(room, margins) : margins;
  const double first = margins > 0 ? double(marginStart * shownMargins / margins) : 0;
  for (double& start : starts_) start += first;
  setLength(rows + shownMargins);
}

float ListWidget::ScrollPosition() const { return horizontal ? Offset().x : Offset().y; }

void ListWidget::SetScrollPosition(float position) {
  SetOffset({position, position});
  ShowRows();
}

std::vector<Object*> ListWidget::VisibleRows() const {
  std::vector<Object*> views;
  for (const Row& row : rows_) {
    if (row.view) views.push_back(row.view.get());
  }
  return views;
}

// Keeps the views of rows that stay in sight, gives back the others, then fills the gaps.
void ListWidget::ShowRows() {
  // Components begin when they are first seen, so a hidden list fills its rows when it is back.
  if (!source_ || !content || starts_.empty() || isBehind_ || !GetObject().Active()) return;
  // The window may be endless while rows are measured; as a double it still has an end.
  const Vec2f window = GetObject().Size();
  const double from = ScrollPosition(), until = from + double(horizontal ? window.x : window.y);
  const auto begun = std::ranges::upper_bound(starts_, from), after = std::ranges::lower_bound(starts_, until);
  const int first = std::max(0, int(begun - starts_.begin()) - 1);
  const int last = std::min(RowCount(), int(after - starts_.begin()));

  std::vector<Row> before = std::exchange(rows_, {});
  for (Row& row : before) {
    if (row.index < first || row.index >= last) Release(row);
  }
  std::erase_if(before, [&](const Row& row) { return !row.view || row.index < first || row.index >= last; });
  for (int i = first; i < last; ++i) {
    const auto kept = std::ranges::find(before, i, &Row::index);
    if (kept != before.end()) {
      rows_.push_back(*kept);
      continue;
    }
    Object& view = source_->RowView(*this, i);
    PlaceRow(i, view);
    rows_.push_back({i, &view, lastTemplate_});
  }
}

void ListWidget::PlaceRow(int row, Object& view) const {
  const float start = float(starts_[row]), length = RowLength(row);
  if (horizontal) {
    view.area = {{0, 0}, {0, 1}, {0, 0.5f}, {start, 0}, {length, 0}};
  } else {
    view.area = {{0, 1}, {1, 1}, {0.5f, 1}, {0, -start}, {0, length}};
  }
}

void ListWidget::JumpTo(int row, const Jump& jump) {
  if (row < 0 || row >= RowCount()) return;
  StopMoving();
  const Vec2f window = GetObject().Size(), end = Furthest();
  const float length = RowLength(row) + (jump.useSpacing ? spacing : 0);
  const float target =
      std::clamp(float(starts_[row]) + length * jump.rowOffset - (horizontal ? window.x : window.y) * jump.listOffset,
                 0.0f, horizontal ? end.x : end.y);
  const auto done = jump.onDone;
  if (jump.seconds <= 0) {
    SetScrollPosition(target);
    if (done) done();
    return;
  }
  GetApp().tweens.Play(
      Tween(
          *this, [this] { return ScrollPosition(); }, [this](float at) { SetScrollPosition(at); }, target, jump.seconds)
          .SetEase(Ease::Linear)
          .OnDone([done] {
            if (done) done();
          }));
}

void ListWidget::OnLateFrame() {
  ScrollWidget::OnLateFrame();
  isBehind_ ? Renew() : ShowRows();
}

void ListWidget::Describe(Fields& fields) {
  ScrollWidget::Describe(fields);
  fields("spacing", spacing)("marginStart", marginStart)("marginEnd", marginEnd);
}
