#include "guide/guide_arrow.h"

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "engine/ui/touch_passage.h"
#include "ui/battle/aim_button.h"
#include "ui/framework/view_manager.h"
#include "ui/parts/joystick.h"

REGISTER_COMPONENT(GuideArrow);

Weak<Object> FindByName(App& app, std::string_view path) {
  if (path.empty()) return {};
  const auto isAt = [path](const Object& object) {
    std::string_view rest = path;
    for (const Object* each = &object; each; each = each->Parent().get()) {
      const std::size_t slash = rest.rfind('/');
      if (each->name != rest.substr(slash == rest.npos ? 0 : slash + 1)) return false;
      if (slash == rest.npos) return true;
      rest = rest.substr(0, slash);
    }
    return false;
  };
  for (const Weak<Object>& object : app.scenes.All()) {
    if (object->Active() && isAt(*object)) return object;
  }
  return {};
}

GuideArrow& GuideArrow::Build(Object& parent) {
  Object& touched = Kit::AddImage(parent, "arrow", {}, {1, 1, 1, 0});
  GuideArrow& arrow = touched.Add<GuideArrow>();
  touched.Add<TouchPassage>();
  arrow.ring_ = &Kit::AddDrawing(touched, "ring", "Guide|ring", {});
  arrow.hand_ = &Kit::AddDrawing(touched, "hand", "Ui|hand", {});
  arrow.tips_ = &Kit::AddPanel(touched, "tips", Kit::Panel::Tip);
  arrow.tips_->Get<ImageWidget>()->touchable = false;
  Object& words = Kit::AddText(*arrow.tips_, "words", "", Kit::kText);
  words.area = Area::Fill(20);
  arrow.words_ = words.Get<TextWidget>();
  touched.SetActive(false);
  return arrow;
}

void GuideArrow::Begin(const StepData& step, std::string_view words) {
  path_ = step.arrowData.objPath;
  isFree_ = step.completeType == CompleteType::NOMASK;
  // What the step only speaks of isn't pressed through it.
  Get<ImageWidget>()->touchable = isFree_ || step.completeType == CompleteType::ARROW;
  target_ = {};
  home_.reset();
  align_ = step.align;
  words_->text = words;
  tips_->SetActive(!words.empty() && align_ != GuideAlign::INVALID);
  ring_->SetActive(step.arrowData.mask == ArrowMask::CIRCLE);
  hand_->SetActive(step.arrowData.mask == ArrowMask::RECTANG);
}

void GuideArrow::End() {
  path_.clear();
  GetObject().SetActive(false);
  target_ = {};
}

bool GuideArrow::Follow() {
  if (!target_ || !target_->Active()) target_ = FindByName(GetApp(), path_);
  const Weak<View> page = target_ ? target_->GetInParents<View>() : Weak<View>();
  if (target_ && !home_) home_ = page ? page->viewType() : kNoScreen;
  Get<TouchPassage>()->to = target_;
  // It never comes between a finger and what that has already pressed.
  const bool isTooLate = !GetObject().ActiveSelf() && target_ && IsTouched(*target_);
  const bool isAwaited = page && !page->HasCome();  // else it would mark what is seen there meanwhile
  GetObject().SetActive(target_ && !IsCovered() && !isTooLate && !isAwaited);
  if (target_) LieOn(*target_);
  return bool(target_);
}

bool GuideArrow::IsTouched(const Object& target) const {
  const Rect place = Interface::ScreenRectangle(target);
  return std::ranges::any_of(GetApp().input.Touches(),
                             [&](const Touch& touch) { return place.Contains(touch.position); });
}

bool GuideArrow::IsCovered() const {
  if (!isFree_ || !home_) return false;
  const Weak<ViewManager> views = GetApp().scenes.FindComponent<ViewManager>();
  const ViewType front = views ? views->currentView() : kNoScreen;
  return front != kNoScreen && front != *home_;
}

void GuideArrow::LieOn(const Object& target) {
  const Object& parent = *GetObject().Parent();
  const Rect place = Interface::ScreenRectangle(target);
  const Vec2f corner = Interface::ScreenToLocal(parent, {place.x, place.y});
  const Vec2f other = Interface::ScreenToLocal(parent, {place.x + place.width, place.y + place.height});
  const Vec2f size = other - corner;
  GetObject().area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, (corner + other) * 0.5f, size};

  constexpr float kBeyond = 48, kBeat = 5, kHand = 128;
  const float beat = std::sin(float(GetApp().clock.realTime) * kBeat);
  const float ring = std::max(std::max(size.x, size.y) + kBeyond, RingAroundKey(target)) + 8 * beat;
  ring_->area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, {}, {ring, ring}};
  hand_->area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0, 1}, {12 + 8 * beat, -12 - 8 * beat}, {kHand, kHand}};
  if (tips_->ActiveSelf()) LayWords(align_);
}

