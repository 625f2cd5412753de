#include "battle/view/battle_stage.h"

#include <cmath>

#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/view/enemy_hp_bar.h"
#include "battle/view/room_look.h"
#include "battle/view/scene_point.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/map.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/clip.h"
#include "engine/ui/graphics.h"

namespace {
constexpr Vec2f kHand{0.1f, 0.36f};  // from the feet of a hero that looks to the right
constexpr float kNumberSeconds = 0.7f, kDustSeconds = 0.5f, kStainSeconds = 9, kFallSeconds = 0.4f,
                kSparkSeconds = 0.2f;
constexpr float kShotKick = 0.07f, kHurtKick = 0.25f;  // of the camera, in units
constexpr Color kHurt{1, 1, 1, 1}, kCrit{1, 0.76f, 0.24f, 1}, kHeroHurt{0.95f, 0.35f, 0.35f, 1},
    kHealed{0.56f, 0.84f, 0.58f, 1};

// Each map has its own; bodies keep their colours, so that they stand out.
Color LightOf(const Battle& battle) {
  const auto row = GetConfigDic<MapData>().Find(battle.data.battleId);
  if (!row || row->globalLightColor.empty()) return {};
  const auto [red, green, blue] = CellFields<int, 3>(row->globalLightColor);
  return {float(red) / 255, float(green) / 255, float(blue) / 255};
}
}  // namespace

REGISTER_COMPONENT(BattleStage);

void BattleStage::Follow(const Battle& battle, int heroId) {
  battle_ = &battle;
  heroId_ = heroId;
  const Color light = LightOf(battle);
  if (camera && camera->background) camera->background = *camera->background * light;
  BuildRoomLooks(*battle.map, light, GetObject());
  Show(battle.Events());
}

void BattleStage::OnDestroy() { battle_ = nullptr; }

void BattleStage::Show(const BattleEvents& events) {
  for (const BattleEvent& event : events) {
    std::visit([this](const auto& happened) { On(happened); }, event);
  }
  MoveBodies();
}

// ----- Bodies -----

Object& BattleStage::NewObject(std::string_view path, Vec3f place) {
  Object& object = ResourceManager::Instance().CreateNewObj(path);
  object.SetParent(&GetObject(), false);
  object.angles = {};
  object.SetLocalPosition(place);
  return object;
}

BattleStage::Body* BattleStage::FindBody(int entityId) {
  const auto found = bodies_.find(entityId);
  return found == bodies_.end() ? nullptr : &found->second;
}

void BattleStage::On(const EntitySpawned& event) {
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  if (event.body.empty() || !entity) return;
  On(EntityRemoved{event.entityId});  // a revived hero has a new body
  const bool isBullet = entity->entityType == EntityType::ET_BULLET;
  const Vec2f place = isBullet ? StartOfBullet(*entity) : ToScene(entity->GetPosition());
  Body& body = bodies_[event.entityId];
  body = {.from = place, .to = place, .isPointed = isBullet, .isNew = isBullet};
  if (const auto* hero = dynamic_cast<const Hero*>(entity)) body.dress = HeroDress(hero->avatarData.avatarSkins);
  SetModel(body, body.dress.body.empty() ? event.body : body.dress.body);
}

void BattleStage::Dress(int heroId, std::span<const std::int32_t> dresses) {
  Body* body = FindBody(heroId);
  const IEntity* hero = battle_->entities->GetEntityByID(heroId);
  const HeroDress dress(dresses);
  if (!body || !hero || dress == body->dress) return;
  body->dress = dress;
  SetModel(*body, dress.body.empty() ? hero->body.path() : dress.body);
}

