#pragma once
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

class App;
class Room;
struct MapData;

// How places look: what their ground is made of and what grows there, their walls, what lies around them, and what
// moves in the air. A land is a document of Common/Lands; data/README.md tells how one is made. Pictures are named as
// in tables, "World|fern", and one that stands twice in a list comes twice as often.
using Pictures = std::vector<std::string>;

struct Growth {
  Pictures of;
  float perUnit = 0;      // of the area
  float larger = 0;       // some are, by up to so many units
  bool inClumps = false;  // two to four of a kind
};
JSON_FIELDS(Growth, of, perUnit, larger, inClumps)

struct Ground {
  std::string picture;
  bool isTiled = false;  // otherwise one colour
  std::vector<Growth> growth;
};
JSON_FIELDS(Ground, picture, isTiled, growth)

// The front is as high as its picture, and the top hides a part of that height behind it. One without a front is water.
struct BlockLook {
  std::string top, front;
};
JSON_FIELDS(BlockLook, top, front)

// What is seen beyond the walls.
struct Surroundings {
  Ground ground;       // none: the walls go on and on
  float wall = 0;      // how broad they are where a ground lies behind them
  Pictures onWall;     // along their tops
  Pictures edge;       // lines around them, the outermost first
  std::string foot;    // of the walls, where they stand before the player
  Pictures things;     // wherever they hide no floor
  std::string colour;  // of the things
};
JSON_FIELDS(Surroundings, ground, wall, onWall, edge, foot, things, colour)

struct Weather {
  Pictures of;
  int count = 0;             // on a screen
  float across = 0, up = 0;  // units a second
  float sway = 0;            // units to each side
};
JSON_FIELDS(Weather, of, count, across, up, sway)

struct Land {
  Ground ground;
  Pictures verge;  // thicker along walls
  BlockLook wall, pillar, low;
  std::vector<std::string> shores;           // colours around low water, the outermost first, the last its own
  std::string bank;                          // or the rim of a basin
  Growth waves;                              // on low water
  Growth glints;                             // come and go on all water
  Pictures hanging;                          // on walls that face the player
  std::string shine;                         // what each of these lights
  std::string way, track;                    // from room to room, and on from there; none: nothing is trodden
  std::string middle;                        // of a room with space for it
  std::map<std::string, std::string> props;  // what stands here in place of the usual picture
  Surroundings around;
  Weather weather;
  std::string light = "#ffffff";  // falls on all of it, but not on bodies
};
JSON_FIELDS(Land, ground, verge, wall, pillar, low, shores, bank, waves, glints, hanging, shine, way, track, middle,
            props, around, weather, light)

constexpr std::string_view kMeadow = "Common/Lands/Meadow";  // where nothing else is named

Land LoadLand(App& app, std::string_view path);

// The room's row names its decoration. A map lies in the land of its first room, for battles that have none themselves.
std::string LandOf(const Room& room);
std::string LandOf(const MapData& map);
