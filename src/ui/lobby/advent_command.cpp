#include <algorithm>
#include <vector>

#include "config/text_reference.h"
#include "config/texts/idlesmelterbuild.h"
#include "config/texts/synthetic.h"
#include "core/audio_mgr.h"
#include "core/common/numbers.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/building.h"
#include "net/messages/building.pb.h"
#include "player/models/building_model.h"
#include "player/rules/buildings.h"
#include "player/user_info_manager.h"
#include "ui/framework/lists.h"
#include "ui/parts/page.h"
#include "ui/rewards/reward_light.h"

namespace {
int HallLevel() { return OwnBuildings().GetBuildingLv(BuildingType::AdventureCommandHall); }

int LevelOfOwn(const RoguecontrolData& control) {
  const auto& own = OwnBuildings().adventureCommandHallDatas;
  const auto found = std::ranges::find(own, control.id, &BattleSoulHostelData::tplId);
  return found == own.end() ? 0 : found->level;
}
}  // namespace

// One of the bonuses for runs: what it gives now, and what the next step costs.
class AdventCommandItem final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|glass"};
  Picture disc{*this, "disc", "Ui|buttonRound"};
  Picture icon{*this, "icon"};
  Text content{*this, "content"};
  Node costInfo{*this, "cost"};
  Picture costIcon{*this, "cost/icon"};
  Text costText{*this, "cost/text"};
  Button activate{*this, "activate", Lang::IdleSmelterBuild::ActivateControl, &AdventCommandItem::Activate};
  Button levelUp{*this, "levelUp", Lang::IdleSmelterBuild::LevelUpControl, &AdventCommandItem::LevelUp};
  Picture lockSign{*this, "lockSign", "Ui|lock"};
  Text lockText{*this, "lockText"};

  void InitItem(const RoguecontrolData& control);

 private:
  void ShowCost(ItemCount cost);
  bool CanPayNext() const { return User().items.Has(cost_); }
  void Activate();
  void LevelUp();
  void OnActivated() { SetLevel(1); }
  void OnLevelUp() { SetLevel(LevelOfOwn(*control_) + 1); }
  void SetLevel(int level);

  const RoguecontrolData* control_ = nullptr;
  ItemCount cost_;
};
REGISTER_COMPONENT(AdventCommandItem);

void AdventCommandItem::InitItem(const RoguecontrolData& control) {
  control_ = &control;
  const bool isLocked = HallLevel() < control_->buildLv;
  const int level = LevelOfOwn(*control_);
  const RoguecontrollvData* shown = LevelOf(*control_, std::max(level, 1));
  const bool hasNext = !isLocked && (level == 0 || LevelOf(*control_, level + 1));
  icon.Set(GetApp().assets.LoadSprite(control_->icon));
  icon->color = isLocked ? Color::Hex(0x4a5070) : Color();
  lockSign.Show(isLocked);
  lockText.Show(isLocked);
  lockText.Set(Format(Lang::IdleSmelterBuild::UnlockAtHallLevel.Get(), control_->buildLv));
  content.Set(shown ? Utility::GetLangValueByLine(shown->info) : "");
  content->color = level > 0 ? Kit::kBright : Kit::kQuiet;
  activate.Show(hasNext && level == 0);
  levelUp.Show(hasNext && level > 0);
  costInfo.Show(hasNext);
  if (hasNext) ShowCost(SingleItem(level == 0 ? control_->unClock : shown->cost));
}

void AdventCommandItem::ShowCost(ItemCount cost) {
  cost_ = cost;
  const auto held = static_cast<std::int64_t>(User().items.GetItemNum(cost.item));
  costIcon.Set(GetApp().assets.LoadSprite(ConfigUtility::GetItemData(cost.item)->iconPath));
  costText.Set(Format((CanPayNext() ? Lang::Synthetic::CountEnough : Lang::Synthetic::CountShort).Get(),
                      Utility::DigitalConversion(held), Utility::PriceConversion(cost.count)));
}

void AdventCommandItem::Activate() {
  if (!CanPayNext()) return;  // the price is red
  RogueControlActiveRequest request;
  request.set_tplid(static_cast<std::uint32_t>(control_->id));
  Send<RogueControlActive>(std::move(request), &AdventCommandItem::OnActivated);
}

void AdventCommandItem::LevelUp() {
  if (!CanPayNext()) return;
  RogueControlLevelUpRequest request;
  request.set_tplid(static_cast<std::uint32_t>(control_->id));
  Send<RogueControlLevelUp>(std::move(request), &AdventCommandItem::OnLevelUp);
}

void AdventCommandItem::SetLevel(int level) {
  OwnBuildings().AddAdventureCommandHallData(control_->id, level);
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  PopIn(disc.GetObject());
  PopIn(icon.GetObject());
}

// What makes runs easier, for good.
class AdventCommandBuildingView final : public View {
 public:
  Text heading{*this, "heading", Lang::IdleSmelterBuild::CommandTitle};
  Tabs tabs{*this, "tabs", &AdventCommandBuildingView::OnTab};
  GridList<AdventCommandItem> controls{*this, "controls", {590, 330}, 28};
  Button back{*this, "back", &AdventCommandBuildingView::HideView};

  AdventCommandBuildingView() {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MoneyType::Coin}, {false}};
    controls.growth = 1.3f;
  }
  void BeginShow(const Args&) override {
    tabs->InitTabGroup({Lang::IdleSmelterBuild::WorldTab, Lang::IdleSmelterBuild::SpaceTab}, 0);
  }
  void Renew() override;

 private:
  enum AdventureType { World = 1, Space };

  static std::vector<const RoguecontrolData*> ControlsOf(AdventureType type);
  void OnTab() {
    controls->ShowStart();
    RenewSoon();
  }
};
REGISTER_VIEW(AdventCommandBuildingView);

// What is open, and what the next level of the hall opens: all of it in the world, only the first of it in space.
std::vector<const RoguecontrolData*> AdventCommandBuildingView::ControlsOf(AdventureType type) {
  const int next = HallLevel() + 1;
  std::vector<const RoguecontrolData*> rows;
  for (const RoguecontrolData& row : GetConfigDic<RoguecontrolData>()) {
    if (row.group != type || row.buildLv > next) continue;
    rows.push_back(&row);
    if (type == Space && row.buildLv == next) break;
  }
  std::ranges::stable_sort(rows, {}, &RoguecontrolData::sort);
  return rows;
}

void AdventCommandBuildingView::Renew() {
  const auto rows = ControlsOf(static_cast<AdventureType>(tabs->Selected() + 1));
  controls.Renew(static_cast<int>(rows.size()), [rows](AdventCommandItem& item, int i) { item.InitItem(*rows[i]); });
}
