#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "base/messages/trialviewmsg.h"
#include "config/arguments.h"
#include "config/tables/map.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/chapter.h"
#include "core/common/screens/herorecordview.h"
#include "core/common/screens/heroview.h"
#include "core/common/screens/mapbuffpopview.h"
#include "core/common/screens/mapbuffshoppopview.h"
#include "core/common/screens/maprewardpopview.h"
#include "core/common/screens/taskview.h"
#include "core/common/screens/trialendpopview.h"
#include "core/common/screens/trialeventview.h"
#include "core/common/screens/trialmapview.h"
#include "core/common/screens/trialview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/models/trial_info.h"
#include "player/user_info_manager.h"
#include "ui/chapter/trial_logic.h"
#include "ui/framework/view.h"
#include "ui/lobby/entrances.h"
#include "ui/parts/stage_map.h"

namespace {
constexpr Entrance kEvents{.name = "events",
                           .icon = "Ui|warning",
                           .label = Lang::Chapter::TrialEvents,
                           .view = Screens::TrialEventView::kType};
constexpr Entrance kBlessings{.name = "blessings",
                              .icon = "Ui|heart",
                              .label = Lang::Chapter::TrialBlessings,
                              .view = Screens::MapBuffPopView::kType};
constexpr Entrance kChest{.name = "chest",
                          .icon = "Ui|chest",
                          .label = Lang::Chapter::RewardPreview,
                          .view = Screens::MapRewardPopView::kType};
constexpr Entrance kEnd{
    .name = "end", .icon = "Ui|flag", .label = Lang::Chapter::SettleButton, .view = Screens::TrialEndPopView::kType};
}  // namespace

// One trial: its maps along a way, how far the player came, and what he won on it. Opened with the kind of trial; then
// follow its number, for kinds that have several, and whether it was opened just now.
class TrialView final : public View {
 public:
  PanelOf<StageMap> map{*this, "map"};
  Button back{*this, "back", &TrialView::HideView};
  Text heading{*this, "heading"};
  Picture scorePill{*this, "scorePill", "Ui|pill"};
  Text score{*this, "score"};
  Text energy{*this, "energy"};
  Text time{*this, "time"};
  Node side{*this, "side"};  // what gives way to the panel of a map
  Every tick{*this, 1, &TrialView::ShowTime};

  TrialView() {
    backdrop = Backdrop::World;
    moneyTopInfo_ = {{MoneyType::Action}, {true}};
  }
  void OnCreate() override;
  void BeginShow(const Args& args) override;
  void UpdateView(const Args& args) override { BeginShow(args); }
  void Renew() override;

 private:
  enum Way : std::uint8_t { Blessings, Chest, End, Events, Heroes, Tasks, Records, kWays };

  void ShowHeader(const TrialStruct& record);
  void ShowTime();
  MapStage OnMap(const TrialStruct& record, const TrialMap& map) const;
  static std::string WhatToDo(const TrialMap& map);
  bool CanMoveOn(const TrialStruct& record) const;
  void OnStage(int stage);
  void OnMoved(const MainTrialNextIndexResponse& reply);
  void Open(Way way);

  Weak<TrialViewLogic> logic_;  // part of this object; each opening brings another
  std::array<Weak<EntranceButton>, kWays> ways_;
};
REGISTER_VIEW(TrialView);

void TrialView::OnCreate() {
  constexpr float kSize = 132, kStep = 176;
  View::OnCreate();
  const Entrance* const entrances[] = {&kBlessings,
                                       &kChest,
                                       &kEnd,
                                       &kEvents,
                                       &EntranceTo(Screens::HeroView::kType),
                                       &EntranceTo(Screens::TaskView::kType),
                                       &EntranceTo(Screens::HeroRecordView::kType)};
  for (int i = 0; i < kWays; ++i) {
    EntranceButton& button = EntranceButton::Build(side.GetObject(), *entrances[i], EntranceButton::Look::Round, kSize);
    const bool isTrial = i < Heroes;
    const float place = static_cast<float>(isTrial ? i : i - Heroes);
    button.GetObject().area = isTrial ? Area::At({0, 0}, {30 + place * kStep, 32}, {kSize, kSize})
                                      : Area::At({1, 0}, {-30 - place * kStep, 32}, {kSize, kSize});
    if (isTrial) button.GetObject().Get<ButtonWidget>()->onClick = [this, i](const PointerEvent&) { Open(Way(i)); };
    ways_[i] = &button;
  }
}

void TrialView::BeginShow(const Args& args) {
  const Weak<TrialViewLogic> logic = GetObject().Get<TrialViewLogic>();
  logic_ = logic ? logic.get() : &GetObject().Add<TrialViewLogic>();
  const bool isMain = logic_->GetTrialType() == TrialType::Main;
  const Screens::TrialView opened = args;
  if (!isMain && opened.trial != 0) logic_->tplId = opened.trial;
  if (logic_->GetTrialType() == TrialType::Activity) {
    OwnTrials().nowBattleTrialActivityId = logic_->tplId;
  }
  map->onStage = [this](int stage) { OnStage(stage); };
  if (opened.isNew) map->ShowWay();
}

void TrialView::Renew() {
  const TrialStruct* record = logic_ ? logic_->Record() : nullptr;
  const auto row = logic_ ? logic_->Row() : nullptr;
  if (!record || !row) return;
  ShowHeader(*record);
  std::vector<MapStage> stages;
  for (const TrialMap& stage : record->trialMapInfos) stages.push_back(OnMap(*record, stage));
  map->Show(row->uiMapPath, stages, record->curMapId - 1);
}

