#include <algorithm>

#include "base/log.h"
#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/pve_battle_logic.h"
#include "battle/flow/score.h"
#include "battle/mode/games/room_game.h"
#include "config/tables/map.h"

namespace {
constexpr int kByAdvert = 2;  // how a revival is paid
}  // namespace

// ----- Death and revival -----

void PveBattleLogic::OnAvatarDeadMsg(const AvatarDeadMsg& message) {
  if (game_) game_->OnAvatarDead(*message.entity);
  if (isGameOver_ || message.entity->entityType != EntityType::ET_PLAYER) return;
  Hero& hero = static_cast<Hero&>(*message.entity);
  const BattlePlayerData* player = PlayerOf(hero);
  const bool isGone = player && player->hasLeft;
  if (FindLivingHero(&hero)) {
    if (!isGone) StartReviveState(hero);
    return;
  }
  for (auto& [id, revival] : revivals_) revival.next.Stop();
  offered_ = &hero;
  if (!SendRebirthMsg()) LoseBattle();
}

// In the order of their ids.
Hero* PveBattleLogic::FindLivingHero(const Hero* except) const {
  for (const int id : battle_.entities->HeroEntityIds()) {
    IEntity* hero = battle_.entities->GetEntityByID(id);
    if (hero && hero != except && !hero->IsDead()) return static_cast<Hero*>(hero);
  }
  return nullptr;
}

// A dead hero comes back by itself while others fight on, each time later.
void PveBattleLogic::StartReviveState(Hero& hero) {
  Revival& revival = revivals_[hero.entityId];
  const int frames = (rebornTime_ + revival.count++ * rebornStepTime_) * kFramesPerSecond;
  battle_.Show(BattleMsg::ReviveState{.entity = hero.entityId, .frames = frames});
  revival.next = battle_.routines.Start(hero, OnReviveCoroutine(battle_.frameCount() + std::max(frames, 1), &hero));
}

Routine PveBattleLogic::OnReviveCoroutine(int frame, Counted<Hero> hero) {
  const Battle& battle = battle_;
  co_await Until([&battle, frame] { return battle.frameCount() >= frame; });
  RebirthPlayer(*hero);
}

void PveBattleLogic::RebirthPlayer(Hero& hero) {
  const BattlePlayerData* player = PlayerOf(hero);
  if (!player) return Log::Error("nobody plays the hero {0}", hero.entityId);
  if (player->hasLeft) return;
  const Hero* other = FindLivingHero();
  const Vec2 rotation = other ? other->GetRotation() : kRight2;
  battle_.entities->RebirthHero(hero, other ? other->GetPosition() : hero.GetPosition(), rebornHpRate_);
  hero.SetupRotation(rotation);
  EquipHero(hero, *player, true);
  hero.healthMgr->SetupHpByRate(rebornHpRate_);  // of the maximum with all that the hero wears
  hero.SetupRevDmgTime();
}

const BattlePlayerData* PveBattleLogic::PlayerOf(const Hero& hero) const {
  const auto& players = battle_.data.curPlayers;
  const auto found =
      std::find_if(players.begin(), players.end(), [&](const auto& player) { return player.userId == hero.userId; });
  return found == players.end() ? nullptr : &*found;
}

// What it costs is for the screen to say: the simulation has no bag.
bool PveBattleLogic::SendRebirthMsg() {
  if (battle_.setup.isTeam) return false;  // lost when all are dead
  const BattleType type = battle_.data.battleType;
  if (type != BattleType::BT_PVE && type != BattleType::BT_SURVIVE_ROGUE) return false;
  const int left = battle_.argHelper->maxPveRebirthTimes - battle_.data.pveReviveTimes;
  if (left <= 0) return false;
  battle_.Show(BattleViewMsg::RogueRebirth{.byItem = left, .byAdvert = left});
  return true;
}

// An answer that comes late, or to no offer, does nothing. A payment that failed asks again: it comes as "not
// accepted, by advert".
void PveBattleLogic::OnInput(const BattleInput& input) {
  if (input.kind == InputKind::kMiniGame && game_) return game_->OnInput(input);
  if (input.kind != InputKind::kRevive || isGameOver_ || !offered_) return;
  if (input.flag) {
    ++battle_.data.pveReviveTimes;
    rebornHpRate_ = 1000;  // also for later revivals
    const Counted<Hero> hero = std::exchange(offered_, nullptr);
    RebirthPlayer(*hero);
  } else if (input.id != kByAdvert || !SendRebirthMsg()) {
    LoseBattle();
  }
}

// ----- The end -----

void PveBattleLogic::GameOver(const RoomFlowMsg&) {
  if (!IsGameEnd()) EndBattle(true);
}

void PveBattleLogic::OnGameFailedOver(const RoomFlowMsg&) {
  if (!IsGameEnd()) EndBattle(false);
}

void PveBattleLogic::EndBattle(bool isWin) {
  isGameOver_ = true;
  isWin_ = isWin;
  List<IEntity*> friends;
  battle_.entities->GetEntitiesOfCamp(EntityType::ET_PLAYER, friends, false);
  for (IEntity* entity : friends) {
    if (Avatar* avatar = entity->AsAvatar()) avatar->SetCanBeAtk(false);
  }
}

void PveBattleLogic::LoseBattle() {
  offered_ = nullptr;
  isGameOver_ = true;
  battle_.bus.Send(RoomFlowMsg{.id = MessageId::kRoomGameOver});
}

void PveBattleLogic::End() {
  if (game_) game_->End();
  ResetBattleDatas();
  battle_.result.hasWin = isWin_;
  battle_.result.bossHp = BossHp();
  SetupScore();
}

void PveBattleLogic::ResetBattleDatas() {
  Battle::Counters& counters = battle_.counters;
  counters.battleHitCount += std::exchange(counters.curHitCount, 0);
  counters.battleTotalFrames += battle_.RoomFrames();
  counters.roomStartFrame.reset();
}

// Records of warriors, events and the world's boss know no score.
void PveBattleLogic::SetupScore() {
  const BattleType type = battle_.data.battleType;
  if (type == BattleType::BT_WARRIOR_PVE || type == BattleType::BT_EVENT_PVE || type == BattleType::BT_WORLD_BOSS)
    return;
  const auto row = GetConfigDic<MapData>().Find(battle_.data.battleId);
  if (!row) return;
  battle_.result.hitScore = GetHitEnergy(battle_, row->hitMapScore);
  if (row->trialMapScore > 0) SetupScoreData(battle_, row->trialMapScore);
}

void PveBattleLogic::CleanAllMonsters() {
  List<IEntity*> found;
  battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, found, false);
  for (IEntity* entity : found) {
    if (Avatar* monster = entity->AsAvatar()) monster->ForceDead();
  }
  for (std::size_t i = 0; i < battle_.entities->TrapActors().size(); ++i)
    battle_.entities->TrapActors()[i]->ForceDead();
  battle_.entities->GetEntitiesByType(EntityType::ET_BULLET, found, false);
  for (IEntity* bullet : found) {
    if (!bullet->IsDead() && !bullet->IsInSameCamp(EntityType::ET_PLAYER))
      static_cast<BaseBullet*>(bullet)->Finish(true);
  }
}
