#pragma once
#include <optional>
#include <span>
#include <string>
#include <unordered_map>

#include "battle/events.h"
#include "battle/view/body_skin.h"
#include "battle/view/bullet_flight.h"
#include "battle/view/held_weapon.h"
#include "battle/view/hero_dress.h"
#include "battle/view/stage_scene.h"

class Avatar;
class BaseBullet;
class ClipPlayer;
class Hero;
class SpriteTrail;

// The bodies of a battle and what is in their hands. They come with events and glide between two logic frames.
//
// Bodies stand and move by their clips "stand" and "move"; other clips, such as "hit" and "attack", come with their
// events and then give way to these. A body without clips is a plain picture.
class BattleBodies {
 public:
  struct Body : Glide<Vec2f> {
    Weak<Object> object{};
    std::optional<BulletFlight> flight{};  // of bullets alone
    HeldWeapon weapon{};
    bool isDead = false;  // the hero lies there until it is revived
    bool isMonster = false, isBoss = false, isBarrier = false;
    bool isServant = false;  // a hero in another form, who holds no weapon
    Weak<ClipPlayer> clips{};
    BodySkin skin{};
    HeroDress dress{};
    DressPieces pieces{};
    Weak<SpriteTrail> trail{}, dodgeTrail{};
    double blinkEnd = 0, nextFlash = 0, nextFlinch = 0;
  };

  explicit BattleBodies(const StageScene& scene) : scene_(scene) {}

  const Body* Find(int entityId) const;  // null for those that have none
  const std::unordered_map<int, Body>& All() const { return bodies_; }
  void Move();              // after each logic frame
  void Place(float share);  // of the time to the next one that has passed
  void Dress(int heroId, const AvatarData& look);
  void ShowHit(int entityId);
  void WindUp(int entityId, float seconds);  // its edge glows: it is about to strike
  void Recoil(int entityId);                 // of the weapon in its hand

  void On(const EntitySpawned& event);
  void On(const EntityDied& event);
  void On(const BulletStopped& event);
  void On(const EntityRemoved& event);
  void On(const EntityPlaced& event);
  void On(const AnimationPlayed& event);
  void On(const AnimatorParameter& event);
  void On(const AnimationSpeed& event);
  void On(const BodyFlashed& event);
  void On(const LookChanged& event);
  void On(const WeaponShown& event);
  void On(const WeaponReloaded& event);
  void On(const MessageSent& event);

 private:
  Body* FindOwn(int entityId);
  Vec2f StartOfBullet(const IEntity& bullet);
  void Fly(Body& body, const BaseBullet& bullet);
  void Walk(Body& body, const IEntity& entity);
  void ShowStep(const Body& body, bool isHeard) const;
  void SetModel(Body& body, std::string_view path);
  void ShowTrail(Body& body, const LookChanged& event);
  void ShowDodge(Body& body, bool isOn);
  void ShowServant(Body& body, const IEntity& entity, const LookChanged& event);
  void BringForward(const Body& hero, float share) const;
  static void SeeThrough(const Body& barrier, const Body& hero);
  void ShowSeries(int heroId);
  static void Animate(const Body& body);
  static void SetSpeed(const Body& body, float speed);  // of its clips
  bool Flinches(Body& body) const;
  void Blink(Body& body, const Hero& hero);
  bool WillBeRevived(int entityId) const;
  static void Dispose(Body& body, float delay);
  static float Vanish(const Body& body);
  float Fall(Body& body, const Avatar& monster);  // answers the seconds that it takes

  const StageScene& scene_;
  std::unordered_map<int, Body> bodies_;  // by entity id
};
