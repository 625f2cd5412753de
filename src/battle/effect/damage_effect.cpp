#include <algorithm>
#include <array>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/effect/art.h"
#include "battle/effect/base_effect.h"
#include "battle/effect/damage_area.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/flow/custom_broken.h"
#include "battle/map/map.h"
#include "config/enums/calculationtype.h"
#include "config/enums/finaldmgtype.h"
#include "config/tables/battleelementshield.h"
#include "config/tables/monster.h"

namespace {
using Occurrence = DamageOccurrence;

// Attributes that a bullet lends to whoever fired it, while its damage is worked out.
class LentAttributes {
 public:
  LentAttributes(ILogicBase* logic, const BaseBullet* bullet)
      : logic_(logic), attrs_(bullet ? bullet->GetExtraAttrs() : std::span<const AttrData>()) {
    if (logic_ && !attrs_.empty()) logic_->SetupExtraAttrs(true, attrs_);
  }
  ~LentAttributes() {
    if (logic_ && !attrs_.empty()) logic_->SetupExtraAttrs(false, attrs_);
  }

 private:
  ILogicBase* logic_;
  std::span<const AttrData> attrs_;
};

// "effectDamage": the only effect that hurts. It strikes once or again and again those that it found at its start, or
// an area: one blast, which may spread, or a zone that lasts. Whom it strikes in an area is searched at every strike.
class DamageEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override;
  bool RunsPastDeath() const override { return (params_ && params_->isDeadState) || BaseEffect::RunsPastDeath(); }
  Vec2 BlastPosition() const override { return place_; }

 protected:
  void SetupParams() override;
  void FirstFrame() override;
  void Frame() override;

 private:
  int Now() const { return battle_.frameCount(); }
  void SetupArea();
  void FindTargets();

  // Time.
  void RunRepeat();
  void RunBlast();
  void RunZone();
  void ShowArt();

  // Area.
  bool IsArea() const {
    return occurrence_ == Occurrence::MaterializationSingle || occurrence_ == Occurrence::MaterializationRepeat;
  }
  Vec2 FindPlace() const;
  Vec2 FindDirection(Vec2 place) const;
  void Follow();  // where the area moves with what it was placed by
  void SetupCenters(std::string_view rings);
  void ShowWarning();
  bool IsInArea(Vec2 position, Fixed size) const;
  void KeepThoseInArea(bool strikesAgain);
  void HitProps();
  void ForgetTheGone();

  // Damage.
  void Send();
  void Hurt(IEntity& target, int bulletRate, int bulletValue);
  DamageTypeData DamageOf(const DamageAnswer& answer) const;
  int Reaction() const { return params_ ? params_->elementReactionType : 0; }
  int ExtDamageType() const;
  int FinalDamageType() const;
  Vec2 HitPosition(const IEntity& target) const;
  void ShowWeaponHit(IEntity& target, int element) const;

  const EffectDamageData::Reader* call_ = nullptr;
  Occurrence occurrence_ = Occurrence::None;
  int calculation_ = 0;
  TargetSearch search_;
  List<Counted<IEntity>> targets_;

  int startTime_ = 0, fireTime_ = 0, runTime_ = 0;
  int strikes_ = 0;
  int artDelayTime_ = 0, artTime_ = 0;
  bool isArtShown_ = false;

  // What the record of an area says of it. How strong a zone is and how long it lasts may change meanwhile.
  bool hasArea_ = false;
  const MaterialDmgRepeatData::Reader* zone_ = nullptr;
  const EffectUnitData* placeRule_ = nullptr;
  const MaterialShapeData::Reader* shape_ = nullptr;
  int delay_ = 0, spreadTime_ = 0;  // frames

  Vec2 place_;
  DamageArea area_;
  int fullReach_ = 0;       // of the area, before it spreads
  bool isInRings_ = false;  // about centres of their own, in place of the one at its place
  List<Vec2> centers_;
  List<Counted<IEntity>> struck_;  // by an area that strikes each but once
};

void DamageEffect::SetupParams() {
  call_ = data_->effectDamage_Call();
  if (!call_) return;
  occurrence_ = call_->effectDamage_OccurrenceType();
  if (const auto calculation = call_->effectDamage_CalculationType()) calculation_ = Number(*calculation);
  search_ = TargetSearch(call_->effectDamage_Target(), Context());
  SetupArea();
}

