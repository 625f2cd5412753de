#include "base/text.h"
#include "battle/battle.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/entity_manager.h"
#include "battle/map/map.h"
#include "config/tables/monster.h"

Vec2 BaseMuzzle::GetOriginPos() const {
  return SearchPosition(data_->abilityShotPoint(), {*owner_, owner_, logic_}).position;
}

Vec2 BaseMuzzle::GetFireDirection(Vec2 from, bool isFollow) {
  Vec2 direction = GetRuleDirection(*data_->abilityShotDirection(), from, isFollow);
  if (hasCallBack_) {
    if (const int turn = logic_->GetRandomDirValue()) direction = direction.Turned(turn);
  }
  const Vec2 forced = logic_ ? logic_->GetFocusFireDirection() : Vec2();
  return forced == Vec2() ? direction : forced;
}

// The first rule that the document gives decides.
Vec2 BaseMuzzle::GetRuleDirection(const ABShotDirectionDataReader& rule, Vec2 from, bool isFollow) {
  if (const int angle = rule.abilityShotDirection_SceneCoordinate(); angle >= 0) return kRight2.Turned(angle);
  if (rule.abilityShotDirection_ShotPointGoalConnectCoordinate() >= 0) {
    return GetGoalPointConnectCoordinate(rule, from, isFollow);
  }
  if (std::string_view range = rule.abilityShotDirection_ShotPointGoalConnectCoordinate_Random(); !range.empty()) {
    const int low = ToInt(NextPart(range, ',')), high = ToInt(NextPart(range, ','));
    const Vec2 aim = GetGoalPointConnectCoordinate(rule, from, isFollow);
    return aim.Turned(battle_.random.Range(low, high));
  }
  if (const int angle = rule.abilityShotDirection_SelfCenterOutward(); angle >= 0) {
    return (from - owner_->GetPosition()).Turned(angle);
  }
  if (rule.abilityShotDirection_ShotPointOutward() >= 0) {
    const Vec2 shotPoint = GetOriginPos();
    return from == Vec2() ? owner_->GetForward() : from - shotPoint;
  }
  if (const int angle = rule.abilityShotDirection_ShotPointGoalConnect(); angle >= 0) {
    const IEntity* target = owner_->IsInJoyControlState() ? nullptr : owner_->GetTarget();
    const Vec2 aim = target && from != Vec2() ? target->GetPosition() - from : owner_->GetForward();
    return aim.Turned(angle);
  }
  const Vec2 place = owner_->GetPosition();
  if (!rule.abilityShotDirection_SpecifyMonsterIds().empty()) {
    return GetSpecifyMonsterDir(rule.abilityShotDirection_SpecifyMonsterIds()) - place;
  }
  if (rule.abilityShotDirection_ScenePoint() >= 1) {
    return GetScenePointPos(rule.abilityShotDirection_ScenePoint()) - place;
  }
  if (!rule.abilityShotDirection_PropertyType().empty()) {
    const Vec2 found = GetPropertyTypePos(rule.abilityShotDirection_PropertyType());
    return found == Vec2() ? owner_->GetForward() : found - place;
  }
  return {};
}

Vec2 BaseMuzzle::GetGoalPointConnectCoordinate(const ABShotDirectionDataReader& rule, Vec2 from, bool isFollow) const {
  const IEntity* target = isFollow ? owner_->GetTarget() : nullptr;
  const Vec2 aim = target && from != Vec2() ? target->GetPosition() - from : owner_->GetForward();
  return aim.Turned(rule.abilityShotDirection_ShotPointGoalConnectCoordinate());
}

// Where the nearest monster of one of these rows is; zero when none lives.
Vec2 BaseMuzzle::GetSpecifyMonsterDir(std::string_view ids) const {
  const Vec2 place = owner_->GetPosition();
  Vec2 best;
  for (const std::string_view id : Split(ids, ',')) {
    const Avatar* monster = battle_.entities->GetAvatarByMonsterId(ToInt(id));
    if (!monster) continue;
    const Vec2 position = monster->GetPosition();
    if (best == Vec2() || Distance(position, place) < Distance(best, place)) best = position;
  }
  return best;
}

Vec2 BaseMuzzle::GetScenePointPos(int point) const {
  const Room* room = battle_.map->GetCurRoom();
  const Vec2* found = room ? room->FindSpawnPoint(ToText(point)) : nullptr;
  return found ? *found : Vec2();
}

Vec2 BaseMuzzle::GetPropertyTypePos(std::string_view types) const {
  List<IEntity*> monsters;
  battle_.entities->GetEntitiesOfCamp(EntityType::ET_MONSTER, monsters);
  for (const IEntity* monster : monsters) {
    const Avatar* avatar = monster->AsAvatar();
    const auto row = avatar ? GetConfigDic<MonsterData>().Find(avatar->avatarData.tplId) : nullptr;
    if (row && types.find(ToText(row->propertyType)) != types.npos) return avatar->GetPosition();
  }
  return {};
}
