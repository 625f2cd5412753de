/*
 * Turns the timeline rows of a survive run into monsters, boxes and a closing wall, one logic
 * frame at a time. Update picks the row that holds now; when it changes, SetupSpawnDatas unpacks
 * its cells into spawns_ and boxes_, which are then tested against two clocks, one counted from
 * Start and one from the row's first frame. Monsters that only hunt are handed to movers_, whose
 * count in turn decides whether more may come. Start has to run before the first Update, since it
 * sets the zero of the run's clock.
 */
#include "battle/mode/survive/s_rogue_spawn_logic.h"

#include <algorithm>

#include "base/messages/battleviewmsg.h"
#include "base/messages/surviverogueviewmsg.h"
#include "battle/battle.h"
#include "battle/data/damage.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/flow/battle_logic.h"
#include "battle/mode/survive/s_rogue_action_mgr.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/hpbartype.h"
#include "config/tables/monster.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/timelinegroup.h"

namespace {
constexpr std::string_view kSupplyBoxPath = "Common/Effect/RougeMapEffect/Supply_Box01";
// Property types: those below the first only hunt, the others behave as in rooms; from the second on they show health.
constexpr int kFirstOwnBehaviour = 2, kFirstWithHpBar = 3;

using SpawnCells = CellList<std::array<int, 4>>;  // time, monster, count, radius
}  // namespace

// Keeps pointers to the rows in table order. Update takes the last one that has begun, so the
// table must list a group's rows by rising timeLine.
SRogueSpawnLogic::SRogueSpawnLogic(Battle& battle, SRogueActionMgr& actions, const SurviveroguesubData& stage)
    : battle_(battle), actions_(actions), stage_(stage), movers_(battle) {
  for (const TimelinegroupData& row : GetConfigDic<TimelinegroupData>()) {
    if (row.groupId == stage.timeLineGroup) timeLine_.push_back(&row);
  }
}

// Reads the same three cells as SetupSpawnDatas, but of all rows; a further cell there has to be
// added here too.
List<int> SRogueSpawnLogic::GetPreloadMonsters() const {
  List<int> ids;
  const auto add = [&ids](int id) {
    if (std::find(ids.begin(), ids.end(), id) == ids.end()) ids.push_back(id);
  };
  for (const TimelinegroupData* row : timeLine_) {
    for (const std::string_view cell : {row->frequencyMonster, row->timeMonster, row->marginalMonster}) {
      for (const auto& [time, monsterId, count, radius] : SpawnCells(cell)) add(monsterId);
    }
  }
  return ids;
}

void SRogueSpawnLogic::Start() { startTime_ = battle_.frameCount(); }

void SRogueSpawnLogic::Update(Hero& hero) {
  const int runTime = battle_.frameCount() - startTime_;
  const TimelinegroupData* now = nullptr;
  for (const TimelinegroupData* row : timeLine_) {
    // The loop goes on after a match so that the last begun row wins: with rows at 0, 60 and 120
    // seconds, second 90 gives the one of 60.
    if (row->timeLine * kFramesPerSecond <= runTime) now = row;
  }
  if (now && now != row_) {
    row_ = now;
    // Set in the frame of the change, so rowTime is 0 in that frame; entries without an interval
    // depend on it.
    rowStartTime_ = battle_.frameCount();
    SetupSpawnDatas();
  }
  if (row_) {
    const int rowTime = battle_.frameCount() - rowStartTime_;
    CheckSpawnMonsters(hero, runTime, rowTime);
    TriggerRewardBox(hero, rowTime);
    TriggerCircleData(hero, rowTime);
  }
  movers_.Update(hero);
  UpdateBlockArea(hero);
}

