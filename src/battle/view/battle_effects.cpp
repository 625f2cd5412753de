#include "battle/view/battle_effects.h"

#include <cmath>
#include <limits>
#include <utility>

#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "base/text.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/data/records/effect.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity.h"
#include "battle/view/battle_bodies.h"
#include "battle/view/scene_point.h"
#include "battle/view/stack_points.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/item.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/clip.h"

namespace {
void ZoomObject(Object& object, Vec2f by, int type) {
  enum { kThisSize, kMultiplied, kAdded };
  Vec3f& scale = object.scale;
  if (type == kThisSize) scale = {by.x, by.y, 1};
  if (type == kMultiplied) scale = {scale.x * by.x, scale.y * by.y, 1};
  if (type == kAdded) scale = {scale.x + by.x, scale.y + by.y, 1};
}
}  // namespace

void BattleEffects::On(const EffectShown& event) {
  const IEntity* entity = scene_.FindEntity(event.entityId);
  Effect effect{.seconds = event.seconds.ToFloat(),
                .entityId = event.entityId,
                .hostId = event.hostId,
                .follows = event.follows,
                .isAtWeapon = event.point == EffectPointType::WeaponEffectPoint && event.direction == Vec2(),
                .keyword = std::string(event.keyword),
                .isMuzzleEffect = event.isMuzzleEffect,
                .hasDisappear = event.hasDisappear};
  Vec2f place = ToScene(event.position);
  if (entity) {
    if (event.follows || event.position == Vec2()) place += ToScene(entity->body.FindPosition(event.node, event.point));
    effect.offset = place - ToScene(entity->GetPosition());
    effect.isMirrored = !entity->body.IsFaceRight();
  }
  Object& object = scene_.New(event.path, place);
  const Vec2f direction = ToScene(event.direction);
  if (direction != Vec2f()) {
    object.SetAngle(direction.Angle());
  } else if (entity && !entity->body.IsFaceRight()) {
    object.angles.y = 180;
  }
  if (event.isMirrored) object.angles.y = 180;
  const float scale = float(event.scale) / 1000;
  object.scale = {scale, event.keepsUpright && direction.x < 0 ? -scale : scale, 1};
  const int frame = scene_.battle->frameCount();
  std::erase_if(zooms_, [frame](const Zoom& zoom) { return zoom.lastFrame < frame; });
  for (const Zoom& zoom : zooms_) {
    const bool isMeant =
        (zoom.entityId < 0 || zoom.entityId == event.senderId) && HasPart(event.keyword, ',', zoom.keyword);
    if (isMeant) ZoomObject(object, zoom.by, zoom.type);
  }
  const Weak<SceneCamera> camera = scene_.GetApp().scenes.FindComponent<SceneCamera>();
  if (event.uid == atCamera_ && camera) {
    object.SetParent(&camera->GetObject(), false);
    object.SetLocalPosition({0, 0, 1});
    effect.follows = false;
  }
  effect.object = &object;
  effect.way = Glide<Vec2f>::AtRest(place);
  effect.points = object.Get<StackPoints>();
  effects_[event.uid] = effect;
  On(EffectRestarted{event.uid});
}

void BattleEffects::On(const EffectRestarted& event) {
  const auto found = effects_.find(event.uid);
  if (found == effects_.end()) return;
  Effect& effect = found->second;
  effect.end = effect.seconds > 0 ? scene_.GetApp().clock.time + effect.seconds : HUGE_VAL;
}

void BattleEffects::On(const EffectMoved& event) {
  const auto found = effects_.find(event.uid);
  if (found == effects_.end()) return;
  found->second.moves = true;
  found->second.way.to = ToScene(event.position);
}

void BattleEffects::On(const EffectHidden& event) {
  const auto found = effects_.find(event.uid);
  if (found != effects_.end()) found->second.end = scene_.GetApp().clock.time + event.delay.ToFloat();
}

