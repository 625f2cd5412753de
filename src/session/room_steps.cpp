#include "session/room_steps.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "config/enums/gameoperatecode.h"
#include "net/room/room_client.h"

namespace {
constexpr float kSecondsUntilOffline = 60;

// What travels. The answers of screens don't: a team's battle asks nobody alone.
struct Code {
  InputKind kind;
  GameOperateCode code;
};
constexpr Code kCodes[] = {
    {InputKind::kFireDown, GameOperateCode::GOC_MUZZLE_FIRE_DOWN},
    {InputKind::kFireUp, GameOperateCode::GOC_MUZZLE_FIRE_UP},
    {InputKind::kChangeWeapon, GameOperateCode::GOC_CHANGE_WEAPON},
    {InputKind::kReload, GameOperateCode::GOC_RELOAD},
    {InputKind::kDodge, GameOperateCode::GOC_DODGE},
    {InputKind::kStickEnter, GameOperateCode::GOC_JOYSTICK_ENTER},
    {InputKind::kStickMove, GameOperateCode::GOC_JOYSTICK_MOVE},
    {InputKind::kStickExit, GameOperateCode::GOC_JOYSTICK_EXIT},
    {InputKind::kReleaseSpell, GameOperateCode::GOC_RELEASE_SPELL},
    {InputKind::kTeleport, GameOperateCode::GOC_TELEPORT_BUILD},
    {InputKind::kAimEnter, GameOperateCode::GOC_FIRE_CHANGE_FOCUS_ENTER},
    {InputKind::kAimExit, GameOperateCode::GOC_FIRE_CHANGE_FOCUS_EXIT},
};
}  // namespace

std::optional<RoomNet::Input> ToRoom(const BattleInput& input) {
  const auto code = std::ranges::find(kCodes, input.kind, &Code::kind);
  if (code == std::end(kCodes)) return std::nullopt;
  RoomNet::Input wire;
  wire.set_code(std::uint32_t(code->code));
  wire.set_x(input.direction.x.raw);
  wire.set_y(input.direction.y.raw);
  wire.set_targetx(input.target.x.raw);
  wire.set_targety(input.target.y.raw);
  wire.set_id(input.id);
  wire.set_serverid(input.serverId);
  wire.set_flag(input.flag);
  wire.set_text(input.text);
  return wire;
}

std::optional<BattleInput> FromRoom(const RoomNet::Input& wire, std::uint64_t userId) {
  const auto code = std::ranges::find(kCodes, GameOperateCode(wire.code()), &Code::code);
  if (code == std::end(kCodes)) return std::nullopt;
  return BattleInput{.kind = code->kind,
                     .userId = userId,
                     .direction = {Fixed::FromRaw(wire.x()), Fixed::FromRaw(wire.y())},
                     .target = {Fixed::FromRaw(wire.targetx()), Fixed::FromRaw(wire.targety())},
                     .id = wire.id(),
                     .serverId = wire.serverid(),
                     .flag = wire.flag(),
                     .text = wire.text()};
}

// Whoever holds the stick in its middle walks on.
std::optional<BattleInput> FromFrame(const RoomNet::Input& wire, std::uint64_t userId) {
  auto read = FromRoom(wire, userId);
  if (read && read->kind == InputKind::kStickMove && read->direction == Vec2{}) return std::nullopt;
  return read;
}

bool HasOthers(const RoomClient& room) { return room.CurrentRoom() && room.CurrentRoom()->players.size() > 1; }

RoomSteps::RoomSteps(const Battle& battle, RoomClient& room) : RoomListener(room), battle_(battle), room_(room) {}

// ----- The start -----

bool RoomSteps::Begin() {
  if (HasStarted()) return true;
  if (!room_.InRoom() || !HasOthers(room_)) {
    GoLocal();
  } else if (std::exchange(stage_, Stage::kReady) == Stage::kLoading) {
    room_.SetOwnProperties({{RoomNet::RoomPlayerPropConfig::kPlayerGameEndMsg, false}});
    room_.GameReady();
  }
  return HasStarted();
}