void SRogueSpawnLogic::SetupSpawnDatas() {
  // What the old row had left is dropped, whether it came or not. Times of timeMonster count from
  // the start of the run, so an entry whose time has passed when its row begins comes at once.
  spawns_.clear();
  AddSpawnDatas(row_->frequencyMonster, ST_DELTA_TIME, 1);
  AddSpawnDatas(row_->timeMonster, ST_USEDTIME, kFramesPerSecond);
  AddSpawnDatas(row_->marginalMonster, ST_REMAINCOUNT, 1);
  boxes_.clear();
  const PairList events(row_->supBoxEvent);
  for (const auto& [seconds, chance] : CellList<std::array<double, 2>>(row_->supBoxRatio)) {
    // The number of boxes made so far is the index of the event, so the two cells must keep the
    // same order. A chance of 0.25 becomes a rate of 250.
    const auto [groupId, sortId] = events[int(boxes_.size())];
    boxes_.push_back({int(seconds) * kFramesPerSecond, int(chance * 1000), groupId, sortId});
  }
}

void SRogueSpawnLogic::AddSpawnDatas(std::string_view cell, SRogueSpawnType type, int frames) {
  for (const auto& [time, monsterId, count, radius] : SpawnCells(cell)) {
    spawns_.push_back({type, time * frames, monsterId, count, radius});
  }
}

// ----- Monsters -----

// The limit of monsters is tested once for each entry, which may pass it.
void SRogueSpawnLogic::CheckSpawnMonsters(Hero& hero, int runTime, int rowTime) {
  // Counted once, before anything is created: with failMonster 100 and 98 hunters, two interval
  // entries of 5 that are due together both come and make 108.
  const int monsters = MonsterCount();
  const auto isDue = [&](SRogueSpawnData& data) {
    // The time is tested first, so the flag is set only when the entry is due, and the entry comes
    // once.
    if (data.spawnType == ST_USEDTIME) return runTime >= data.spawnTime && !std::exchange(data.hasCome, true);
    // Not bound by failMonster; it comes again in each update until enough hunters are there.
    if (data.spawnType == ST_REMAINCOUNT) return monsters < data.spawnTime;
    // An interval below 1 comes only in the row's first frame and never reaches the modulo, which
    // would divide by zero. One of 90 is due at frames 0, 90 and 180 of the row.
    return monsters < stage_.failMonster && (data.spawnTime < 1 ? rowTime == 0 : rowTime % data.spawnTime == 0);
  };
  List<const SRogueSpawnData*> due;
  for (SRogueSpawnData& data : spawns_) {
    if (isDue(data)) due.push_back(&data);
  }
  for (const SRogueSpawnData* data : due) {
    for (int i = 0; i < data->count; ++i) CreateMonster(hero, *data);
  }
}

void SRogueSpawnLogic::CreateMonster(Hero& hero, const SRogueSpawnData& data) {
  const auto row = ConfigUtility::GetMonsterData(data.monsterId);
  if (!row) return;
  AvatarData build;
  build.tplId = data.monsterId;
  // Strength depends on the row that holds now, so the same monster id can differ from row to row.
  const MonsterLevel strength = MonsterAbility(row_->monsterAbility, row->propertyType);
  build.level = strength.level;
  build.quality = strength.quality;
  const Counted<Avatar> monster =
      battle_.entities->CreateMonster(std::move(build), GetRandomSpawnPos(battle_, hero.GetPosition(), data.radius));
  if (!monster) return;
  // The reset has to follow the fix, so that the health is set up anew with the changed attributes
  // in place.
  if (!row_->timeMonsterFix.empty()) {
    monster->attrMgr->SetupFixAttrDatas(row_->timeMonsterFix);
    monster->healthMgr->Reset();
  }
  monster->spellMgr->Init();
  battle_.battleLogic->SetupMonsterMapBuffs(*monster);
  monster->spellMgr->SetupGroupSpell();
  monster->spellMgr->PlayPassiveSkills();
  monster->SetCanBeAtk(row->type != int(MonsterKind::kTrap) && row->type != int(MonsterKind::kSummon));
  // A hunter doesn't act by itself; movers_ leads and counts it. The others stay out of
  // MonsterCount, so they don't hold back further spawns.
  if (row->propertyType < kFirstOwnBehaviour) {
    monster->canAction = false;
    monster->warningMgr->SetupLockTarget(hero);
    movers_.Add(*monster);
  } else {
    monster->canAction = true;
    monster->StartMonsterAction();
  }
  if (row->propertyType >= kFirstWithHpBar) {
    battle_.Show(BattleViewMsg::ActiveAvatarHp{.entity = monster->entityId, .bar = HpBarType::Enemy});
  }
  battle_.Show(SurviveRogueViewMsg::UpdateSurviveMonster{.count = MonsterCount()});
}

