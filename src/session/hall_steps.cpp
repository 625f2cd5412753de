#include "session/hall_steps.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/map.h"
#include "battle/mode/hall_logic.h"
#include "config/cells.h"
#include "net/room/room_client.h"
#include "player/player_net_info.h"
#include "session/room_steps.h"

namespace Keys = RoomNet::RoomPlayerPropConfig;

HallSteps::HallSteps(Battle& hall, RoomClient& room) : RoomListener(room), hall_(hall), room_(room) {
  if (room.InRoom()) OnRejoinedRoom();
}

HallLogic& HallSteps::Logic() { return static_cast<HallLogic&>(*hall_.battleLogic); }

// ----- Steps -----

void HallSteps::Input(BattleInput input) {
  const auto wire = room_.InRoom() ? ToRoom(input) : std::nullopt;
  if (!wire || !room_.SendInput(*wire)) own_.push_back(std::move(input));
}

std::optional<std::vector<BattleInput>> HallSteps::Next(float seconds) {
  teamPace_.Pass(seconds);
  if (!room_.InRoom()) {
    if (seconds <= 0 || !pace_.IsStepDue(seconds)) return std::nullopt;
    return TakeOwn();
  }
  if (frames_.empty()) return std::nullopt;
  std::vector<BattleInput> inputs = TakeOwn();
  for (const RoomNet::Input& input : frames_.front().inputs()) {
    const RoomNet::Player* player = room_.CurrentRoom()->Find(input.actor());
    auto read = player ? FromFrame(input, player->baseProps.userId) : std::nullopt;
    if (read) inputs.push_back(std::move(*read));
  }
  frames_.pop_front();
  teamPace_.Step();
  return inputs;
}

// Who has just come stands there after the next step; what is told of his place waits for that.
std::vector<BattleInput> HallSteps::TakeOwn() {
  const auto isEarly = [this](const BattleInput& input) {
    const bool isMember = std::ranges::find(members_, input.userId) != members_.end();
    return input.kind == (isMember ? InputKind::kTeleport : InputKind::kLeave) && !Logic().HeroOf(input.userId);
  };
  std::vector<BattleInput> taken = std::exchange(own_, {});
  std::ranges::copy_if(taken, std::back_inserter(own_), isEarly);
  std::erase_if(taken, isEarly);
  return taken;
}

float HallSteps::Part() const { return room_.InRoom() ? teamPace_.Part() : pace_.Share(); }

void HallSteps::OnFrames(const RoomNet::Frames& frames, bool) {
  frames_.insert(frames_.end(), frames.begin(), frames.end());
}

// ----- Members -----

void HallSteps::AddMembers() {
  frames_.clear();
  for (const auto& [actor, player] : room_.CurrentRoom()->players) {
    if (!player.isLocal) Add(player);
  }
}

void HallSteps::OnJoinedRoom() {
  AddMembers();
  StepAside();
}

// Back from a battle, or from a lost line: the mark by which he agreed to a fight is taken away.
void HallSteps::OnRejoinedRoom() {
  room_.SetOwnProperties({{Keys::kIsLobbyReady, false}, {Keys::kStartPosSync, OwnPosition()}});
  AddMembers();
}

// Each builds the others from what they tell of themselves.
void HallSteps::Add(const RoomNet::Player& player) {
  const std::uint64_t user = player.baseProps.userId;
  if (std::ranges::find(members_, user) != members_.end()) return;
  const auto info = ReadPlayerNetInfo(player.properties.Text(Keys::kPlayerInfoData), user);
  if (!info) return Log::Error("{0} can't be shown: the snapshot is damaged", player.baseProps.nickName);
  members_.push_back(user);
  Logic().AddHero(BattlePlayerOf(*info), PlaceOf(player));
}

void HallSteps::Remove(std::uint64_t userId) {
  if (std::erase(members_, userId)) own_.push_back({.kind = InputKind::kLeave, .userId = userId});
}