void TrialView::ShowHeader(const TrialStruct& record) {
  heading.Set(Utility::GetLangValueByLine(logic_->Row()->name));
  score.Set(Format("{0} {1}", Lang::Chapter::TotalScore.Get(), logic_->GetTotalScore()));
  energy.Set(Format("{0} {1}", Lang::Chapter::SupplyEnergyLeft.Get(), record.energy));
  const auto count = [this](Way way, LangText label, std::size_t number) {
    ways_[way]->GetObject().Find("Text")->Get<TextWidget>()->text = Format("{0} {1}", label.Get(), number);
  };
  for (const auto& way : ways_) way->Refresh();
  ways_[Events]->GetObject().SetActive(!record.eventIds.empty());
  count(Events, kEvents.label, record.eventIds.size());
  count(Blessings, kBlessings.label, record.buffIds.size());
  ways_[Chest]->GetObject().Find("mark")->SetActive(logic_->CanClaimAny());
  ShowTime();
}

void TrialView::ShowTime() {
  const auto row = logic_ ? logic_->Row() : nullptr;
  if (!row || row->lifeTime < 1) return time.Set({});
  const TimeSpan open = TimeManager::Instance().GetDateTime() - logic_->Record()->trialOpenTime;
  const std::int64_t seconds = std::max(open, TimeSpan()).seconds;  // the two clocks differ by up to one
  const auto two = [](std::int64_t number) { return (number < 10 ? "0" : "") + std::to_string(number); };
  time.Set(two(seconds / 3600) + ':' + two(seconds % 3600 / 60) + ':' + two(seconds % 60));
}

bool TrialView::CanMoveOn(const TrialStruct& record) const {
  const auto current = std::ranges::find(record.trialMapInfos, record.curMapId, &TrialMap::mapId);
  return current != record.trialMapInfos.end() && current->hasPass &&
         (logic_->Row()->battleFailType == 0 || current->hasWin);
}

MapStage TrialView::OnMap(const TrialStruct& record, const TrialMap& stage) const {
  using enum MapStage::State;
  const auto row = GetConfigDic<MapData>().Find(stage.mapTplId);
  MapStage shown;
  if (row && stage.type != MonsterType::general) {
    const IntList monsters(row->monsterShow);
    const auto monster = ConfigUtility::GetMonsterData(monsters[monsters.size() - 1]);
    if (monster) shown.boss = monster->prefabPath;
  }
  const std::string supplies(stage.isSupply ? Lang::Chapter::SupplyTitle.Get() : std::string_view());
  const bool isNext = stage.mapId == record.curMapId + 1 && CanMoveOn(record);
  if (stage.mapId > record.curMapId && !isNext) {
    shown.state = Locked;
    shown.remark = supplies;
    return shown;
  }
  if (row) shown.name = Utility::GetLangValueByLine(row->name);
  const bool isDone = !isNext && (stage.hasWin || (stage.hasPass && logic_->Row()->battleFailType == 0));
  shown.state = isDone ? Done : Next;
  if (isDone) {
    shown.remark = Format("{0} {1}", Lang::Chapter::ScoreLabel.Get(), stage.score);
  } else if (isNext) {
    shown.remark = stage.isSupply ? supplies : std::string(Lang::BattlePve::NextStage.Get());
  } else {
    shown.remark = WhatToDo(stage);
  }
  return shown;
}

// On the map to be fought now.
std::string TrialView::WhatToDo(const TrialMap& stage) {
  if (stage.hasPass) return std::string(Lang::Chapter::FightAgain.Get());
  const int level = int(User().guardianData.guardianLevel);
  if (level <= Int(Arg(GameArg::kMainChapterHeroGuide))) return std::string(Lang::Chapter::GuideSign.Get());
  return Format(Lang::Chapter::MapNumber.Get(), stage.mapId);
}

void TrialView::OnStage(int stage) {
  const TrialStruct* record = logic_->Record();
  if (!record) return;
  const TrialMap& chosen = record->trialMapInfos[stage];
  if (chosen.mapId > record->curMapId) {
    return Send<MainTrialNextIndex>(logic_->Ask<MainTrialNextIndexRequest>(), &TrialView::OnMoved);
  }
  if (chosen.mapId < record->curMapId && logic_->Row()->rebattleType != 1) return;
  map->Open(stage, Screens::TrialMapView{.map = chosen.mapId, .logic = logic_.get()});
}

void TrialView::OnMoved(const MainTrialNextIndexResponse& reply) {
  if (TrialStruct* record = logic_->Record()) ++record->curMapId;
  Tell(TrialViewMsg::NextMap());
  const std::vector<std::int32_t> offer(reply.supplystagebufflist().begin(), reply.supplystagebufflist().end());
  if (!offer.empty()) OpenScreen(Screens::MapBuffShopPopView{.logic = logic_.get(), .offer = &offer});
}

void TrialView::Open(Way way) {
  const TrialStruct* record = logic_->Record();
  if (!record) return;
  if (way == Events) return OpenScreen(Screens::TrialEventView{.logic = logic_.get()});
  if (way == Blessings) return OpenScreen(Screens::MapBuffPopView{.buffs = &record->buffIds});
  way == Chest ? OpenScreen(Screens::MapRewardPopView{.logic = logic_.get()})
               : OpenScreen(Screens::TrialEndPopView{.logic = logic_.get()});
}