// Bullets of a hero are seen to leave the gun, which points where it aims; in the battle itself muzzles stay level.
Vec2f BattleStage::StartOfBullet(const IEntity& bullet) {
  constexpr float kFirstWay = 2.5f;  // what begins farther away isn't fired by hand
  const Vec2f place = ToScene(bullet.GetPosition());
  const IEntity* shooter = battle_->entities->GetEntityByID(bullet.GetLogicEntityId());
  const Body* body = shooter ? FindBody(shooter->entityId) : nullptr;
  if (!body || !body->weapon) return place;
  const Vec2f feet = ToScene(shooter->GetPosition());
  const Vec2f muzzle = ToScene(shooter->body.GetEffectPointPos(EffectPointType::WeaponEffectPoint)) - feet;
  return (place - feet - muzzle).Length() < kFirstWay ? feet + TurnWithWeapon(*body, muzzle) : place;
}

// Where a point beside the body comes to lie when the weapon in its hand is raised.
Vec2f BattleStage::TurnWithWeapon(const Body& body, Vec2f point) {
  if (!body.weapon || !body.object) return point;
  const float angle = body.weapon->angles.z * float(M_PI) / 180, side = body.object->angles.y != 0 ? -1 : 1;
  const Vec2f arm = Vec2f{point.x * side, point.y} - kHand;
  return {side * (kHand.x + arm.x * std::cos(angle) - arm.y * std::sin(angle)),
          kHand.y + arm.x * std::sin(angle) + arm.y * std::cos(angle)};
}

void BattleStage::SetModel(Body& body, std::string_view path) {
  Object& model = NewObject(path, body.to);
  if (body.weapon) body.weapon->SetParent(&model, false);
  body.pieces.PutOn(model, body.dress);
  if (body.object) ResourceManager::Instance().DisposeObj(*body.object);
  body.object = &model;
  body.clips = model.Get<ClipPlayer>();
}

void BattleStage::On(const LookChanged& event) {
  Body* body = FindBody(event.entityId);
  if (event.look == LookChanged::Look::kDodge && event.isOn && body && !body->dress.dodgeEffect.empty()) {
    ResourceManager::Instance().DelayDisposeObj(NewObject(body->dress.dodgeEffect, body->to), kDustSeconds);
  }
  if (event.look == LookChanged::Look::kHpBar && body && body->bar) body->bar->GetObject().SetActive(event.isOn);
  // A hero takes the form of its servant, which needs no weapon, or its own again.
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  if (event.look != LookChanged::Look::kModel || !body || !entity) return;
  const auto servant = GetConfigDic<HeroicsoulData>().Find(event.id);
  const std::string_view own = body->dress.body.empty() ? std::string_view(entity->body.path()) : body->dress.body;
  SetModel(*body, event.isOn && servant ? servant->transformPath : own);
  if (body->weapon) body->weapon->SetActive(!event.isOn);
}

void BattleStage::On(const EntityDied& event) {
  Body* body = FindBody(event.entityId);
  if (!body) return;
  if (event.entityId == heroId_) {
    body->isDead = true;
    if (body->clips) body->clips->Play("death");
    if (body->weapon) body->weapon->SetActive(false);
    return;
  }
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  const bool falls = entity && entity->entityType == EntityType::ET_MONSTER;
  if (falls) Fall(*body);
  Dispose(*body, falls ? kFallSeconds : event.waitSeconds.ToFloat());
  bodies_.erase(event.entityId);
}

// Away from the hero, and a stain stays for a while.
void BattleStage::Fall(const Body& body) {
  constexpr float kWay = 0.9f, kHeight = 0.35f;
  const Body* hero = FindBody(heroId_);
  if (!hero || !body.object) return;
  Flash(body);
  const Vec2f end = body.to + (body.to - hero->to).Normalized() * kWay;
  GetApp().tweens.Play(JumpTo(*body.object, end, kHeight, 1, kFallSeconds));
  ResourceManager::Instance().DelayDisposeObj(NewObject("Common/Effect/Stain", end), kStainSeconds);
}

void BattleStage::ShowHit(int entityId) {
  const IEntity* entity = battle_->entities->GetEntityByID(entityId);
  if (!entity) return;
  if (const Body* body = FindBody(entityId)) Flash(*body);
  if (entityId == heroId_) kick_.y -= kHurtKick;
  Object& spark = NewObject("Common/Effect/Hit", ToScene(entity->body.FindPosition("Hit")));
  ResourceManager::Instance().DelayDisposeObj(spark, kSparkSeconds);
}