void BattleEffects::On(const EffectAnimated& event) {
  const auto found = effects_.find(event.uid);
  if (found == effects_.end() || !found->second.object) return;
  if (const auto clips = found->second.object->Get<ClipPlayer>()) clips->Play(event.clip);
}

void BattleEffects::On(const EffectsZoomed& event) {
  using enum EffectsZoomed::What;
  const Vec2f by{event.x.ToFloat(), event.y.ToFloat()};
  if (event.what == kBody) {
    const auto* body = bodies_.Find(event.entityId);
    if (body && body->object) ZoomObject(*body->object, by, event.zoomType);
  } else if (event.what == kComing) {
    constexpr int kWholeBattle = std::numeric_limits<int>::max();
    const int last = event.frames > 0 ? scene_.battle->frameCount() + event.frames : kWholeBattle;
    zooms_.push_back({event.entityId, std::string(event.keyword), by, event.zoomType, last});
  } else {
    for (auto& [uid, effect] : effects_) {
      const bool isMeant = effect.IsOf(event.entityId) && HasPart(effect.keyword, ',', event.keyword);
      if (isMeant && effect.object) ZoomObject(*effect.object, by, event.zoomType);
    }
  }
}

void BattleEffects::On(const MuzzleEffectsHidden& event) {
  End([&](const Effect& effect) { return effect.IsOf(event.entityId) && effect.isMuzzleEffect; });
}

void BattleEffects::On(const EffectsRemoved& event) {
  End([&](const Effect& effect) {
    return (event.entityId < 0 || effect.IsOf(event.entityId)) && HasPart(effect.keyword, ',', event.keyword);
  });
}

void BattleEffects::On(const LineShown& event) {
  const double end = scene_.GetApp().clock.time + event.seconds.ToFloat();
  lines_.push_back({&scene_.New(event.path, {}), event.fromId, event.toId, end});
}

template <class Condition>
void BattleEffects::End(Condition condition) {
  for (auto& [uid, effect] : effects_) {
    if (condition(effect)) effect.end = 0;
  }
}

void BattleEffects::EndOld() {
  for (auto entry = effects_.begin(); entry != effects_.end();) {
    const bool hasGone = HasGone(entry->second);
    const Weak<Object> object = entry->second.object;
    if (hasGone && object) ResourceManager::Instance().DisposeObj(*object);
    entry = hasGone ? effects_.erase(entry) : std::next(entry);
  }
}

// What nothing else ends goes with the body that shows it, or that it hangs on.
bool BattleEffects::IsLeftBehind(const Effect& effect) const {
  const auto hasGone = [&](int entityId) { return entityId >= 0 && !scene_.FindEntity(entityId); };
  return effect.end == HUGE_VAL && (hasGone(effect.hostId) || (effect.follows && hasGone(effect.entityId)));
}

// Some have a clip in which they go.
bool BattleEffects::HasGone(Effect& effect) const {
  constexpr const char* kGoes = "effect_disappear";
  const double now = scene_.GetApp().clock.time;
  if (!effect.object) return true;
  if (effect.end > now && !IsLeftBehind(effect)) return false;
  const auto clips = effect.object->Get<ClipPlayer>();
  if (!std::exchange(effect.hasDisappear, false) || !clips || !clips->Has(kGoes)) return true;
  clips->Play(kGoes);
  effect.end = now + clips->Length(kGoes);
  return false;
}

void BattleEffects::Rest() {
  for (auto& [uid, effect] : effects_) effect.way.Rest();
}

