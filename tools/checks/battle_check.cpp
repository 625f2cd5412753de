#include "checks/battle_check.h"

#include <algorithm>
#include <cstddef>
#include <stdexcept>

#include "base/state_graph.h"
#include "base/text.h"
#include "battle/assets.h"
#include "battle/data/enumerators.h"
#include "battle/data/param_modify.h"
#include "battle/data/records.h"
#include "battle/graph/actions.h"
#include "battle/map/path/a_star_path.h"
#include "checks/faults.h"
#include "config/tables/monsterspawn.h"
#include "config/tables/monsterspawnwave.h"
#include "config/tables/room.h"

namespace {
using File = GameData::File;

// --- Documents of weapons, skills and what they are made of

struct DocumentFolder {
  std::string_view name;
  const RecordInfo& record;
};
const DocumentFolder kFolders[] = {
    {"Common/UnitData/Weapon/", WeaponUnitData::kInfo},        {"Common/UnitData/Skill/", SkillUnitData::kInfo},
    {"Common/UnitData/Ability/", AbilityData::kInfo},          {"Common/UnitData/Effect/", EffectUnitData::kInfo},
    {"Common/UnitData/Behaviour/", BehaviourData::kInfo},      {"Common/UnitData/Barrier/", BarrierUnitData::kInfo},
    {"Common/UnitData/Surrounder/", SurrounderUnitData::kInfo}};

// Every frame, or forever: neither is meant.
constexpr std::string_view kNeverZero[] = {"weaponShotInterval",
                                           "weaponMagazineCapacity",
                                           "effectDamage_OccurrenceType_Repeat_Interval",
                                           "effectDamage_OccurrenceType_MaterializationRepeat_Interval",
                                           "behaviourIntervalListener_Interval",
                                           "laserBulletTriggerInterval"};
constexpr std::string_view kNeverBelowZero[] = {"Speed",  "Time",   "Interval", "Distance", "Radius",
                                                "Range",  "Size",   "Capacity", "Times",    "Number",
                                                "Energy", "Amount", "Limit",    "Cd",       "CD"};

class DocumentCheck {
 public:
  DocumentCheck(const GameData& data, const File& file, Faults& faults) : data_(data), file_(file), faults_(faults) {}

  void Check(const JsonValue& json, const RecordInfo& record) {
    for (const auto& [key, value] : json.Members()) {
      const int slot = record.FindKey(key);
      if (slot < 0) {
        std::vector<std::string_view> known;
        for (const FieldInfo& field : record.fields) known.push_back(field.key);
        faults_.AddAt(file_, '"' + key + '"', NoSuch("field", key, known));
      } else if (!value.IsNull()) {
        CheckField(record.fields[slot], value);
        if (slot == record.kindKey) CheckKind(key, value.Text());
      }
    }
    CheckShare(json);
    CheckModification(json, "behaviourParamModify_Type", "behaviourParamModify_Param");
    CheckModification(json, "behaviourPartModify_Parent", "behaviourPartModify_Param");
  }

 private:
  void Add(const FieldInfo& field, std::string_view what) {
    faults_.AddAt(file_, Format("\"{0}\"", field.key), Format("{0}: {1}", field.key, what));
  }
  void Need(const FieldInfo& field, std::string_view what, const JsonValue& value) {
    Add(field, Format("{0} is needed, not {1}", what, WriteJson(value)));
  }

  void CheckField(const FieldInfo& field, const JsonValue& value) {
    switch (field.type) {
      case FieldType::Int:
      case FieldType::Double:
      case FieldType::Float:
        return value.IsNumber() ? CheckNumber(field, value.Number()) : Need(field, "a number", value);
      case FieldType::Bool:
        return value.IsBool() ? void() : Need(field, "true or false", value);
      case FieldType::Record:
        return value.IsObject() ? Check(value, *field.record) : Need(field, "{...}", value);
      case FieldType::RecordList:
        if (!value.IsList()) return Need(field, "a list", value);
        for (const JsonValue& entry : value.Items()) Check(entry, *field.record);
        return;
      case FieldType::Json:
        return CheckHeld(value);
      case FieldType::JsonList:
        for (const JsonValue& entry : value.Items()) CheckHeld(entry);
        return;
      default:
        return value.IsText() ? CheckText(field, value.Text()) : Need(field, "a text", value);
    }
  }

