#include "ui/parts/stage_map.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "config/cells.h"
#include "config/tables/heroskin.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/framework/view_manager.h"

REGISTER_COMPONENT(StageMap);

namespace {
constexpr float kStepLength = 46, kStageRadius = 104;
constexpr int kPointsPerStage = 24;  // of the way
constexpr float kFigureUnit = 128;
constexpr float kRun = 700, kLongestRun = 0.9f;  // units a second, seconds
constexpr float kRunUp = 260;                    // he comes the last bit when the map opens

Vec2f PointOf(const JsonValue& json) {
  return {static_cast<float>(json[0].Number()), static_cast<float>(json[1].Number())};
}

// The painted way is rounded by the same rule.
Vec2f Between(Vec2f a, Vec2f b, Vec2f c, Vec2f d, float t) {
  return (b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) + (b * 3 - a - c * 3 + d) * (t * t * t)) * 0.5f;
}

Object& AddSprite(Object& parent, const std::string& sprite, Vec2f place) {
  return Kit::AddSprite(parent, sprite, "Journey|" + sprite, place);
}

// Moves it there and back for as long as it lives.
void Sway(Object& object, Vec2f by, float seconds) {
  object.GetApp().tweens.Play(
      MoveTo(object, object.LocalPosition() + Vec3f(by), seconds).SetLoops(Tween::kEndless, true));
}

TextWidget& AddLine(Object& stage, std::string_view name, const std::string& text, float size, const Color& color,
                    float y) {
  Object& object = Kit::AddText(stage, name, text, size, color);
  object.area = Area::At({0.5f, 0.5f}, {0, y}, {420, 44});
  TextWidget& line = *object.Get<TextWidget>();
  line.style.bold = true;
  line.style.outline = 4;
  return line;
}

void AddStars(Object& object, int stars, float y) {
  constexpr float kSize = 44;
  for (int i = 0; i < 3; ++i) {
    const float high = i == 1 ? -5 : 0;
    Kit::AddDrawing(object, "Star", i < stars ? "star" : "starOff",
                    Area::At({0.5f, 0.5f}, {static_cast<float>(i - 1) * (kSize - 2), y + high}, {kSize, kSize}));
  }
}

// The next one has its name on a plate; a locked one only says what it waits for, and perhaps which it will be.
void AddLabel(Object& object, const MapStage& stage) {
  using enum MapStage::State;
  if (stage.state == Locked) {
    const bool hasPromise = !stage.promise.empty();
    if (hasPromise) AddLine(object, "promise", stage.promise, Kit::kSmallText, Kit::kBright, -78);
    AddLine(object, "remark", stage.remark, Kit::kSmallText, Kit::kQuiet, hasPromise ? -115 : -78);
    return;
  }
  if (stage.state == Done) {
    AddLine(object, "name", stage.name, Kit::kSmallText, Kit::kBright, -78);
    AddLine(object, "remark", stage.remark, Kit::kSmallText, Kit::kQuiet, -115);
    if (stage.stars >= 0) AddStars(object, stage.stars, -114);
    return;
  }
  Kit::AddDrawing(object, "Plate", "panelTitle", Area::At({0.5f, 0.5f}, {0, -84}, {330, 74}));
  TextWidget& name = AddLine(object, "name", stage.name, Kit::kText, Kit::kBackground, -81);
  name.style.outline = 0;
  name.GetObject().area.size.x = 290;  // between the folds of the plate
  AddLine(object, "remark", stage.remark, Kit::kSmallText, Kit::kAccent, -138);
  if (stage.stars >= 0) AddStars(object, stage.stars, -142);
}
}  // namespace

Vec2f PlaceOnMap(std::string_view cell) {
  const auto [x, y] = CellFields<double, 2>(cell);
  return {static_cast<float>(x), static_cast<float>(y)};
}

