#include <algorithm>
#include <string>
#include <vector>

#include "config/tables/keytrialmain.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/trials.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/messages/trial.pb.h"
#include "net/room/room_client.h"
#include "player/models/trial_info.h"
#include "player/rules/functions.h"
#include "player/user_info_manager.h"
#include "session/start_trial.h"
#include "ui/chapter/stage_map.h"
#include "ui/chapter/trial_parts.h"
#include "ui/framework/stage_info_panel.h"
#include "ui/framework/tab_group.h"

// Key trials open as the player comes further in the expeditions. Some entries of the week are free, all others take
// keys.

namespace {
bool IsLocked(const KeytrialData& stage) { return !IsReached(NeededRun(stage)); }
std::string LockText(const KeytrialData& stage) {
  return Format(Lang::Keytrial(15).Get(), NeededRun(stage).grade, NeededRun(stage).stage);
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

class PropTrialView final : public View<ViewType::PropTrialView> {
 public:
  PanelOf<StageMap> map{*this, "map"};
  Tabs chapters{*this, "chapters", &PropTrialView::ClickTapBtn};
  Button back{*this, "back", &PropTrialView::HideView};
  Text heading{*this, "heading", Lang::Chapter(64)};
  Picture freePill{*this, "freePill", "Ui|pill"};
  Text free{*this, "free"};
  On closed{*this, MsgType::ViewMsg::hideSelf, &PropTrialView::OnClosed};
  On keysBack{*this, MsgType::TrialViewMsg::RefreshKeyFreeTimes, &PropTrialView::UpdateFreeTimes};

  PropTrialView() {
    backdrop = Backdrop::World;
    moneyTopInfo_ = {{MonenyTopType::Action}, {true}};
  }

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    map->onStage = [this](int stage) { OnStage(stage); };
    rows_.clear();
    chapters.GetObject().DestroyChildren();
    std::vector<std::string> names;
    for (const KeytrialmainData& row : GetConfigDic<KeytrialmainData>()) {
      const auto stages = StagesOf(row);
      const auto open = std::ranges::count_if(stages, [](const auto* stage) { return !IsLocked(*stage); });
      rows_.push_back(&row);
      names.emplace_back(Utility::GetLangValueByLine(row.nameText));
      AddMapTab(chapters.GetObject(), "chapter" + std::to_string(row.id), row.iconPath,
                Format("{0} / {1}", open, stages.size()));
    }
    UpdateFreeTimes();
    if (!rows_.empty()) chapters->InitTabGroup(names, 0);
    LoadViewEnd();
  }

 private:
  void UpdateFreeTimes() { free.Set(Format("{0}{1}", Lang::Chapter(71).Get(), FreeEntries())); }

  // A locked chapter says so, and is shown all the same.
  void ClickTapBtn(int tab) {
    chapter_ = rows_[std::size_t(tab)];
    stages_ = StagesOf(*chapter_);
    if (stages_.empty()) return;
    if (IsLocked(*stages_.front())) ScreenManager::Instance().ShowTip(LockText(*stages_.front()));
    std::vector<MapStage> stages;
    for (const KeytrialData* stage : stages_) {
      const Vec2f place = PlaceOnMap(stage->mapPoint);
      if (IsLocked(*stage)) {
        stages.push_back({.state = MapStage::State::Locked, .remark = LockText(*stage), .place = place});
      } else {
        stages.push_back({.state = MapStage::State::Next,
                          .name = std::string(Utility::GetLangValueByLine(stage->nameText)),
                          .remark = Format(Lang::Chapter(82).Get(), stages.size() + 1),
                          .isForTeams = stage->coopSwitch == 1,
                          .place = place});
      }
    }
    map->Show("Common/WorldMap/Harbour", stages);
  }

  void OnStage(int stage) {
    stage_ = stage;
    map->Travel(stage);
    map->LookAt(stage, true);
    OpenScreen(ViewType::PropTrialInfoView, chapter_, stages_[std::size_t(stage)]);
  }
  void OnClosed(const Args& args) {
    if (!args.empty() && args[0].As<ViewType>() != ViewType::PropTrialInfoView) return;
    if (!stages_.empty()) map->LookAt(stage_, false);
  }

  std::vector<const KeytrialmainData*> rows_;
  const KeytrialmainData* chapter_ = nullptr;
  std::vector<const KeytrialData*> stages_;
  int stage_ = 0;
};
REGISTER_VIEW(PropTrialView);

// A stage before its fight, beside the map. Arguments: its chapter, and its row.
class PropTrialInfoView final : public View<ViewType::PropTrialInfoView> {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  Picture entry{*this, "entry", "Ui|glass"};
  Text entryText{*this, "entry/text"};
  Picture key{*this, "entry/key"};
  Button match{*this, "match", Lang::Team(1), &PropTrialInfoView::OnClickMatchFightBtn};
  Picture matchIcon{*this, "match/icon", "Ui|team"};
  Button back{*this, "back", &PropTrialInfoView::HideView};

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    if (args.size() < 2) return;
    chapter_ = args[0].As<const KeytrialmainData*>();
    row_ = args[1].As<const KeytrialData*>();
    Find("Info/Cover")->GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { HideView(); };
    stage->onFight = [this] { Fight(); };
    const auto map = GetConfigDic<MapData>().Find(row_->mapId);
    stage->Show({.name = Utility::GetLangValueByLine(row_->nameText),
                 .text = Utility::GetLangValueByLine(row_->infoText),
                 .picture = map ? map->icon : std::string_view(),
                 .effects = IntList(row_->mapBuff),
                 .monsters = IntList(map ? map->monsterShow : std::string_view()),
                 .rewards = row_->rewardShow,
                 .energy = row_->apCost,
                 .power = row_->rolePowerShow});
    stage->sweep.Hide();
    ShowEntry();
    LoadViewEnd();
  }