// How large the ring has to be so that it doesn't cover the key of a button, which hangs over its edge. 0: none is
// shown.
float GuideArrow::RingAroundKey(const Object& target) const {
  constexpr float kInside = 0.84f, kBeat = 8;  // the share of the ring that is free; how much it shrinks at times
  const Weak<AimButton> button = target.Get<AimButton>();
  if (!button || !button->key || !button->key->Active()) return 0;
  const Object& parent = *GetObject().Parent();
  const Rect key = Interface::ScreenRectangle(*button->key);
  const Vec2f middle = Interface::ScreenToLocal(parent, Interface::ScreenRectangle(target).Center());
  return 2 * (Interface::ScreenToLocal(parent, {key.x, key.y}) - middle).Length() / kInside + kBeat;
}

// Beside the mark, on the side that the step names.
void GuideArrow::LayWords(GuideAlign align) {
  constexpr float kWidest = 580, kMargin = 24, kGap = 44, kGapToButton = 14;
  const Vec2f whole = words_->PreferredSize(0);
  const Vec2f size = whole.x <= kWidest ? whole : Vec2f{kWidest, words_->PreferredSize(kWidest).y};
  const Vec2f reach = GetObject().Size() * 0.5f;
  const bool isLeft = align == GuideAlign::LEFT || align == GuideAlign::TOP_LEFT || align == GuideAlign::BOTTOM_LEFT;
  const float up = align == GuideAlign::TOP_LEFT || align == GuideAlign::TOP_RIGHT         ? 1
                   : align == GuideAlign::BOTTOM_LEFT || align == GuideAlign::BOTTOM_RIGHT ? -1
                                                                                           : 0;
  const float side = isLeft ? -1 : 1;
  const bool isClose = up > 0 && !ring_->ActiveSelf();  // the hand hangs below
  const Vec2f place =
      up == 0 ? Vec2f{side * (reach.x + kGap), 0} : Vec2f{0, up * (reach.y + (isClose ? kGapToButton : kGap))};
  const Vec2f pivot = up == 0 ? Vec2f{isLeft ? 1.f : 0.f, 0.5f} : Vec2f{isLeft ? 0.85f : 0.15f, up > 0 ? 0.f : 1.f};
  const Vec2f card = size + Vec2f{2 * kMargin, 2 * kMargin};
  // Never beyond the display.
  const float own = GetObject().area.position.x, half = GetObject().Parent()->Size().x / 2 - kMargin;
  const float left = std::clamp(own + place.x - pivot.x * card.x, -half, std::max(-half, half - card.x));
  tips_->area = {{0.5f, 0.5f}, {0.5f, 0.5f}, pivot, {left + pivot.x * card.x - own, place.y}, card};
}

Rect GuideArrow::Place() const {
  if (!GetObject().Active()) return {};
  const Rect place = Interface::ScreenRectangle(GetObject());
  const Vec2f screen = GetApp().renderer.ScreenSize();
  return {place.x / screen.x * 2 - 1, place.y / screen.y * 2 - 1, place.width / screen.x * 2,
          place.height / screen.y * 2};
}

bool GuideArrow::Takes(PointerEvent::Kind kind) const {
  using enum PointerEvent::Kind;
  return kind == Down || kind == Up || kind == Click || kind == BeginDrag || kind == Drag || kind == EndDrag;
}

void GuideArrow::OnPointer(const PointerEvent& event) {
  if (!target_) return;
  using enum PointerEvent::Kind;
  last_ = event;
  // What is held and aimed with counts as used when it is let go, a button when it is clicked.
  const bool isStick = bool(target_->GetInParents<Joystick>());
  const bool isHeld = isStick || target_->GetInParents<AimButton>();
  if (event.kind == Click && (event.dragging || isStick)) return;
  const Weak<GuideArrow> self = this;
  PointerEvent passed = event;
  passed.target = target_;
  const bool isTaken = bool(GetApp().interface.Send(*target_, passed));
  if (!self) return;
  if (event.kind == Down) isPressed_ = true;
  if (event.kind == Up) isPressed_ = false;
  if (event.kind == Click && !isTaken && !isHeld) {
    Log::Info("this obj hasnot bind events ：{0}", path_);
    if (onStuck) onStuck();
  } else if (event.kind == Click || (event.kind == EndDrag && isHeld)) {
    if (onUsed) onUsed();
  }
}

// A step that ends under the finger leaves nothing pressed.
void GuideArrow::OnDisable() {
  if (!std::exchange(isPressed_, false) || !target_) return;
  for (const PointerEvent::Kind kind : {PointerEvent::Up, PointerEvent::EndDrag}) {
    last_.kind = kind;
    if (target_) GetApp().interface.Send(*target_, last_);
  }
}
