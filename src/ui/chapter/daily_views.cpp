#include <algorithm>
#include <string>
#include <vector>

#include "base/messages/globalmsg.h"
#include "config/arguments.h"
#include "config/rules/trials.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/commontips.h"
#include "config/texts/dailytrialtitle.h"
#include "config/texts/login.h"
#include "config/texts/team.h"
#include "core/common/screens/chapterdailyview.h"
#include "core/common/screens/dailyinfoview.h"
#include "core/common/screens/vipview.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "net/room/room_client.h"
#include "player/models/trial_info.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "session/start_trial.h"
#include "ui/framework/tab_group.h"
#include "ui/parts/free_by_advert.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/parts/stage_map.h"
#include "ui/parts/trial_parts.h"
#include "ui/rewards/rewards.h"

// Daily trials: some are open each day, others at weekends. Their grades open with the guardian's level; who won all
// stars of one can sweep it.

namespace {
int GuardianLevel() { return static_cast<int>(User().guardianData.guardianLevel); }
const std::vector<std::uint32_t>& StarsOf(const DailytrialgroupData& stage) {
  return OwnTrials().StarsOf(std::uint32_t(stage.groupId), std::uint32_t(stage.grade));
}
bool IsOpenToday(const DailytrialData& trial) { return IsOpenOn(trial, TimeManager::Instance().GetCurWeekOfDay()); }

std::vector<const DailytrialgroupData*> StagesOf(const DailytrialData& trial) {
  std::vector<const DailytrialgroupData*> stages;
  for (const DailytrialgroupData& row : GetConfigDic<DailytrialgroupData>()) {
    if (row.groupId == trial.gradeGroup) stages.push_back(&row);
  }
  return stages;
}
}  // namespace

// ----- The map of their stages -----

class ChapterDailyView final : public View {
 public:
  PanelOf<StageMap> map{*this, "map"};
  Tabs trials{*this, "trials", &ChapterDailyView::ShowTrial};
  Button back{*this, "back", &ChapterDailyView::HideView};
  Text heading{*this, "heading", Lang::Chapter::DailyTrial};
  On newDay{*this, GlobalMsg::DailyRefresh::kId, &ChapterDailyView::InitTrials};

  ChapterDailyView() {
    backdrop = Backdrop::World;
    moneyTopInfo_ = {{MoneyType::Action}, {true}};
  }
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  void InitTrials();
  void ShowTrial(int tab);
  static MapStage OnMap(const DailytrialgroupData& stage);

  std::vector<const DailytrialData*> rows_;
  const DailytrialData* chosen_ = nullptr;
};
REGISTER_VIEW(ChapterDailyView);

void ChapterDailyView::BeginShow(const Args& args) {
  const Screens::ChapterDailyView opened = args;
  if (const int wanted = opened.trial; wanted > 0) {
    const auto row = GetConfigDic<DailytrialData>().Find(wanted);
    chosen_ = row && IsOpenToday(*row) ? &*row : nullptr;
  }
  map->onStage = [this](int stage) { map->Open(stage, Screens::DailyInfoView{.stage = StagesOf(*chosen_)[stage]}); };
  InitTrials();
}

void ChapterDailyView::InitTrials() {
  if (chosen_ && !IsOpenToday(*chosen_)) chosen_ = nullptr;  // it was on the day before
  rows_.clear();
  std::vector<MapTab> tabs;
  for (const DailytrialData& row : GetConfigDic<DailytrialData>()) {
    if (row.id < 1) continue;
    if (!chosen_ && IsOpenToday(row)) chosen_ = &row;
    rows_.push_back(&row);
    tabs.push_back({.name = "trial" + std::to_string(row.id),
                    .label = std::string(Utility::GetLangValueByLine(row.nameText)),
                    .isClosed = !IsOpenToday(row)});
  }
  const auto chosen = std::ranges::find(rows_, chosen_);
  InitMapTabs(*trials, tabs, chosen == rows_.end() ? -1 : int(chosen - rows_.begin()));
}

