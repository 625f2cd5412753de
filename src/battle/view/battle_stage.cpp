#include "battle/view/battle_stage.h"

#include <cmath>

#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/map/map.h"
#include "battle/view/enemy_hp_bar.h"
#include "battle/view/room_look.h"
#include "battle/view/scene_point.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/clip.h"
#include "engine/ui/graphics.h"

namespace {
constexpr Vec2f kHand{0.1f, 0.36f};  // from the feet of a hero that looks to the right
constexpr float kNumberSeconds = 0.7f, kDustSeconds = 0.5f;
constexpr Color kHurt{1, 1, 1, 1}, kCrit{1, 0.76f, 0.24f, 1}, kHeroHurt{0.95f, 0.35f, 0.35f, 1},
    kHealed{0.56f, 0.84f, 0.58f, 1};
}  // namespace

REGISTER_COMPONENT(BattleStage);

void BattleStage::Follow(const Battle& battle, int heroId) {
  battle_ = &battle;
  heroId_ = heroId;
  for (const auto& room : battle.map->roomList()) BuildRoomLook(*room, GetObject());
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

void BattleStage::On(const EntitySpawned& event) {
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  if (event.body.empty() || !entity) return;
  On(EntityRemoved{event.entityId});  // a revived hero has a new body
  const Vec2f place = ToScene(entity->GetPosition());
  Object& object = NewObject(event.body, place);
  bodies_[event.entityId] = {.object = &object,
                             .from = place,
                             .to = place,
                             .isPointed = entity->entityType == EntityType::ET_BULLET,
                             .clips = object.Get<ClipPlayer>(),
                             .weapon = {},
                             .bar = {},
                             .barPlace = {}};
}

void BattleStage::On(const EntityDied& event) {
  const auto found = bodies_.find(event.entityId);
  if (found == bodies_.end()) return;
  Body& body = found->second;
  if (event.entityId == heroId_) {
    body.isDead = true;
    if (body.clips) body.clips->Play("death");
    return;
  }
  Dispose(body, event.waitSeconds.ToFloat());
  bodies_.erase(found);
}

void BattleStage::On(const EntityRemoved& event) {
  const auto found = bodies_.find(event.entityId);
  if (found == bodies_.end()) return;
  Dispose(found->second, 0);
  bodies_.erase(found);
}

void BattleStage::Dispose(Body& body, float delay) {
  if (body.weapon) ResourceManager::Instance().DisposeObj(*body.weapon);
  if (body.object) ResourceManager::Instance().DelayDisposeObj(*body.object, delay);
  if (body.bar) ResourceManager::Instance().DisposeObj(body.bar->GetObject());
}

void BattleStage::On(const EntityPlaced& event) {
  const auto found = bodies_.find(event.entityId);
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  if (found != bodies_.end() && entity) found->second.to = ToScene(entity->GetPosition());
}

void BattleStage::On(const AnimationPlayed& event) {
  const auto found = bodies_.find(event.entityId);
  if (found != bodies_.end() && found->second.clips && !event.isWeapon) found->second.clips->Play(event.name);
}

void BattleStage::On(const AnimationSpeed& event) {
  const auto found = bodies_.find(event.entityId);
  if (found == bodies_.end() || !found->second.clips) return;
  for (const char* clip : {"stand", "move", "hit"}) found->second.clips->SetSpeed(clip, event.speed.ToFloat());
}

void BattleStage::On(const WeaponShown& event) {
  const auto found = bodies_.find(event.entityId);
  if (found == bodies_.end() || !found->second.object) return;
  Weak<Object>& weapon = found->second.weapon;
  if (weapon) ResourceManager::Instance().DisposeObj(*weapon);
  weapon = {};
  if (event.model.empty()) return;
  weapon = &NewObject(event.model, {});
  weapon->SetParent(&*found->second.object, false);
  weapon->SetLocalPosition(kHand);
}

void BattleStage::MoveBodies() {
  for (auto& [id, body] : bodies_) {
    body.from = body.to;
    const IEntity* entity = battle_->entities->GetEntityByID(id);
    if (!entity || !body.object || body.isDead) continue;
    body.to = ToScene(entity->GetPosition());
    const Vec2f forward = ToScene(entity->GetForward());
    if (body.isPointed) {
      body.object->SetAngle(std::atan2(forward.y, forward.x) * 180 / float(M_PI));
    } else if (forward.x != 0) {
      body.object->angles.y = forward.x < 0 ? 180 : 0;
    }
    if (body.weapon) body.weapon->angles.z = std::atan2(forward.y, std::abs(forward.x)) * 180 / float(M_PI);
    if (body.clips) Animate(body);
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
  const double now = GetApp().clock.time;
  std::erase_if(effects_, [now](const auto& effect) { return !effect.second.object || effect.second.end <= now; });
  for (auto& [uid, effect] : effects_) {
    const auto host = bodies_.find(effect.entityId);
    if (host != bodies_.end()) effect.object->SetLocalPosition(PlaceOf(host->second, share) + effect.offset);
  }
  PlaceCamera(share);
}

void BattleStage::PlaceCamera(float share) {
  const auto hero = bodies_.find(heroId_);
  if (camera && hero != bodies_.end()) camera->GetObject().SetPosition(PlaceOf(hero->second, share));
}

// ----- Health and damage -----

void BattleStage::On(const ValueChanged& event) {
  const auto found = bodies_.find(event.entityId);
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  if (event.value != ValueChanged::Value::kHp || found == bodies_.end() || !entity || event.entityId == heroId_) return;
  Body& body = found->second;
  if (!body.bar) {
    if (event.current >= event.maximum) return;
    body.barPlace = ToScene(entity->AsAvatar()->body.FindPosition("HpBar") - entity->GetPosition());
    body.bar = NewObject(EnemyHpBar::kTemplate, body.to + body.barPlace).Get<EnemyHpBar>();
  }
  if (body.bar) body.bar->SetHealth(event.current, event.maximum);
}

void BattleStage::On(const NumberShown& event) {
  Object& number = NewObject("Common/Battle/Common/DamageNumber", ToScene(event.position) + Vec2f{0, 0.8f});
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
  const auto host = bodies_.find(event.entityId);
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  Vec2f place = ToScene(event.position);
  const float seconds = event.seconds.ToFloat();
  Effect effect{.object = {}, .end = seconds > 0 ? GetApp().clock.time + seconds : HUGE_VAL};
  if (entity) {
    const Vec2f feet = ToScene(entity->GetPosition());
    const Vec2f point = ToScene(entity->body.GetEffectPointPos(event.point));
    if (event.follows || event.position == Vec2()) place += point;
    effect.offset = place - feet;
    if (event.follows && host != bodies_.end()) effect.entityId = event.entityId;
  }
  Object& object = NewObject(event.path, place);
  const Vec2f direction = ToScene(event.direction);
  if (direction != Vec2f()) {
    object.SetAngle(std::atan2(direction.y, direction.x) * 180 / float(M_PI));
  } else if (entity && !entity->body.IsFaceRight()) {
    object.angles.y = 180;
  }
  const float scale = float(event.scale) / 1000;
  object.scale = {scale, scale, 1};
  if (seconds > 0) ResourceManager::Instance().DelayDisposeObj(object, seconds);
  effect.object = &object;
  effects_[event.uid] = effect;
}

void BattleStage::On(const EffectMoved& event) {
  const auto found = effects_.find(event.uid);
  if (found != effects_.end() && found->second.object) found->second.object->SetLocalPosition(ToScene(event.position));
}

void BattleStage::On(const EffectHidden& event) {
  const auto found = effects_.find(event.uid);
  if (found == effects_.end()) return;
  if (found->second.object) {
    ResourceManager::Instance().DelayDisposeObj(*found->second.object, event.delay.ToFloat());
  }
  effects_.erase(found);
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
  ResourceManager::Instance().DelayDisposeObj(NewObject("Common/Effect/Dust", prop->LocalPosition()), kDustSeconds);
}
