#include <algorithm>
#include <cmath>
#include <functional>
#include <string>

#include "base/messages/buildingmsg.h"
#include "config/tables/idlesmelterlv.h"
#include "config/tables/idlesmelterplan.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/idlesmelterbuild.h"
#include "config/texts/smithy.h"
#include "core/audio_mgr.h"
#include "core/common/screens/smeleterplanview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/building.h"
#include "net/messages/building.pb.h"
#include "player/models/building_model.h"
#include "player/rules/buildings.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/popup.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/free_by_advert.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"
#include "ui/parts/red_point.h"
#include "ui/rewards/reward_light.h"
#include "ui/rewards/rewards.h"

namespace {
int HallLevel() { return OwnBuildings().GetBuildingLv(BuildingType::SmelterHall); }

// In the precision in which the figures were chosen: 0.8 shortens by 19 %.
int Percent(float share) { return static_cast<int>(std::floor(share * 100)); }
}  // namespace

// A smelter to choose, or the level of the hall that opens it.
class SmeleterItem final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture normalSign{*this, "normalSign", "Ui|glass"};
  Picture checkSign{*this, "checkSign", "Ui|glassChosen"};
  Picture icon{*this, "icon", "Furnace|hot"};
  Text name{*this, "name"};
  Picture lockSign{*this, "lockSign", "Ui|lock"};
  Text lockText{*this, "lockText"};
  Picture redTip{*this, "redTip", "Ui|dot"};

  void InitItem(const IdlesmelterData& smelter, bool isChosen);
};
REGISTER_COMPONENT(SmeleterItem);

void SmeleterItem::InitItem(const IdlesmelterData& smelter, bool isChosen) {
  const bool isLocked = HallLevel() < smelter.buildLv;
  name.Set(Utility::GetLangValueByLine(smelter.name));
  normalSign.Show(!isChosen);
  checkSign.Show(isChosen);
  icon->color = isLocked ? Color::Hex(0x4a5070) : Color();
  lockSign.Show(isLocked);
  lockText.Set(isLocked ? Format(Lang::IdleSmelterBuild::UnlockAtHallLevel.Get(), smelter.buildLv) : "");
  redTip.Show(OwnBuildings().GetSmelterRedPoint(smelter.id));
}

// A slot of a smelter: at work, ready for the plan, or still to be bought.
class SmeleterNode final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|glass"};
  Picture light{*this, "light", "Ui|glow"};
  Picture furnace{*this, "furnace"};
  Text state{*this, "state"};
  Text timeInfo{*this, "timeInfo"};
  ItemCells cost{*this, "cost", {110, 110}, 10};
  ItemCells reward{*this, "reward", {140, 140}, 10};
  Button buy{*this, "buy", Lang::IdleSmelterBuild::BuySlot, &SmeleterNode::Buy};
  Every tick{*this, 1, &SmeleterNode::CheckTime};

  std::function<void()> onBuy;

  void InitNode(int smelter, int pos);

 private:
  enum class Panel { Buy, AtWork, Ready };

  void ShowPanel(Panel panel);
  void CheckTime();
  void ShowReady();
  void Buy() { onBuy(); }

  Panel panel_{};
  int smelter_ = 0;
  std::uint64_t due_ = 0;
};
REGISTER_COMPONENT(SmeleterNode);

void SmeleterNode::InitNode(int smelter, int pos) {
  smelter_ = smelter;
  const auto* slot = Buildings::Smelter(smelter)->GetSmelterData(pos);
  if (!slot) return ShowPanel(Panel::Buy);
  due_ = slot->time;
  ShowPanel(Panel::AtWork);
  CheckTime();
}

void SmeleterNode::ShowPanel(Panel panel) {
  constexpr const char* kFurnaces[] = {"Furnace|cold", "Furnace|hot", "Furnace|done"};
  panel_ = panel;
  furnace.Set(GetApp().assets.LoadSprite(kFurnaces[static_cast<int>(panel)]));
  furnace->color = panel == Panel::Buy ? Color::Hex(0x3a4060) : Color();
  light.Show(panel != Panel::Buy);
  buy.Show(panel == Panel::Buy);
  state.Show(panel != Panel::Buy);
  timeInfo.Show(panel == Panel::AtWork);
  cost.Widget::Show(panel == Panel::Ready);
  reward.Widget::Show(panel == Panel::Ready);
}