void ChapterDailyView::ShowTrial(int tab) {
  if (tab < 0 || (rows_[tab] != chosen_ && !IsOpenToday(*rows_[tab]))) return;
  chosen_ = rows_[tab];
  map->ShowStart();
  RenewSoon();
}

void ChapterDailyView::Renew() {
  for (std::size_t i = 0; i < rows_.size(); ++i) {
    const DailytrialData& row = *rows_[i];
    ShowMapTab(*trials, int(i), row.itemIcon,
               IsOpenToday(row) ? Utility::GetLangValueByLine(row.infoText) : Lang::Chapter::NoFightsToday.Get());
  }
  if (!chosen_) return;
  std::vector<MapStage> stages;
  for (const DailytrialgroupData* stage : StagesOf(*chosen_)) stages.push_back(OnMap(*stage));
  map->Show(chosen_->iconBgPath, stages);
}

MapStage ChapterDailyView::OnMap(const DailytrialgroupData& stage) {
  const Vec2f place = PlaceOnMap(stage.mapPoint);
  if (GuardianLevel() < stage.needLv) {
    return {.state = MapStage::State::Locked,
            .remark = Format(Lang::Chapter::GuardianLevelLock.Get(), stage.needLv),
            .place = place};
  }
  const int stars = int(StarsOf(stage).size());
  return {.state = stars > 0 ? MapStage::State::Done : MapStage::State::Next,
          .name = std::string(Utility::GetLangValueByLine(stage.gradeName)),
          .stars = stars,
          .isForTeams = stage.coopSwitch == 1,
          .place = place};
}

// ----- A grade before its fight -----

// Beside the map.
class DailyInfoView final : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  PanelOf<StarGoals> goals{*this, "goals"};
  Button buy{*this, "buy", Lang::Chapter::BuyEntries, &DailyInfoView::OnClickBuyBtn};
  FreeByAdvert adBuy{*this, "adBuy", Lang::Chapter::AdEntry, &DailyInfoView::BuyByAdvert};
  Button match{*this, "match", Lang::Team::TeamTitle, &DailyInfoView::OnClickMatchFightBtn};
  Picture matchIcon{*this, "match/icon", "Ui|team"};
  Button back{*this, "back", &DailyInfoView::HideView};

  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  int EntriesLeft() const { return OwnTrials().GetDailyTrialTime(trial_->id); }
  const TrialBuyCount* Bought() const;  // today; null before the first
  int PurchasesLeft() const;
  bool IsSoldOut() const { return Bought() && PurchasesLeft() <= 0; }

  void Fight();
  void EnterFight();
  void OnAllowed(const MainTrialFightResponse& reply);
  void OnClickMatchFightBtn();
  TeamGoalData TeamGoal() const;
  void Sweep();
  void SendSweep();
  void OnSwept(const MainTrialSweepResponse& reply);
  void OnClickBuyBtn();
  void Buy();
  void BuyByAdvert() { SendBuy(true); }
  void SendBuy(bool isByAdvert);
  void OnBought(const MainTrialBuyCountResponse& reply);

  Ref<const DailytrialData> trial_;
  Ref<const DailytrialgroupData> stage_;
};
REGISTER_VIEW(DailyInfoView);

