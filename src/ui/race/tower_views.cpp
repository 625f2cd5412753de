#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "base/messages/spacetowerviewmsg.h"
#include "config/tables/map.h"
#include "config/tables/spacetowerstar.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/spacetower.h"
#include "core/common/date_text.h"
#include "core/common/screens/spacetowerinfopopview.h"
#include "core/common/screens/spacetowerrewardview.h"
#include "engine/app.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/models/space_tower.h"
#include "player/rules/fight_value.h"
#include "player/user_info_manager.h"
#include "ui/framework/tab_group.h"
#include "ui/parts/help_view.h"
#include "ui/parts/red_point.h"
#include "ui/parts/stage_map.h"
#include "ui/race/claim_row.h"
#include "ui/rewards/rewards.h"

// The space towers: floors that open one after another. Each can earn three stars, and the stars of a tower bring
// rewards.

namespace {
using Floor = SpaceTower::StageState;

MainLine BestRun() { return User().bestRun; }

std::string LockText(const SpaceTower& tower) {
  const MainLine needed = MainLinePosition(tower.spacetowermainData->preMain);
  switch (tower.Lock(BestRun())) {
    case LockState::MainLineLock:
      return Format(Lang::SpaceTower::RogueLock.Get(), needed.grade, needed.stage);
    case LockState::TimeLock:
      return Format(Lang::SpaceTower::OpensOn.Get(), MonthText(tower.openTime), tower.openTime.Day());
    case LockState::OutTimeLock:
      return std::string(Lang::SpaceTower::Closed);
    case LockState::Unlock:
      break;
  }
  return {};
}

// "dd:hh:mm until it closes", with the time in it.
std::string ClosingText(int seconds) {
  const TimeSpan left{std::max(seconds, 0)};
  std::string time;
  for (const int part : {left.Days(), left.Hours(), left.Minutes()}) {
    time += (time.empty() ? "" : ":") + std::string(part < 10 ? "0" : "") + std::to_string(part);
  }
  std::string text(Lang::SpaceTower::ClosesIn);
  constexpr std::string_view kPlace = "dd:hh:mm";
  const std::size_t place = text.find(kPlace);
  return place == text.npos ? time + text : text.replace(place, kPlace.size(), time);
}
}  // namespace

class SpaceTowerMainView final : public View {
 public:
  PanelOf<StageMap> map{*this, "map"};
  Tabs towers{*this, "towers", &SpaceTowerMainView::OnClickTabBtn};
  Button back{*this, "back", &SpaceTowerMainView::HideView};
  Text heading{*this, "heading", Lang::Chapter::SpaceTower};
  HelpButton help{*this, "help", Lang::SpaceTower::HelpContent, Lang::SpaceTower::HelpTitle};
  Text countdown{*this, "countdown"};
  Picture keyCard{*this, "key", "Ui|glass"};
  Text keyHint{*this, "key/hint", Lang::SpaceTower::KeyStageHint};
  Text keyFloor{*this, "key/floor"};
  ItemCells keyRewards{*this, "key/rewards", {92, 92}, 10};
  Button rewards{*this, "starRewards", Lang::SpaceTower::StarRewards, &SpaceTowerMainView::ShowRewards};
  RedPoint rewardsMark{*this, "starRewards/mark", [this] { return current_ && current_->HasReward(); }};
  Button lower{*this, "lower", "<", &SpaceTowerMainView::GoDown};
  Button higher{*this, "higher", ">", &SpaceTowerMainView::GoUp};
  Every second{*this, 1, &SpaceTowerMainView::CountDown};

  SpaceTowerMainView() {
    backdrop = Backdrop::World;
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Action}, {true}};
  }

  void BeginShow(const Args&) override {
    map->onStage = [this](int stage) { OnClickStageNode(stage); };
    current_ = nullptr;
    OpenWith<GetSpaceTowerInfo>({}, &SpaceTowerMainView::OnInfo);
  }
  void Renew() override;

 private:
  static constexpr int kFloors = 5;  // that the map has room for

  void OnInfo(const GetSpaceTowerInfoResponse& reply);
  int Entry() const;
  void OnClickTabBtn(int tab);
  void ShowFloors();
  MapStage OnMap(const TowerStage& stage) const;
  void ShowKeyStage();
  void GoDown() { --page_, ShowFloors(); }
  void GoUp() { ++page_, ShowFloors(); }
  void OnClickStageNode(int stage);
  void ShowRewards() { OpenScreen(Screens::SpaceTowerRewardView{.tower = current_}); }
  void CountDown();

  SpaceTowerDataCore core_;
  SpaceTower* current_ = nullptr;
  int page_ = 0;
};
REGISTER_VIEW(SpaceTowerMainView);