void RoomSteps::OnStartGame() {
  stage_ = Stage::kFighting;
  frames_.clear();
}

// ----- Inputs -----

void RoomSteps::Input(BattleInput input) {
  if (!HasStarted() || input.kind == InputKind::kStart) return;  // Next() says it
  if (input.kind == InputKind::kPause && input.flag && !HasOthers(room_)) GoLocal();
  if (input.kind == InputKind::kStickMove) {
    if (input.direction == std::exchange(lastStick_, input.direction)) return;
  } else if (input.kind == InputKind::kStickEnter) {
    lastStick_ = {};
  }
  const auto wire = IsOwnPace() ? std::nullopt : ToRoom(input);
  if (IsOwnPace() || (wire && !room_.SendInput(*wire))) own_.push_back(std::move(input));
}

std::uint64_t RoomSteps::UserOf(int actor) const {
  const auto& players = battle_.data.curPlayers;
  const auto player = std::ranges::find(players, actor, &BattlePlayerData::netId);
  return player == players.end() ? 0 : player->userId;
}

std::vector<BattleInput> RoomSteps::InputsOf(const RoomNet::Frame& frame) const {
  std::vector<BattleInput> inputs;
  for (const int actor : frame.left()) inputs.push_back({.kind = InputKind::kLeave, .userId = UserOf(actor)});
  for (const RoomNet::Input& input : frame.inputs()) {
    if (auto read = FromFrame(input, UserOf(input.actor()))) inputs.push_back(std::move(*read));
  }
  return inputs;
}

std::vector<BattleInput> RoomSteps::HoldBack(std::vector<BattleInput> inputs) {
  std::vector<std::uint64_t> living;
  for (const int id : battle_.entities->HeroEntityIds()) {
    const auto* hero = static_cast<const Hero*>(battle_.entities->GetEntityByID(id));
    if (hero && !hero->IsDead()) living.push_back(hero->userId);
  }
  std::vector<BattleInput> due;
  for (const std::uint64_t user : living) {
    const auto held = held_.find(user);
    if (held == held_.end()) continue;
    std::ranges::move(held->second, std::back_inserter(due));
    held_.erase(held);
  }
  for (BattleInput& input : inputs) {
    const bool isOfHero = input.kind != InputKind::kLeave && input.kind != InputKind::kPause;
    const bool isDue = !isOfHero || std::ranges::find(living, input.userId) != living.end();
    (isDue ? due : held_[input.userId]).push_back(std::move(input));
  }
  return due;
}

// ----- Steps -----

std::optional<std::vector<BattleInput>> RoomSteps::Next(float seconds) {
  teamPace_.Pass(seconds);
  if (line_ == Line::kLost) WaitForLine(seconds);
  if (!HasStarted() || isPaused_ || line_ == Line::kRefused) return std::nullopt;

  std::vector<BattleInput> inputs;
  if (!frames_.empty()) {
    inputs = InputsOf(frames_.front());
    frames_.pop_front();
  } else if (IsOwnPace() && seconds > 0 && pace_.IsStepDue(seconds)) {
    inputs = std::exchange(own_, {});
  } else {
    return std::nullopt;
  }
  inputs = HoldBack(std::move(inputs));
  if (battle_.frameCount() == 0) inputs.insert(inputs.begin(), {.kind = InputKind::kStart});
  teamPace_.Step();
  return inputs;
}

float RoomSteps::Part() const { return IsOwnPace() ? pace_.Share() : teamPace_.Part(); }

void RoomSteps::OnFrames(const RoomNet::Frames& frames, bool isLast) {
  if (!HasStarted() || IsOwnPace()) return;
  frames_.insert(frames_.end(), frames.begin(), frames.end());
  if (!isLast || line_ != Line::kCatchingUp) return;
  line_ = Line::kRoom;
  onReconnecting(false);
}

