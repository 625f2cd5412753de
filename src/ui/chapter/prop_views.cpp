#include <algorithm>
#include <string>
#include <vector>

#include "config/rules/trials.h"
#include "config/tables/keytrialmain.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/keytrial.h"
#include "config/texts/team.h"
#include "core/common/screens/proptrialinfoview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "net/room/room_client.h"
#include "player/models/trial_info.h"
#include "player/rules/functions.h"
#include "player/user_info_manager.h"
#include "session/start_trial.h"
#include "ui/framework/tab_group.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/parts/stage_map.h"
#include "ui/parts/trial_parts.h"

// Key trials open as the player comes further in the expeditions. Some entries of the week are free, all others take
// keys.

namespace {
bool IsLocked(const KeytrialData& stage) { return !IsReached(NeededRun(stage)); }
std::string LockText(const KeytrialData& stage) {
  return Format(Lang::KeyTrial::RogueLock.Get(), NeededRun(stage).grade, NeededRun(stage).stage);
}

std::vector<const KeytrialData*> StagesOf(const KeytrialmainData& chapter) {
  std::vector<const KeytrialData*> stages;
  for (const KeytrialData& row : GetConfigDic<KeytrialData>()) {
    if (row.groupId == chapter.groupId) stages.push_back(&row);
  }
  return stages;
}
int FreeEntries() { return OwnTrials().propTrialFreeTimes; }
}  // namespace

class PropTrialView final : public View {
 public:
  PanelOf<StageMap> map{*this, "map"};
  Tabs chapters{*this, "chapters", &PropTrialView::ClickTapBtn};
  Button back{*this, "back", &PropTrialView::HideView};
  Text heading{*this, "heading", Lang::Chapter::KeyTrial};
  Picture freePill{*this, "freePill", "Ui|pill"};
  Text free{*this, "free"};

  PropTrialView() {
    backdrop = Backdrop::World;
    moneyTopInfo_ = {{MoneyType::Action}, {true}};
  }

  void BeginShow(const Args&) override {
    map->onStage = [this](int stage) {
      map->Open(stage, Screens::PropTrialInfoView{.chapter = chapter_, .trial = StagesOf(*chapter_)[stage]});
    };
    rows_.clear();
    chapter_ = nullptr;
    std::vector<MapTab> tabs;
    for (const KeytrialmainData& row : GetConfigDic<KeytrialmainData>()) {
      if (StagesOf(row).empty()) continue;
      rows_.push_back(&row);
      tabs.push_back({.name = "chapter" + std::to_string(row.id),
                      .label = std::string(Utility::GetLangValueByLine(row.nameText))});
    }
    if (!rows_.empty()) InitMapTabs(*chapters, tabs, 0);
  }

  void Renew() override {
    free.Set(Format("{0}{1}", Lang::Chapter::FreeEntriesLeft.Get(), FreeEntries()));
    for (std::size_t i = 0; i < rows_.size(); ++i) {
      const auto stages = StagesOf(*rows_[i]);
      const auto open = std::ranges::count_if(stages, [](const auto* stage) { return !IsLocked(*stage); });
      ShowMapTab(*chapters, int(i), rows_[i]->iconPath, Format("{0} / {1}", open, stages.size()));
    }
    if (!chapter_) return;
    std::vector<MapStage> stages;
    for (const KeytrialData* stage : StagesOf(*chapter_)) stages.push_back(OnMap(*stage, int(stages.size()) + 1));
    map->Show(chapter_->mapPath, stages);
  }

 private:
  // A locked chapter says so at a touch, and is shown all the same.
  void ClickTapBtn(int tab) {
    const bool isTouched = chapter_ != nullptr;
    chapter_ = rows_[tab];
    const KeytrialData& first = *StagesOf(*chapter_).front();
    if (isTouched && IsLocked(first)) ScreenManager::Instance().ShowTip(LockText(first));
    map->ShowStart();
    RenewSoon();
  }

  static MapStage OnMap(const KeytrialData& stage, int number) {
    const Vec2f place = PlaceOnMap(stage.mapPoint);
    if (IsLocked(stage)) return {.state = MapStage::State::Locked, .remark = LockText(stage), .place = place};
    return {.state = MapStage::State::Next,
            .name = std::string(Utility::GetLangValueByLine(stage.nameText)),
            .remark = Format(Lang::Chapter::StageNumber.Get(), number),
            .isForTeams = stage.coopSwitch == 1,
            .place = place};
  }

  std::vector<const KeytrialmainData*> rows_;
  const KeytrialmainData* chapter_ = nullptr;  // none before the first is chosen
};
REGISTER_VIEW(PropTrialView);