void SpaceTowerMainView::OnInfo(const GetSpaceTowerInfoResponse& reply) {
  core_.Setup(reply);
  std::vector<MapTab> tabs;
  for (const SpaceTower& tower : core_.towers) {
    const bool isOpen = tower.Lock(BestRun()) == LockState::Unlock;
    tabs.push_back({.name = "tower" + std::to_string(tower.towerId),
                    .label = std::string(Utility::GetLangValueByLine(tower.spacetowermainData->name)),
                    .isClosed = !isOpen});
  }
  if (tabs.empty()) return;
  InitMapTabs(*towers, tabs, Entry());
  for (std::size_t i = 0; i < tabs.size(); ++i) {
    const SpaceTower& tower = core_.towers[i];
    ShowMapTab(
        *towers, int(i), tabs[i].isClosed ? std::string_view("Ui|lock") : tower.spacetowermainData->icon,
        tabs[i].isClosed ? LockText(tower) : Format("{0} / {1}", tower.GetTotalStarNum(), 3 * tower.stageDatas.size()));
  }
}

// The one on display stays there. At first it is that of the last fight, else the last one whose next floor the player
// is strong enough for.
int SpaceTowerMainView::Entry() const {
  const int wanted = current_ ? current_->towerId : GetApp().preferences.GetInt(LastTowerKey());
  const std::int64_t power = OwnFightValue();
  std::optional<int> entry;
  for (int i = 0; i < int(core_.towers.size()); ++i) {
    const SpaceTower& tower = core_.towers[i];
    if (tower.Lock(BestRun()) != LockState::Unlock) continue;
    if (tower.towerId == wanted) return i;
    const auto next = std::ranges::find(tower.stageDatas, false, &TowerStage::passed);
    const bool canWin = next != tower.stageDatas.end() && next->configData->rolePowerShow <= power;
    if (canWin || !entry) entry = i;
  }
  return entry.value_or(0);
}

void SpaceTowerMainView::OnClickTabBtn(int tab) {
  SpaceTower& tower = core_.towers[tab];
  if (current_ && tower.Lock(BestRun()) != LockState::Unlock) return;
  current_ = &tower;
  const int last = std::max(int(tower.stageDatas.size()) - 1, 0);
  page_ = std::clamp(tower.progress - 1, 0, last) / kFloors;
  ShowFloors();
  RenewSoon();
}

void SpaceTowerMainView::Renew() {
  for (std::size_t i = 0; i < core_.towers.size(); ++i) {
    if (Tab* tab = towers->GetTab(int(i))) tab->ShowRedPoint(core_.towers[i].HasReward());
  }
  if (!current_) return;
  ShowKeyStage();
  countdown.Show(current_->IsTimed());
  countdown.Set(ClosingText(current_->leftTime));
}

void SpaceTowerMainView::ShowFloors() {
  const int count = int(current_->stageDatas.size()), first = page_ * kFloors;
  lower.Show(page_ > 0);
  higher.Show(first + kFloors < count);
  std::vector<MapStage> stages;
  for (int i = first; i < std::min(first + kFloors, count); ++i) {
    stages.push_back(OnMap(current_->stageDatas[i]));
  }
  map->ShowStart();
  map->Show("Common/WorldMap/Stars", stages);
}

