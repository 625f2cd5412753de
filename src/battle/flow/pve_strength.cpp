#include <algorithm>

#include "battle/battle.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/flow/pve_battle_logic.h"
#include "battle/mode/games/room_game.h"
#include "battle/mode/stage_strength.h"
#include "config/cells.h"
#include "config/tables/mapbuff.h"

namespace {
constexpr int kForMonsters = 1, kForHeroes = 2;  // type of buffs that only one side gets

void GiveMapBuffs(Avatar& avatar, int exceptType) {
  const BattleType type = avatar.battle.data.battleType;
  if (type == BattleType::BT_WARRIOR_PVE || type == BattleType::BT_GUIDE_PVE) return;
  const List<int> buffs = StrengthOf(avatar.battle).mapBuffs;
  if (buffs.empty()) return;
  List<int> spells;
  for (const int id : buffs) {
    const auto row = GetConfigDic<MapbuffData>().Find(id);
    if (row && row->type != exceptType) spells.push_back(row->spellId);
  }
  avatar.spellMgr->SetupOtherSpells(spells, false, false);
}

// "1,50,0&2,10,0&...": the group of that place.
std::string_view GroupOf(std::string_view cell, int place) { return CellList<std::string_view, '&'>(cell)[place]; }
}  // namespace

// A team of n meets the monsters of the n-th group.
std::pair<std::string, std::string> PveBattleLogic::GetMonsterAbility() {
  const StageStrength strength = StrengthOf(battle_);
  std::string fix(strength.monsterFix);
  const int players = battle_.setup.isTeam ? int(battle_.data.curPlayers.size()) : 1;
  const std::string_view more = players > 1 ? GroupOf(strength.coopFix, players - 1) : std::string_view();
  if (!fix.empty() && !more.empty()) fix += '&';
  return {std::string(strength.monsterAbility), fix.append(more)};
}

void PveBattleLogic::SetupMapBuffs(Hero& hero) { GiveMapBuffs(hero, kForMonsters); }

void PveBattleLogic::SetupMonsterMapBuffs(Avatar& monster) {
  GiveMapBuffs(monster, kForHeroes);
  if (const Monster* other = monster.AsMonster(); other && other->IsEndMonsterBoss()) boss_ = &monster;
  if (game_) game_->OnMonsterCreated(monster);
}

// "A,B|C,D": for damage that monsters take, then for damage that heroes take.
std::pair<int, int> PveBattleLogic::GetGrowthAbilityDatas(bool isDmg) {
  if (!growth_) {  // every hit asks
    growth_.emplace();
    const PairList pairs(StrengthOf(battle_).growth);
    for (int i = 0; i < 2; ++i) (*growth_)[i] = {pairs[i][0], pairs[i][1]};
  }
  return (*growth_)[isDmg ? 0 : 1];
}

// ----- The boss -----

// A team fights on meanwhile.
void PveBattleLogic::OnBossShowMsg(const RoomFlowMsg&) {
  battle_.counters.inShowBossTime = true;
  if (boss_) boss_->isUntouchable = !battle_.setup.isTeam;
}

// It has the health that earlier fights left it.
void PveBattleLogic::OnBossShowEndMsg(const RoomFlowMsg&) {
  battle_.counters.inShowBossTime = false;
  if (boss_) boss_->isUntouchable = false;
  const int health = battle_.data.worldBoss.hpPercent;
  if (boss_ && health < 1000) boss_->healthMgr->SetupHpByRate(std::max(health, 1));
}

int PveBattleLogic::BossHp() const {
  if (!boss_) return battle_.data.worldBoss.hpPercent;
  return boss_->IsDead() ? 0 : std::max(boss_->healthMgr->GetHpRate(), 0);
}
