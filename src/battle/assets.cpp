#include "battle/assets.h"

#include <algorithm>
#include <initializer_list>
#include <stdexcept>

#include "base/json.h"
#include "base/text.h"

namespace {
using Keys = std::initializer_list<std::string_view>;

// A misspelt key would be passed over in silence, and its author would search for long.
void CheckKeys(const JsonValue& json, const Keys& known) {
  for (const auto& [key, value] : json.Members()) {
    if (std::ranges::find(known, key) == known.end()) throw std::runtime_error(Format("there is no \"{0}\" here", key));
  }
}

void CheckNumbers(const JsonValue& json, std::size_t count, std::string_view form) {
  if (json.Items().size() == count && std::ranges::all_of(json.Items(), &JsonValue::IsNumber)) return;
  throw std::runtime_error(Format("{0} is needed, not {1}", form, WriteJson(json)));
}

Vec2 ReadPoint(const JsonValue& json) {
  CheckNumbers(json, 2, "[x, y]");
  return {Fixed(json[0].Number()), Fixed(json[1].Number())};
}

Box ReadBox(const JsonValue& json) {
  CheckNumbers(json, 4, "[x, y, width, height]");
  const Vec2 size{Fixed(json[2].Number()), Fixed(json[3].Number())};
  if (size.x <= 0 || size.y <= 0) throw std::runtime_error(Format("the box {0} is empty", WriteJson(json)));
  return Box::Around(Vec2{Fixed(json[0].Number()), Fixed(json[1].Number())}, size);
}

std::vector<Box> ReadBoxes(const JsonValue& json) {
  std::vector<Box> boxes;
  for (const JsonValue& box : json.Items()) boxes.push_back(ReadBox(box));
  return boxes;
}

AssetMap<Vec2> ReadPoints(const JsonValue& json) {
  AssetMap<Vec2> points;
  for (const auto& [name, point] : json.Members()) points[name] = ReadPoint(point);
  return points;
}

BodyAsset ReadBody(const JsonValue& json) {
  CheckKeys(json, {"box", "size", "points", "clips", "graph"});
  BodyAsset body;
  body.halfBox = ReadPoint(json["box"]) * kHalf;
  body.size = Fixed(json["size"].Number(0.5));
  if (body.size <= 0) throw std::runtime_error(Format("the \"size\" {0} is too little", WriteJson(json["size"])));
  body.points = ReadPoints(json["points"]);
  for (const auto& [name, seconds] : json["clips"].Members()) body.clips[name] = Fixed(seconds.Number());
  body.graph = json["graph"].Text();
  return body;
}

EffectAsset ReadEffect(const JsonValue& json) {
  CheckKeys(json, {"box", "nodes"});
  EffectAsset effect;
  if (!json["box"].IsNull()) effect.halfBox = ReadPoint(json["box"]) * kHalf;
  effect.nodes = ReadPoints(json["nodes"]);
  return effect;
}

PropAsset ReadProp(const JsonValue& json) {
  CheckKeys(json, {"box", "row", "blood", "by", "sound"});
  constexpr std::string_view kBreakers[] = {"Actor", "Bullet", "Both"};
  const JsonValue& by = json["by"];
  const auto breaker = std::ranges::find(kBreakers, by.IsNull() ? "Both" : std::string_view(by.Text()));
  if (breaker == std::end(kBreakers)) throw std::runtime_error(Format("nothing breaks by \"{0}\"", by.Text()));
  PropAsset prop;
  prop.box = ReadBox(json["box"]);
  prop.row = int(json["row"].Int());
  prop.blood = int(json["blood"].Int(prop.blood));
  prop.by = int(breaker - std::begin(kBreakers));
  prop.sound = json["sound"].Text();
  return prop;
}

// "IU", "OL2": an entry or exit, and its side.
RoomDir DirOf(std::string_view doorId) {
  if (doorId.find('U') != doorId.npos) return RoomDir::Up;
  if (doorId.find('D') != doorId.npos) return RoomDir::Down;
  if (doorId.find('R') != doorId.npos) return RoomDir::Right;
  return RoomDir::Left;
}

// "IOL" is both the entry "IL" and the exit "OL", in the same gap of the wall.
void ReadDoor(const JsonValue& json, std::vector<DoorAsset>& doors) {
  CheckKeys(json, {"id", "point", "plug", "channel", "gate", "open", "area", "inside", "graph"});
  DoorAsset door;
  const std::string_view id = json["id"].Text();
  const std::size_t side = id.find_first_not_of("IO");
  if (side == 0 || side == id.npos) {
    throw std::runtime_error(Format("the door \"{0}\" is neither an entry, I, nor an exit, O", id));
  }
  door.dir = DirOf(id);
  door.point = ReadPoint(json["point"]);
  door.plug = ReadBoxes(json["plug"]);
  door.channel = ReadBoxes(json["channel"]);
  if (!json["gate"].IsNull()) door.gate = ReadBox(json["gate"]);
  door.isGateOpen = json["gate"].IsNull() || json["open"].Bool(true);
  door.area = ReadBoxes(json["area"]);
  door.inside = json["inside"].IsNull() ? door.point : ReadPoint(json["inside"]);
  door.graph = json["graph"].Text();
  for (const char way : id.substr(0, side)) {
    door.id = way + std::string(id.substr(side));
    door.isExit = way == 'O';
    doors.push_back(door);
  }
}

RoadAsset ReadRoad(const JsonValue& json, std::size_t props) {
  CheckKeys(json, {"start", "end", "cells", "wall"});
  RoadAsset road;
  road.start = ReadBox(json["start"]);
  road.end = ReadPoint(json["end"]);
  road.cells = ReadBox(json["cells"]);
  road.wall = int(json["wall"].Int(road.wall));
  if (road.wall >= int(props)) throw std::runtime_error(Format("the road's wall {0} is no prop", road.wall));
  return road;
}

RoomAsset ReadRoom(const JsonValue& json) {
  CheckKeys(json, {"id", "render", "camera", "walls", "low", "noPath", "props", "doors", "points", "road", "graph",
                   "initGraph", "look", "texts"});
  RoomAsset room;
  room.render = ReadBox(json["render"]);
  room.camera = json["camera"].IsNull() ? room.render : ReadBox(json["camera"]);
  room.walls = ReadBoxes(json["walls"]);
  room.low = ReadBoxes(json["low"]);
  room.noPath = ReadBoxes(json["noPath"]);
  for (const JsonValue& prop : json["props"].Items()) room.props.push_back(ReadProp(prop));
  for (const JsonValue& door : json["doors"].Items()) ReadDoor(door, room.doors);
  room.points = ReadPoints(json["points"]);
  if (!json["road"].IsNull()) room.road = ReadRoad(json["road"], room.props.size());
  for (const JsonValue& text : json["texts"].Items()) {
    CheckKeys(text, {"at", "picture"});
    room.texts.push_back({ReadPoint(text["at"]), text["picture"].Text()});
  }
  room.graph = json["graph"].Text();
  room.initGraph = json["initGraph"].Text();
  room.look = json["look"].Text();
  return room;
}

SpawnSetAsset ReadSpawnSet(const JsonValue& json) {
  CheckKeys(json, {"spawn", "patrol"});
  return {.points = ReadPoints(json["spawn"]), .patrol = ReadPoints(json["patrol"])};
}

DropAsset ReadDrop(const JsonValue& json) {
  CheckKeys(json, {"gives", "value", "range", "speed", "wait", "sound"});
  constexpr std::string_view kGives[] = {"health", "ammunition", "experience", "event"};
  const std::string_view gives = json["gives"].Text();
  const auto found = std::find(std::begin(kGives), std::end(kGives), gives);
  if (found == std::end(kGives)) {
    throw std::runtime_error(Format("a drop gives health, ammunition, experience or an event, not \"{0}\"", gives));
  }
  DropAsset drop;
  drop.gives = DropAsset::Gives(found - kGives);
  drop.value = int(json["value"].Int(drop.value));
  drop.range = Fixed(json["range"].Number(drop.range.ToDouble()));
  drop.speed = Fixed(json["speed"].Number(drop.speed.ToDouble()));
  drop.wait = Fixed(json["wait"].Number());
  drop.sound = json["sound"].Text();
  return drop;
}

void ReadAsset(BattleAssets& assets, const std::string& path, const JsonValue& json) {
  const auto has = [&json](std::string_view key) { return !json[key].IsNull(); };
  if (has("body")) {
    assets.bodies[path] = ReadBody(json["body"]);
  } else if (has("effect")) {
    assets.effects[path] = ReadEffect(json["effect"]);
  } else if (has("render")) {
    assets.rooms[path] = ReadRoom(json);
  } else if (has("spawn")) {
    assets.spawnSets[path] = ReadSpawnSet(json);
  } else if (has("drop")) {
    assets.drops[path] = ReadDrop(json["drop"]);
  } else if (has("states")) {
    assets.graphs[path] = WriteJson(json);
  } else if (!has("template") && !has("clip") && !has("animator")) {
    assets.documents[path] = WriteJson(json);
  }
}
}  // namespace

void BattleAssets::Read(std::string_view text) {
  JsonValue pack;
  std::string faults;
  if (!ReadJson(text, pack, &faults)) throw std::runtime_error("Battle assets are no JSON: " + faults);
  for (const auto& [path, json] : pack.Members()) {
    try {
      ReadAsset(*this, path, json);
    } catch (const std::runtime_error& error) {
      throw std::runtime_error(Format("{0}: {1}", path, error.what()));
    }
  }
}