  void CheckNumber(const FieldInfo& field, double number) {
    const auto isEnd = [&](std::string_view end) { return field.key.ends_with(end); };
    if (number == 0 && std::ranges::find(kNeverZero, field.key) != std::end(kNeverZero)) {
      Add(field, "0 is too little");
    } else if (number < 0 && !isEnd("RotateSpeed") && std::ranges::any_of(kNeverBelowZero, isEnd)) {
      Add(field, "it can't be below 0");
    } else if (field.most > 0 && number > field.most) {
      Add(field, Format("{0} is the most", field.most));
    }
  }

  void CheckText(const FieldInfo& field, std::string_view text) {
    if (field.type == FieldType::Meaning && !text.empty() && !IsEnumerator(field, text)) {
      faults_.Add(file_, Format("{0}: there is no \"{1}\"", field.key, text));
    }
    if (field.type == FieldType::Column && !text.empty()) {
      const bool isKnown = std::ranges::any_of(
          std::initializer_list<std::string_view>{"item", "spell"},
          [&](std::string_view table) { return bool(ConfigUtility::FindConfigInfo(table)->FindColumn(text)); });
      if (!isKnown) faults_.Add(file_, Format("{0}: neither item nor spell has a column \"{1}\"", field.key, text));
    }
    if (field.type != FieldType::Paths) return;
    for (const std::string_view path : Split(text, field.separator)) {
      if (path.empty() || data_.Documents().contains(path)) continue;
      faults_.AddAt(file_, path, Format("{0}: there is no document \"{1}\"", field.key, path));
    }
  }

  // Another field tells what kind of record it is, and so does its own type key.
  void CheckHeld(const JsonValue& value) {
    if (!value["effectType"].IsNull()) Check(value, EffectUnitData::kInfo);
    if (!value["behaviourType"].IsNull()) Check(value, BehaviourData::kInfo);
  }

  void CheckKind(std::string_view member, const std::string& kind) {
    const auto family = std::ranges::find(KindFamilies(), member, &KindFamily::member);
    if (kind.empty() || family == KindFamilies().end() || std::ranges::count(family->kinds, kind) > 0) return;
    faults_.Add(file_, NoSuch(member, kind, {family->kinds.begin(), family->kinds.end()}));
  }

  // Nobody has a chance of critical hits by himself, so a share of it is nothing.
  void CheckShare(const JsonValue& json) {
    constexpr std::string_view kShare = "behaviourAttributeModify_Type_AddRate";
    const bool isShare = !json[kShare].IsNull() || !json[Format("{0}_Excel", kShare)].IsNull();
    if (json["behaviourAttributeModify_Type_AtrType"].Text() != "AT_CRIT_RATE" || !isShare) return;
    faults_.AddAt(file_, "AT_CRIT_RATE", Format("{0}: AT_CRIT_RATE begins at 0, it needs an AddValue", kShare));
  }

  // A field that a buff changes by its name.
  void CheckModification(const JsonValue& json, std::string_view document, std::string_view names) {
    const std::string &kind = json[document].Text(), &path = json[names].Text();
    if (kind.empty() || FieldPath(kind, path).slot() >= 0) return;
    faults_.Add(file_, Format("{0}: a {1} has no field \"{2}\"", names, kind, path));
  }

