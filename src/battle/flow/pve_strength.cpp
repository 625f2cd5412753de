#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/hero.h"
#include "battle/flow/pve_battle_logic.h"
#include "config/cells.h"
#include "config/progress.h"
#include "config/tables/basictrial.h"
#include "config/tables/basictrialmonsterlv.h"
#include "config/tables/mapbuff.h"
#include "config/tables/trialmonsterability.h"

namespace {
// Of buffs that only one side gets.
constexpr int kForMonsters = 1, kForHeroes = 2;
constexpr int kOwnAbility = 1;  // a stage with strengths of its own; others follow the player's progress

std::string_view AbilityOf(MainLine bestRun) {
  const auto* row = RowOfProgress<BasictrialmonsterlvData>(bestRun);
  return row ? row->monsterAbility : std::string_view();
}
}  // namespace

std::pair<std::string, std::string> PveBattleLogic::GetMonsterAbility() {
  const auto trial = GetConfigDic<BasictrialData>().Find(battle_.setup.basicTrial);
  if (!trial) return {};
  for (const TrialmonsterabilityData& row : GetConfigDic<TrialmonsterabilityData>()) {
    if (row.groupId != trial->monsterArg || row.mapNum != battle_.data.battleMapId) continue;
    const std::string_view ability = row.type == kOwnAbility ? row.monsterAbility : AbilityOf(battle_.setup.bestRun);
    return {std::string(ability), std::string(row.stageMonsterFix)};
  }
  return {};
}

void PveBattleLogic::SetupMapBuffs(Hero& hero) {
  const BattleType type = battle_.data.battleType;
  if (type != BattleType::BT_WARRIOR_PVE && type != BattleType::BT_GUIDE_PVE) GiveMapBuffs(hero, kForMonsters);
}

void PveBattleLogic::SetupMonsterMapBuffs(Avatar& monster) { GiveMapBuffs(monster, kForHeroes); }

List<int> PveBattleLogic::MapBuffs() const {
  return {battle_.setup.mapBuffIds.begin(), battle_.setup.mapBuffIds.end()};
}

void PveBattleLogic::GiveMapBuffs(Avatar& avatar, int exceptType) {
  const List<int> buffs = MapBuffs();
  if (buffs.empty()) return;
  List<int> spells;
  for (const int id : buffs) {
    const auto row = GetConfigDic<MapbuffData>().Find(id);
    if (row && row->type != exceptType) spells.push_back(row->spellId);
  }
  avatar.spellMgr->SetupOtherSpells(spells, false, false);
}

std::string_view PveBattleLogic::Growth() const {
  const auto trial = GetConfigDic<BasictrialData>().Find(battle_.setup.basicTrial);
  if (!trial) Log::Error("Not found groupData");
  return trial ? trial->abilityMonsterParam : std::string_view();
}

// "A,B|C,D": for damage that monsters take, then for damage that heroes take.
std::pair<int, int> PveBattleLogic::GetGrowthAbilityDatas(bool isDmg) {
  if (!growth_) {  // every hit asks
    growth_.emplace();
    const PairList pairs(Growth());
    for (int i = 0; i < 2; ++i) (*growth_)[i] = {pairs[i][0], pairs[i][1]};
  }
  return (*growth_)[isDmg ? 0 : 1];
}