void SmeleterNode::CheckTime() {
  if (panel_ != Panel::AtWork) return;
  const TimeManager& time = TimeManager::Instance();
  const std::int64_t left = time.GetLeftTimeSpan(time.GetTime(static_cast<std::int64_t>(due_))).seconds;
  if (left <= 0) return ShowReady();
  state.Set(Lang::IdleSmelterBuild::SlotWorking.Get());
  state->color = Kit::kQuiet;
  timeInfo.Set(Format(Lang::IdleSmelterBuild::SlotCountdown.Get(), left / 3600, left / 60 % 60, left % 60));
}

void SmeleterNode::ShowReady() {
  const auto plan = ConfigUtility::GetIdlesmelterplanData(Buildings::Smelter(smelter_)->planTplId);
  ShowPanel(Panel::Ready);
  const bool canPay = CanPay(plan->exCost);
  state.Set((canPay ? Lang::IdleSmelterBuild::SlotReady : Lang::IdleSmelterBuild::MaterialMissing).Get());
  state->color = canPay ? Kit::kAccent : UiConfig::kLoss;
  cost.Widget::Show(!plan->exCost.empty());
  cost.ShowPrice(plan->exCost);
  reward.ShowItems(plan->reward);
}

// Asks whether the player wants one more slot for its price.
class BuySmeleterPanel final : public UiPart {
 public:
  Text title{*this, "title", Lang::IdleSmelterBuild::BuySlotTitle};
  ItemCells cost{*this, "cost", {150, 150}};
  Button buy{*this, "buy", Lang::IdleSmelterBuild::BuyButton, &BuySmeleterPanel::Buy};
  Button cancel{*this, "cancel", Lang::IdleSmelterBuild::CancelButton, &BuySmeleterPanel::Close};

  void SetupView(ItemCount price, std::function<void()> onBuy) {
    price_ = price;
    onBuy_ = std::move(onBuy);
    cost.ShowPrice({Item(price.item, static_cast<std::uint64_t>(price.count))});
  }
  void Close() { GetObject().SetActive(false); }

 private:
  void Buy() {
    if (User().items.Has(price_)) return onBuy_();
    const auto lacking = ConfigUtility::GetItemData(price_.item);
    ScreenManager::Instance().ShowTip(
        Format(Lang::Smithy::InheritItemShortTip.Get(), Utility::GetLangValueByLine(lacking->nameTextPath)));
  }

  ItemCount price_;
  std::function<void()> onBuy_;
};
REGISTER_COMPONENT(BuySmeleterPanel);

// The smelters, which work while the player does something else.
class SmeleterBuildingView final : public View {
 public:
  Text heading{*this, "heading", Lang::IdleSmelterBuild::SmelterTitle};
  Text hallLevel{*this, "hallLevel"};
  RowList<SmeleterItem> smelters{*this, "smelters", 150};
  GridList<SmeleterNode> slots{*this, "slots", {460, 590}, 24};
  Picture bar{*this, "bar", "Ui|glass"};
  Text working{*this, "bar/working"};
  Text plan{*this, "bar/plan"};
  Text bonus{*this, "bar/bonus"};
  Text ready{*this, "bar/ready"};
  Button collect{*this, "collect", Lang::IdleSmelterBuild::CollectButton, &SmeleterBuildingView::Collect};
  Button changePlan{*this, "changePlan", Lang::IdleSmelterBuild::ChangePlanButton, &SmeleterBuildingView::ChangePlan};
  FreeByAdvert advert{*this, "advert", Lang::Chapter::CollectByAdvert, &SmeleterBuildingView::CollectDouble};
  RedPoint collectMark{*this, "collect/mark", [this] { return OwnBuildings().GetSmelterRedPoint(chosen_); }};
  Button back{*this, "back", &SmeleterBuildingView::HideView};
  On planChanged{*this, BuildingMsg::SmelterPlanChange::kId, &SmeleterBuildingView::OnPlanChanged};

