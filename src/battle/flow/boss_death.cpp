#include "battle/flow/boss_death.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "config/tables/monster.h"

namespace {
constexpr std::string_view kKillEffect = "Common/Effect/Prefabs/BattleScenes/BossKillEffect";
}  // namespace

void BossDeath::Listen() { subscriptions_.push_back(battle_.bus.Listen(this, &BossDeath::OnAvatarDeadMsg)); }

void BossDeath::OnAvatarDeadMsg(const AvatarDeadMsg& message) {
  const Monster* monster = message.entity->AsMonster();
  if (IsRunning() || !monster || !monster->IsEndMonsterBoss()) return;
  const Monster& boss = *monster;
  const auto row = GetConfigDic<MonsterData>().Find(boss.avatarData.tplId);
  if (!row || row->noDeadCamera == 1 || battle_.data.battleType == BattleType::BT_SURVIVE_ROGUE) return;
  startFrame_ = battle_.frameCount();
  endFrame_ = startFrame_ + kFrames;
  battle_.routines.Start(*this, Play(boss.entityId, boss.GetPosition()));
}

Routine BossDeath::Play(int bossId, Vec2 place) {
  HoldHeroes(true);
  battle_.Show(EffectShown{.uid = battle_.NextEffectResId(), .path = kKillEffect, .position = place, .seconds = 2});
  battle_.Show(CameraChanged{CameraState::BOSS_DEAD, place});
  KillOthers(bossId);
  co_await NextFrame();
  KillOthers(bossId);  // whom the first ones brought forth
  co_await Until([this] { return battle_.frameCount() >= endFrame_; });
  battle_.Show(CameraChanged{CameraState::BOSS_DEAD_END, place});
  HoldHeroes(false);
  if (auto& start = battle_.counters.roomStartFrame) *start += battle_.frameCount() - startFrame_;  // nobody fought
  endFrame_ = 0;
}

void BossDeath::End() {
  if (IsRunning() && !battle_.setup.isTeam) endFrame_ = battle_.frameCount();
}

void BossDeath::KillOthers(int bossId) {
  List<IEntity*> others;
  battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, others);
  for (IEntity* other : others) {
    Avatar* monster = other->entityId == bossId ? nullptr : other->AsAvatar();
    if (monster && !monster->IsDead()) monster->ForceDead();
  }
  battle_.entities->GetEntitiesByType(EntityType::ET_BULLET, others);
  for (IEntity* bullet : others) {
    if (!bullet->IsDead() && !bullet->IsInSameCamp(EntityType::ET_PLAYER))
      static_cast<BaseBullet*>(bullet)->Finish(true);
  }
}

void BossDeath::HoldHeroes(bool isHeld) {
  for (const int id : battle_.entities->HeroEntityIds()) {
    IEntity* hero = battle_.entities->GetEntityByID(id);
    if (!hero || hero->IsDead()) continue;
    hero->AsAvatar()->SetLockState(isHeld);
  }
}