// White for a moment.
void BattleStage::Flash(const Body& body) {
  constexpr float kSeconds = 0.07f;
  static const auto white = [] {
    auto material = std::make_shared<Material>(Shader::Body);
    material->Set("_AddColor", Color{0.8f, 0.8f, 0.8f, 1});
    return material;
  }();
  const Weak<Object> child = body.object ? body.object->Find("Body") : Weak<Object>();
  const Weak<SpriteRenderer> picture = child ? child->Get<SpriteRenderer>() : Weak<SpriteRenderer>();
  if (!picture || picture->material) return;
  picture->material = white;
  GetApp().tweens.Play(Tween().Wait(kSeconds).Call([picture] {
    if (picture) picture->material = {};
  }));
}

void BattleStage::On(const EntityRemoved& event) {
  if (Body* body = FindBody(event.entityId)) Dispose(*body, 0);
  bodies_.erase(event.entityId);
}

void BattleStage::Dispose(Body& body, float delay) {
  if (body.weapon) ResourceManager::Instance().DisposeObj(*body.weapon);
  body.pieces.TakeOff();
  if (body.object) ResourceManager::Instance().DelayDisposeObj(*body.object, delay);
  if (body.bar) ResourceManager::Instance().DisposeObj(body.bar->GetObject());
}

void BattleStage::On(const EntityPlaced& event) {
  Body* body = FindBody(event.entityId);
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  if (body && entity && !body->isNew) body->to = ToScene(entity->GetPosition());
}

void BattleStage::On(const AnimationPlayed& event) {
  const Body* body = FindBody(event.entityId);
  if (!body || !body->clips || event.isWeapon) return;
  if (event.name == "hit" && body->clips->IsPlaying("attack")) return;  // players have to see the blow coming
  body->clips->Play(event.name);
}

void BattleStage::On(const AnimationSpeed& event) {
  const Body* body = FindBody(event.entityId);
  if (!body || !body->clips) return;
  for (const char* clip : {"stand", "move", "hit"}) body->clips->SetSpeed(clip, event.speed.ToFloat());
}

void BattleStage::On(const WeaponShown& event) {
  Body* body = FindBody(event.entityId);
  if (!body || !body->object) return;
  if (body->weapon) ResourceManager::Instance().DisposeObj(*body->weapon);
  body->weapon = {};
  if (event.model.empty()) return;
  body->weapon = &NewObject(event.model, {});
  body->weapon->SetParent(&*body->object, false);
  body->weapon->SetLocalPosition(kHand);
}

void BattleStage::MoveBodies() {
  constexpr int kStepFrames = 4;
  for (auto& [id, body] : bodies_) {
    body.from = body.to;
    const IEntity* entity = battle_->entities->GetEntityByID(id);
    if (!entity || !body.object || body.isDead) continue;
    if (!std::exchange(body.isNew, false)) body.to = ToScene(entity->GetPosition());
    const Vec2f forward = ToScene(entity->GetForward());
    if (body.isPointed) {
      body.object->SetAngle(forward.Angle());
    } else if (forward.x != 0) {
      body.object->angles.y = forward.x < 0 ? 180 : 0;
    }
    if (body.weapon) body.weapon->angles.z = Vec2f{std::abs(forward.x), forward.y}.Angle();
    if (body.clips) Animate(body);
    if (body.weapon && body.from != body.to && battle_->frameCount() % kStepFrames == 0) {
      const std::string_view step = body.dress.runEffect.empty() ? "Common/Effect/Step" : body.dress.runEffect;
      ResourceManager::Instance().DelayDisposeObj(NewObject(step, body.from), kDustSeconds);
    }
  }
}

void BattleStage::Animate(const Body& body) {
  const bool isMoving = body.from != body.to;
  const std::string_view own = isMoving ? "move" : "stand", other = isMoving ? "stand" : "move";
  if (!body.clips->IsPlaying(own) && (body.clips->IsPlaying(other) || !body.clips->IsPlaying())) body.clips->Play(own);
}

