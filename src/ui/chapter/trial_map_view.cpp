#include <algorithm>

#include "config/arguments.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "core/common/screens/trialmapscorepopview.h"
#include "core/common/screens/trialmapview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "net/room/room_client.h"
#include "player/rules/abilities.h"
#include "player/user_info_manager.h"
#include "session/start_trial.h"
#include "ui/chapter/trial_logic.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/parts/trial_parts.h"

// A map of a trial before its fight. It is fought once, then again for a better score, or just to practise. Arguments:
// its place in the trial, and the trial.
class TrialMapView final : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  PanelOf<StarGoals> goals{*this, "goals"};
  Button back{*this, "back", &TrialMapView::HideView};

  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  const TrialMap* Map() const;
  int Price() const { return IntList(logic_->Row()->apCost)[int(Map()->type)]; }
  int PractisesLeft() const;

  void Fight();
  void SendFight();
  void OnAllowed(const MainTrialFightResponse& reply);
  void Practise();
  void OnPractise();
  BattleData Battle() const;

  Weak<TrialViewLogic> logic_;
  int mapId_ = 0;
  bool isRepeated_ = false;
};
REGISTER_VIEW(TrialMapView);

void TrialMapView::BeginShow(const Args& args) {
  const Screens::TrialMapView opened = args;
  mapId_ = opened.map;
  logic_ = opened.logic;
  stage->CloseByTouchBeside(*this);
  stage->onFight = [this] { Fight(); };
  stage->onSweep = [this] { Practise(); };
  if (!Map()) return HideView();

  const TrialMap& map = *Map();
  const BasictrialData& trial = *logic_->Row();
  const auto row = GetConfigDic<MapData>().Find(map.mapTplId);
  std::string effects;
  for (const int id : map.mapBuffIds) effects += (effects.empty() ? "" : ",") + std::to_string(id);
  const std::string name = row ? HeadingOf(*row) : std::string();
  stage->Show({.name = name,
               .text = row ? Utility::GetLangValueByLine(row->info) : std::string_view(),
               .picture = row ? row->icon : std::string_view(),
               .effects = IntList(effects),
               .monsters = IntList(row ? row->monsterShow : std::string_view()),
               .rewards = TextList(map.hasWin ? trial.rewardShow : trial.firstRewardShow)[int(map.type)],
               .energy = Price(),
               .power = PowerFor(trial, map.mapId),
               .ability = trial.abilityParam,
               .warnFrom = trial.abilityShowParam});
  stage->rewardsLabel.Set((map.hasWin ? Lang::Chapter::Rewards : Lang::Chapter::FirstClearReward).Get());
  stage->fight.SetText((map.hasPass ? Lang::Chapter::FightAgain : Lang::Chapter::Fight).Get());
  stage->sweep.SetText(Lang::Chapter::SimulatorFight.Get());
  goals->onClick = [id = map.mapTplId] { OpenScreen(Screens::TrialMapScorePopView{.map = id}); };
}

const TrialMap* TrialMapView::Map() const {
  const TrialStruct* record = logic_ ? logic_->Record() : nullptr;
  if (!record) return nullptr;
  const auto map = std::ranges::find(record->trialMapInfos, mapId_, &TrialMap::mapId);
  return map == record->trialMapInfos.end() ? nullptr : &*map;
}

int TrialMapView::PractisesLeft() const {
  return Int(Arg(GameArg::kTrialSimTimes)) - int(User().playerInfo.trialSimNum);
}

void TrialMapView::Renew() {
  const TrialMap* map = Map();
  const auto row = map ? GetConfigDic<MapData>().Find(map->mapTplId) : nullptr;
  if (!map) return HideViewSoon();
  stage->sweepLock.Show(PractisesLeft() <= 0);
  goals->ShowScore(row ? row->trialMapScore : 0, map->score, row ? row->battleTime : 0);
  const int most = logic_->Row()->totalBattleTimes;
  goals->ShowCount(Format("{0}: {1}   {2}: {3}", Lang::Chapter::FightAgain.Get(),
                          most < 0 ? "∞" : std::to_string(most - logic_->Record()->repeatFightNum),
                          Lang::Chapter::SimulatorFight.Get(), PractisesLeft()));
}

void TrialMapView::Fight() {
  const TrialMap* map = Map();
  if (!map) return;
  const BasictrialData& trial = *logic_->Row();
  isRepeated_ = map->hasPass;
  if (isRepeated_) {
    const bool isUsedUp = trial.totalBattleTimes != -1 && logic_->Record()->repeatFightNum >= trial.totalBattleTimes;
    if (!Refuses({LacksEnergy(Price()), {isUsedUp, Lang::Chapter::RepeatLimit}})) SendFight();
    return;
  }
  const bool isForOne = logic_->GetTrialType() == TrialType::Specific && Int(Arg(GameArg::kSpecTrialTeamSwitch)) == 0;
  if (Refuses({LacksEnergy(Price()), {isForOne && RoomClient::Instance().InRoom(), Lang::Chapter::NotInTeam}})) return;
  stage->FightOrWarn(Bind<&TrialMapView::SendFight>(this));
}

void TrialMapView::SendFight() {
  auto request = logic_->Ask<MainTrialFightRequest>();
  request.set_index(static_cast<std::uint32_t>(mapId_));
  Send<MainTrialFight>(std::move(request), &TrialMapView::OnAllowed);
}

BattleData TrialMapView::Battle() const {
  BattleData battle;
  battle.battleType = BattleType::BT_PVE;
  battle.battleId = Map()->mapTplId;
  battle.battleMapId = mapId_;
  battle.trialType = int(logic_->GetTrialType());
  battle.trialTplId = logic_->tplId;
  return battle;
}

void TrialMapView::OnAllowed(const MainTrialFightResponse& reply) {
  if (!Map()) return;
  if (isRepeated_) ++logic_->Record()->repeatFightNum;
  BattleData battle = Battle();
  battle.growthAbility = int(AbilityGap(logic_->Row()->abilityParam));
  StartTrial(std::move(battle), Screens::TrialMapView::kType, reply);
}

void TrialMapView::Practise() {
  if (Refuses({{PractisesLeft() <= 0, Lang::Chapter::SimulatorLimitTip}})) return;
  Send<TrialCostVirtutalCount>({}, &TrialMapView::OnPractise);
}

void TrialMapView::OnPractise() {
  if (!Map()) return;
  ++User().playerInfo.trialSimNum;
  BattleData battle = Battle();
  battle.inSimulator = true;
  StartTrial(std::move(battle), kNoScreen, logic_->Record()->buffIds);
}
