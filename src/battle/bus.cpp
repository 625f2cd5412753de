/*
 * Turns message names into ids and tells the listeners that are registered under an id. A known
 * name has its place in kNames as its id; other names are numbered behind those as they first turn
 * up, so their ids hold for one bus only. The id is also the index into listeners_, where a list
 * is made when somebody first listens and Tell skips ids that have none.
 */
#include "battle/bus.h"

#include <algorithm>
#include <array>

namespace {
constexpr int kKnown = int(MessageId::kFirstUnknown);

// In the order of MessageId.
constexpr std::string_view kNames[] = {
    "msg.TriggerMsg.kDamageHitMsg",
    "msg.TriggerMsg.kDamageHitCountMsg",
    "msg.TriggerMsg.kAvatarDeadMsg",
    "msg.TriggerMsg.kAvatarStartDeadMsg",
    "msg.TriggerMsg.kNewBuffAddMsg",
    "msg.TriggerMsg.kBuffEndMsg",
    "msg.TriggerMsg.kBuffStackTimesChangeMsg",
    "msg.TriggerMsg.kShieldEnergyOutMsg",
    "msg.TriggerMsg.kShieldEnergyFullMsg",
    "msg.TriggerMsg.kElementEffectTriggerMsg",
    "msg.TriggerMsg.kDodgeMaxTimesChangeMsg",
    "msg.TriggerMsg.kWeaponShotMsg",
    "msg.TriggerMsg.kWeaponReloadNumMsg",
    "msg.TriggerMsg.kSendBulletEntityMsg",
    "msg.TriggerMsg.kBulletHitMsg",
    "msg.TriggerMsg.kSkillReleaseEndMsg",
    "Msg.PlayerBattleMsg.kUpdateWeaponMsg",
    "Msg.WarningRangeMsg.kReleaseSkillMsg",
    "BattleMsg.kServantChangeModelMsg",
    "BattleMsg.DestructObject",
    "msg.BattleViewMsg.kShowHitWhiteMsg",
    "BattleMsg.kRoomEndEventMsg",
    "Msg.MapTriggerMsg.kEnterRoom",
    "Msg.MapTriggerMsg.kLeaveRoom",
    "Msg.MapTriggerMsg.kRoomMonsterClean",
    "Msg.MapTriggerMsg.kRoomMusicMsg",
    "BattleMsg.kRoomStartSpawnLogicMsg",
    "BattleMsg.kStartWaveSpawnCountMsg",
    "BattleMsg.kWaveSpawnCountMsg",
    "BattleMsg.kRoomWaveClearMsg",
    "BattleMsg.kRoomSpawnEndMsg",
    "BattleMsg.kRoomWaveEndSendMsg",
    "BattleMsg.kRoomWaveFailEndSendMsg",
    "BattleMsg.kRoomSpecifyScoreMsg",
    "msg.BattleViewMsg.kShowSpecialScoreMsg",
    "Msg.MapTriggerMsg.kSingleLineEnterMsg",
    "BattleMsg.kRoomGameOverMsg",
    "msg.BattleViewMsg.kRoomEndMsg",
    "msg.BattleViewMsg.GameOver",
    "msg.BattleViewMsg.kGameFailedOver",
    "msg.BattleViewMsg.kBossShowMsg",
    "msg.BattleViewMsg.kDisableBossShowMsg",
};
// Stops the build when a message is added to only one of the two lists.
static_assert(std::size(kNames) == kKnown);
}  // namespace

MessageId BattleBus::FindId(std::string_view name) {
  const auto known = std::find(std::begin(kNames), std::end(kNames), name);
  if (known != std::end(kNames)) return MessageId(known - std::begin(kNames));
  const auto unknown = std::find(unknownNames_.begin(), unknownNames_.end(), name);
  // Taken before emplace_back, which invalidates the iterators. For a new name it equals the old
  // size, and so the place it is about to get: the first unknown name becomes kKnown + 0, the
  // second kKnown + 1.
  const auto index = unknown - unknownNames_.begin();
  if (unknown == unknownNames_.end()) unknownNames_.emplace_back(name);
  return MessageId(kKnown + index);
}

std::string_view BattleBus::NameOf(MessageId id) const {
  // A deque doesn't move its strings when it grows at the end, so views given out earlier stay
  // valid.
  return int(id) < kKnown ? kNames[int(id)] : std::string_view(unknownNames_[int(id) - kKnown]);
}

Listeners& BattleBus::ListenersOf(MessageId id) {
  if (std::size_t(id) >= listeners_.size()) listeners_.resize(std::size_t(id) + 1);
  Counted<Listeners>& listeners = listeners_[std::size_t(id)];
  if (!listeners) listeners = new Listeners;
  return *listeners;
}

void BattleBus::Tell(MessageId id, const void* message, IEntity* about) {
  if (std::size_t(id) >= listeners_.size() || !listeners_[std::size_t(id)]) return;
  // A handler may listen to a new id and so resize listeners_. The counted copy keeps this list
  // alive and in reach until all are told.
  const Counted<Listeners> listeners = listeners_[std::size_t(id)];
  listeners->ForEach(true,
                     [&](const Listeners::Entry& entry) { reinterpret_cast<Call>(entry.call)(entry, message, about); });
}