  SmeleterBuildingView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Coin}, {false}};
    slots.growth = 1.3f;
  }
  void OnCreate() override;
  void BeginShow(const Args&) override { OpenWith<GetIdleSmelterInfo>({}, &SmeleterBuildingView::OnInfo); }
  void Renew() override;

 private:
  static std::vector<const IdlesmelterData*> Rows();
  void OnInfo(const GetIdleSmelterInfoResponse& reply);
  void Choose(int smelter);
  void InitSmelterNodes();
  void InitSmelterBasicInfo();
  void OnPlanChanged();

  void OfferSlot();
  void OnSlotBought();

  void ChangePlan();
  void Collect() { DoPlan(false); }
  void CollectDouble() { DoPlan(true); }
  void DoPlan(bool isByAdvert);
  void OnCollected(const IdleSmelterDoPlanResponse& reply);

  BuildingModel::SmelterHallData* Chosen() const { return Buildings::Smelter(chosen_); }
  std::ptrdiff_t ReadySlots() const;  // of the chosen smelter
  void PopInSlots();

  int chosen_ = 0;
};
REGISTER_VIEW(SmeleterBuildingView);

void SmeleterBuildingView::OnCreate() {
  View::OnCreate();
  advert.isWorthIt = [this] {
    const bool isReady = ReadySlots() > 0;
    if (isReady && CanPay(ConfigUtility::GetIdlesmelterplanData(Chosen()->planTplId)->exCost)) return true;
    ScreenManager::Instance().ShowTip(
        (isReady ? Lang::IdleSmelterBuild::MaterialMissing : Lang::IdleSmelterBuild::NothingToCollect).Get());
    return false;
  };
}

void SmeleterBuildingView::OnInfo(const GetIdleSmelterInfoResponse& reply) {
  OwnBuildings().SetupSmelterHallData(reply.idlesmelterlist());
  chosen_ = Rows().empty() ? 0 : Rows().front()->id;
}

std::vector<const IdlesmelterData*> SmeleterBuildingView::Rows() {
  std::vector<const IdlesmelterData*> rows;
  for (const IdlesmelterData& row : GetConfigDic<IdlesmelterData>()) {
    if (row.id >= 1) rows.push_back(&row);
  }
  return rows;
}

void SmeleterBuildingView::Renew() {
  if (chosen_ == 0) return;  // the data has no smelters
  const auto rows = Rows();
  smelters.Renew(static_cast<int>(rows.size()), [this, rows](SmeleterItem& item, int i) {
    const IdlesmelterData& row = *rows[i];
    item.InitItem(row, row.id == chosen_);
    item.GetObject().GetOrAdd<ClickListener>().onClick = [this, &row](const PointerEvent&) {
      if (HallLevel() >= row.buildLv) Choose(row.id);
    };
  });
  InitSmelterNodes();
  InitSmelterBasicInfo();
}

void SmeleterBuildingView::Choose(int smelter) {
  chosen_ = smelter;
  slots->ShowStart();
  collectMark.Check();
  Renew();  // now, for what it brings pops in
  PopInSlots();
}

void SmeleterBuildingView::OnPlanChanged() {
  Renew();
  PopInSlots();
}

void SmeleterBuildingView::PopInSlots() {
  constexpr float kStep = 0.06f;
  float delay = 0;
  for (SmeleterNode* slot : slots.GetObject().GetInChildren<SmeleterNode>(false)) {
    PopIn(slot->furnace.GetObject(), delay);
    delay += kStep;
  }
}

// Behind the slots that there are, one more can be bought.
void SmeleterBuildingView::InitSmelterNodes() {
  std::vector<int> places;
  if (const auto* smelter = Chosen()) {
    for (const auto& slot : smelter->smelterList) places.push_back(slot.pos);
    const int count = static_cast<int>(places.size());
    if (count < ConfigUtility::GetIdlesmelterData(chosen_)->maxZone) places.push_back(count + 1);
  }
  slots.Renew(static_cast<int>(places.size()), [this, places](SmeleterNode& slot, int i) {
    slot.onBuy = [this] { OfferSlot(); };
    slot.InitNode(chosen_, places[i]);
  });
}

