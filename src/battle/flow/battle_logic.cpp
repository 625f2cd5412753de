#include "battle/flow/battle_logic.h"

#include "base/log.h"
#include "battle/battle.h"
#include "battle/data/build/run_buffs.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/pve_battle_logic.h"
#include "battle/map/map.h"
#include "battle/mode/arena_battle_logic.h"
#include "battle/mode/guide_pve_battle_logic.h"
#include "battle/mode/guild_battle_logic.h"
#include "battle/mode/hall_logic.h"
#include "battle/mode/run/rogue_pve_battle_logic.h"
#include "battle/mode/run/theme_race_battle_logic.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"

namespace {
constexpr std::string_view kTransferEffect = "Common/Effect/WeaponEffects/Weapon_102100101/DogGun_DogTransfer";
constexpr int kTransferLock = 30;  // frames that a summon's behaviour waits after a transfer
}  // namespace

void BaseBattleLogic::Start() {
  if (phase_ != Phase::kNone) return;
  phase_ = Phase::kBegun;
  RegisterMsgs();
}

// The first frame starts the game, the next one is the first that it runs.
void BaseBattleLogic::Update() {
  if (phase_ == Phase::kBegun) {
    Begin();
    phase_ = Phase::kRunning;
  } else if (phase_ == Phase::kRunning) {
    Frame();
    if (!IsGameEnd() || bossDeath_.IsRunning()) return;
    phase_ = Phase::kOver;
    End();
  }
}

void BaseBattleLogic::RegisterMsgs() {
  BattleBus& bus = battle_.bus;
  subscriptions_.push_back(bus.Listen(MessageId::kWaveSpawnCount, this, &BaseBattleLogic::OnWaveCountMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kStartWaveSpawnCount, this, &BaseBattleLogic::OnStartWaveCountMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kEnterRoom, this, &BaseBattleLogic::OnRoomEnterMsg));
  subscriptions_.push_back(bus.Listen(this, &BaseBattleLogic::OnShowHitWhiteMsg));
  bossDeath_.Listen();
}

void BaseBattleLogic::OnWaveCountMsg(const RoomFlowMsg&) { ++battle_.counters.battleWaveCount; }
void BaseBattleLogic::OnStartWaveCountMsg(const RoomFlowMsg&) { battle_.counters.battleWaveCount = 0; }

void BaseBattleLogic::OnShowHitWhiteMsg(const ShowHitWhiteMsg& message) {
  const auto& players = battle_.data.curPlayers;
  const std::uint64_t local = battle_.setup.localUser ? battle_.setup.localUser
                              : players.empty()       ? 0
                                                      : players[0].userId;
  if (message.entity && message.entity->userId == local) ++battle_.counters.curHitCount;
}

void BaseBattleLogic::OnRoomEnterMsg(const RoomFlowMsg& message) {
  const Room* room = battle_.map->GetRoom(message.roomId);
  if (!room) return;
  const bool isRogue = battle_.data.battleType == BattleType::BT_ROGUE_PVE;
  if (isRogue || (!room->hasEnter && room->isMasterLine)) {
    battle_.counters.curHitCount = 0;
    battle_.counters.roomStartFrame = battle_.frameCount();
  }
  const Vec2* born = FindAsset(room->asset.points, "born");
  if (!born) return Log::Error("Not found GetBornRoomProperty");

  List<IEntity*> friends;
  battle_.entities->GetEntitiesOfCamp(EntityType::ET_PLAYER, friends);
  Avatar* last = nullptr;
  for (IEntity* entity : friends) {
    Avatar* summon = entity->entityType == EntityType::ET_PLAYER ? nullptr : entity->AsAvatar();
    if (!summon || summon->ownerId < 0) continue;
    if (summon->IsSummonAutoDestroy()) {
      summon->ForceDead();
    } else if (summon->IsSummonAutoTransfer()) {
      const IEntity* owner = battle_.entities->GetEntityByID(summon->ownerId);
      const Vec2 beside = owner ? owner->GetPosition() + owner->GetForward().Normalized() * kHalf : room->Placed(*born);
      summon->LockFsmStates(kTransferLock);
      summon->Stay();
      summon->SetupPosition(message.flag ? message.position : beside);
      battle_.Show(EntityPlaced{summon->entityId});
      last = summon;
    }
  }
  if (last) last->body.PlayEffect({.path = kTransferEffect, .seconds = Fixed(3) / 2, .follows = false});
}

BattleViewShowBuffData BaseBattleLogic::GetBattleViewShowBuffData() const { return {}; }
BattleViewShowBuffData BaseBattleLogic::GetWeaponShowBuffData(int) const { return {}; }

std::unique_ptr<BaseBattleLogic> GetBattleLogic(Battle& battle, BattleType type) {
  if (battle.setup.isHall) return std::make_unique<HallLogic>(battle);
  switch (type) {
    case BattleType::BT_PVE:
    case BattleType::BT_WARRIOR_PVE:
    case BattleType::BT_EVENT_PVE:
    case BattleType::BT_DAILY_PVE:
    case BattleType::BT_PROP_PVE:
    case BattleType::BT_SPACE_TOWER:
    case BattleType::BT_WILD_BOSS:
    case BattleType::BT_RAND_BEACON:
    case BattleType::BT_WORLD_BOSS:
    case BattleType::BT_WORLD_BOSS_NORMAL:
      return std::make_unique<PveBattleLogic>(battle);  // their rows differ, see mode/stage_strength.h
    case BattleType::BT_GUIDE_PVE:
      return std::make_unique<GuidePveBattleLogic>(battle);
    case BattleType::BT_ARENA:
      return std::make_unique<ArenaBattleLogic>(battle);
    case BattleType::BT_GUILD_PVE:
      return std::make_unique<GuildBattleLogic>(battle);
    case BattleType::BT_ROGUE_PVE:
      return std::make_unique<RoguePveBattleLogic>(battle);
    case BattleType::BT_THEME_RACE:
      return std::make_unique<ThemeRaceBattleLogic>(battle);
    case BattleType::BT_SURVIVE_ROGUE:
      return std::make_unique<SurviveRogueBattleLogic>(battle);
    case BattleType::BT_INVALID:  // a battle without rules
      return nullptr;
    default:
      Log::Error("there are no battles of type {0}", int(type));
      return nullptr;
  }
}

const BaseBattleLogic::Passage* PassageOf(const Battle& battle) {
  return battle.battleLogic ? battle.battleLogic->passage() : nullptr;
}
const RoomGame* GameOf(const Battle& battle) { return battle.battleLogic ? battle.battleLogic->game() : nullptr; }
const SurviveRogueBattleLogic* SurviveRunOf(const Battle& battle) {
  return battle.battleLogic ? battle.battleLogic->AsSurviveRun() : nullptr;
}
