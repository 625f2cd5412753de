/*
 * Runs a survive battle on one field of collisions and paths that moves along with the hero, keeps
 * its time and decides its end. In each Frame the spawn logic acts first, then the field follows,
 * then the events go on, and last the monsters are counted for the verdict. Choices arrive through
 * OnInput and are kept by events_, from which both the shown buffs and the spells of a hero are
 * built. Begin sets the frame from which the time is counted.
 */
#include "battle/mode/survive/survive_rogue_battle_logic.h"

#include <algorithm>
#include <stdexcept>

#include "base/guard.h"
#include "battle/battle.h"
#include "battle/data/build/build_spells.h"
#include "battle/data/build/run_buffs.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/path/a_star_path.h"
#include "battle/weapon/weapon.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/survivebuffbasic.h"
#include "config/tables/surviveroguesub.h"

namespace {
constexpr int kField = 0;            // its number among the rooms
constexpr int kFieldBorder = 10;     // of the field beyond the farthest monsters
constexpr Fixed kTouchRange2 = 120;  // from the hero, squared: farther away nobody touches anybody

int FieldSide() { return IntList(Arg(SurviveRogueArg::kMonsterRecall))[0] + kFieldBorder; }

using BuildRules::SpellOf;

// Gives 0 for a buff without a row; SetupOtherSpells strikes zeros out of the hero's list.
int SpellOfChoice(int buffId) {
  const auto row = ConfigUtility::GetSurvivebuffbasicData(buffId);
  return row ? row->spellId : 0;
}
}  // namespace

// Takes the first matching row. The constructor below calls it, so a battle with an unknown run
// fails there with the exception.
const SurviveroguesubData& GetSurviveroguesubData(int groupId, int grade) {
  for (const SurviveroguesubData& row : GetConfigDic<SurviveroguesubData>()) {
    if (row.groupId == groupId && row.grade == grade) return row;
  }
  throw std::runtime_error("There is no such survive run.");
}

// events_ and spawns_ keep references to the battle and the stage row, and spawns_ also to
// actions_, so these must live as long as they do.
SurviveRogueBattleLogic::SurviveRogueBattleLogic(Battle& battle)
    : PveBattleLogic(battle),
      stage_(GetSurviveroguesubData(battle.data.trialTplId, battle.data.trialGradeId)),
      events_(battle, stage_),
      actions_(battle, events_),
      spawns_(battle, actions_, stage_) {}

// ----- Ground without end -----

void SurviveRogueBattleLogic::LoadMapResources() {
  battle_.collisions->SetApproState(true);
  // The room is set up once around the origin; PlaceField works on it under the same number and so
  // comes last.
  battle_.collisions->AutoSetupSplitDatas(kField, Box::Around({}, {FieldSide(), FieldSide(), 0}));
  battle_.collisions->UpdateRoomWallBounds(kField);
  PlaceField({});
}

void SurviveRogueBattleLogic::LoadHeroRes() {
  // Only the first player gets a hero.
  const auto& players = battle_.data.curPlayers;
  if (players.empty() || !CreateHeroInstance(players[0], {})) throw std::runtime_error("A player has no hero.");
}

// Contacts are searched, and ways found, on a field around the hero, which moves when he nears its border.
void SurviveRogueBattleLogic::FollowHero(const Hero& hero) {
  // A quarter of the side, tested on each axis by itself. With a side of 40 the field moves once
  // he is more than 10 from its center, while nearly 10 are left to the border.
  const Fixed reach = Fixed(FieldSide() / 2) / 2;
  const Vec2 way = hero.GetPosition() - fieldCenter_;
  if (Abs(way.x) > reach || Abs(way.y) > reach) PlaceField(hero.GetPosition());
}

void SurviveRogueBattleLogic::PlaceField(Vec2 center) {
  // FollowHero measures from here; with the old center kept, it would place the field again in
  // each frame. Collisions and paths get the same box, so that they agree on where the field lies.
  fieldCenter_ = center;
  const Box field = Box::Around(center, {FieldSide(), FieldSide(), 0});
  battle_.collisions->UpdateRoomSplitRenderData(field);
  battle_.aStarPath->ScanAStarMap(kField, field, {});
  battle_.aStarPath->InitWithSaveDatas(kField);
}

bool SurviveRogueBattleLogic::IsRelocateCollision(Vec2 position) const {
  const Hero* hero = player();
  // Squares are compared: 10 away gives 100 and counts, 11 gives 121 and doesn't. Without a hero
  // every position counts.
  return !hero || (position - hero->GetPosition()).SqrMagnitude() < kTouchRange2;
}

// ----- The run -----

void SurviveRogueBattleLogic::Begin() {
  PveBattleLogic::Begin();
  // Started in the same frame as startFrame_, so that the timeline and LeftTime run alike.
  spawns_.Start();
  startFrame_ = battle_.frameCount();
}