namespace {
Object& AddMapTab(Object& group, std::string_view name) {
  Object& tab = group.NewChild(name);
  tab.area.size = {368, 92};
  for (const auto& [look, sprite] : {std::pair{"Normal", "glass"}, {"Selected", "glassChosen"}}) {
    Kit::AddImage(tab, look, sprite).area = Area::Fill();
  }
  Kit::AddDrawing(tab, "Icon", {}, Area::At({0, 0.5f}, {12, 0}, {70, 70}));
  Kit::AddText(tab, "Text", "", Kit::kSmallText).area = Area::At({1, 0.5f}, {-4, 14}, {280, 40});
  Kit::AddText(tab, "Progress", "", Kit::kSmallText, Kit::kQuiet).area = Area::At({1, 0.5f}, {-4, -20}, {280, 34});
  for (const char* text : {"Text", "Progress"}) {
    TextStyle& style = tab.Find(text)->Get<TextWidget>()->style;
    style.across = TextStyle::Across::Left;
    style.bold = true;
  }
  return tab;
}
}  // namespace

void InitMapTabs(TabGroup& group, const std::vector<MapTab>& tabs, int selected) {
  group.GetObject().DestroyChildren();
  std::vector<std::string> labels;
  std::vector<int> closed;
  for (const MapTab& tab : tabs) {
    if (tab.isClosed) closed.push_back(static_cast<int>(labels.size()));
    labels.push_back(tab.label);
    AddMapTab(group.GetObject(), tab.name);
  }
  group.InitTabGroup(labels, selected, closed);
}

void ShowMapTab(const TabGroup& group, int tab, std::string_view icon, std::string_view remark) {
  const Object& object = group.GetTab(tab)->GetObject();
  ImageWidget& picture = *object.Find("Icon")->Get<ImageWidget>();
  picture.sprite = object.GetApp().assets.LoadSprite(std::string(icon));
  picture.GetObject().SetActive(!icon.empty());
  picture.color.a = group.GetTab(tab)->GetStatus() == Tab::Status::UnInteraction ? 0.45f : 1;
  object.Find("Progress")->Get<TextWidget>()->text = remark;
}

// ----- The map -----

void StageMap::OnEnable() {
  ShowStart();
  if (std::exchange(isBesidePanel_, false)) ShowAround(true);  // it was left with a panel beside it
}

void StageMap::Show(std::string_view drawing, const std::vector<MapStage>& stages, std::optional<int> heroAt) {
  if (stages.empty()) return;
  int lastOpen = static_cast<int>(stages.size()) - 1;
  while (lastOpen >= 0 && stages[lastOpen].state == MapStage::State::Locked) --lastOpen;
  const int hero = std::min(heroAt.value_or(lastOpen), lastOpen);
  const auto isAlike = [](const MapStage& a, const MapStage& b) { return a.state == b.state && a.place == b.place; };
  if (drawing != drawing_ || hero != hero_ || !std::ranges::equal(stages, shown_, isAlike)) {
    const auto document = GetApp().assets.Load<TextAsset>(drawing);
    JsonValue plan;
    if (!document || !ReadJson(document->content, plan)) return;
    Build(plan, stages, hero, drawing == drawing_);
    shown_.clear();
  }
  for (std::size_t i = 0; i < stages_.size(); ++i) {
    if (shown_.empty() || stages[i] != shown_[i]) FillStage(static_cast<int>(i), stages[i]);
  }
  drawing_ = drawing;
  shown_ = stages;
}

// The player goes on looking where he looked at the same map, and the hero goes on from where he stands.
void StageMap::Build(const JsonValue& plan, const std::vector<MapStage>& stages, int hero, bool isSameMap) {
  const float offset = isSameMap ? scroll_->Offset().x : 0, shift = isSameMap ? ground_->area.position.x : 0;
  size_ = PointOf(plan["size"]);
  stages_.clear();
  for (const MapStage& stage : stages) {
    if (stage.place) stages_.push_back(*stage.place);
  }
  for (const JsonValue& place : plan["stages"].Items()) {
    if (stages_.size() < stages.size()) stages_.push_back(PointOf(place));
  }
  AddGround(plan);
  FindWay(PointOf(plan["start"]), PointOf(plan["end"]));

  const float goal = hero < 0 ? 0 : StopAt(hero);
  if (!isSameMap || hero_ < 0) place_ = std::max(0.f, goal - kRunUp);
  AddSteps(place_, goal);
  for (int i = 0; i < static_cast<int>(stages_.size()); ++i) {
    const bool isLocked = stages[i].state == MapStage::State::Locked;
    if (isLocked && i != hero + 1) AddMist(i);
  }
  for (int i = 0; i < static_cast<int>(stages_.size()); ++i) {
    AddStage(i, stages[i].state != MapStage::State::Locked);
  }
  const bool hasMoved = std::exchange(hero_, hero) != hero;
  standsAt_ = hero;
  if (hero >= 0) AddHero();

  window_ = {};
  if (!isSameMap || (hasMoved && !isBesidePanel_)) lookedAt_ = std::max(hero, 0);
  lookedAt_ = std::min(lookedAt_, static_cast<int>(stages_.size()) - 1);
  Fit();
  if (isSameMap) {
    scroll_->SetOffset({offset, 0});
    ground_->area.position.x = shift;
    if (hasMoved) LookAt(lookedAt_, isBesidePanel_);
    return;
  }
  if (std::exchange(isWayToSee_, false)) RunBack();
  CanvasGroup& all = GetObject().GetOrAdd<CanvasGroup>();
  all.alpha = 0;
  GetApp().tweens.Play(FadeTo(all, 1, 0.25f));
}