void DailyInfoView::BeginShow(const Args& args) {
  const Screens::DailyInfoView opened = args;
  stage_ = opened.stage;
  const auto trials = GetConfigDic<DailytrialData>();
  const auto trial = std::ranges::find(trials, stage_->groupId, &DailytrialData::gradeGroup);
  trial_ = trial == trials.end() ? nullptr : &*trial;
  stage->CloseByTouchBeside(*this);
  stage->onFight = [this] { Fight(); };
  stage->onSweep = [this] { Sweep(); };
  adBuy.isWorthIt = [this] {
    if (IsSoldOut()) ScreenManager::Instance().ShowTip(Lang::Chapter::AdEntryUsedTip.Get());
    return !IsSoldOut();
  };
  const auto map = GetConfigDic<MapData>().Find(stage_->mapId);
  const std::string heading = map ? HeadingOf(*map) : std::string();
  stage->Show({.name = heading,
               .text = map ? Utility::GetLangValueByLine(map->info) : std::string_view(),
               .picture = stage_->difIcon,
               .effects = IntList(stage_->mapBuff),
               .monsters = IntList(map ? map->monsterShow : std::string_view()),
               .rewards = stage_->rewardShow,
               .energy = stage_->apCost,
               .power = stage_->rolePowerShow,
               .ability = stage_->abilityParam,
               .warnFrom = stage_->abilityShowParam,
               .canSweep = StarsOf(*stage_).size() >= 3});
  goals->Show(map ? map->trialMapScore : 0, StarsOf(*stage_));
}

const TrialBuyCount* DailyInfoView::Bought() const {
  const auto& bought = User().playerInfo.mainTrialBuyCount;
  const auto entry = std::ranges::find(bought, trial_->id, &TrialBuyCount::subType);
  return entry == bought.end() ? nullptr : &*entry;
}

int DailyInfoView::PurchasesLeft() const {
  const TrialBuyCount* bought = Bought();
  return DailyPurchases(*trial_, int(User().playerInfo.vipLevel)) - (bought ? bought->addCount : 0);
}

void DailyInfoView::Renew() {
  if (!stage_) return;
  const bool canEnter = EntriesLeft() > 0 || IsUnlimited(*trial_);
  const bool canGetVip = int(User().playerInfo.vipLevel) < Int(Arg(GameArg::kMaxVipLv));
  stage->fight.Show(canEnter);
  stage->sweep.Show(canEnter);
  match.Show(canEnter && stage_->coopSwitch != 0);
  buy.Show(!canEnter && (!IsSoldOut() || canGetVip));
  buy.SetText((IsSoldOut() ? Lang::Login::GoVip : Lang::Chapter::BuyEntries).Get());
  adBuy.Show(!canEnter && !IsSoldOut());
  goals->ShowCount(canEnter ? Format(Lang::DailyTrialTitle::EntriesLeft.Get(), EntriesLeft())
                            : Format(Lang::DailyTrialTitle::PurchasesLeft.Get(), PurchasesLeft()));
}

// --- Fight

void DailyInfoView::Fight() {
  const bool isInRoom = RoomClient::Instance().InRoom();
  const bool isHigher = DailyGradeLimit(GuardianLevel(), trial_->id) < stage_->grade;
  if (Refuses({{stage_->coopSwitch == 0 && isInRoom, Lang::Chapter::NotInTeam},
               {isHigher, Lang::Chapter::LockedTip},
               LacksEnergy(stage_->apCost)})) {
    return;
  }
  stage->FightOrWarn(Bind<&DailyInfoView::EnterFight>(this));
}

void DailyInfoView::EnterFight() {
  if (!FightsAlone(TeamGoal(), Format(Lang::Team::MapName.Get(), Utility::GetLangValueByLine(trial_->nameText),
                                      Utility::GetLangValueByLine(stage_->gradeName)))) {
    return;
  }
  MainTrialFightRequest request;
  request.set_type(std::uint32_t(TrialType::Daily));
  request.set_subtype(std::uint32_t(trial_->gradeGroup));
  request.set_index(std::uint32_t(stage_->grade));
  Send<MainTrialFight>(std::move(request), &DailyInfoView::OnAllowed);
}

void DailyInfoView::OnAllowed(const MainTrialFightResponse& reply) {
  StartTrial(BattleOf(TeamGoal()), Screens::DailyInfoView::kType, reply);
  TrackMgr::SendGameTrackWithParam("Daily_Dungen_Start", {{"track_type", "Daily_Dungen_Start"}});
}

// --- With others