 private:
  ItemCount Price() const { return SingleItem(row_->cost); }
  bool CanPay() const { return FreeEntries() > 0 || UserInfoManager::Instance().items.Has(Price()); }

  void ShowEntry() {
    const bool isFree = FreeEntries() > 0;
    const auto owned = UserInfoManager::Instance().items.GetItemNum(Price().item);
    const auto item = ConfigUtility::GetItemData(Price().item);
    key.Show(!isFree && item);
    if (item) key.Set(GetApp().assets.LoadSprite(item->iconPath));
    entryText.Set(
        isFree ? Format(Lang::Chapter(88).Get(), FreeEntries())
               : Format("{0}  {1}", Lang::Chapter(87).Get(),
                        Format((CanPay() ? Lang::Keytrial(11) : Lang::Keytrial(10)).Get(), owned, Price().count)));
    stage->fight.Show(CanPay());
    stage->glow.Show(CanPay());
    match.Show(CanPay() && row_->coopSwitch > 0);
  }

  bool IsRefused() {
    return Refuses({{IsLocked(*row_), LockText(*row_)},
                    LacksEnergy(row_->apCost),
                    {!CanPay(), Format(Lang::Chapter(86).Get(), ItemName(Price().item))}});
  }
  void Fight() {
    const bool isForOne = row_->coopSwitch == 0 && RoomClient::Instance().InRoom();
    if (Refuses({{isForOne, Lang::Chapter(74)}}) || IsRefused()) return;
    FightOrWarn(row_->abilityParam, row_->abilityShowParam, Bind<&PropTrialInfoView::EnterFight>(this));
  }
  void OnClickMatchFightBtn() {
    if (IsRefused()) return;
    FightOrWarn(row_->abilityParam, row_->abilityShowParam,
                [goal = TeamGoal()] { TeamRoom::Instance().SetGoal(goal); });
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
                Format(Lang::Team(64).Get(), Lang::Chapter(64).Get(), Utility::GetLangValueByLine(chapter_->nameText),
                       Utility::GetLangValueByLine(row_->nameText)),
            .mostPlayers = row_->coopPeople};
  }
  void EnterFight() {
    if (!FightsAlone(TeamGoal(), Format(Lang::Team(56).Get(), Utility::GetLangValueByLine(chapter_->nameText),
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
    StartTrial(BattleOf(TeamGoal()), ViewType::PropTrialInfoView, reply);
  }

  const KeytrialmainData* chapter_ = nullptr;
  const KeytrialData* row_ = nullptr;
};
REGISTER_VIEW(PropTrialInfoView);
