#pragma once
#include <memory>
#include <optional>
#include <string_view>
#include <variant>

#include "battle/map/roomflow/spawn_monster_logic.h"
#include "battle/phase.h"

class Battle;
class Hero;
class Room;
class RoomGame;
struct BattleInput;
struct GamesData;

// The moves of a player in a game, as ids of InputKind::kMiniGame.
enum class GameMove { kStart = 1, kNextWave = 2 };

// What a game may do; it reads its row when it is made, and throws where that is no good.
struct TinyGameBase {
  bool IsReady(RoomGame&) { return true; }  // to run, asked in each frame
  void Begin(RoomGame&) {}
  void Frame(RoomGame&) {}
  void End(RoomGame&) {}
  void OnMove(RoomGame&, GameMove) {}
  void OnMonsterCreated(RoomGame&, Avatar&) {}
  void OnAvatarDead(RoomGame&, const Avatar&) {}
};

// Stones lie about; whoever walks over them gets points, and so do monsters that a state kills. Every so many bring a
// skill to help.
struct DanceStepGame : TinyGameBase {
  explicit DanceStepGame(RoomGame& game);
  void Begin(RoomGame& game);
  void Frame(RoomGame& game);
  void End(RoomGame& game);
  void OnAvatarDead(RoomGame& game, const Avatar& dead);

 private:
  struct Stone {
    int uid;
    Vec2 place;
  };
  struct DanceStepData {
    bool isReplaced = false;  // each stone that was taken, at once
    int createInterval = 0;   // frames, then all lie elsewhere
    int singleCreateCount = 0;
    int radius = 0;  // around the point
    int score = 0;
    Vec2 startPos;
    std::string_view path;
    int spellId = 0, needCount = 0;
    int startTime = 0;
    List<Stone> stones = {};
  };
  void CreatePropItems(RoomGame& game, DanceStepData& kind, int count) const;
  void ClearAllProps(RoomGame& game, DanceStepData& kind) const;
  void Take(RoomGame& game, DanceStepData& kind, Hero& hero);

  List<DanceStepData> kinds_;
  int getCount_ = 0;
};

// A way over a grid of cells is shown, and then to be walked. A wrong step is counted, and may lead back to the start.
struct SingleLineGame : TinyGameBase {
  explicit SingleLineGame(RoomGame& game);
  bool IsReady(RoomGame& game);
  void Begin(RoomGame& game);
  void Frame(RoomGame& game);
  void End(RoomGame& game);
  const List<int>& line() const { return line_; }  // cells in their order, counted column by column
  Vec2 CenterOf(int cell) const;

 private:
  void SetupLineState(Random& random);
  void ShowLineEffects(RoomGame& game);
  void CheckState(RoomGame& game);
  void SendBack(RoomGame& game, Hero& hero);
  int CellAt(Vec2 position) const;  // -1: beyond the grid

  Box start_, cells_;
  Vec2 end_;
  int width_ = 0, height_ = 0, turns_ = 0;
  int showInterval_ = 0;  // frames; 0: the way is shown once
  int markInterval_ = 0;  // frames from mark to mark
  bool leadsBack_ = false;
  std::string_view markPath_, walkedPath_, errorPath_;
  List<int> line_, walked_;
  List<int> shown_, marks_;  // effects: of the way, and of the hero's steps
  int nextMark_ = 0, markTime_ = 0, showTime_ = 0;
  bool isShown_ = false;
  int lastCell_ = -1;
};

// Figures that nobody can hit stand about, and move on from time to time.
struct BoarCollisionGame : TinyGameBase {
  explicit BoarCollisionGame(RoomGame& game);
  void Begin(RoomGame& game);
  void Frame(RoomGame& game);

 private:
  void CreateDestruct(RoomGame& game);

  int createCount_ = 0, createInterval_ = 0;  // frames; 0: they stay
  bool isRandom_ = false;                     // where they stand
  int monsterId_ = 0;
  CellList<std::string_view, ','> points_;
  int startTime_ = 0;
  List<Counted<Avatar>> figures_;
};

// A figure is to be guarded through waves of monsters. The player starts them, and may call the next one early.
struct NpcProtectGame : TinyGameBase {
  explicit NpcProtectGame(RoomGame& game);
  bool IsReady(RoomGame&) { return hasStarted_; }
  void Begin(RoomGame&) { state_ = SpawnState::kSpawn; }
  void Frame(RoomGame& game);
  void End(RoomGame&) { state_ = SpawnState::kNone; }
  void OnMove(RoomGame& game, GameMove move);
  void OnMonsterCreated(RoomGame& game, Avatar& monster);
  const Avatar* guardian() const { return guardian_.get(); }
  bool hasStarted() const { return hasStarted_; }
  int wave() const { return wave_; }  // from 0
  int maxWaveCount() const { return maxWaveCount_; }
  int FramesToNextWave(const Battle& battle) const;  // 0 but between two waves

 private:
  enum class SpawnState { kNone, kWait, kSpawn, kSpawning, kClear };
  void OnSpawnMonster(RoomGame& game);
  void OnSpawnEnd(RoomGame& game);

  int npcMonsterId_ = 0, maxWaveCount_ = 0;
  IntList pauses_, friends_;
  CellList<IntList> waves_;
  bool hasStarted_ = false;
  SpawnState state_ = SpawnState::kNone;
  int wave_ = 0, spawning_ = 0, endSpawnTime_ = 0;
  List<std::unique_ptr<SpawnMonsterLogic>> spawns_;
  Counted<Avatar> guardian_;
};

// The small game that a room holds besides its fight, from the moment when players enter until the room ends. It counts
// points, mistakes and waves; whether they are enough, the rules of the room say.
class RoomGame : public Owner {
 public:
  // Null where the room has none. One whose row is bad is left out, with a line in the log.
  static std::unique_ptr<RoomGame> Of(Battle& battle, Room& room);

  void Update();  // one logic frame
  void End();
  void OnInput(const BattleInput& input);
  void OnMonsterCreated(Avatar& monster);
  void OnAvatarDead(const Avatar& dead);

  // For screens and rules; null in a game of another kind.
  template <class Game>
  const Game* As() const {
    return std::get_if<Game>(&game_);
  }

  // For the games.
  RoomGame(Battle& battle, Room& room, const GamesData& row);
  Hero* player() const;  // null while nobody lives
  void AddScore(int score);
  int ShowMark(std::string_view path, Vec2 place, Fixed seconds = 0);  // answers the effect

  Battle& battle;
  Room& room;
  const GamesData& row;

 private:
  void LimitActions(bool isLimited);

  std::variant<std::monostate, DanceStepGame, SingleLineGame, BoarCollisionGame, NpcProtectGame> game_;
  Phase phase_ = Phase::kBegun;
};