void SmeleterBuildingView::InitSmelterBasicInfo() {
  hallLevel.Set(Format(Lang::IdleSmelterBuild::HallLevel.Get(), HallLevel()));
  working.Set(Format(Lang::IdleSmelterBuild::WorkingSmelter.Get(),
                     Utility::GetLangValueByLine(ConfigUtility::GetIdlesmelterData(chosen_)->name)));
  const auto* smelter = Chosen();
  for (Widget* part : std::initializer_list<Widget*>{&plan, &bonus, &ready, &changePlan, &collect}) part->Show(smelter);
  if (!smelter) return;

  const auto row = ConfigUtility::GetIdlesmelterplanData(smelter->planTplId);
  const std::string_view name = Utility::GetLangValueByLine(row->name);
  plan.Set(Format(Lang::IdleSmelterBuild::CurrentPlan.Get(), name));
  const auto level = ConfigUtility::GetIdlesmelterlvData(HallLevel());
  const auto pace = static_cast<float>(level ? SmelterFactor(level->cdTimeArg, row->id) : 1);
  const auto yield = static_cast<float>(level ? SmelterFactor(level->rewardArg, row->id) : 1);
  bonus.Show(pace != 1 || yield != 1);
  bonus.Set(Format(Lang::IdleSmelterBuild::PlanBonus.Get(), name, Percent(1 - pace), name, Percent(yield - 1)));
  ready.Set(Format(Lang::IdleSmelterBuild::ReadySlots.Get(), ReadySlots(), smelter->smelterList.size()));
  Kit::SetLook(*collect, ReadySlots() > 0 ? Kit::Look::Accent : Kit::Look::Normal);
}

std::ptrdiff_t SmeleterBuildingView::ReadySlots() const {
  const auto now = static_cast<std::uint64_t>(TimeManager::Instance().GetCurrentTime());
  return Chosen() ? std::ranges::count_if(Chosen()->smelterList, [&](const auto& slot) { return slot.time <= now; })
                  : 0;
}

void SmeleterBuildingView::OfferSlot() {
  const auto row = ConfigUtility::GetIdlesmelterData(chosen_);
  const ItemCount price = SlotPrice(*row, static_cast<int>(Chosen()->smelterList.size()));
  ShowPopup<BuySmeleterPanel>(GetObject()).SetupView(price, [this] {
    IdleSmelterOpenPosRequest request;
    request.set_tplid(static_cast<std::uint32_t>(chosen_));
    Send<IdleSmelterOpenPos>(std::move(request), &SmeleterBuildingView::OnSlotBought);
  });
}

void SmeleterBuildingView::OnSlotBought() {
  const int pos = static_cast<int>(Chosen()->smelterList.size()) + 1;
  Chosen()->smelterList.push_back({.pos = pos});
  ShowPopup<BuySmeleterPanel>(GetObject()).Close();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
}

void SmeleterBuildingView::ChangePlan() { OpenScreen(Screens::SmeleterPlanView{.smelter = chosen_}); }

void SmeleterBuildingView::DoPlan(bool isByAdvert) {
  IdleSmelterDoPlanRequest request;
  request.set_idleseltertplid(static_cast<std::uint32_t>(chosen_));
  request.set_isbyad(isByAdvert);
  Send<IdleSmelterDoPlan>(std::move(request), &SmeleterBuildingView::OnCollected);
}

void SmeleterBuildingView::OnCollected(const IdleSmelterDoPlanResponse& reply) {
  if (reply.itemlist().empty())
    return ScreenManager::Instance().ShowTip(Lang::IdleSmelterBuild::NothingToCollect.Get());
  RewardItems rewards;
  AddKnown(rewards.items, reply.itemlist());
  ShowRewardList(rewards);
  OwnBuildings().UpdateSmelterHallData(reply.idlesmelterlist());
}
