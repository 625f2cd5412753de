#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/vector.h"
#include "config/enums/roomdir.h"

// What the simulation knows of bodies, effects and rooms: constant numbers, baked from the text of the game data when
// it is packed. The engine's templates are read from the same text, so both see the same sizes and points. All
// positions are relative to the body, effect or room.

template <class Asset>
using AssetMap = std::map<std::string, Asset, std::less<>>;

struct BodyAsset {
  Vec2 halfBox;           // of its bounding box
  Fixed size;             // radius
  AssetMap<Vec2> points;  // muzzles, hit points... at rest, facing right
  AssetMap<Fixed> clips;  // seconds of each animation
  std::string graph;      // behaviour of a monster
};

struct EffectAsset {
  AssetMap<Vec2> nodes;  // "BulletPos_1"...
  Vec2 halfBox;
};

struct PropAsset {
  Box box;
  int row = 0;
  int blood = 3;
  int by = 2;         // DestroyTrigger
  std::string sound;  // when it breaks
};

struct DoorAsset {
  std::string id;  // its letters tell the direction: "IL", "OU2"
  RoomDir dir{};
  bool isExit = false;
  Vec2 point;                // that meets the point of the other room's door
  std::vector<Box> plug;     // walls while nothing is joined, neither here nor at the other door in the same gap
  std::vector<Box> channel;  // walls while joined
  Box gate;                  // closable
  bool isGateOpen = true;
  std::vector<Box> area;  // where players are counted
  Vec2 inside;            // where they come in
  std::string graph;
};

// Ground that a game of the room divides into cells; only some of them may be walked.
struct RoadAsset {
  Box start;  // from where the way begins
  Vec2 end;
  Box cells;      // all of them together
  int wall = -1;  // the prop that stands in the way until the game begins
};

// Words on the floor, as a picture in the player's language.
struct FloorTextAsset {
  Vec2 place;
  std::string picture;  // "Picturelang|Goal"
};

struct RoomAsset {
  Box render;  // its extent
  Box camera;
  std::vector<Box> walls;   // stop everything
  std::vector<Box> low;     // stop avatars and paths, not bullets
  std::vector<Box> noPath;  // stop paths only
  std::vector<PropAsset> props;
  std::vector<DoorAsset> doors;  // in the order of the template
  AssetMap<Vec2> points;         // "born", "mapBuff", "secEvent"
  std::optional<RoadAsset> road;
  std::vector<FloorTextAsset> texts;
  std::string graph;
  std::string initGraph;  // started on entry by some modes
  std::string look;       // template that shows it; none: its boxes tell
};

struct SpawnSetAsset {
  AssetMap<Vec2> points;
  AssetMap<Vec2> patrol;
};

// What heroes pick up.
struct DropAsset {
  enum class Gives { kHealth, kAmmunition, kExperience, kEvent };
  Gives gives{};
  int value = 10;   // per mille of health or ammunition
  Fixed range = 2;  // from where it flies to a hero
  Fixed speed = 20;
  Fixed wait = 0;  // seconds after which it flies to him from anywhere; 0: never
  std::string sound;
};

struct BattleAssets {
  static constexpr std::string_view kPath = "Common/Battle/Assets";  // of the text that the packed data holds

  AssetMap<std::string> documents;  // texts of weapons, skills, effects...
  AssetMap<std::string> graphs;     // texts of state graphs
  AssetMap<BodyAsset> bodies;
  AssetMap<EffectAsset> effects;
  AssetMap<RoomAsset> rooms;
  AssetMap<SpawnSetAsset> spawnSets;
  AssetMap<DropAsset> drops;

  // Adds assets, {"Common/Rooms/Yard": {...}, ...}. What each is shows in its keys: "body", "effect", "render" (a
  // room), "spawn" (points), "drop", "states" (a graph); pictures and clips are passed over, all else is a document of
  // a unit. Throws std::runtime_error, saying where, for bad text.
  void Read(std::string_view json);
};

// The asset at a path, or null.
template <class Asset>
const Asset* FindAsset(const AssetMap<Asset>& assets, std::string_view path) {
  const auto found = assets.find(path);
  return found == assets.end() ? nullptr : &found->second;
}