void BattleEffects::Place(float share) {
  EndOld();
  for (auto& [uid, effect] : effects_) {
    if (effect.points) ShowStacks(uid, effect);
    if (effect.moves) effect.object->SetLocalPosition(effect.way.At(share));
    const auto* host = effect.follows ? bodies_.Find(effect.entityId) : nullptr;
    if (!host || !host->object) continue;
    // It turns with its body.
    const bool isMirrored = host->object->angles.y != 0;
    if (std::exchange(effect.isMirrored, isMirrored) != isMirrored) {
      effect.offset.x = -effect.offset.x;
      effect.object->angles = {0, 180 - effect.object->angles.y, -effect.object->angles.z};
    }
    const Weak<Object> weapon = effect.isAtWeapon ? host->weapon.object() : Weak<Object>();
    if (weapon) effect.object->angles.z = isMirrored ? -weapon->angles.z : weapon->angles.z;
    const Vec2f offset = weapon ? host->weapon.Turn(effect.offset) : effect.offset;
    const Vec2f place = host->At(share) + offset;
    effect.object->SetLocalPosition(place);
    const IEntity* shooter = effect.isMuzzleEffect ? scene_.FindEntity(effect.entityId) : nullptr;
    if (shooter) effect.object->SetActive(!scene_.IsBeyondWall(*shooter, place));
  }
  PlaceLines(share);
  PlaceHits(share);
}

// ----- What builds up -----

// A weapon's energy, for example, which is only seen with one of the weapons that it is for.
void BattleEffects::ShowStacks(int uid, const Effect& effect) const {
  const IEntity* entity = scene_.FindEntity(effect.entityId);
  if (!entity || !entity->buffMgr) return;
  for (const auto& buff : entity->buffMgr->buffs()) {
    if (buff->artEffectUid() != uid) continue;
    effect.points->Show(buff->stackTimes(), buff->GetTotalStackTimes());
    const EffectUnitData* record = buff->curUnitData().behaviourArtEffect();
    const Avatar* avatar = entity->AsAvatar();
    const Weapon* weapon = avatar && avatar->weaponMgr ? avatar->weaponMgr->GetActiveWeapon() : nullptr;
    if (!record || !record->effectArtEffect_Call || !weapon || !weapon->weaponItemData()) return;
    const IntList kinds(record->effectArtEffect_Call->effectArtEffect_WeaponShowTypes);
    effect.object->SetActive(kinds.size() == 0 || kinds.Contains(weapon->weaponItemData()->weaponSubType));
    return;
  }
}

void BattleEffects::On(const MessageSent& event) {
  constexpr float kStay = 3, kDone = 0.3f;
  if (const auto shown = event.As<BattleMsg::ShowCameraEffect>()) atCamera_ = shown->effect;
  const auto told = event.As<BattleViewMsg::HitCountShow>();
  if (!told || told->entity != scene_.heroId) return;
  if (!hits_) hits_ = scene_.New("Common/Effect/Prefabs/BattleScenes/Effect_bulletCombo", {}).Get<StackPoints>();
  const int most = told->limit, count = told->hits > 0 ? told->hits : most;  // it begins anew after the last
  hits_->Show(count, most);
  hits_->GetObject().SetActive(true);
  hitsEnd_ = scene_.GetApp().clock.time + (count < most ? kStay : kDone);
}

void BattleEffects::PlaceHits(float share) {
  constexpr Vec2f kAbove{0, 1.45f};
  const auto* hero = bodies_.Find(scene_.heroId);
  if (!hits_ || !hits_->GetObject().ActiveSelf()) return;
  if (!hero || scene_.GetApp().clock.time > hitsEnd_) return hits_->GetObject().SetActive(false);
  hits_->GetObject().SetLocalPosition(hero->At(share) + kAbove);
}

// A line's template is one unit long, from its place to the right.
void BattleEffects::PlaceLines(float share) {
  constexpr Vec2f kChest{0, 0.4f};
  std::erase_if(lines_, [&](const Line& line) {
    const auto *from = bodies_.Find(line.fromId), *to = bodies_.Find(line.toId);
    if (line.object && from && to && line.end > scene_.GetApp().clock.time) {
      const Vec2f start = from->At(share), way = to->At(share) - start;
      line.object->SetLocalPosition(start + kChest);
      line.object->SetAngle(way.Angle());
      line.object->scale = {way.Length(), 1, 1};
      return false;
    }
    if (line.object) ResourceManager::Instance().DisposeObj(*line.object);
    return true;
  });
}