// A stage before its fight, beside the map. Arguments: its chapter, and its row.
class PropTrialInfoView final : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  Picture entry{*this, "entry", "Ui|glass"};
  Text entryText{*this, "entry/text"};
  Picture key{*this, "entry/key"};
  Button match{*this, "match", Lang::Team::TeamTitle, &PropTrialInfoView::OnClickMatchFightBtn};
  Picture matchIcon{*this, "match/icon", "Ui|team"};
  Button back{*this, "back", &PropTrialInfoView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::PropTrialInfoView opened = args;
    chapter_ = opened.chapter;
    row_ = opened.trial;
    stage->CloseByTouchBeside(*this);
    stage->onFight = [this] { Fight(); };
    const auto map = GetConfigDic<MapData>().Find(row_->mapId);
    const std::string heading = map ? HeadingOf(*map) : std::string();
    stage->Show({.name = heading,
                 .text = map ? Utility::GetLangValueByLine(map->info) : std::string_view(),
                 .picture = map ? map->icon : std::string_view(),
                 .effects = IntList(row_->mapBuff),
                 .monsters = IntList(map ? map->monsterShow : std::string_view()),
                 .rewards = row_->rewardShow,
                 .energy = row_->apCost,
                 .power = row_->rolePowerShow,
                 .ability = row_->abilityParam,
                 .warnFrom = row_->abilityShowParam});
    stage->sweep.Hide();
  }

  void Renew() override {
    if (!row_) return;
    const bool isFree = FreeEntries() > 0;
    const auto owned = User().items.GetItemNum(Price().item);
    const auto item = ConfigUtility::GetItemData(Price().item);
    key.Show(!isFree && item);
    if (item) key.Set(GetApp().assets.LoadSprite(item->iconPath));
    entryText.Set(isFree ? Format(Lang::Chapter::FreeEntries.Get(), FreeEntries())
                         : Format("{0}  {1}", Lang::Chapter::EntryCost.Get(),
                                  Format((CanPay() ? Lang::KeyTrial::CostEnough : Lang::KeyTrial::CostShort).Get(),
                                         owned, Price().count)));
    stage->fight.Show(CanPay());
    stage->glow.Show(CanPay());
    match.Show(CanPay() && row_->coopSwitch > 0);
  }

 private:
  ItemCount Price() const { return SingleItem(row_->cost); }
  bool CanPay() const { return FreeEntries() > 0 || User().items.Has(Price()); }

  bool IsRefused() {
    return Refuses({{IsLocked(*row_), LockText(*row_)},
                    LacksEnergy(row_->apCost),
                    {!CanPay(), Format(Lang::Chapter::ItemShortTip.Get(), ItemName(Price().item))}});
  }
  void Fight() {
    const bool isForOne = row_->coopSwitch == 0 && RoomClient::Instance().InRoom();
    if (Refuses({{isForOne, Lang::Chapter::NotInTeam}}) || IsRefused()) return;
    stage->FightOrWarn(Bind<&PropTrialInfoView::EnterFight>(this));
  }
  void OnClickMatchFightBtn() {
    if (IsRefused()) return;
    stage->FightOrWarn([goal = TeamGoal()] { TeamRoom::Instance().goal.Set(goal); });
  }
  TeamGoalData TeamGoal() const {
    return {.trialType = TrialType::Prop,
            .battleType = BattleType::BT_PROP_PVE,
            .grade = row_->sort,
            .groupId = row_->groupId,
            .gradeGroup = chapter_->groupId,
            .mapId = row_->mapId,
            .abilityParam = std::string(row_->abilityParam),
            .levelName =
                Format(Lang::Team::LevelName.Get(), Lang::Chapter::KeyTrial.Get(),
                       Utility::GetLangValueByLine(chapter_->nameText), Utility::GetLangValueByLine(row_->nameText)),
            .mostPlayers = row_->coopPeople};
  }
  void EnterFight() {
    if (!FightsAlone(TeamGoal(), Format(Lang::Team::MapName.Get(), Utility::GetLangValueByLine(chapter_->nameText),
                                        Utility::GetLangValueByLine(row_->nameText)))) {
      return;
    }
    MainTrialFightRequest request;
    request.set_type(std::uint32_t(TrialType::Prop));
    request.set_subtype(std::uint32_t(row_->groupId));
    request.set_index(std::uint32_t(row_->sort));
    Send<MainTrialFight>(std::move(request), &PropTrialInfoView::OnAllowed);
  }
  void OnAllowed(const MainTrialFightResponse& reply) {
    StartTrial(BattleOf(TeamGoal()), Screens::PropTrialInfoView::kType, reply);
  }

  Ref<const KeytrialmainData> chapter_;
  Ref<const KeytrialData> row_;
};
REGISTER_VIEW(PropTrialInfoView);
