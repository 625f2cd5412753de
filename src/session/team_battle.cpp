#include "session/team_battle.h"

#include <utility>

#include "base/log.h"
#include "base/messages/networkmsg.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/texts/team.h"
#include "core/common/screen_info.h"
#include "core/common/screens/beaconinfoview.h"
#include "core/screen_manager.h"
#include "engine/ui/widgets.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "net/room/room_client.h"
#include "player/battle_player.h"
#include "player/player_net_info.h"
#include "session/battle_manager.h"
#include "session/room_steps.h"
#include "session/team_goal.h"

using RoomNet::RoomPropConfig::kEnterBattleData;

namespace {
void ShowTip(std::string_view text) { ScreenManager::Instance().ShowTip(text); }

}  // namespace

MainTrialFightRequest EntryTo(const EnterBattleData& battle) {
  MainTrialFightRequest request;
  request.set_type(std::uint32_t(battle.trialType));
  request.set_subtype(std::uint32_t(battle.gradeGroup));
  request.set_index(std::uint32_t(battle.trialGradeId));
  return request;
}

TeamBattle::TeamBattle() {
  BattleManager::Instance().makeTeamSteps = [this](const Battle& battle) { return MakeSteps(battle); };
}
TeamBattle::~TeamBattle() { BattleManager::Instance().makeTeamSteps = {}; }

void TeamBattle::OnCreatedRoom() { Name({}); }
void TeamBattle::OnJoinedRoom() { Name(RoomClient::Instance().CurrentRoom()->properties.Text(kEnterBattleData)); }

void TeamBattle::Name(std::string battle) {
  battle_ = std::move(battle);
  inBattleState_ = false;
}

void TeamBattle::OnRoomPropertiesUpdate(const RoomNet::Properties& changes) {
  using namespace RoomNet::RoomPropConfig;
  const std::string error = changes.Text(kEnterBattleErrorMsg);
  if (!error.empty()) ShowTip(Plain(error));
  if (std::string battle = changes.Text(kEnterBattleData); !battle.empty()) Name(std::move(battle));
  if (changes.contains(kPauseBattleMsg)) {
    Tell(NetworkMsg::NetBattlePauseState{.isPaused = changes.Number(kPauseBattleMsg) == 1});
  }
  if (changes.contains(kBackToHomeMsg)) Tell(NetworkMsg::NetBattleBackHome());
  if (changes.contains(kShowBattleResultMsg)) Tell(NetworkMsg::NetBattleShowResult());
}

// Everybody builds the same battle from the same properties, so they count as they are now: events come to all in one
// order, but the game server answers each member at another time. Whoever calls it off when it has begun comes, too, or
// the others would wait; who can't build it goes.
void TeamBattle::OnEnterGame() {
  const RoomNet::Room& room = *RoomClient::Instance().CurrentRoom();
  EnterBattleData enter;
  if (inBattleState_ || battle_.empty()) return;
  if (!ReadJson(battle_, enter) || !GetConfigDic<MapData>().Find(enter.battleId)) {
    Log::Error("the team's battle can't be read: {0}", battle_);
    ScreenManager::Instance().ShowConfirm(Utility::GetTextByErrorCode(ERR_UNKNOW));
    return void(RoomClient::Instance().LeaveRoom());
  }
  BattleSetup& setup = nextBattle_.emplace();
  setup.isTeam = true;
  setup.data.battleId = enter.battleId;
  setup.data.battleMapId = enter.battleMapId;
  setup.data.battleType = enter.battleType;
  setup.data.randFactor = enter.randFactor;
  setup.data.trialType = int(enter.trialType);
  setup.data.trialTplId = enter.trialTplId;
  setup.data.trialGradeId = enter.trialGradeId;
  if (enter.battleType == BattleType::BT_RAND_BEACON) setup.data.spaceTowerTestData = FeaturesOf(enter.extData);
  for (const auto& [actor, member] : room.players) {
    const auto info = ReadPlayerNetInfo(member.properties.Text(RoomNet::RoomPlayerPropConfig::kPlayerInfoData),
                                        member.baseProps.userId);
    if (!info) {
      Log::Error("{0} can't fight: the snapshot is damaged", member.baseProps.nickName);
      continue;
    }
    setup.data.curPlayers.push_back(BattlePlayerOf(*info));
    setup.data.curPlayers.back().netId = actor;
  }
  inBattleState_ = true;
  PayEntry(enter);
}

void TeamBattle::PayEntry(const EnterBattleData& battle) {
  if (battle.battleType == BattleType::BT_RAND_BEACON) {
    BeaconTeamFightRequest request;
    request.set_extdata(battle.extData);
    SendHearingRefusals<BeaconTeamFight>(std::move(request), &TeamBattle::OnEntryPaid<BeaconTeamFightResponse>);
  } else {
    SendHearingRefusals<MainTrialFight>(EntryTo(battle), &TeamBattle::OnEntryPaid<MainTrialFightResponse>);
  }
}

// Whoever can't pay goes, or the others would wait.
template <class Reply>
void TeamBattle::OnEntryPaid(const Reply& reply) {
  if (ProtocolManager::Instance().ProcessResultCode(reply.result())) return StartBattle();
  nextBattle_.reset();
  inBattleState_ = false;
  RoomClient::Instance().LeaveRoom();
}

void TeamBattle::StartBattle() {
  if (!nextBattle_) return;
  BattleSetup setup = std::move(*std::exchange(nextBattle_, std::nullopt));
  const bool isBeacon = setup.data.battleType == BattleType::BT_RAND_BEACON;
  BattleManager::Instance().StartBattle(std::move(setup), isBeacon ? Screens::BeaconInfoView::kType : kNoScreen);
}

std::unique_ptr<StepSource> TeamBattle::MakeSteps(const Battle& battle) {
  auto steps = std::make_unique<RoomSteps>(battle, RoomClient::Instance());
  steps->onReconnecting = [](bool isReconnecting) {
    Tell(NetworkMsg::NetBattleSign{.isReconnecting = isReconnecting});
  };
  steps->onOffline = [] {
    ShowTip(Lang::Team::FightOnAlone.Get());
    Tell(NetworkMsg::NetBattlePauseState{.isPaused = true});  // who waited so long may look elsewhere
  };
  steps->onRejoinRefused = [end = Bind<&RoomSteps::End>(steps.get())] {
    ScreenManager::Instance().ShowConfirm(Lang::Team::BattleIsOver.Get(), end, true);
  };
  return steps;
}