void StageMap::AddGround(const JsonValue& plan) {
  GetObject().DestroyChildren();
  GetObject().GetOrAdd<Mask>();
  Object& content = GetObject().NewChild("Content");
  content.area = Area::At({0, 0.5f}, {}, size_);
  scroll_ = &GetObject().GetOrAdd<ScrollWidget>();
  scroll_->content = &content;
  scroll_->horizontal = true;
  scroll_->vertical = false;

  const Sprite picture = GetApp().assets.LoadSprite(plan["picture"].Text());
  ground_ = &Kit::AddImage(content, "Ground");
  Object& beyond = Kit::AddImage(*ground_, "Beyond");  // seen around a panel that opens beside the last stages
  beyond.area.position.x = size_.x;
  beyond.scale.x = -1;
  for (Object* part : {ground_.get(), &beyond}) {
    part->Get<ImageWidget>()->sprite = picture;
    part->SetSize(size_);
  }
  for (const JsonValue& thing : plan["things"].Items()) {  // what moves: sails, smoke, birds
    Object& place = ground_->NewChild("Thing");
    place.area.position = PointOf(thing["at"]);
    Figure::Add(place, thing["body"].Text(), static_cast<float>(thing["size"].Number()));
  }
}

// The drawing is as high as the window, whatever that is.
void StageMap::Fit() {
  if (!ground_ || window_ == GetObject().Size()) return;
  window_ = GetObject().Size();
  const float scale = std::max(window_.y / size_.y, window_.x / size_.x);
  scroll_->content->SetSize(size_ * scale);
  ground_->scale = {scale, scale, 1};
  scroll_->SetOffset({OffsetOf(lookedAt_), 0});
}

void StageMap::OnLateFrame() {
  Fit();
  if (!isBesidePanel_ || (beside_ && beside_->Active())) return;
  LookAt(lookedAt_, false);
  ShowAround(true);
}

float StageMap::OffsetOf(int stage) const {
  const float x = (stages_[stage].x + size_.x / 2) * ground_->scale.x;
  return x - window_.x * (isBesidePanel_ ? 0.28f : 0.5f);
}

void StageMap::LookAt(int stage, bool besidePanel) {
  constexpr float kSeconds = 0.35f;
  lookedAt_ = stage;
  isBesidePanel_ = besidePanel;
  const float offset = OffsetOf(stage), end = scroll_->content->Size().x - window_.x;
  scroll_->StopMoving();
  GetApp().tweens.KillAllOf(*scroll_);
  GetApp().tweens.Play(ScrollTo(std::clamp(offset, 0.f, end), kSeconds));
  // The last stages can't scroll that far. Then the ground itself gives way.
  GetApp().tweens.Play(Tween(
      *ground_, [this] { return ground_->area.position.x; }, [this](float to) { ground_->area.position.x = to; },
      besidePanel ? std::min(0.f, end - offset) : 0.f, kSeconds));
}

void StageMap::GiveWayTo(int stage, ViewType screen) {
  const Weak<ViewManager> screens = GetApp().scenes.FindComponent<ViewManager>();
  View* const opened = screens ? screens->GetView(screen) : nullptr;
  if (!opened) return;
  beside_ = &opened->GetObject();
  Travel(stage);
  LookAt(stage, true);
  ShowAround(false);
}