void DamageEffect::SetupArea() {
  const auto* blast = call_->effectDamage_OccurrenceType_MaterializationSingle();
  zone_ = call_->effectDamage_OccurrenceType_MaterializationRepeat();
  hasArea_ = blast || zone_;
  if (zone_ && (!blast || occurrence_ == Occurrence::MaterializationRepeat)) {
    placeRule_ = zone_->effectDamage_OccurrenceType_MaterializationRepeat_Position();
    shape_ = zone_->effectDamage_OccurrenceType_MaterializationRepeat_Shape();
    delay_ = zone_->effectDamage_OccurrenceType_MaterializationRepeat_DelayTime();
  } else if (blast) {
    placeRule_ = blast->effectDamage_OccurrenceType_MaterializationSingle_Position();
    shape_ = blast->effectDamage_OccurrenceType_MaterializationSingle_Shape();
    delay_ = blast->effectDamage_OccurrenceType_MaterializationSingle_DelayTime();
    spreadTime_ = blast->effectDamage_OccurrenceType_MaterializationSingle_DiffusionTime();
  }
  if (IsArea() && !(occurrence_ == Occurrence::MaterializationRepeat ? bool(zone_) : bool(blast)))
    occurrence_ = Occurrence::None;
}

void DamageEffect::Begin() {
  if (!call_) return;
  GoOn();
  FindTargets();
  fireTime_ = startTime_ = Now();
  if (!hasArea_) return;
  place_ = FindPlace();
  if (const auto* points = call_->effectDamage_MaterialDmg_MultiPoint()) {
    area_.direction = FindDirection(place_);
    isInRings_ = !points->effectDamage_MaterialDmg_MultiPoint_Circle.empty();
    SetupCenters(points->effectDamage_MaterialDmg_MultiPoint_Circle);
  }
  ShowWarning();
}

void DamageEffect::FindTargets() {
  targets_.clear();
  if (!call_->effectDamage_Target()) {
    targets_.push_back(host_);
    return;
  }
  List<IEntity*> found;
  search_.Find(found);
  targets_.assign(found.begin(), found.end());
}

// ----- Time -----

void DamageEffect::FirstFrame() {
  runTime_ = artDelayTime_ = artTime_ = Now();
  if (!IsArea()) return;
  area_.direction = FindDirection(place_);
  area_.Setup(shape_);
  fullReach_ = area_.second.Floor();
}

void DamageEffect::Frame() {
  ShowArt();
  switch (occurrence_) {
    case Occurrence::Single:
      Send();
      return Finish();
    case Occurrence::Repeat:
      return RunRepeat();
    case Occurrence::MaterializationSingle:
      return RunBlast();
    case Occurrence::MaterializationRepeat:
      return RunZone();
    case Occurrence::None:
      return;
  }
}

void DamageEffect::RunRepeat() {
  const RepeatDmgData* repeat = call_->effectDamage_OccurrenceType_Repeat();
  if (!repeat || Now() - fireTime_ < repeat->effectDamage_OccurrenceType_Repeat_Interval) return;
  Send();
  ++strikes_;
  fireTime_ = Now();
  const int times = repeat->effectDamage_OccurrenceType_Repeat_Time;
  if (times > 0 && strikes_ >= times) Finish();
}

void DamageEffect::RunBlast() {
  if (delay_ > 0) {
    if (Now() - fireTime_ < delay_) return;
    if (Now() - fireTime_ == delay_) runTime_ = Now();
  }
  const int time = Now() - runTime_;
  if (spreadTime_ >= 1 && time > spreadTime_) return Finish();
  if (spreadTime_ >= 1) area_.second = Fixed(fullReach_) * time / spreadTime_;

  FindTargets();
  Follow();
  KeepThoseInArea(false);
  HitProps();
  Send();
  if (spreadTime_ < 1) Finish();
}

void DamageEffect::RunZone() {
  if (delay_ > 0) {
    if (Now() - startTime_ < delay_) return;
    if (Now() - startTime_ == delay_) runTime_ = fireTime_ = Now();
  }
  const int lifeTime = zone_->effectDamage_OccurrenceType_MaterializationRepeat_Time();
  if (lifeTime >= 1 && Now() - runTime_ >= lifeTime) return Finish();
  if (Now() - fireTime_ < zone_->effectDamage_OccurrenceType_MaterializationRepeat_Interval()) return;

  Follow();
  FindTargets();
  KeepThoseInArea(zone_->effectDamage_OccurrenceType_MaterializationRepeat_RepeatTarget() != 0);
  HitProps();
  Send();
  fireTime_ = Now();
}

void DamageEffect::ShowArt() {
  const EffectUnitData* art = call_->effectDamage_ArtEffect();
  if (!art || isArtShown_) return;
  const int delay = call_->effectDamage_ArtEffect_DelayTime();
  if (Now() - artDelayTime_ < delay) return;
  if (Now() - artDelayTime_ == delay) artTime_ = Now();
  if (Now() - artTime_ < call_->effectDamage_ArtEffect_Interval()) return;

  Follow();
  for (const Vec2 center : centers_) ShowArtEffect(*art, Context(), ArtPlace{center, area_.direction});
  if (centers_.empty()) ShowArtEffect(*art, Context(), ArtPlace{place_, area_.direction});
  artTime_ = Now();
  isArtShown_ = call_->effectDamage_ArtEffect_Loop() == 0;
}