  const GameData& data_;
  const File& file_;
  Faults& faults_;
};

void CheckDocuments(const GameData& data, Faults& faults) {
  for (const auto& [asset, json] : data.Documents()) {
    for (const DocumentFolder& folder : kFolders) {
      if (!asset.starts_with(folder.name)) continue;
      DocumentCheck(data, data.Files().find(asset)->second, faults).Check(json, folder.record);
    }
  }
}

// --- State graphs

// What the reader passes over in silence.
void CheckKeys(const GameData::File& file, const JsonValue& json, const std::vector<std::string_view>& known,
               Faults& faults) {
  for (const auto& [key, value] : json.Members()) {
    if (std::ranges::count(known, key) == 0) faults.AddAt(file, '"' + key + '"', NoSuch("key", key, known));
  }
}

void CheckGraphs(const GameData& data, const BattleAssets& assets, Faults& faults) {
  for (const auto& [path, text] : assets.graphs) {
    const File& file = data.Files().find(path)->second;
    const JsonValue& json = data.Documents().find(path)->second;
    CheckKeys(file, json, {"vars", "start", "any", "states"}, faults);
    for (const auto& [name, state] : json["states"].Members()) CheckKeys(file, state, {"do", "on"}, faults);
    try {
      const StateGraph graph(text, BattleGraphActions());
    } catch (const std::runtime_error& error) {
      bool isHead = true;
      for (const std::string_view line : Split(error.what(), '\n')) {
        if (!std::exchange(isHead, false)) faults.Add(file, line);
      }
    }
  }
}

// --- Rooms

class RoomCheck {
 public:
  RoomCheck(const File& file, const RoomAsset& room, Faults& faults) : file_(file), room_(room), faults_(faults) {
    std::vector<Box> closed = room.walls;
    closed.insert(closed.end(), room.low.begin(), room.low.end());
    closed.insert(closed.end(), room.noPath.begin(), room.noPath.end());
    ways_.ScanAStarMap(1, room.render, closed);
    ways_.InitWithSaveDatas(1);
  }

  void Check() {
    for (const DoorAsset& door : room_.doors) {
      const std::string name = Format("the door \"{0}\"", door.id);
      const auto blocks = [&](const Box& wall) { return wall.TouchesSegment(door.inside, door.point - door.inside); };
      if (std::ranges::any_of(room_.walls, blocks)) {
        AddDoor(door, "a wall stands in the way between its inside and its point");
      } else {
        CheckPlace(name, door.inside, file_, DoorWords(door));
      }
    }
    for (const std::string_view name : {"born", "stand"}) {  // at the others something stands
      const auto point = room_.points.find(name);
      if (point != room_.points.end()) CheckPlace(Quoted(name), point->second, file_, Quoted(name));
    }
  }

  void CheckSpawns(const File& file, const SpawnSetAsset& set) {
    for (const AssetMap<Vec2>* points : {&set.points, &set.patrol}) {
      for (const auto& [name, point] : *points)
        CheckPlace(Format("the point \"{0}\"", name), point, file, Quoted(name));
    }
  }

 private:
  // An id of two ways was written as one.
  std::string DoorWords(const DoorAsset& door) const {
    const std::string both = Format("\"IO{0}\"", std::string_view(door.id).substr(1));
    return file_.text.find(both) == std::string::npos ? Quoted(door.id) : both;
  }
  void AddDoor(const DoorAsset& door, std::string_view what) {
    faults_.AddAt(file_, DoorWords(door), Format("the door \"{0}\": {1}", door.id, what));
  }

  // Whether somebody can stand there, and reach the first door or where players start.
  void CheckPlace(std::string_view name, Vec2 place, const File& file, std::string_view words) {
    const auto born = room_.points.find("born");
    List<Vec2> way;
    std::string_view fault;
    if (!room_.render.Contains(Vec3{place})) {
      fault = "lies outside of the room";
    } else if (!ways_.IsNodeWalkable(place)) {
      fault = "lies in a wall or a low obstacle";
    } else if (born != room_.points.end() && !ways_.FindPath(place, born->second, way)) {
      fault = "can't be reached from where players start";
    }
    if (fault.empty()) return;
    const std::string room = &file == &file_ ? "" : " " + file_.path;
    faults_.AddAt(file, words, Format("{0} {1}{2}", name, fault, room));
  }

