#include "base/log.h"
#include "base/routine.h"
#include "battle/battle.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "battle/flow/battle_logic.h"
#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "config/cells.h"
#include "config/tables/monster.h"
#include "config/tables/monsterspawn.h"
#include "config/tables/monsterspawnwave.h"
#include "config/tables/room.h"

namespace {
constexpr std::string_view kSpawnEffectPath = "Common/Effect/Prefabs/BattleScenes/Effect_shuaxin";
constexpr Fixed kSpawnEffectSeconds = Fixed(3) / 2;
constexpr int kSpawnTime = 12;  // frames between the effect and the monster
constexpr int kWakeTime = 4;    // frames that a new monster stands still

const MonsterData& RowOf(int monsterId) { return *GetConfigDic<MonsterData>().Find(monsterId); }
const MonsterData& RowOf(const Avatar& monster) { return RowOf(monster.avatarData.tplId); }

bool IsBoss(const MonsterData& row) { return row.isBoss == 1; }
bool IsTrap(const MonsterData& row) {
  return !IsBoss(row) && (row.type == int(MonsterKind::kSolidTrap) || row.type == int(MonsterKind::kTrap));
}

// Brings one wave of monsters into the room, by a row of the wave table: all at once, or one after another. Sends its
// event when the last has come. The draws of a wave come in a fixed order: its size, then monster and point of each.
struct SpawnMonstersAction {
  Var<std::string> spawnStr;  // the row
  Var<bool> storeResult;      // whether a boss came; where players fight together, it needs no entrance and is none
  Var<MsgId> sendEvent;
  GRAPH_FIELDS(spawnStr, storeResult, sendEvent)

  void Enter(GraphRun run) {
    const std::string& id = run[spawnStr];
    if (id.empty()) return run.Finish();
    run[storeResult] = false;
    Battle& battle = BattleOf(run);
    if (!SetupDatas(run, Int(id))) return Complete(run);
    routines_.push_back(
        battle.routines.Start(run.Machine(), interval_ > 0 ? SpawnMonsterWithTime(run) : SpawnMonsterCoroutine(run)));
  }

  void Leave(GraphRun) {
    for (RoutineHandle& routine : routines_) routine.Stop();
    routines_.clear();
  }

 private:
  struct SpanwInfoData {
    std::string_view spawnIndex;  // name of the point
    int monsterId = 0;
  };

  static Battle& BattleOf(GraphRun run) { return run.Host<BattleGraphHost>().battle; }

  void Complete(GraphRun run) {
    run.Send(run[sendEvent]);
    run.Finish();
  }

  // "1|2,4|a,b,c|1001,1002|0.5": how to choose, how many, points, monsters, seconds between them.
  bool SetupDatas(GraphRun run, int id) {
    Battle& battle = BattleOf(run);
    const bool isGuide = battle.data.battleType == BattleType::BT_GUIDE_PVE;
    room_ = isGuide ? battle.map->GetBornRoom() : run.Host<BattleGraphHost>().room;
    const auto row = ConfigUtility::GetMonsterspawnwaveData(id);
    if (!room_ || !row) return false;

    const auto [type, count, points, monsters, seconds] = CellFields<std::string_view, 5, '|'>(row->waveInfo);
    type_ = SpawnMonsterType(Int(type));
    points_ = CellList<std::string_view, ','>(points);
    monsters_ = IntList(monsters);
    const double frames = Number(seconds) * kFramesPerSecond;
    interval_ = frames > 0 ? std::max(int(frames), 1) : 0;
    const int least = IntList(count)[0];
    count_ = battle.random.Range(least, IntList(count).AtOrLast(1));
    if (!row->patrolInfo.empty()) patrols_ = CellList<std::string_view>(row->patrolInfo);

    ability_ = {};
    if (battle.data.battleType != BattleType::BT_WARRIOR_PVE && !isGuide) {
      ability_ = battle.battleLogic->GetMonsterAbility();
    }
    return true;
  }

  SpanwInfoData Choose(Random& random, int number) const {
    const int points = points_.size(), monsters = monsters_.size();
    const bool drawsMonster = type_ == SpawnMonsterType::SMT_RANDOM || type_ == SpawnMonsterType::SMT_RANDOM_MON;
    const bool drawsPoint = type_ == SpawnMonsterType::SMT_RANDOM_MON || type_ == SpawnMonsterType::SMT_STE_POS;
    if (points == 0 || monsters == 0) return {};
    if (!drawsMonster && !drawsPoint && type_ != SpawnMonsterType::SMT_STEADY) return {};
    const int monster = monsters_[drawsMonster ? random.Range(0, monsters) : number % monsters];
    return {points_[drawsPoint ? random.Range(0, points) : number % points], monster};
  }

