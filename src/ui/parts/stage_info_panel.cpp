#include "ui/parts/stage_info_panel.h"

#include <algorithm>
#include <utility>

#include "config/tables/item.h"
#include "config/tables/mapbuff.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "config/texts/chapter.h"
#include "config/texts/lobby.h"
#include "core/common/screens/growthabilitywarningview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "player/rules/abilities.h"
#include "player/rules/fight_value.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/map_info.h"

REGISTER_COMPONENT(StageInfoPanel);

namespace {
constexpr float kShineEvery = 2.4f;  // seconds
constexpr std::size_t kCrowd = 5;
constexpr float kCrowdGap = 152;
}  // namespace

bool Refuses(std::initializer_list<Refusal> reasons) {
  const auto reason = std::ranges::find(reasons, true, &Refusal::first);
  if (reason == reasons.end()) return false;
  ScreenManager::Instance().ShowTip(reason->second);
  return true;
}

Refusal LacksEnergy(int price) {
  return {static_cast<std::int64_t>(User().power()) < price, Lang::Chapter::EnergyNotEnough};
}

Refusal Lacks(const ItemCount& price) {
  const std::string_view name = Utility::GetLangValueByLine(ConfigUtility::GetItemData(price.item)->nameTextPath);
  return {!User().items.Has(price), Format(Lang::Activity::ItemNotEnough.Get(), name)};
}

void StageInfoPanel::OnCreate() {
  UiPart::OnCreate();
  const auto explain = [](Object& object, auto show) {
    object.GetOrAdd<ClickListener>().onClick = [show](const PointerEvent&) { show(); };
  };
  explain(view.GetObject(), [this] {
    if (!monsters_.empty()) ShowMonsters(monsters_);
  });
  for (Picture& effect : effects) explain(effect.GetObject(), [this] { ShowMapFeatures(effects_); });
}

void StageInfoPanel::Show(const StageInfo& stage) {
  Assets& assets = GetApp().assets;
  name.Set(stage.name);
  text.Set(stage.text);
  view.Set(assets.LoadSprite(std::string(stage.picture)));
  for (int i = 0; i < static_cast<int>(std::size(effects)); ++i) {
    const auto effect = GetConfigDic<MapbuffData>().Find(stage.effects[i]);
    effects[i].Show(bool(effect));
    if (effect) effects[i].Set(assets.LoadSprite(effect->icon));
  }
  effects_.assign(stage.effects.begin(), stage.effects.end());
  monsters_.clear();
  for (const int id : stage.monsters) monsters_ += (monsters_.empty() ? "" : ",") + std::to_string(id);
  ShowCrowd(stage.monsters);

  rewards.centred = true;
  items_.clear();
  for (const ItemCount& reward : ItemList(stage.rewards)) {
    items_.emplace_back(reward.item, static_cast<std::uint64_t>(reward.count));
  }
  rewards.Show(static_cast<int>(items_.size()), [this](PropsItem& cell, int i) { cell.SetData({.item = &items_[i]}); });

  power_ = stage.power;
  ability_ = stage.ability;
  warnFrom_ = stage.warnFrom;
  shownPower_ = -1;
  price_ = stage.price.item ? stage.price : ItemCount{kPowerId, stage.energy};
  if (stage.price.item) energyIcon.Set(assets.LoadSprite(ConfigUtility::GetItemData(stage.price.item)->iconPath));
  Renew();
  sweepLock.Show(!stage.canSweep);
  GetApp().tweens.KillAllOf(*glow);
  glow->color = Kit::kAccent.WithAlpha(0.25f);
  GetApp().tweens.Play(FadeTo(*glow, 0.7f, 0.9f).SetLoops(Tween::kEndless, true));
}

void StageInfoPanel::FightOrWarn(const NoticeAction& fight) const {
  if (!IsBehind()) return fight();
  OpenScreen(Screens::GrowthAbilityWarningView{.needed = ability_, .fight = &fight});
}

bool StageInfoPanel::IsBehind() const {
  const std::int64_t missing = MissingAbility(ability_);
  return missing > 0 && missing >= warnFrom_;  // a stage that asks for nothing warns from nothing
}

void StageInfoPanel::CloseByTouchBeside(View& screen) {
  screen.Find("Info/Cover")->GetOrAdd<ClickListener>().onClick = [&screen](const PointerEvent&) { screen.HideView(); };
}