  const File& file_;
  const RoomAsset& room_;
  Faults& faults_;
  AStarPath ways_;
};

// The points at which the waves of a room appear, and those of their rounds.
void CheckWaves(ConfigManager& tables, const RoomData& room, const std::string& path, const SpawnSetAsset& set,
                Faults& faults) {
  const auto spawn =
      ConfigRows<MonsterspawnData>(tables.GetConfigDicByType(MonsterspawnData::kTable)).Find(room.monsterSpawn);
  if (!spawn) return;
  for (const std::string_view group : Split(spawn->monsterSpawnType, '|')) {
    for (const std::string_view id : Split(group, ',')) {
      const auto wave =
          ConfigRows<MonsterspawnwaveData>(tables.GetConfigDicByType(MonsterspawnwaveData::kTable)).Find(ToInt(id));
      if (!wave) continue;
      const auto tell = [&](std::string_view column, std::string_view point) {
        faults.Add(Format("monsterSpawnWave {0} {1}: there is no point \"{2}\" in {3}, which room {4} has", id, column,
                          point, path, room.id));
      };
      std::string_view info = wave->waveInfo;
      for (int before = 0; before < 2; ++before) NextPart(info, '|');
      for (const std::string_view point : Split(NextPart(info, '|'), ',')) {
        if (!set.points.contains(point)) tell("waveInfo", point);
      }
      for (const std::string_view round : Split(wave->patrolInfo, '|')) {
        for (const std::string_view point : Split(round, ',')) {
          if (!set.patrol.contains(point)) tell("patrolInfo", point);
        }
      }
    }
  }
}

void CheckRooms(const GameData& data, const BattleAssets& assets, Faults& faults) {
  std::map<std::string, std::set<std::string>> spawns;  // by room
  ConfigManager tables(data.Tables());
  for (const RoomData& row : ConfigRows<RoomData>(tables.GetConfigDicByType(RoomData::kTable))) {
    const std::string room = std::string(row.pathRoom).append(row.prefabRoomName);
    if (!assets.rooms.contains(room)) {
      if (!data.Has(room)) faults.Add(Format("room {0} prefabRoomName: there is no room \"{1}\"", row.id, room));
      continue;
    }
    for (const std::string_view land : Split(row.perfabDecorationName, '|')) {
      if (data.Has(std::string(row.pathDecoration).append(land))) continue;
      faults.Add(Format("room {0} perfabDecorationName: there is no land \"{1}\"", row.id, land));
    }
    std::set<std::string> sets;  // several doors share one
    for (std::string_view set : Split(row.perfabSpawnPoints, '|')) {
      NextPart(set, ',');
      sets.insert(std::string(row.pathSpawnPoints).append(set));
    }
    for (const std::string& path : sets) {
      if (const SpawnSetAsset* points = FindAsset(assets.spawnSets, path)) {
        spawns[room].insert(path);
        CheckWaves(tables, row, path, *points, faults);
      } else if (!data.Has(path)) {
        faults.Add(Format("room {0} perfabSpawnPoints: there are no spawn points \"{1}\"", row.id, path));
      }
    }
  }
  for (const auto& [path, room] : assets.rooms) {
    RoomCheck check(data.Files().find(path)->second, room, faults);
    check.Check();
    for (const std::string& set : spawns[path]) {
      check.CheckSpawns(data.Files().find(set)->second, assets.spawnSets.find(set)->second);
    }
  }
}
}  // namespace

std::string GatherBattleAssets(const GameData& data, std::vector<std::string>& faults) {
  Faults found;
  JsonValue::Object gathered;
  for (const auto& [asset, json] : data.Documents()) {
    if (!asset.starts_with("Common/")) continue;
    JsonValue::Object members = json.Members();
    std::erase_if(members, [](const auto& member) {
      return member.first == "template" || member.first == "clip" || member.first == "animator";
    });
    if (members.empty()) continue;
    JsonValue::Object one{{asset, std::move(members)}};
    try {
      BattleAssets().Read(WriteJson(JsonValue(one)));
      gathered.push_back(std::move(one.front()));
    } catch (const std::runtime_error& error) {
      std::string_view what = error.what();
      what.remove_prefix(std::min(what.size(), asset.size() + 2));  // "<asset>: "
      found.Add(data.Files().find(asset)->second, what);
    }
  }
  for (std::string& fault : found.Take()) faults.push_back(std::move(fault));
  return WriteJson(JsonValue(std::move(gathered)));
}

std::vector<std::string> CheckBattle(const GameData& data) {
  std::vector<std::string> lines;
  BattleAssets assets;
  assets.Read(GatherBattleAssets(data, lines));
  Faults faults;
  for (std::string& line : lines) faults.Add(std::move(line));
  CheckGraphs(data, assets, faults);
  CheckDocuments(data, faults);
  CheckRooms(data, assets, faults);
  return faults.Take();
}