MapStage SpaceTowerMainView::OnMap(const TowerStage& stage) const {
  const SpacetowerstageData& row = *stage.configData;
  const MainLine needed = MainLinePosition(row.mainRogueLimit);
  const bool isKey = row.keyStage == row.sort;
  switch (current_->StateOf(stage, BestRun())) {
    case Floor::Locked:
      return {.state = MapStage::State::Locked, .remark = std::string(Lang::SpaceTower::StageLocked), .isKey = isKey};
    case Floor::LockedByRogue:
      return {.state = MapStage::State::Locked,
              .remark = Format(Lang::SpaceTower::StageRogueLock.Get(), needed.grade, needed.stage),
              .isKey = isKey};
    case Floor::Passed:
    case Floor::Open:
      break;
  }
  const auto place = GetConfigDic<MapData>().Find(row.mapId);
  return {.state = stage.passed ? MapStage::State::Done : MapStage::State::Next,
          .name = Format("{0}-{1}", row.sort, place ? Utility::GetLangValueByLine(place->name) : std::string_view()),
          .stars = int(std::min<std::size_t>(stage.finishStarList.size(), 3)),
          .isKey = isKey};
}

void SpaceTowerMainView::ShowKeyStage() {
  const SpacetowerstageData* key = current_->KeyStage(BestRun());
  keyCard.Show(key);
  if (!key) return;
  keyFloor.Set(Format(Lang::SpaceTower::KeyStage.Get(), key->sort));
  keyRewards.ShowItems(key->firstRewardShow);
}

void SpaceTowerMainView::OnClickStageNode(int stage) {
  map->Open(stage, Screens::SpaceTowerInfoPopView{.stage = &current_->stageDatas[page_ * kFloors + stage]});
}

void SpaceTowerMainView::CountDown() {
  bool isOver = false;
  for (SpaceTower& tower : core_.towers) {
    if (tower.IsTimed()) isOver |= tower.leftTime-- == 1;
  }
  if (current_ && current_->IsTimed()) countdown.Set(ClosingText(current_->leftTime));
  if (isOver) Send<GetSpaceTowerInfo>({}, &SpaceTowerMainView::OnInfo);
}

// ----- Rewards for stars -----

// Argument: the tower. What is taken here stands in it at once.
class SpaceTowerRewardView final : public View {
 public:
  Text title{*this, "title", Lang::SpaceTower::StarRewardTitle};
  Button close{*this, "close", &SpaceTowerRewardView::HideView};
  RowList<ClaimRow> rows{*this, "rows", ClaimRow::kHeight};

  void BeginShow(const Args& args) override {
    const Screens::SpaceTowerRewardView opened = args;
    tower_ = opened.tower;
    stars_.clear();
    for (const SpacetowerstarData& row : GetConfigDic<SpacetowerstarData>()) {
      if (row.groupId == tower_->towerId) stars_.push_back(&row);
    }
    const int count = int(stars_.size());
    rows.Show(count, Fill(), FirstToClaim(count, [this](int i) { return StateOf(i); }));
  }
  void Renew() override { rows.Renew(int(stars_.size()), Fill()); }

 private:
  std::string_view LayoutName() const override { return "ClaimView"; }
  ClaimRow::State StateOf(int index) const {
    const int needed = stars_[index]->needStar;
    if (std::ranges::count(tower_->starHadReward, needed)) return ClaimRow::State::Claimed;
    return tower_->GetTotalStarNum() >= needed ? ClaimRow::State::Claimable : ClaimRow::State::TooFew;
  }

  std::function<void(ClaimRow&, int)> Fill() {
    return [this](ClaimRow& row, int i) {
      const SpacetowerstarData& star = *stars_[i];
      row.Show(StateOf(i), "Ui|star", StarsOf(tower_->GetTotalStarNum(), star.needStar),
               Lang::SpaceTower::StarsNeeded.Get(), star.rewardShow);
      row.onClaim = [this, needed = star.needStar] { Claim(needed); };
    };
  }
  void Claim(int stars) {
    SpaceTowerGetStarRewardRequest request;
    request.set_towerid(std::uint32_t(tower_->towerId));
    request.set_star(std::uint32_t(stars));
    Send<SpaceTowerGetStarReward>(std::move(request), &SpaceTowerRewardView::OnClaimed);
  }

  void OnClaimed(const SpaceTowerGetStarRewardResponse& reply, const SpaceTowerGetStarRewardRequest& request) {
    tower_->starHadReward.push_back(int(request.star()));
    Tell(SpaceTowerViewMsg::UpdateRedShow());
    ShowRewardList(reply.reward());
  }

  Ref<SpaceTower> tower_;
  std::vector<const SpacetowerstarData*> stars_;
};
REGISTER_VIEW(SpaceTowerRewardView);