void RoomSteps::OnRoomPropertiesUpdate(const RoomNet::Properties& changes) {
  using RoomNet::RoomPropConfig::kPauseBattleMsg;
  if (changes.contains(kPauseBattleMsg)) isPaused_ = changes.Number(kPauseBattleMsg) == 1;
}

// ----- The line -----

// Alone from now on: whoever fought along is gone.
void RoomSteps::GoLocal() {
  if (line_ == Line::kNone) return;
  const Line before = std::exchange(line_, Line::kNone);
  if (before == Line::kLost || before == Line::kCatchingUp) onReconnecting(false);
  isPaused_ = false;
  if (stage_ == Stage::kEnded) return;
  stage_ = Stage::kFighting;
  const int self = room_.LocalPlayer().actorNumber;
  for (const BattlePlayerData& player : battle_.data.curPlayers) {
    const bool isOwn = player.userId == battle_.setup.localUser || player.netId == self;
    if (!isOwn && !player.hasLeft) own_.push_back({.kind = InputKind::kLeave, .userId = player.userId});
  }
  for (const RoomNet::Input& input : room_.TakeOpenInputs()) {
    if (auto read = FromRoom(input, battle_.setup.localUser)) own_.push_back(std::move(*read));
  }
  room_.Disconnect();
}

void RoomSteps::OnDisconnected(RoomNet::DisconnectReason reason) {
  const bool isWanted = reason == RoomNet::DisconnectReason::ClientDisconnect, isLoading = !HasStarted();
  if (line_ == Line::kRefused || (line_ == Line::kLost && !isWanted)) return;  // nobody minds, or an attempt failed
  if (isWanted || stage_ != Stage::kFighting) GoLocal();
  if (!isWanted && isLoading) onOffline();
  if (line_ == Line::kNone) return;
  line_ = Line::kLost;
  isPaused_ = false;
  lostFor_ = 0;
  onReconnecting(true);
}

// The room's client calls it again and again, and takes up the place in the room.
void RoomSteps::WaitForLine(float seconds) {
  lostFor_ += seconds;
  if (lostFor_ < kSecondsUntilOffline) return;
  GoLocal();
  onOffline();
}

void RoomSteps::OnRejoinedRoom() {
  if (line_ == Line::kLost) line_ = Line::kCatchingUp;
}

void RoomSteps::OnRejoinRoomFailed(ReturnCode, const std::string&) {
  if (line_ != Line::kLost) return;
  line_ = Line::kRefused;
  onReconnecting(false);
  onRejoinRefused();
}

void RoomSteps::OnPlayerLeftRoom(const RoomNet::Player& player, LeftRoomReason) {
  if (player.isLocal || (!HasStarted() && !HasOthers(room_))) return GoLocal();
  EndIfAllEnded();
}

// ----- The end -----

bool RoomSteps::IsSettled(bool isBattleOver) {
  if (isBattleOver && line_ == Line::kNone) stage_ = Stage::kEnded;
  if (isBattleOver && line_ == Line::kRoom && stage_ == Stage::kFighting) {
    stage_ = Stage::kHasToldEnd;
    room_.SetOwnProperties({{RoomNet::RoomPlayerPropConfig::kPlayerGameEndMsg, true}});
  }
  return stage_ == Stage::kEnded && frames_.empty();  // whoever catches up sees the end first
}

// The master speaks for the room. Who is away isn't waited for.
void RoomSteps::EndIfAllEnded() {
  if (!HasStarted() || stage_ == Stage::kEnded || !room_.IsMaster()) return;
  const auto hasEnded = [](const auto& entry) {
    const RoomNet::Player& player = entry.second;
    return !player.isOnline || player.properties.Flag(RoomNet::RoomPlayerPropConfig::kPlayerGameEndMsg);
  };
  if (std::ranges::all_of(room_.CurrentRoom()->players, hasEnded)) room_.EndGame();
}

void RoomSteps::OnEndGame() {
  if (line_ != Line::kNone) stage_ = Stage::kEnded;
}
