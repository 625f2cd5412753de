#include "battle/view/battle_stage.h"

#include <cmath>

#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/map/map.h"
#include "battle/view/room_look.h"
#include "battle/view/scene_point.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/camera.h"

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

void BattleStage::On(const EntitySpawned& event) {
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  if (event.body.empty() || !entity) return;
  On(EntityRemoved{event.entityId});  // a revived hero has a new body
  Object& object = ResourceManager::Instance().CreateNewObj(event.body);
  object.SetParent(&GetObject(), false);
  object.angles = {};
  const Vec2f place = ToScene(entity->GetPosition());
  bodies_[event.entityId] = {&object, place, place, entity->entityType == EntityType::ET_BULLET};
}

void BattleStage::On(const EntityDied& event) {
  const auto found = bodies_.find(event.entityId);
  if (found == bodies_.end()) return;
  if (found->second.object) {
    ResourceManager::Instance().DelayDisposeObj(*found->second.object, event.waitSeconds.ToFloat());
  }
  bodies_.erase(found);
}

void BattleStage::On(const EntityRemoved& event) { On(EntityDied{event.entityId, 0, {}, 0}); }

void BattleStage::On(const EntityPlaced& event) {
  const auto found = bodies_.find(event.entityId);
  const IEntity* entity = battle_->entities->GetEntityByID(event.entityId);
  if (found != bodies_.end() && entity) found->second.to = ToScene(entity->GetPosition());
}

void BattleStage::MoveBodies() {
  for (auto& [id, body] : bodies_) {
    body.from = body.to;
    const IEntity* entity = battle_->entities->GetEntityByID(id);
    if (!entity || !body.object) continue;
    body.to = ToScene(entity->GetPosition());
    const Vec2f forward = ToScene(entity->GetForward());
    if (body.isPointed) {
      body.object->SetAngle(std::atan2(forward.y, forward.x) * 180 / float(M_PI));
    } else if (forward.x != 0) {
      body.object->angles.y = forward.x < 0 ? 180 : 0;
    }
  }
}

void BattleStage::Place(float share) {
  if (!battle_) return;
  for (auto& [id, body] : bodies_) {
    if (body.object) body.object->SetLocalPosition(PlaceOf(body, share));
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
  Object& object = ResourceManager::Instance().CreateNewObj(event.path);
  object.SetParent(&GetObject(), false);
  object.SetLocalPosition(place);
  const Vec2f direction = ToScene(event.direction);
  object.SetAngle(direction == Vec2f() ? 0 : std::atan2(direction.y, direction.x) * 180 / float(M_PI));
  const float scale = float(event.scale) / 1000;
  object.scale = {scale, scale, 1};
  if (seconds > 0) ResourceManager::Instance().DelayDisposeObj(object, seconds);
  effect.object = &object;
  effects_[event.uid] = effect;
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
  if (const auto prop = RoomPart(event.roomId, "prop" + std::to_string(event.prop))) prop->SetActive(false);
}
