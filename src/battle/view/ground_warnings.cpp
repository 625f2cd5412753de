#include "battle/view/ground_warnings.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/data/records/ability.h"
#include "battle/data/records/effect.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/skill/base_skill.h"
#include "battle/view/aim_range.h"
#include "battle/view/battle_bodies.h"
#include "battle/view/scene_point.h"
#include "config/cells.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/visual.h"

namespace {
constexpr std::string_view kCircle = "Common/Effect/WarnCircle", kLane = "Common/Effect/WarnLane",
                           kFan = "Common/Effect/WarnFan";

// What a skill strikes around whoever casts it, or on its way when it charges; in units.
struct Blow {
  float radius = 0, way = 0, reach = 0;  // to the middle of whom the charge hits; 0: as far as the bodies do
  float angle = 360;                     // degrees that the blow around it takes in
};

Blow BlowOf(const BaseSkill& skill) {
  Blow blow;
  const AbilityData* ability = skill.curData().abilities().record;
  if (!ability) return blow;
  for (const EffectUnitData* effect : ability->abilityEffectCall_Array) {
    const EffectDamageData* damage = effect->effectDamage_Call;
    const auto* blast = damage ? damage->effectDamage_OccurrenceType_MaterializationSingle : nullptr;
    const bool isAnnounced = blast && blast->effectDamage_OccurrenceType_MaterializationSingle_DelayTime > 0;
    const auto* shape =
        blast && !isAnnounced ? blast->effectDamage_OccurrenceType_MaterializationSingle_Shape : nullptr;
    if (shape) blow.radius = float(shape->effectDamage_OccurrenceType_MaterializationSingle_Shape_Circle) / 1000;
    if (shape && !shape->effectDamage_OccurrenceType_MaterializationSingle_Shape_Sector.empty()) {
      const auto [angle, radius] =
          CellFields<int, 2>(shape->effectDamage_OccurrenceType_MaterializationSingle_Shape_Sector);
      blow.angle = float(angle);
      blow.radius = float(radius) / 1000;
    }
    const EffectImpactData* charge = effect->effectImpact_Call;
    if (!charge) continue;
    blow.way = float(charge->effectImpact_Distance) / 1000;
    if (charge->effectImpact_CalculateRenderer != 0) blow.reach = float(charge->effectImpact_CalculateDistance) / 1000;
  }
  return blow;
}

void ShapeFan(Object& fan, float angle) {
  for (const char* name : {"Fan", "Fill"}) {
    const Weak<Object> part = fan.Find(name);
    const Weak<SpriteRenderer> picture = part ? part->Get<SpriteRenderer>() : Weak<SpriteRenderer>();
    if (picture) ShowSector(*picture, angle);
  }
}
}  // namespace

void GroundWarnings::On(const WarningShown& event) {
  Add(event.isRectangle ? kLane : kCircle, ToScene(event.position), ToScene(event.direction), ToScene(event.size),
      event.seconds.ToFloat());
}

void GroundWarnings::On(const AnimationPlayed& event) {
  const IEntity* entity = scene_.FindEntity(event.entityId);
  if (event.isWeapon || !event.name.starts_with("attack") || !entity || entity->entityType != EntityType::ET_MONSTER) {
    return;
  }
  const auto& monster = static_cast<const Avatar&>(*entity);
  const BaseSkill* skill = monster.spellMgr ? monster.spellMgr->curSpell() : nullptr;
  const auto* times = skill ? skill->curData().spellAnimator() : nullptr;
  if (!times || times->spellAnimator_AtkFrame() < 1) return;
  constexpr int kUntilItStrikes = 3;  // frames after its trigger
  const float seconds = float(times->spellAnimator_AtkFrame() + kUntilItStrikes) / kFramesPerSecond;
  bodies_.WindUp(event.entityId, seconds);
  const Blow blow = BlowOf(*skill);
  const Vec2f place = ToScene(monster.GetPosition()), forward = ToScene(monster.GetForward());
  // Whoever sees the lane below himself will be hit.
  const IEntity* hero = scene_.FindEntity(scene_.heroId);
  const float own = monster.body.GetSize().ToFloat(), other = hero ? hero->body.GetSize().ToFloat() : 0;
  const float width = 2 * std::max(own, blow.reach - other);
  if (blow.way > 0) Add(kLane, place, forward, {blow.way, width}, seconds, event.entityId);
  if (blow.radius <= 0) return;
  const Vec2f size{2 * blow.radius, 2 * blow.radius};
  if (blow.angle >= 360) {
    Add(kCircle, place, {}, size, seconds, event.entityId);
  } else {
    ShapeFan(Add(kFan, place, forward, size, seconds, event.entityId), blow.angle);
  }
}

// Templates are one unit large; their child "Fill" grows.
Object& GroundWarnings::Add(std::string_view path, Vec2f place, Vec2f direction, Vec2f size, float seconds,
                            int strikerId) {
  Object& object = scene_.New(path, place);
  if (direction != Vec2f()) object.SetAngle(direction.Angle());
  object.scale = {size.x, size.y, 1};
  AudioMgr::Instance().PlaySoundClip("Common/Music/BattleNormal/Warning", false, 1, -1, true);
  warnings_.push_back({&object, float(scene_.GetApp().clock.time), seconds, strikerId});
  return object;
}

void GroundWarnings::End(int strikerId) {
  for (Warning& warning : warnings_) {
    if (warning.strikerId == strikerId) warning.seconds = 0;
  }
}

void GroundWarnings::Place() {
  const float now = float(scene_.GetApp().clock.time);
  std::erase_if(warnings_, [&](const Warning& warning) {
    const float share = warning.seconds > 0 ? (now - warning.start) / warning.seconds : 1;
    if (warning.object && share < 1) {
      if (const auto fill = warning.object->Find("Fill")) {
        fill->scale = warning.object->Find("Lane") ? Vec3f{share, 1, 1} : Vec3f{share, share, 1};
      }
      return false;
    }
    if (warning.object) ResourceManager::Instance().DisposeObj(*warning.object);
    return true;
  });
}