// ----- Area -----

Vec2 DamageEffect::FindPlace() const { return SearchPosition(placeRule_, Context()).position; }

Vec2 DamageEffect::FindDirection(Vec2 place) const {
  enum { kWorld, kShot, kWorldAngle, kSenderAngle };
  const int degrees = call_->effectDamage_OccurrenceType_Direction_TowardParam();
  const Vec2 facing = (sender_ ? sender_.get() : host_)->GetForward();
  switch (call_->effectDamage_OccurrenceType_Direction_Toward()) {
    case kWorld:
      return kRight2;
    case kWorldAngle:
      return kRight2.Turned(degrees);
    case kSenderAngle:
      return facing.Turned(degrees).Normalized();
    default:
      if (params_ && params_->dir != Vec2()) return params_->dir;
      return logic_ ? logic_->GetBaseDir(place) : facing;
  }
}

void DamageEffect::Follow() {
  if (call_->effectDamage_MaterialDmg_Follow() != 1) return;
  place_ = FindPlace();
  area_.direction = FindDirection(place_);
}

// Rings of centres: "radius,first angle,angle between,count" joined by "|".
void DamageEffect::SetupCenters(std::string_view rings) {
  constexpr int kMostCenters = 360;
  for (std::string_view ring : Split(rings, '|')) {
    std::array<int, 4> numbers;
    for (int& number : numbers) number = ToInt(NextPart(ring, ','));
    const auto [radius, start, step, count] = numbers;
    for (int i = 0; i < std::min(count, kMostCenters); ++i) {
      centers_.push_back(place_ + area_.direction.Turned(start + i * step).Normalized() * radius / 1000);
    }
  }
}

void DamageEffect::ShowWarning() {
  enum { kCircle, kRectangle };
  const int type = call_->effectDamage_WarningEffectType();
  if (call_->effectDamage_WarningEffect() == 0 || delay_ < 1 || type < kCircle || type > kRectangle) return;

  const int width = 2 * GetCircleRadius(shape_);
  const Vec2 rectangle = GetRectData(shape_);
  WarningShown warning{.uid = -1,
                       .isRectangle = type == kRectangle,
                       .position = place_,
                       .direction = type == kRectangle ? FindDirection(place_) : kRight2,
                       .size = (type == kRectangle ? Vec2{rectangle.y, rectangle.x} : Vec2{width, width}) / 1000,
                       .seconds = Fixed(delay_) / kFramesPerSecond};
  const auto show = [&](Vec2 position) {
    warning.uid = battle_.NextEffectResId();
    warning.position = position;
    battle_.Show(warning);
  };
  for (const Vec2 center : centers_) show(center);
  if (!call_->effectDamage_MaterialDmg_MultiPoint()) show(place_);
}

bool DamageEffect::IsInArea(Vec2 position, Fixed size) const {
  if (!isInRings_) return area_.Holds(place_, position, size);
  return std::any_of(centers_.begin(), centers_.end(),
                     [&](Vec2 center) { return area_.Holds(center, position, size); });
}

void DamageEffect::KeepThoseInArea(bool strikesAgain) {
  ForgetTheGone();
  std::erase_if(targets_, [&](const Counted<IEntity>& target) {
    if (!IsInArea(target->GetPosition(), target->GetSize())) return true;
    return !strikesAgain && std::find(struck_.begin(), struck_.end(), target.get()) != struck_.end();
  });
}

// A zone may last as long as the battle. The dead may be revived while their bodies lie there.
void DamageEffect::ForgetTheGone() {
  const auto& dying = battle_.entities->DyingAvatars();
  std::erase_if(struck_, [&](const Counted<IEntity>& entity) {
    return entity->IsDead() && !battle_.entities->GetEntityByID(entity->entityId) &&
           std::find(dying.begin(), dying.end(), entity.get()) == dying.end();
  });
}

void DamageEffect::HitProps() {
  Room* room = battle_.map ? battle_.map->GetCurRoom() : nullptr;
  if (!room) return;
  for (const auto& prop : room->brokens) {
    if (IsInArea(prop->box().Center().Flat(), 0)) prop->Impact(1, DestroyTrigger::Bullet);
  }
}

// ----- Damage -----