void StageMap::ShowAround(bool shown) {
  for (Object* part : GetObject().Parent()->Children()) {
    if (part != &GetObject()) GetApp().tweens.Play(FadeTo(part->GetOrAdd<CanvasGroup>(), shown ? 1 : 0, 0.2f));
  }
}

void StageMap::RunBack() {
  constexpr float kRest = 0.5f, kBack = 1.3f;  // seconds
  const float here = scroll_->Offset().x;
  scroll_->SetOffset({OffsetOf(static_cast<int>(stages_.size()) - 1), 0});
  scroll_->onDrag = [this](const PointerEvent&) { GetApp().tweens.KillAllOf(*scroll_); };
  GetApp().tweens.Play(ScrollTo(here, kBack).SetDelay(kRest));
}

Tween StageMap::ScrollTo(float offset, float seconds) {
  return Tween(
      *scroll_, [this] { return scroll_->Offset().x; },
      [this](float to) {
        scroll_->SetOffset({to, 0});
      },
      offset, seconds);
}

// ----- The way -----

// From the edge of the drawing to the last stage; the point behind it only rounds the way.
void StageMap::FindWay(Vec2f start, Vec2f end) {
  std::vector<Vec2f> corners = {start, start};
  corners.insert(corners.end(), stages_.begin(), stages_.end());
  corners.push_back(end);
  way_.clear();
  stops_.clear();
  for (std::size_t i = 1; i + 2 < corners.size(); ++i) {
    for (int step = 0; step < kPointsPerStage; ++step) {
      const float t = static_cast<float>(step) / kPointsPerStage;
      way_.push_back(Between(corners[i - 1], corners[i], corners[i + 1], corners[i + 2], t));
    }
    stops_.push_back(way_.size());
  }
  way_.push_back(stages_.back());
  lengths_ = {0};
  for (std::size_t i = 1; i < way_.size(); ++i) lengths_.push_back(lengths_.back() + (way_[i] - way_[i - 1]).Length());
}

// Up to where he goes they are golden, the last few from when he passes them.
void StageMap::AddSteps(float from, float to) {
  for (float at = kStepLength; at < lengths_.back(); at += kStepLength) {
    const Vec2f place = PlaceOnWay(at);
    if (std::ranges::any_of(stages_, [&](Vec2f stage) { return (stage - place).Length() < kStageRadius; })) continue;
    Object& step = AddSprite(*ground_, "step", place);
    const Vec2f direction = PlaceOnWay(at + 4) - place;
    step.SetAngle(std::atan2(direction.y, direction.x) * 57.29578f);
    ImageWidget& image = *step.Get<ImageWidget>();
    image.color = at < std::min(from, to) ? Kit::kAccent : Color{1, 1, 1, 0.55f};
    if (at < to) GetApp().tweens.Play(ColorTo(image, Kit::kAccent, 0.15f).SetDelay(std::max(0.f, at - from) / kRun));
  }
}

// A drawing may have room for fewer.
float StageMap::StopAt(int stage) const {
  return lengths_[stops_[std::min(static_cast<std::size_t>(stage), stops_.size() - 1)]];
}

Vec2f StageMap::PlaceOnWay(float length) const {
  const auto next = std::ranges::upper_bound(lengths_, length);
  if (next == lengths_.end()) return way_.back();
  const std::size_t i = std::max<std::size_t>(static_cast<std::size_t>(next - lengths_.begin()), 1);
  return Mix(way_[i - 1], way_[i], (length - lengths_[i - 1]) / (lengths_[i] - lengths_[i - 1]));
}

// ----- Stages -----

void StageMap::AddStage(int index, bool isOpen) {
  Object& object = ground_->NewChild("stage" + std::to_string(index + 1));
  object.area.position = stages_[index];
  object.area.size = {230, 190};
  object.Add<ImageWidget>().color = {1, 1, 1, 0};  // takes the finger
  ButtonWidget& button = object.Add<ButtonWidget>();
  button.interactable = isOpen;
  button.onClick = [this, index](const PointerEvent&) { onStage(index); };
}