void BattleStage::Place(float share) {
  if (!battle_) return;
  for (auto& [id, body] : bodies_) {
    if (body.object) body.object->SetLocalPosition(PlaceOf(body, share));
    if (body.bar) body.bar->GetObject().SetLocalPosition(PlaceOf(body, share) + body.barPlace);
  }
  PlaceEffects(share);
  constexpr float kKickSeconds = 0.06f;
  kick_ = kick_ * std::exp(-GetApp().clock.delta / kKickSeconds);
  if (const Body* hero = FindBody(heroId_); hero && camera) {
    camera->GetObject().SetPosition(PlaceOf(*hero, share) + kick_);
  }
}

Vec2f BattleStage::ScreenToWorld(Vec2f screen) const { return camera->ScreenToWorld(screen) - kick_; }

// ----- Health and damage -----

void BattleStage::On(const ValueChanged& event) {
  Body* body = FindBody(event.entityId);
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  if (event.value != ValueChanged::Value::kHp || !body || !entity || event.entityId == heroId_) return;
  if (!body->bar) {
    if (event.current >= event.maximum) return;
    body->barPlace = ToScene(entity->body.FindPosition("HpBar") - entity->GetPosition());
    body->bar = NewObject(EnemyHpBar::kTemplate, body->to + body->barPlace).Get<EnemyHpBar>();
  }
  if (body->bar) body->bar->SetHealth(event.current, event.maximum);
}

void BattleStage::On(const NumberShown& event) {
  if (!event.isRestore) ShowHit(event.entityId);
  // Side by side, so that many can be read.
  const float side = float(GetApp().random.Range(-4, 5)) / 10;
  Object& number = NewObject("Common/Battle/Common/DamageNumber", ToScene(event.position) + Vec2f{side, 0.8f});
  number.scale = event.isCrit ? Vec3f{1.4f, 1.4f, 1} : Vec3f{1, 1, 1};
  ResourceManager::Instance().DelayDisposeObj(number, kNumberSeconds);
  const Weak<Object> child = number.Find("Text");
  const Weak<TextWidget> text = child ? child->Get<TextWidget>() : Weak<TextWidget>();
  if (!text) return;
  const Color color = event.isRestore ? kHealed : event.entityId == heroId_ ? kHeroHurt : event.isCrit ? kCrit : kHurt;
  text->color = {color.r, color.g, color.b, text->color.a};
  text->text = (event.isRestore ? "+" : "") + std::to_string(event.amount);
}

// ----- Effects and sounds -----

void BattleStage::On(const EffectShown& event) {
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  Effect effect{.seconds = event.seconds.ToFloat(),
                .entityId = event.entityId,
                .follows = event.follows,
                .isAtWeapon = event.point == EffectPointType::WeaponEffectPoint && event.direction == Vec2(),
                .keyword = std::string(event.keyword),
                .isMuzzleEffect = event.isMuzzleEffect};
  Vec2f place = ToScene(event.position);
  if (entity) {
    if (event.follows || event.position == Vec2()) place += ToScene(entity->body.GetEffectPointPos(event.point));
    effect.offset = place - ToScene(entity->GetPosition());
    effect.isMirrored = !entity->body.IsFaceRight();
  }
  if (event.isMuzzleEffect && event.entityId == heroId_ && entity) {
    kick_ += ToScene(entity->GetForward()).Normalized() * -kShotKick;
  }
  Object& object = NewObject(event.path, place);
  const Vec2f direction = ToScene(event.direction);
  if (direction != Vec2f()) {
    object.SetAngle(direction.Angle());
  } else if (entity && !entity->body.IsFaceRight()) {
    object.angles.y = 180;
  }
  const float scale = float(event.scale) / 1000;
  object.scale = {scale, scale, 1};
  effect.object = &object;
  effects_[event.uid] = effect;
  On(EffectRestarted{event.uid});
}