void DamageEffect::Send() {
  const int chance = call_->effectDamage_Rate();
  if (chance >= 0 && chance <= 999 && battle_.random.Range(0, 1000) > chance) return;

  const auto* bullet = dynamic_cast<const BaseBullet*>(sender_.get());
  {
    const LentAttributes lent(logic_, bullet);
    for (const auto& target : targets_) {
      const Avatar* avatar = target->AsAvatar();
      if (!logic_ || !target->canBeAtk() || (avatar && (avatar->enterDodge || avatar->enterDodgeExt))) continue;
      Hurt(*target, bullet ? bullet->fixedDmgRate : 0, bullet ? bullet->fixedDmgValue : 0);
    }
  }
  const bool strikesOnce = IsArea() && !(occurrence_ == Occurrence::MaterializationRepeat &&
                                         zone_->effectDamage_OccurrenceType_MaterializationRepeat_RepeatTarget() != 0);
  if (strikesOnce) struck_.insert(struck_.end(), targets_.begin(), targets_.end());
  battle_.bus.Send(DamageHitCountMsg{.attackerId = sender_ ? sender_->GetLogicEntityId() : -1,
                                     .targetCount = int(targets_.size()),
                                     .logic = logic_,
                                     .keyword = GetKeyword(),
                                     .sender = sender_});
}

void DamageEffect::Hurt(IEntity& target, int bulletRate, int bulletValue) {
  const int ownRate = call_->effectDamage_FixRate() + 1000;
  std::int64_t rate = ownRate;
  if (params_ && rate > 0) rate = rate * (params_->damageDecay + 1000) / 1000;
  DamageAnswer answer = logic_->GetDmgRate(target, {.dmgType = calculation_,
                                                    .needWeaponDmg = call_->effectDamage_CountWeapon() > 0,
                                                    .extDmgType = ExtDamageType(),
                                                    .strKeyword = GetKeyword(),
                                                    .dmgValue = bulletValue + call_->effectDamage_FixedValue(),
                                                    .dmgRate = int(rate * (bulletRate + 1000) / 1000)});
  if (answer.damage > 0 || ownRate >= 1) {
    answer.damage = std::max<std::int64_t>(answer.damage, 1);
    DamageTypeData damage = DamageOf(answer);
    if (target.RevDmg(damage, HitPosition(target))) {
      battle_.bus.Send(DamageHitMsg{.entity = &target,
                                    .attackerId = damage.attackId,
                                    .isCrit = answer.isCrit,
                                    .weaponType = logic_->GetWeaponType(),
                                    .sender = sender_});
    }
    if (const Fixed force = logic_->GetBackForce(); force > 0) {
      const Vec2 from = sender_ ? sender_->GetPosition() : host_->GetPosition();
      target.AddBackForce(force, (params_ ? params_->dir : target.GetPosition() - from).Normalized());
    }
  }
  StartOn(target, call_->effects());
  if (params_) ShowWeaponHit(target, answer.realDmgType);
}

DamageTypeData DamageEffect::DamageOf(const DamageAnswer& answer) const {
  return {.damageType = FinalDamageType(),
          .damageSubType = logic_->GetSubDamageType(),
          .extDamageType = ExtDamageType(),
          .revDmg = answer.damage,
          .attackId = sender_ ? sender_->GetLogicEntityId() : -1,
          .isCrit = answer.isCrit,
          .isPar = answer.isPar,
          .dmgType = answer.realDmgType,
          .isElementReaction = Reaction() > 0,
          .weaponPosition = logic_->GetWeaponPosition()};
}

int DamageEffect::ExtDamageType() const { return Reaction() > 0 ? Reaction() : (IsArea() ? 2 : 1); }

int DamageEffect::FinalDamageType() const {
  const int subType = call_->effectDamage_SubType();
  return subType >= 1 && subType <= 3 ? subType - 1 : logic_->GetFinalDmgType();
}

Vec2 DamageEffect::HitPosition(const IEntity& target) const {
  constexpr int kAreaReaction = 2;
  const bool isAtTarget = Reaction() > 0 ? Reaction() == kAreaReaction : IsArea();
  return isAtTarget ? target.GetPosition() : hitPos();
}

// The sparks that a monster has for each weapon slot, or its shield for each element.
void DamageEffect::ShowWeaponHit(IEntity& target, int element) const {
  const Avatar* avatar = target.AsAvatar();
  if (FinalDamageType() != Number(FinalDmgType::FDT_WEAPON) || !avatar || !avatar->avatarData.isMonster) return;
  const int position = logic_->GetWeaponPosition();
  std::string_view path;
  if (const int shield = avatar->healthMgr->shield.element(); shield != 0) {
    if (const auto row = avatar->GetElementShieldData(element, shield, position)) path = row->hitEffect;
  } else if (const auto row = GetConfigDic<MonsterData>().Find(avatar->avatarData.tplId)) {
    std::string_view paths = row->hitEffect;
    for (int i = 0; i < position; ++i) path = NextPart(paths, '|');
  }
  if (path.empty()) return;
  target.body.PlayEffect(
      {.path = path, .seconds = 2, .point = EffectPointType::Hit, .follows = false, .direction = params_->dir});
}
}  // namespace

EFFECT_KIND(DamageEffect)
