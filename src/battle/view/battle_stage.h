#pragma once
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "battle/view/action_signs.h"
#include "battle/view/aim_range.h"
#include "battle/view/battle_bodies.h"
#include "battle/view/battle_effects.h"
#include "battle/view/battle_numbers.h"
#include "battle/view/camera_follow.h"
#include "battle/view/ground_warnings.h"
#include "battle/view/loot.h"
#include "battle/view/stage_scene.h"
#include "battle/view/water_mirror.h"
#include "engine/component.h"

class SoundSource;

// A battle as it is seen and heard. Show() follows what happened in a logic frame; between two of them Place() moves
// everything on, so that it glides though the battle goes in steps. The stage reads the battle and never changes it,
// and it shows the past: a body arrives where it is when the next step is due.
//
// The work is done by its parts. An event goes to each that has an On() for it, in the order in which they stand here.
class BattleStage final : public Component {
 public:
  Weak<SceneCamera> camera;  // follows the hero

  void Follow(const Battle& battle, int heroId);  // begins with the rooms; bodies come with their events
  void Show(const BattleEvents& events);
  void Place(float share);  // of the time to the next logic frame that has passed
  void Dress(int heroId, const AvatarData& look) { bodies_.Dress(heroId, look); }
  void ShowAim(const std::optional<Aim>& aim);  // of the hero; every frame while there is one

  // What the boss of this battle leaves, or the strongest of its last room; it falls once. OnLoot: who hears of all
  // that the hero fetches.
  std::vector<LootItem> bossLoot;
  void ThrowLoot(const std::vector<LootItem>& items);  // around the hero
  void FetchLoot() { loot_.FetchAll(); }
  std::optional<Vec2f> HeroPlace() const;  // where it is seen
  void ShowAtHero(std::string_view effect, float seconds) const;
  void ShowSuits() const;  // at the feet of the heroes who wear them
  void OnLoot(std::function<void(const LootItem&)> collected) { loot_.onCollected = std::move(collected); }

  Vec2f ScreenToWorld(Vec2f screen) const { return view_.ScreenToWorld(*camera, screen); }  // for aiming

  void OnDestroy() override;

 private:
  // What no part of its own shows.
  void On(const NumberShown& event);
  void On(const EntitySpawned& event);
  void On(const EffectShown& event);
  void On(const EntityRemoved& event);
  void On(const EntityDied& event);
  void On(const CameraShaken& event);
  void On(const CameraChanged& event);
  void On(const SoundPlayed& event);
  void On(const MusicChanged& event);
  void On(const RoomAdded& event);
  void On(const RoomRemoved& event);
  void On(const DoorChanged& event);
  void On(const PropBroken& event);
  void ThrowPiece(const Object& prop, const Sprite& sprite);
  void On(const PropShaken& event);
  void On(const MessageSent& event);

  void HearBeam(const BaseBullet& beam);
  void HoldBeams();  // while the battle is paused
  int WatchedHero() const;
  void BuildRooms();
  Routine DropBossLoot(Vec2f place);
  Weak<Object> RoomPart(int roomId, std::string_view name) const;

  StageScene scene_;
  BattleBodies bodies_{scene_};
  BattleEffects effects_{scene_, bodies_};
  GroundWarnings warnings_{scene_, bodies_};
  BattleNumbers numbers_{scene_, bodies_};
  AimRange aim_{scene_};
  ActionSigns signs_{scene_};
  Loot loot_{scene_};
  CameraFollow view_;
  WaterMirror mirror_{scene_};
  struct BeamSound {
    std::string path;
    SoundSource* source = nullptr;
  };
  std::map<int, BeamSound> beams_;  // that are heard, by their entities
  bool areBeamsHeld_ = false;
  int shooterId_ = -1;  // the last monster that was heard to shoot
  int eliteId_ = -1;    // the strongest of an end room without a boss
  Weak<Object> rooms_;
  Weak<Object> ownSign_;  // of a team
  Color background_;      // of the camera, before a room gives it its light
};