void BattleStage::On(const EffectRestarted& event) {
  const auto found = effects_.find(event.uid);
  if (found == effects_.end()) return;
  Effect& effect = found->second;
  effect.end = effect.seconds > 0 ? GetApp().clock.time + effect.seconds : HUGE_VAL;
}

void BattleStage::On(const EffectMoved& event) {
  const auto found = effects_.find(event.uid);
  if (found != effects_.end() && found->second.object) found->second.object->SetLocalPosition(ToScene(event.position));
}

void BattleStage::On(const EffectHidden& event) {
  const auto found = effects_.find(event.uid);
  if (found != effects_.end()) found->second.end = GetApp().clock.time + event.delay.ToFloat();
}

void BattleStage::On(const MuzzleEffectsHidden& event) {
  EndEffects([&](const Effect& effect) { return effect.entityId == event.entityId && effect.isMuzzleEffect; });
}

void BattleStage::On(const EffectsRemoved& event) {
  EndEffects(
      [&](const Effect& effect) { return effect.entityId == event.entityId && effect.keyword == event.keyword; });
}

template <class Condition>
void BattleStage::EndEffects(Condition condition) {
  for (auto& [uid, effect] : effects_) {
    if (condition(effect)) effect.end = 0;
  }
}

void BattleStage::PlaceEffects(float share) {
  const double now = GetApp().clock.time;
  std::erase_if(effects_, [now](const auto& entry) {
    const Effect& effect = entry.second;
    if (effect.object && effect.end > now) return false;
    if (effect.object) ResourceManager::Instance().DisposeObj(*effect.object);
    return true;
  });
  for (auto& [uid, effect] : effects_) {
    const Body* host = effect.follows ? FindBody(effect.entityId) : nullptr;
    if (!host || !host->object) continue;
    // It turns with its body.
    const bool isMirrored = host->object->angles.y != 0;
    if (std::exchange(effect.isMirrored, isMirrored) != isMirrored) {
      effect.offset.x = -effect.offset.x;
      effect.object->angles = {0, 180 - effect.object->angles.y, -effect.object->angles.z};
    }
    const bool turns = effect.isAtWeapon && host->weapon;
    if (turns) effect.object->angles.z = isMirrored ? -host->weapon->angles.z : host->weapon->angles.z;
    const Vec2f offset = turns ? TurnWithWeapon(*host, effect.offset) : effect.offset;
    effect.object->SetLocalPosition(PlaceOf(*host, share) + offset);
  }
}

void BattleStage::On(const SoundPlayed& event) {
  if (!event.path.empty()) AudioMgr::Instance().PlaySoundClip(event.path, event.loops, 1, event.entityId);
}

void BattleStage::On(const MusicChanged& event) { AudioMgr::Instance().PlayGameMusic(event.path); }

// ----- Rooms -----

Weak<Object> BattleStage::RoomPart(int roomId, std::string_view name) const {
  const Weak<Object> room = Find("Room" + std::to_string(roomId));
  return room ? room->Find(name) : Weak<Object>();
}

void BattleStage::On(const DoorChanged& event) {
  if (const auto gate = RoomPart(event.roomId, event.doorId)) gate->SetActive(!event.isOpen);
}

void BattleStage::On(const PropBroken& event) {
  const auto prop = RoomPart(event.roomId, "prop" + std::to_string(event.prop));
  if (!prop) return;
  prop->SetActive(false);
  for (const char* effect : {"Common/Effect/Dust", "Common/Effect/Splinters"}) {
    ResourceManager::Instance().DelayDisposeObj(NewObject(effect, prop->LocalPosition()), kDustSeconds);
  }
}

void BattleStage::On(const PropShaken& event) {
  const auto prop = RoomPart(event.roomId, "prop" + std::to_string(event.prop));
  if (prop) GetApp().tweens.Play(Tween().Append(TurnTo(*prop, 7, 0.04f)).Append(TurnTo(*prop, 0, 0.12f)));
}
