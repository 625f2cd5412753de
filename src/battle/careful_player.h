#pragma once
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "base/vector.h"
#include "battle/inputs.h"
#include "battle/memory.h"

class Battle;
class Hero;
class IEntity;
class Room;
class RoomGame;
struct RoomCross;

// Plays as a careful beginner does, for tests, measurements and play scripts. Goes from room to room by the ways that
// monsters use, keeps the finger on the trigger until a weapon has charged, and its distance, leaves warned places,
// rolls out of blows, and uses its skills as soon as they are ready. On endless ground it runs from the crowd to what
// lies about. Knows the games of rooms, too.
class CarefulPlayer {
 public:
  explicit CarefulPlayer(const Battle& battle, int number = 0) : battle_(battle), number_(number) {}

  std::vector<BattleInput> Play();  // before each step

  // Directions, for who only walks.
  Vec2 WayTo(Vec2 goal, Vec2 place) const;
  Vec2 WayOn(Vec2 place);  // through the next door; to the middle of a room that is still closed

 private:
  struct Danger {
    Vec2 position, direction;  // a lane begins at its position, a circle has no direction
    Fixed length, width;
    int lastFrame;
  };

  void PlayGame(const RoomGame& game, Vec2 place, std::vector<BattleInput>& inputs);
  std::optional<Vec2> GoalOf(const RoomGame& game, Vec2 place);  // none where it leaves the player free
  void Watch();
  Fixed RiskAt(Vec2 place) const;
  Vec2 Way(Vec2 place);
  Vec2 FightingWay(Vec2 place, Vec2 foe);
  Vec2 OpenWay(Vec2 place);
  void CastSkill(const Hero& hero, std::vector<BattleInput>& inputs) const;
  const RoomCross* NextDoor(const Room& room) const;

  const Battle& battle_;
  const int number_;  // of the hero
  bool hasBegun_ = false;
  bool isCharged_ = false;  // a weapon that fires when it is released
  std::vector<Danger> dangers_;
  List<IEntity*> foes_;
  const IEntity* nearest_ = nullptr;  // of them
  int health_ = 0, lastHit_ = 0;      // of all foes; the frame in which it changed
  Vec2 last_;                         // step of a fight
  std::set<int> visited_;
  int room_ = 0;
  bool isLeaving_ = false;  // through the door that it has come to
  std::map<int, Vec2> stones_;
  int gameRoom_ = 0;  // what follows is about the game of this one
  std::size_t cell_ = 0;
  bool hasCalledWaves_ = false;
};