// ----- Boxes -----

void SRogueSpawnLogic::TriggerRewardBox(const Hero& hero, int rowTime) {
  for (SRogueBoxRatioData& box : boxes_) {
    if (box.hasCome || box.ratioTime > rowTime) continue;
    // Marked before the draw, so a box gets one draw and a failed one isn't repeated. With a rate
    // of 250, draws from 250 up bring nothing.
    box.hasCome = true;
    if (battle_.random.Range(0, 1000) >= box.rate) continue;
    const Vec2 place = GetRandomSpawnPos(battle_, hero.GetPosition(), Int(Arg(SurviveRogueArg::kSupplyBoxRadius)));
    actions_.DropBox(kSupplyBoxPath, place, box.groupId, box.sortId);
  }
}

// ----- The wall that closes in -----

void SRogueSpawnLogic::TriggerCircleData(const Hero& hero, int rowTime) {
  if (row_->timeBlock.empty()) return;
  // start is a frame of the row and frames the length of the shrinking; only the whole life is
  // given in seconds. A wall that still stands is replaced.
  const auto [start, widest, narrowest, frames, seconds] = CellFields<int, 5>(row_->timeBlock);
  if (rowTime != start) return;
  block_ = {battle_.frameCount(), widest, narrowest, frames, seconds * kFramesPerSecond};
  blockArea_ = Box::Around(hero.GetPosition(), {widest, widest, 0});
}

void SRogueSpawnLogic::UpdateBlockArea(Hero& hero) {
  if (!block_) return;
  // Is 1 already in the frame in which the wall comes, as TriggerCircleData runs just before.
  const int time = battle_.frameCount() - block_->startTime + 1;
  if (time >= block_->liveTime) return block_.reset();
  const int shrunk = std::min(time, std::max(block_->totalTime, 0));
  // The side shrinks evenly, then stays at minRadius. From 40 to 10 in 300 frames, frame 100 gives
  // 40 - 100 * 30 / 300 = 30. A totalTime of 0 or less takes the first branch, which keeps it out
  // of the division.
  const Fixed side =
      shrunk >= block_->totalTime
          ? Fixed(block_->minRadius)
          : block_->maxRadius - Fixed(shrunk) * (block_->maxRadius - block_->minRadius) / block_->totalTime;
  blockArea_ = Box::Around(blockArea_.Center(), {side, side, 0});
  if (blockArea_.Contains(hero.GetPosition())) {
    outsideTime_ = 0;
    return;
  }
  const auto [share, interval] = CellFields<double, 2>(Arg(SurviveRogueArg::kPoison));
  // Being inside sets the count back, so only unbroken time outside adds up: with an interval of
  // 30 he is hurt in the 30th frame and again in the 60th.
  if (++outsideTime_ < interval) return;
  outsideTime_ = 0;
  DamageTypeData hit;
  // The share is cut to whole thousandths: 0.25 of an AT_HP of 2000 is 2000 * 250 / 1000 = 500.
  hit.revDmg = hero.attrMgr->GetAttrValue(AttrType::AT_HP) * int(share * 1000) / 1000;
  hit.attackId = hero.entityId;
  hit.ignoreImmune = true;
  hero.RevDmg(hit, hero.GetPosition());
}
