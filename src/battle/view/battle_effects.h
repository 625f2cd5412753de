#pragma once
#include <string>
#include <unordered_map>
#include <vector>

#include "battle/events.h"
#include "battle/view/glide.h"
#include "battle/view/stage_scene.h"
#include "engine/object.h"

class BattleBodies;
class StackPoints;

// Effects of a battle: on bodies, in their hands, in the scene, and lines from one body to another.
class BattleEffects {
 public:
  BattleEffects(const StageScene& scene, const BattleBodies& bodies) : scene_(scene), bodies_(bodies) {}

  void Rest();              // before the events of a logic frame: what they don't move stands still
  void Place(float share);  // of the time to the next logic frame that has passed; ends those whose time is over

  void On(const EffectShown& event);
  void On(const EffectMoved& event);
  void On(const EffectHidden& event);
  void On(const EffectRestarted& event);
  void On(const EffectAnimated& event);
  void On(const EffectsZoomed& event);
  void On(const MuzzleEffectsHidden& event);
  void On(const EffectsRemoved& event);
  void On(const WeaponShown& event) { On(EffectsRemoved{event.entityId, "SwitchWeaponDestroy"}); }
  void On(const LineShown& event);
  void On(const MessageSent& event);

 private:
  struct Effect {
    Weak<Object> object{};
    float seconds = 0;  // 0: until it is hidden
    double end = 0;     // game time
    int entityId = -1;  // on whom it is, and...
    int hostId = -1;    // who shows it, wherever that is
    bool follows = false;
    bool isAtWeapon = false;  // turns with it
    Vec2f offset{};           // ...where, from the feet
    bool moves = false;       // by itself...
    Glide<Vec2f> way{};       // ...here
    bool isMirrored = false;  // as the body that it follows
    std::string keyword{};
    bool isMuzzleEffect = false, hasDisappear = false;
    Weak<StackPoints> points{};  // of a buff that counts
    bool IsOf(int id) const { return entityId == id || hostId == id; }
  };
  struct Line {
    Weak<Object> object{};
    int fromId, toId;
    double end;
  };
  struct Zoom {  // of effects that are yet to come
    int entityId;
    std::string keyword;
    Vec2f by;
    int type, lastFrame;
  };

  template <class Condition>
  void End(Condition condition);
  void EndOld();
  bool IsLeftBehind(const Effect& effect) const;
  bool HasGone(Effect& effect) const;
  void PlaceLines(float share);
  void ShowStacks(int uid, const Effect& effect) const;
  void PlaceHits(float share);

  const StageScene& scene_;
  const BattleBodies& bodies_;
  std::unordered_map<int, Effect> effects_;  // by uid
  std::vector<Line> lines_;
  std::vector<Zoom> zooms_;
  int atCamera_ = -1;       // of an effect that comes next: it goes wherever the player looks
  Weak<StackPoints> hits_;  // of the hero, one after another
  double hitsEnd_ = 0;
};