void StageMap::FillStage(int index, const MapStage& stage) {
  using enum MapStage::State;
  constexpr const char* kPlinths[] = {"stageDone", "stageNext", "stageLocked"};
  Object& object = *ground_->Find("stage" + std::to_string(index + 1));
  object.DestroyChildren();
  if (stage.state == Next) {
    Object& ring = AddSprite(object, "ring", {0, 2});
    ring.scale = {0.8f, 0.8f, 1};
    GetApp().tweens.Play(ScaleTo(ring, {1.35f, 1.35f, 1}, 1.3f).SetLoops(Tween::kEndless));
    GetApp().tweens.Play(FadeTo(*ring.Get<ImageWidget>(), 0, 1.3f).SetLoops(Tween::kEndless));
  }
  AddSprite(object, kPlinths[static_cast<int>(stage.state)], {});
  if (stage.state == Next) AddSprite(object, "beam", {0, 160});
  if (!stage.boss.empty()) {
    Object& place = object.NewChild("Boss");
    place.area.position = PlaceOfBoss(index, stage);
    Figure& boss = Figure::Add(place, stage.boss, kFigureUnit);
    boss.Face(true);
    if (stage.state == Locked) boss.ShowShadow(Color::Hex(0x4a3a78));
  } else if (stage.state != Next) {
    AddSprite(object, stage.state == Done ? "flag" : "lock", stage.state == Done ? Vec2f{14, 62} : Vec2f{0, 30});
  }
  if (stage.isForTeams && stage.state != Locked) {
    Kit::AddDrawing(object, "Team", "team", Area::At({0.5f, 0.5f}, {-78, 34}, {58, 58}));
  }
  if (stage.isKey) Kit::AddDrawing(object, "Key", "Ui|chest", Area::At({0.5f, 0.5f}, {78, 34}, {64, 64}));
  AddLabel(object, stage);
}

// He waits beside a stage that can be won, and steps aside for the hero at one that was.
Vec2f StageMap::PlaceOfBoss(int index, const MapStage& stage) const {
  const bool isAside = stage.state == MapStage::State::Next || index == standsAt_;
  return isAside ? Vec2f{176, 6} : Vec2f{0, 4};
}

void StageMap::AddMist(int index) {
  const Vec2f place = stages_[index];
  for (int i = 0; i < 3; ++i) {
    const auto turn = static_cast<float>(index * 3 + i);
    Object& mist =
        AddSprite(*ground_, "mist", place + Vec2f{std::sin(turn * 2.4f) * 150, 60 - 120 * static_cast<float>(i)});
    mist.Get<ImageWidget>()->color.a = 0.5f;
    Sway(mist, {std::cos(turn) > 0 ? 70.f : -70.f, 0}, 6 + std::fmod(turn, 3.f));
  }
}

// ----- The hero -----

void StageMap::AddHero() {
  Object& place = ground_->NewChild("Hero");
  figure_ = &Figure::AddHero(place, *User().playerInfo.selectAvatar(), kFigureUnit);
  Object& pointer = AddSprite(figure_->GetObject(), "pointer", {0, 188});
  Sway(pointer, {0, 16}, 0.5f);
  place.area.position = PlaceOnWay(place_);
  Travel(hero_);
}

void StageMap::Travel(int stage) {
  standsAt_ = stage;
  for (std::size_t i = 0; i < shown_.size(); ++i) {
    const Weak<Object> boss = ground_->Find("stage" + std::to_string(i + 1) + "/Boss");
    if (boss) GetApp().tweens.Play(MoveTo(*boss, Vec3f(PlaceOfBoss(static_cast<int>(i), shown_[i])), 0.3f));
  }
  const float to = StopAt(stage);
  if (!figure_ || to == place_) return;  // he may have reached none yet
  Object& place = *figure_->GetObject().Parent();
  GetApp().tweens.KillAllOf(place);
  figure_->Face(to < place_);
  figure_->Play("move");
  const float seconds = std::min(std::abs(to - place_) / kRun, kLongestRun);
  GetApp().tweens.Play(Tween(
                           place, [this] { return place_; },
                           [this, &place](float at) {
                             place_ = at;
                             place.area.position = PlaceOnWay(at);
                           },
                           to, seconds)
                           .OnDone([this] { figure_->Play("stand"); }));
}
