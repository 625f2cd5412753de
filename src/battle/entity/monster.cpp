#include "battle/entity/monster.h"

#include <algorithm>

#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/damage_rates.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/map/path/path_finder_mgr.h"
#include "config/cells.h"
#include "config/enums/finaldmgtype.h"
#include "config/tables/monster.h"

namespace {
// The first number of a row's move type.
constexpr int kPatrolsBackAndForth = 2, kPatrolsInCircles = 3;
}  // namespace

Monster::Monster(Battle& battle)
    : Avatar(battle, EntityType::ET_MONSTER, {EntityType::ET_MONSTER, EntityType::ET_NPC}) {}

Monster::~Monster() = default;

void Monster::InitComponents() {
  Avatar::InitComponents();
  row_ = ConfigUtility::GetMonsterData(avatarData.tplId).get();
  if (!row_) return;
  if (kind() == MonsterKind::kSummon) SetCanBeAtk(false);
  pathFinder_ = std::make_unique<PathFinderMgr>(*this);
  SetupFromRow(*row_);
  elementEffectMgr = std::make_unique<ElementEffectMgr>(*this);
  moveType_ = CellList<int>(row_->moveType)[0];
  surrounderMgr = std::make_unique<SurrounderMgr>(*this);
}

// ----- What its row says -----

MonsterKind Monster::kind() const { return row_ ? MonsterKind(row_->type) : MonsterKind::kMonster; }

int Monster::GetEffectScaleSize() const { return row_ ? row_->effectBodyRate : 1000; }

int Monster::GetElementType() const { return row_ && !HasShield() ? row_->element : 0; }

bool Monster::IsMonsterBoss() const { return row_ && (row_->propertyType == 4 || row_->propertyType == 5); }

bool Monster::IsEndMonsterBoss() const { return row_ && row_->isBoss == 1; }

bool Monster::NeedCheckWalkable() const { return row_ && row_->noEntry == 1; }

bool Monster::NeedCheckBounds() const {
  switch (kind()) {
    case MonsterKind::kTrap:
    case MonsterKind::kSummon:
      return false;
    case MonsterKind::kSolidTrap:
    case MonsterKind::kSolidSummon:
      return true;
    default:
      return Avatar::NeedCheckBounds();
  }
}

// ----- Frame -----

void Monster::Update() {
  if (lifeTime_ > 0) {
    if (IsDead()) return;
    Avatar::Update();
    UpdateSummonTime();
    return;
  }
  if (healthMgr) healthMgr->Update();
  if (elementEffectMgr) elementEffectMgr->Update();
  if (surrounderMgr) surrounderMgr->Update();
  Avatar::Update();
}

void Monster::SetupLifeTime(int frames) {
  lifeTime_ = frames;
  lifeStartTime_ = battle.frameCount();
}

void Monster::UpdateSummonTime() {
  if (battle.frameCount() - lifeStartTime_ >= lifeTime_) RunDeadLogic();
}

void Monster::RemoveRefences() {
  // The path finder may be the one that is stepping.
  if (pathFinder_) pathFinder_->ClearFindPath();
  if (surrounderMgr) surrounderMgr->Dispose();
  Avatar::RemoveRefences();
}

// ----- Behaviour -----

void Monster::SetLockState(bool isLock) {
  canAction = !isLock;
  if (isLock) Stay();
  SetupFsmState(!isLock);
}

void Monster::SetupPatrol(std::string_view pointNames) {
  patrol_ = pointNames;
  patrolIndex_ = 0;
  patrolStep_ = 1;
}

std::string_view Monster::GetCurPatrolPoint() {
  const CellList<std::string_view, ','> points(patrol_);
  const int count = points.size();
  if (patrolIndex_ >= count) {
    if (moveType_ == kPatrolsBackAndForth) {
      patrolStep_ = -1;
      patrolIndex_ = std::max(count - 2, 0);
    } else if (moveType_ == kPatrolsInCircles) {
      patrolIndex_ = 0;
    } else {
      return {};
    }
  } else if (patrolIndex_ < 1 && moveType_ == kPatrolsBackAndForth) {
    patrolStep_ = 1;
    patrolIndex_ = 0;
  }
  const std::string_view point = points[patrolIndex_];
  patrolIndex_ += patrolStep_;
  return point;
}

// ----- Touch -----

void Monster::OnCollisionEnter(PCollision2DData& data) {
  Avatar* other = data.avatar ? data.avatar->AsAvatar() : nullptr;
  if (!other || !row_) return;
  if (entityType == EntityType::ET_PLAYER_NPC) return CheckNpcCollision(*other);
  if (data.collisionType != EntityType::ET_PLAYER || other->enterDodge || other->enterDodgeExt) return;
  const bool hurts = kind() == MonsterKind::kMonster || kind() == MonsterKind::kFighter;
  if (!hurts || !row_->notColisionDmg.empty() || IsInSameCamp(other->logicEntityType())) return;
  HurtByTouch(*other);
}

void Monster::HurtByTouch(Avatar& other) {
  const auto& args = *battle.argHelper;
  constexpr int kCollision = int(FinalDmgType::FDT_COLLISION);
  const BuffFilterDmgTypeData type{.damageType = kCollision, .realDamageType = kCollision};
  std::int64_t damage = attrMgr->GetAttrValue(AttrType::AT_ATK_MAX) * args.touchDmgRate / 1000;
  damage = buffMgr->ConvertDmg(damage, other, type);
  damage = other.buffMgr->FilterDmg(damage, *this, type);
  bool isPar = false;
  const int rate = DamageRates(other).GetRestraintDmgRate(*this, isPar);
  const auto cut =
      std::min<std::int64_t>(other.attrMgr->GetAttrValue(AttrType::AT_DMG_DEC_RATE), args.dmgDecUpperLimit);
  DamageTypeData hit{.damageType = kCollision,
                     .revDmg = (1000 - cut) * (damage * rate / 1000) / 1000,
                     .attackId = entityId,
                     .isPar = isPar};
  if (other.RevDmg(hit, {})) {
    battle.bus.Send(
        DamageHitMsg{.entity = &other, .attackerId = entityId, .isCrit = false, .weaponType = {}, .sender = this});
  }
}

// A monster that was turned to the players' side kills by touch.
void Monster::CheckNpcCollision(Avatar& other) {
  if (IsInSameCamp(other.logicEntityType())) return;
  other.ForceDead();
}
