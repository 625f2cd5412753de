#pragma once
#include <string>
#include <unordered_map>

#include "battle/events.h"
#include "battle/view/hero_dress.h"
#include "engine/component.h"

class Battle;
class ClipPlayer;
class EnemyHpBar;
class IEntity;
class SceneCamera;

// A battle as it is seen and heard: rooms, bodies, effects and sounds. Show() follows what happened in a logic frame;
// between two of them Place() moves the bodies on, so that they glide though the battle goes in steps. The stage reads
// the battle and never changes it, and it shows the past: a body arrives where it is when the next step is due.
//
// Bodies stand and move by their clips "stand" and "move"; other clips, such as "hit" and "attack", come with their
// events and then give way to these. A body without clips is a plain picture.
class BattleStage final : public Component {
 public:
  Weak<SceneCamera> camera;  // follows the hero

  void Follow(const Battle& battle, int heroId);  // begins with the rooms; bodies come with their events
  void Show(const BattleEvents& events);
  void Place(float share);  // of the time to the next logic frame that has passed
  void Dress(int heroId, std::span<const std::int32_t> dresses);  // he has changed his clothes

  Vec2f ScreenToWorld(Vec2f screen) const;  // for aiming: the kicks of the camera don't move it

  void OnDestroy() override;

 private:
  struct Body {
    Weak<Object> object{};
    Vec2f from{}, to{};
    bool isPointed = false;  // bullets turn towards where they fly; others only face left or right
    bool isNew = false;      // a bullet that has yet to leave the gun
    bool isDead = false;     // the hero lies there until it is revived
    Weak<ClipPlayer> clips{};
    HeroDress dress{};
    DressPieces pieces{};
    Weak<Object> weapon{};   // in its hand
    Weak<EnemyHpBar> bar{};  // from the first hit on
    Vec2f barPlace{};        // from the feet
  };
  struct Effect {
    Weak<Object> object{};
    float seconds = 0;  // 0: until it is hidden
    double end = 0;     // game time
    int entityId = -1;  // on whom it is, and...
    bool follows = false;
    bool isAtWeapon = false;  // turns with it
    Vec2f offset{};           // ...where, from the feet
    bool isMirrored = false;  // as the body that it follows
    std::string keyword{};
    bool isMuzzleEffect = false;
  };

  // One for each event that is shown here.
  void On(const EntitySpawned& event);
  void On(const EntityDied& event);
  void On(const EntityRemoved& event);
  void On(const EntityPlaced& event);
  void On(const AnimationPlayed& event);
  void On(const AnimationSpeed& event);
  void On(const LookChanged& event);
  void On(const WeaponShown& event);
  void On(const ValueChanged& event);
  void On(const NumberShown& event);
  void On(const EffectShown& event);
  void On(const EffectMoved& event);
  void On(const EffectHidden& event);
  void On(const EffectRestarted& event);
  void On(const MuzzleEffectsHidden& event);
  void On(const EffectsRemoved& event);
  void On(const SoundPlayed& event);
  void On(const MusicChanged& event);
  void On(const DoorChanged& event);
  void On(const PropBroken& event);
  void On(const PropShaken& event);
  template <class Other>
  void On(const Other&) {}

  Body* FindBody(int entityId);  // null for those that have none
  Weak<Object> RoomPart(int roomId, std::string_view name) const;
  Object& NewObject(std::string_view path, Vec3f place);
  Vec2f StartOfBullet(const IEntity& bullet);
  static Vec2f TurnWithWeapon(const Body& body, Vec2f point);
  void MoveBodies();
  void SetModel(Body& body, std::string_view path);
  static void Animate(const Body& body);
  static void Dispose(Body& body, float delay);
  void Fall(const Body& body);
  void ShowHit(int entityId);
  void Flash(const Body& body);
  void PlaceEffects(float share);
  template <class Condition>
  void EndEffects(Condition condition);
  Vec2f PlaceOf(const Body& body, float share) const { return Mix(body.from, body.to, share); }

  const Battle* battle_ = nullptr;
  int heroId_ = -1;
  Vec2f kick_;                               // of the camera, from the hero; soon over
  std::unordered_map<int, Body> bodies_;     // by entity id
  std::unordered_map<int, Effect> effects_;  // by uid
};