TeamGoalData DailyInfoView::TeamGoal() const {
  return {.trialType = TrialType::Daily,
          .battleType = BattleType::BT_DAILY_PVE,
          .grade = stage_->grade,
          .groupId = stage_->groupId,
          .gradeGroup = trial_->gradeGroup,
          .mapId = stage_->mapId,
          .abilityParam = std::string(stage_->abilityParam),
          .levelName =
              Format(Lang::Team::LevelName.Get(), Lang::Chapter::DailyTrial.Get(),
                     Utility::GetLangValueByLine(trial_->nameText), Utility::GetLangValueByLine(stage_->gradeName)),
          .mostPlayers = stage_->coopPeople};
}

void DailyInfoView::OnClickMatchFightBtn() {
  const bool isHigher = DailyGradeLimit(GuardianLevel(), trial_->id) < stage_->grade;
  if (Refuses({{isHigher, Lang::Chapter::LockedTip}, LacksEnergy(stage_->apCost)})) return;
  stage->FightOrWarn([goal = TeamGoal()] { TeamRoom::Instance().goal.Set(goal); });
}

// --- Sweep

void DailyInfoView::Sweep() {
  if (Refuses({{StarsOf(*stage_).size() < 3, Lang::CommonTips::SweepNeedsStars}, LacksEnergy(stage_->apCost)})) return;
  const ItemCount ticket = SweepTicket(*stage_, [](const ItemCount& price) { return User().items.Has(price); });
  ScreenManager::Instance().ShowDialog(
      Format(Lang::Chapter::DailySweepConfirm.Get(), ItemName(kPowerId), stage_->apCost, ItemName(ticket.item),
             ticket.count, Utility::GetLangValueByLine(stage_->gradeName)),
      Bind<&DailyInfoView::SendSweep>(this));
}

void DailyInfoView::SendSweep() {
  MainTrialSweepRequest request;
  request.set_subtype(std::uint32_t(trial_->gradeGroup));
  request.set_index(std::uint32_t(stage_->grade));
  Send<MainTrialSweep>(std::move(request), &DailyInfoView::OnSwept);
}

void DailyInfoView::OnSwept(const MainTrialSweepResponse& reply) {
  ShowRewardList(reply.reward());
  if (!IsUnlimited(*trial_)) OwnTrials().SetDailyTrialTime(trial_->id, EntriesLeft() - 1);
}

// --- More entries

void DailyInfoView::OnClickBuyBtn() {
  if (IsSoldOut()) {  // a higher VIP level has more
    ScreenManager::Instance().ShowTip(Lang::Login::PurchasesUsedTip.Get());
    return OpenScreen(Screens::VipView());
  }
  const ItemCount price = SingleItem(trial_->timesCost);
  ScreenManager::Instance().ShowDialog({.content = Format(Lang::Chapter::BuyEntriesContent.Get(), ItemName(price.item),
                                                          price.count, trial_->timesCostAdd),
                                        .yesText = Lang::Chapter::BuyEntriesConfirm,
                                        .titleText = Lang::Chapter::BuyEntriesTitle},
                                       Bind<&DailyInfoView::Buy>(this));
}

void DailyInfoView::Buy() {
  if (Refuses({{!User().items.Has(SingleItem(trial_->timesCost)), Lang::Login::ItemShortTip}})) return;
  SendBuy(false);
}

void DailyInfoView::SendBuy(bool isByAdvert) {
  MainTrialBuyCountRequest request;
  request.set_subtype(std::uint32_t(trial_->id));
  request.set_isbyad(isByAdvert);
  Send<MainTrialBuyCount>(std::move(request), &DailyInfoView::OnBought);
}

void DailyInfoView::OnBought(const MainTrialBuyCountResponse& reply) {
  if (!Bought()) User().playerInfo.mainTrialBuyCount.push_back({trial_->id, 1});
  OwnTrials().SetDailyTrialTime(trial_->id, int(reply.curcount()));
}