  // Null, with a line in the log, where the room has no such point or the game no such monster.
  const Vec2* PlaceOf(const SpanwInfoData& planned) const {
    if (!ConfigUtility::GetMonsterData(planned.monsterId)) return nullptr;
    const Vec2* point = room_->FindSpawnPoint(planned.spawnIndex);
    if (!point) Log::Error("Not found Point: {0}", planned.spawnIndex);
    return point;
  }

  // ----- The two schedules -----

  Routine SpawnMonsterCoroutine(GraphRun run) {
    Battle& battle = BattleOf(run);
    const bool isGuide = battle.data.battleType == BattleType::BT_GUIDE_PVE;
    List<SpanwInfoData> wave;
    for (int i = 0; i < count_; ++i) wave.push_back(Choose(battle.random, i));
    std::erase_if(wave, [this](const SpanwInfoData& planned) { return !PlaceOf(planned); });
    for (const SpanwInfoData& planned : wave) Announce(battle, planned, !isGuide);
    co_await Frames(kSpawnTime);

    List<Counted<Monster>> monsters;
    for (const SpanwInfoData& planned : wave) {
      Monster* monster = CreateMonster(run, planned);
      if (!monster) continue;
      ShowBirth(*monster, !isGuide);
      Prepare(*monster);
      monsters.push_back(monster);
    }
    co_await Frames(kWakeTime);

    for (Monster* monster : monsters) Wake(*monster);
    co_await NextFrame();
    Complete(run);
  }

  Routine SpawnMonsterWithTime(GraphRun run) {
    Battle& battle = BattleOf(run);
    arrived_ = 0;
    for (int i = 0; i < count_; ++i) {
      routines_.push_back(battle.routines.Start(run.Machine(), SpawnMonsters(run, i)));
      co_await Frames(interval_);
    }
    while (arrived_ < count_) co_await NextFrame();
    co_await NextFrame();
    Complete(run);
  }

  // One that can't come counts as arrived, or the wave would never end.
  Routine SpawnMonsters(GraphRun run, int number) {
    Battle& battle = BattleOf(run);
    const SpanwInfoData planned = Choose(battle.random, number);
    if (PlaceOf(planned)) {
      Announce(battle, planned, true);
      co_await Frames(kSpawnTime);
      const Counted<Monster> monster = CreateMonster(run, planned);
      co_await NextFrame();
      if (monster) {
        Prepare(*monster);
        ShowBirth(*monster, true);
      }
      co_await Frames(kWakeTime);
      if (monster) Wake(*monster);
    }
    ++arrived_;
  }

  // ----- One monster -----

  void Announce(Battle& battle, const SpanwInfoData& planned, bool showsOrdinary) const {
    const MonsterData& row = RowOf(planned.monsterId);
    if (IsTrap(row) || (!IsBoss(row) && !showsOrdinary)) return;
    const std::string_view effect = IsBoss(row) ? row.effectBossBorn : kSpawnEffectPath;
    if (!effect.empty()) {
      battle.Show(EffectShown{.uid = battle.NextEffectResId(),
                              .path = effect,
                              .position = *room_->FindSpawnPoint(planned.spawnIndex),
                              .seconds = kSpawnEffectSeconds});
    }
    if (!IsBoss(row)) PlayBirthSound(battle, row);
  }

  static void PlayBirthSound(Battle& battle, const MonsterData& row) {
    if (row.bornAudioPath.empty()) return;
    battle.Show(SoundPlayed{.path = row.bornAudioPath, .entityId = -1, .loops = false, .isShared = true});
  }

