#include "checks/unused_kinds.h"

#include <algorithm>
#include <set>
#include <span>

#include "base/json.h"
#include "base/text.h"
#include "battle/data/records.h"
#include "config/tables/monster.h"
#include "config/tables/monsterspawn.h"

namespace {
// Kinds that make no sense in this game, each with its reason.
struct LeftOut {
  std::string_view kind, reason;
};
constexpr LeftOut kLeftOut[] = {
    {"effectPenetration", "does nothing: bullets count by a rule of their own what they pass through"},
    {"behaviourShieldHp",
     "only weapons whose damage is of an element get more out of it, and guns here wear down all shields alike"},
    {"fighter", "fights as a plain monster does: nobody could tell one from the other"},
};

// By number, from 1.
constexpr std::string_view kMonsters[] = {"monster", "solidTrap", "trap", "summon", "solidSummon", "fighter"};
constexpr std::string_view kGoals[] = {"clear",     "waves", "count",      "holdOut",
                                       "beatThese", "guard", "beatSoMany", "escort"};

// Records and fields that give shots and blows their shape.
constexpr std::string_view kShapes[] = {"abilityBulletSingleShot",
                                        "abilityBulletPosition",
                                        "abilityBulletCircleData",
                                        "effectDamage_OccurrenceType_MaterializationSingle_Shape_Circle",
                                        "effectDamage_OccurrenceType_MaterializationSingle_Shape_Rectangle",
                                        "effectDamage_OccurrenceType_MaterializationSingle_Shape_Sector",
                                        "effectDamage_OccurrenceType_MaterializationSingle_DiffusionTime",
                                        "effectDamage_MaterialDmg_MultiPoint"};

using Names = std::set<std::string_view>;

void CollectKinds(const JsonValue& json, std::string_view member, Names& used) {
  for (const JsonValue& item : json.Items()) CollectKinds(item, member, used);
  for (const auto& [name, value] : json.Members()) {
    if (name == member) used.insert(value.Text());
    CollectKinds(value, member, used);
  }
}

void CollectMembers(const JsonValue& json, Names& used) {
  for (const JsonValue& item : json.Items()) CollectMembers(item, used);
  for (const auto& [name, value] : json.Members()) {
    used.insert(name);
    CollectMembers(value, used);
  }
}

void Add(Names& used, std::span<const std::string_view> names, int number) {
  if (number >= 1 && number <= int(names.size())) used.insert(names[number - 1]);
}

std::string Line(std::string_view family, std::span<const std::string_view> kinds, const Names& used) {
  std::string line;
  for (const std::string_view kind : kinds) {
    if (!used.contains(kind) && std::ranges::find(kLeftOut, kind, &LeftOut::kind) == std::end(kLeftOut)) {
      line.append(" ").append(kind);
    }
  }
  return line.empty() ? "" : std::string(family) + ":" + line;
}
}  // namespace

std::vector<std::string> UnusedKinds(const GameData& data) {
  std::vector<std::string> lines;
  for (const KindFamily& family : KindFamilies()) {
    Names used;
    for (const auto& [asset, json] : data.Documents()) CollectKinds(json, family.member, used);
    lines.push_back(Line(family.member, family.kinds, used));
  }

  Names members;
  for (const auto& [asset, json] : data.Documents()) CollectMembers(json, members);
  lines.push_back(Line("shape of an attack", kShapes, members));

  ConfigManager tables(data.Tables());
  Names monsters, goals;
  for (const MonsterData& row : ConfigRows<MonsterData>(tables.GetConfigDicByType(MonsterData::kTable))) {
    Add(monsters, kMonsters, row.type);
  }
  for (const auto& row : ConfigRows<MonsterspawnData>(tables.GetConfigDicByType(MonsterspawnData::kTable))) {
    for (std::string_view goal : Split(row.endRoomType, '&')) Add(goals, kGoals, ToInt(NextPart(goal, '|')));
    if (row.endRoomType.empty()) Add(goals, kGoals, 1);
  }
  lines.push_back(Line("type of monster", kMonsters, monsters));
  lines.push_back(Line("endRoomType of monsterSpawn", kGoals, goals));
  std::erase(lines, "");
  return lines;
}
