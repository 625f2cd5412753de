#include "base/messages/beaconviewmsg.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/randombeacon.h"
#include "core/common/screens/beaconinfoview.h"
#include "core/common/screens/trialmapview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "net/room/room_client.h"
#include "player/rules/beacons.h"
#include "player/user_info_manager.h"
#include "session/start_trial.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/parts/trial_parts.h"

// Where a beacon leads, and the fight there, alone or with a team.
class BeaconInfoView final : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  Button lock{*this, "lock", " ", &BeaconInfoView::Lock};
  Picture lockIcon{*this, "lock/icon"};
  Text levelLimit{*this, "levelLimit"};
  Button back{*this, "back", &BeaconInfoView::HideView};

  void BeginShow(const Args& args) override;
  void Renew() override;
  void HideView() override;

 private:
  const RandombeaconmainData& Row() const { return *beacon_->beaconTplConfig; }
  bool IsLevelTooLow() const { return User().guardianData.guardianLevel < Row().lvLimit; }
  void ShowStage();
  void Lock();
  void OnLocked(const BeaconLockResponse& reply, const BeaconLockRequest& request);
  void Fight();
  void EnterFight();
  void OnAllowed();
  TeamGoalData TeamGoal() const;
  void FindTeam();

  Weak<Item> beacon_;
};
REGISTER_VIEW(BeaconInfoView);

void BeaconInfoView::BeginShow(const Args& args) {
  const Screens::BeaconInfoView opened = args;
  beacon_ = opened.beacon;
  if (!beacon_ || !beacon_->beaconTplConfig) return HideView();
  stage->CloseByTouchBeside(*this);
  stage->onFight = [this] { Fight(); };
  stage->onSweep = [this] { FindTeam(); };
  stage->sweep.SetText(Lang::RandomBeacon::TeamUp.Get());
  ShowStage();
}

void BeaconInfoView::ShowStage() {
  const auto map = GetConfigDic<MapData>().Find(Row().mapId);
  std::string effects;
  for (const int id : MapBuffsOf(*beacon_)) effects += (effects.empty() ? "" : ",") + std::to_string(id);
  const std::string text = BeaconText(*beacon_);
  stage->Show({.name = map ? Utility::GetLangValueByLine(map->name) : std::string_view(),
               .text = text,
               .picture = map ? map->icon : std::string_view(),
               .effects = IntList(effects),
               .monsters = IntList(map ? map->monsterShow : std::string_view()),
               .rewards = Row().rewardShow,
               .energy = Row().apCost,
               .power = Row().rolePowerShow,
               .ability = Row().abilityParam,
               .warnFrom = Row().abilityShowParam,
               .canSweep = true});
}

void BeaconInfoView::Renew() {
  if (!beacon_) return HideViewSoon();
  levelLimit.Show(IsLevelTooLow());
  levelLimit.Set(Format(Lang::RandomBeacon::GuardianLevel.Get(), Row().lvLimit));
  lockIcon.Set(GetApp().assets.LoadSprite(beacon_->isLock ? "Ui|lock" : "Ui|lockOpen"));
}

void BeaconInfoView::Lock() {
  if (!beacon_) return HideView();
  BeaconLockRequest request;
  request.add_idlist(beacon_->dataId);
  request.set_islock(!beacon_->isLock);
  Send<BeaconLock>(std::move(request), &BeaconInfoView::OnLocked);
}

void BeaconInfoView::OnLocked(const BeaconLockResponse&, const BeaconLockRequest& request) {
  if (beacon_) beacon_->isLock = request.islock();
}

void BeaconInfoView::Fight() {
  if (!beacon_) return HideView();
  if (Refuses({{Row().coopSwitch == 0 && RoomClient::Instance().InRoom(), Lang::Chapter::NotInTeam},
               LacksEnergy(Row().apCost),
               {IsLevelTooLow(), Lang::RandomBeacon::LevelTooLow}})) {
    return;
  }
  stage->FightOrWarn(Bind<&BeaconInfoView::EnterFight>(this));
}

void BeaconInfoView::EnterFight() {
  if (!beacon_) return;
  const TeamGoalData goal = TeamGoal();
  if (!FightsAlone(goal, goal.levelName)) return;
  BeaconFightRequest request;
  request.set_fightid(beacon_->dataId);
  Send<BeaconFight>(std::move(request), &BeaconInfoView::OnAllowed);
}

void BeaconInfoView::OnAllowed() {
  if (!beacon_) return HideView();
  BattleData battle = BattleOf(TeamGoal());
  battle.spaceTowerTestData = FeatureIds(*beacon_);
  StartTrial(std::move(battle), Screens::TrialMapView::kType);
}

TeamGoalData BeaconInfoView::TeamGoal() const {
  return {.trialType = TrialType::Beacon,
          .battleType = BattleType::BT_RAND_BEACON,
          .groupId = Row().id,
          .mapId = Row().mapId,
          .abilityParam = std::string(Row().abilityParam),
          .extData = WriteJson(BeaconJsonData{.dataId = beacon_->dataId,
                                              .tplId = Row().id,
                                              .baseAttrs = beacon_->baseFixTplIds,
                                              .randomAttrs = beacon_->randomFixTplIds}),
          .levelName = Format(Lang::RandomBeacon::TeamBeacon.Get(),
                              Utility::GetLangValueByLine(beacon_->tplConfig->nameTextPath)),
          .mostPlayers = Row().coopPeople};
}

void BeaconInfoView::FindTeam() {
  if (!beacon_) return HideView();
  if (Refuses({LacksEnergy(Row().apCost), {IsLevelTooLow(), Lang::RandomBeacon::LevelTooLow}})) return;
  stage->FightOrWarn([goal = TeamGoal()] { TeamRoom::Instance().goal.Set(goal); });
}

void BeaconInfoView::HideView() {
  View::HideView();
  Tell(BeaconViewMsg::CloseBeaconInfoView{.beacon = beacon_.get()});
}