  Monster* CreateMonster(GraphRun run, const SpanwInfoData& planned) {
    Battle& battle = BattleOf(run);
    const MonsterData& row = RowOf(planned.monsterId);
    const MonsterLevel strength = GetMonsterLevelData(battle, row.propertyType);
    AvatarData data;
    data.tplId = planned.monsterId;
    data.quality = std::uint32_t(strength.quality);
    data.level = std::uint32_t(strength.level);
    Monster* monster = battle.entities->CreateMonster(std::move(data), *room_->FindSpawnPoint(planned.spawnIndex));
    if (!monster) return nullptr;

    const int moves = CellList<int>(row.moveType)[0];
    if (!patrols_.empty() && (moves == 2 || moves == 3)) {
      monster->SetupPatrol(patrols_[nextPatrol_++ % patrols_.size()]);  // the last wave may have had more ways
    }
    if (IsShownBoss(*monster)) run[storeResult] = true;
    monster->SetCanBeAtk(false);
    battle.Show(MessageSent{
        .name = "msg.BattleViewMsg.ActiveAvatarHp", .entityId = monster->entityId, .number = int(HpBarType::Enemy)});
    if (!ability_.second.empty()) {
      monster->attrMgr->SetupFixAttrDatas(ability_.second);
      monster->healthMgr->Reset();
    }
    return monster;
  }

  // A battle against monsters of one strength names it; else the stage says how strong each kind is.
  MonsterLevel GetMonsterLevelData(const Battle& battle, int type) const {
    const BattleType battleType = battle.data.battleType;
    const bool isSpecified = battleType == BattleType::BT_WARRIOR_PVE || battleType == BattleType::BT_EVENT_PVE ||
                             battleType == BattleType::BT_GUIDE_PVE;
    if (!isSpecified || battle.data.specifyMonsterData.empty()) return MonsterAbility(ability_.first, type);
    const auto [quality, level] = CellFields<int, 2>(battle.data.specifyMonsterData);
    return {quality, level};
  }

  static void Prepare(Monster& monster) {
    Battle& battle = monster.battle;
    monster.spellMgr->Init();
    const BattleType type = battle.data.battleType;
    if (type != BattleType::BT_WARRIOR_PVE && type != BattleType::BT_GUIDE_PVE) {
      battle.battleLogic->SetupMonsterMapBuffs(monster);
    }
    monster.spellMgr->SetupGroupSpell();
    monster.spellMgr->PlayPassiveSkills();
  }

  // A boss stands frozen in its first pose until the room lets it go.
  static void ShowBirth(Monster& monster, bool flashes) {
    Battle& battle = monster.battle;
    const MonsterData& row = RowOf(monster);
    if (IsTrap(row)) return;
    monster.body.PlayAnimation("start");
    if (IsBoss(row)) {
      battle.Show(AnimationSpeed{monster.entityId, 0});
      PlayBirthSound(battle, row);
    } else if (flashes) {
      battle.Show(BodyFlashed{monster.entityId});
    }
  }

  static bool IsShownBoss(const Monster& monster) { return monster.IsEndMonsterBoss() && !monster.battle.setup.isTeam; }

  static void Wake(Monster& monster) {
    if (monster.IsDead()) return;
    const int kind = RowOf(monster).type;
    if (!IsShownBoss(monster)) {
      SendEliteMonsterMsg(monster);
      monster.canAction = true;
      monster.StartMonsterAction();
    }
    if (kind != int(MonsterKind::kTrap) && kind != int(MonsterKind::kSummon)) monster.SetCanBeAtk(true);
  }

  // The strongest of an end room without a boss is introduced to the player.
  static void SendEliteMonsterMsg(const Avatar& monster) {
    Battle& battle = monster.battle;
    const Room* room = battle.map->GetCurRoom();
    const auto roomRow = room ? room->roomTplData() : nullptr;
    const auto spawn = roomRow ? GetConfigDic<MonsterspawnData>().Find(roomRow->monsterSpawn) : nullptr;
    const MonsterData& row = RowOf(monster);
    if (!spawn || spawn->isEndRoom != 1 || spawn->isBoss == 1 || row.bossShowPath.empty()) return;
    battle.Show(
        MessageSent{.name = "msg.BattleViewMsg.kEliteMonsterShowMsg", .entityId = monster.entityId, .number = row.id});
  }

  Room* room_ = nullptr;
  SpawnMonsterType type_{};
  int count_ = 0, arrived_ = 0;
  int interval_ = 0;  // frames between two monsters; 0: all at once
  CellList<std::string_view, ','> points_;
  IntList monsters_;
  CellList<std::string_view> patrols_;  // the next wave keeps them where it has none
  int nextPatrol_ = 0;
  std::pair<std::string, std::string> ability_;  // by kind of monster, and more attributes for all
  List<RoutineHandle> routines_;
};
}  // namespace

std::span<const GraphActionType> SpawnActions() { return GraphActions<SpawnMonstersAction>(); }