void StageInfoPanel::Renew() {
  if (!price_.item) return;  // nothing was shown yet
  ShowPrice();
  ShowPower();
}

void StageInfoPanel::ShowPrice() {
  UserInfoManager& player = User();
  const bool isEnergy = price_.item == kPowerId;
  const auto owned = static_cast<std::int64_t>(isEnergy ? player.power() : player.items.GetItemNum(price_.item));
  price.Set(Format("{0}/{1}", owned, price_.count));
  price->color = owned < price_.count ? UiConfig::kLoss : Kit::kBright;
}

// They wait in a half circle: the strongest in the middle, in front.
void StageInfoPanel::ShowCrowd(const IntList& monsters) {
  crowd.GetObject().DestroyChildren();
  std::vector<Ref<const MonsterData>> rows;
  for (const int id : monsters) {
    if (const auto row = ConfigUtility::GetMonsterData(id); row && rows.size() < kCrowd) rows.push_back(row);
  }
  std::ranges::stable_sort(rows, std::less(), [](const auto& row) { return row->mass; });
  const auto count = static_cast<int>(rows.size());
  const float middle = count % 2 ? 0.f : kCrowdGap / 2;  // of an even number two share it
  for (int i = 0; i < count; ++i) {
    const int fromMiddle = count - 1 - i;
    const float side = fromMiddle % 2 ? -1.f : 1.f, step = static_cast<float>((fromMiddle + 1) / 2);
    Object& place = crowd.GetObject().NewChild("Monster");
    place.area.position = {middle + side * step * kCrowdGap, step * 22};
    Figure& figure = Figure::Add(place, rows[i]->prefabPath, 120 - step * 10);
    figure.Face(side > 0);
    place.scale = {0, 0, 1};
    GetApp().tweens.Play(ScaleTo(place, {1, 1, 1}, 0.28f).SetEase(Ease::OutQuint).SetDelay(0.08f + 0.07f * step));
  }
}

// The mark is what the stage asks for; the bar is the player. It is green for who has grown enough, too.
void StageInfoPanel::ShowPower() {
  constexpr float kMark = 0.66f;
  const std::int64_t own = OwnFightValue();
  const float share = power_ > 0 ? static_cast<float>(own) / static_cast<float>(power_) : 2;
  const bool isWeak = share < 0.8f || IsBehind(), isReady = share >= 1 && MissingAbility(ability_) == 0;
  const Color& color = isWeak ? UiConfig::kLoss : isReady ? UiConfig::kGain : Kit::kAccent;
  ownPower.Set(Format(Lang::Lobby::FightScore.Get(), own));
  ownPower->color = color;
  neededPower.Set(Format(Lang::Lobby::RecommendedPower.Get(), power_));
  powerFill->color = color;
  const float shown = std::clamp(share * kMark, 0.05f, 1.f);
  const float before = std::exchange(shownPower_, shown);
  if (before == shown) return;
  Object& fill = powerFill.GetObject();
  if (before < 0) fill.area = {{0, 0}, {0, 1}, {0, 0.5f}, {4, 0}, {0, -8}};
  const float width = (powerBar.GetObject().Size().x - 8) * shown;
  GetApp().tweens.Play(Tween(
      fill, [&fill] { return fill.area.size.x; }, [&fill](float to) { fill.area.size.x = to; }, width, 0.5f));
  powerMark.GetObject().area = {{kMark, 0}, {kMark, 1}, {0.5f, 0.5f}, {}, {6, 12}};
}

// Now and then light runs over the button: this is what the screen is there for.
void StageInfoPanel::OnFrame() {
  sinceShine_ += GetApp().clock.delta;
  if (sinceShine_ < kShineEvery) return;
  sinceShine_ = 0;
  Object& button = fight.GetObject();
  button.GetOrAdd<Mask>();
  const float way = button.Size().x / 2 + 80;
  Object& shine =
      Kit::AddDrawing(button, "Shine", "Journey|shine", Area::At({0.5f, 0.5f}, {-way, 4}, {130, button.Size().y}));
  GetApp().tweens.Play(MoveXTo(shine, way, 0.7f).OnDone([&shine] { shine.Destroy(); }));
}