void SurviveRogueBattleLogic::Frame() {
  // While he is dead nothing spawns and the field stays, but events are still updated and the time
  // runs on.
  if (Hero* hero = player()) {
    Guard("what comes in a survive run", [&] { spawns_.Update(*hero); });
    FollowHero(*hero);
  }
  Guard("an event of a survive run", [this] { events_.Update(); });

  // Whoever has too many monsters around him in the last moment has lost.
  List<IEntity*> monsters;
  battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, monsters, false);
  // Counts the live monsters from the entity manager, not MonsterCount, which leaves out those
  // with a behaviour of their own. Being after the spawning, it already sees what came in this
  // frame.
  const bool isLost = int(monsters.size()) >= stage_.failMonster;
  const bool isWon = LeftTime() == 0 && player();  // who lies dead hasn't survived yet
  // The first verdict stays, whatever later frames find.
  if (!isGameOver_ && (isLost || isWon)) {
    isGameOver_ = true;
    isWin_ = !isLost;
    // The whole number of monsters, not the excess over failMonster.
    if (isLost) overrunBy_ = int(monsters.size());
  }
}

void SurviveRogueBattleLogic::OnInput(const BattleInput& input) {
  if (input.kind == InputKind::kChoice) return events_.OnSelect(input.id);
  PveBattleLogic::OnInput(input);
}

void SurviveRogueBattleLogic::End() {
  // Held before the base class ends the battle, so GetBattleLiveTime no longer grows with the
  // frame counter.
  liveFrames_ = battle_.frameCount() - startFrame_;
  PveBattleLogic::End();
  battle_.entities->inPauseState.Set(true);
}

int SurviveRogueBattleLogic::GetBattleLiveTime() const {
  const int frames = phase() == Phase::kNone ? 0 : battle_.frameCount() - startFrame_;
  return liveFrames_.value_or(frames) / kFramesPerSecond;
}

int SurviveRogueBattleLogic::LeftTime() const {
  const int frames = phase() == Phase::kNone ? 0 : battle_.frameCount() - startFrame_;
  // Only full seconds are taken off: with a winTime of 600 and 599.5 seconds gone, 1 is left.
  // Frame counts on 0 being reached no sooner than the full time.
  return std::max(stage_.winTime - frames / kFramesPerSecond, 0);
}

// ----- Buffs -----

// What was chosen, and what the servants of the weapon in hand bring. Buffs of all four tags of a type bring another.
BattleViewShowBuffData SurviveRogueBattleLogic::GetBattleViewShowBuffData() const {
  BattleViewShowBuffData shown;
  auto& buffs = shown.battleBuffDatas;
  for (const int id : events_.GetModeBuffIds()) buffs.push_back({.buffId = id, .buffLevel = 1, .buffQuality = 1});
  for (const auto& [weaponId, buffIds] : events_.GetAllWeaponBuffIds()) {
    shown.battleWeaponBuffIds.push_back({weaponId, {buffIds.begin(), buffIds.end()}});
  }
  const Hero* hero = player();
  const Weapon* weapon = hero ? hero->weaponMgr->GetActiveWeapon() : nullptr;
  // With no weapon in hand only the chosen buffs are shown, and no series is looked for.
  if (!weapon) return shown;
  shown.Add(weapon->skills.SurviveBlessings());
  // buffs refers to the list inside shown, so this has to come after all that is added to it.
  for (const auto& series : BuildRules::GetBlessingSeriesSpells(buffs)) {
    shown.battleTimeBuffDatas.push_back({0, BuildRules::kWholeRun, series.buffId, true});
  }
  return shown;
}

// A hero who comes back has again what was chosen before.
void SurviveRogueBattleLogic::SetupOtherSpells(Hero& hero) {
  List<int> spells;
  for (const int id : events_.GetModeBuffIds()) spells.push_back(SpellOfChoice(id));
  Weapon* active = hero.weaponMgr->GetActiveWeapon();
  if (active) {
    for (const auto& buff : active->skills.SurviveBlessings()) spells.push_back(SpellOf(buff));
  }
  // 0 stands for no spell and must not reach the hero.
  std::erase(spells, 0);
  hero.spellMgr->SetupOtherSpells(spells, false, false);
  for (const auto& [weaponId, buffIds] : events_.GetAllWeaponBuffIds()) {
    Weapon* weapon = hero.weaponMgr->GetWeaponByItemId(weaponId);
    // Choices for a weapon he doesn't carry are passed over; they stay in events_ for a later
    // call.
    if (!weapon) continue;
    // The flag is true only for the weapon in hand. If there is none, active is null and it is
    // false for each weapon.
    for (const int id : buffIds) weapon->skills.AddTalent(SpellOfChoice(id), weapon == active);
  }
}
