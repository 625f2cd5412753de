#include "checks/score_check.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"
#include "config/tables/spell.h"

namespace {
// Skills of which the hero's page needn't know, from one id to another.
struct Meant {
  std::int32_t first, last;
  std::string_view reason;
};
constexpr Meant kNotScored[] = {
    {3101, 3299, "of monsters and modifiers"},
    {8800, 8899, "lasts for one survival"},
    {90000, 92999, "lasts for one expedition"},
};

// Whether the skill itself brings the buff: what waits for an event comes and goes.
bool RaisesForGood(const JsonValue& skill) {
  const auto isLasting = [](const JsonValue& buff) {
    const JsonValue& call = buff["behaviourAttributeModify_Call"];
    return buff["behaviourType"].Text() == "behaviourAttributeModify" &&
           call["behaviourAttributeModify_Time"].Int() == 0 && call["behaviourAttributeModify_Time_Excel"].IsNull();
  };
  const JsonValue& ability = skill["spellAbilityCall"];
  return !skill["spllIsPassive"].IsNull() &&
         (isLasting(ability["abilityBehaviourCall"]) ||
          std::ranges::any_of(ability["abilityBehaviourCall_Array"].Items(), isLasting));
}
}  // namespace

std::vector<std::string> CheckScores(const GameData& data) {
  std::vector<std::string> lines;
  ConfigManager tables(data.Tables());
  for (const SpellData& row : ConfigRows<SpellData>(tables.GetConfigDicByType(SpellData::kTable))) {
    const auto skill = data.Documents().find(row.json);
    const auto isMeant = [&](const Meant& meant) { return meant.first <= row.id && row.id <= meant.last; };
    if (!row.scoreAttr.empty() || skill == data.Documents().end() || std::ranges::any_of(kNotScored, isMeant)) continue;
    if (!RaisesForGood(skill->second)) continue;
    lines.push_back(Format("spell {0} scoreAttr: {1} raises a value for good, and the hero's page needs to know which",
                           row.id, row.json));
  }
  return lines;
}