void HallSteps::RemoveMembers() {
  for (const std::uint64_t user : std::vector(members_)) Remove(user);
  frames_.clear();
  const std::uint64_t self = hall_.data.curPlayers.front().userId;
  for (const RoomNet::Input& input : room_.TakeOpenInputs()) {
    if (auto read = FromRoom(input, self)) own_.push_back(std::move(*read));
  }
}

void HallSteps::OnPlayerEnterRoom(const RoomNet::Player& player) {
  Add(player);
  room_.SetOwnProperties({{Keys::kStartPosSync, OwnPosition()}});
}

void HallSteps::OnPlayerPropertiesUpdate(const RoomNet::Player& player, const RoomNet::Properties& changes) {
  const auto position = ReadPosition(changes.Text(Keys::kStartPosSync));
  if (player.isLocal || !position) return;
  own_.push_back({.kind = InputKind::kTeleport, .userId = player.baseProps.userId, .direction = *position});
}

void HallSteps::OnPlayerLeftRoom(const RoomNet::Player& player, LeftRoomReason) {
  player.isLocal ? RemoveMembers() : Remove(player.baseProps.userId);
}

// ----- Places -----

namespace {
// Position, aim, and the aim's rotation.
std::string PositionText(Vec2 position, Vec2 forward) {
  const Vec2 aim = position + forward;
  return Format("{0},{1}|{2},{3}|0,0,0,1", position.x.ToFloat(), position.y.ToFloat(), aim.x.ToFloat(),
                aim.y.ToFloat());
}
}  // namespace

std::string HallSteps::OwnPosition() const {
  const IEntity* hero = hall_.entities->GetEntityByID(hall_.entities->HeroEntityIds().front());
  return PositionText(hero->GetPosition(), hero->GetForward());
}

Vec2 HallSteps::PlaceOf(const RoomNet::Player& player) const {
  const bool hasMoved = player.properties.contains(Keys::kStartPosSync);
  const auto place = ReadPosition(player.properties.Text(hasMoved ? Keys::kStartPosSync : Keys::kPlayerPositionMsg));
  return place.value_or(hall_.map->GetBornRoom()->GetBornPoint());
}

// Friends mostly come from the same place, where only one of them would be seen.
void HallSteps::StepAside() {
  const Fixed near(0.8), away(1.1);
  const Vec2 ways[] = {{away, 0}, {-away, 0}, {0, -away}};
  const auto isTaken = [&](Vec2 place) {
    return std::ranges::any_of(room_.CurrentRoom()->players, [&](const auto& entry) {
      return !entry.second.isLocal && Distance(PlaceOf(entry.second), place) < near;
    });
  };
  const IEntity* hero = hall_.entities->GetEntityByID(hall_.entities->HeroEntityIds().front());
  const Vec2 own = hero->GetPosition();
  if (!isTaken(own)) return;
  for (const Vec2 way : ways) {
    const Vec2 wanted = own + hall_.collisions->AdjustTargetVelocityExt(own, way, kHalf);
    const std::string text = PositionText(wanted, hero->GetForward());
    const auto place = ReadPosition(text);  // to the last digit where the others see him
    if (!place || isTaken(*place)) continue;
    const std::uint64_t user = room_.LocalPlayer().baseProps.userId;
    own_.push_back({.kind = InputKind::kTeleport, .userId = user, .direction = *place});
    room_.SetOwnProperties({{Keys::kStartPosSync, text}});
    return;
  }
}

std::optional<Vec2> HallSteps::ReadPosition(const std::string& text) const {
  constexpr double kFarthest = 1000;
  std::string_view rest = text;
  std::string_view place = NextPart(rest, '|');
  const auto x = ReadNumber<double>(NextPart(place, ',')), y = ReadNumber<double>(place);
  if (!x || !y || !(std::abs(*x) < kFarthest) || !(std::abs(*y) < kFarthest)) return std::nullopt;
  const Vec2 position{Fixed(*x), Fixed(*y)};
  return hall_.map->GetBornRoom()->RenderBounds().Contains(position) ? std::optional(position) : std::nullopt;
}
