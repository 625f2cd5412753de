#include "battle/map/roomflow/spawn_monster_logic.h"

#include "base/log.h"
#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/flow/battle_logic.h"
#include "battle/map/map.h"
#include "config/cells.h"
#include "config/enums/hpbartype.h"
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
const MonsterData& RowOf(const Monster& monster) { return RowOf(monster.avatarData.tplId); }

bool IsBoss(const MonsterData& row) { return row.isBoss == 1; }
bool IsTrap(const MonsterData& row) {
  return !IsBoss(row) && (row.type == int(MonsterKind::kSolidTrap) || row.type == int(MonsterKind::kTrap));
}

// A boss that the player is shown before it fights.
bool IsShownBoss(const Monster& monster) { return monster.IsEndMonsterBoss() && !monster.battle.setup.isTeam; }

void PlayBirthSound(Battle& battle, const MonsterData& row) {
  if (row.bornAudioPath.empty()) return;
  battle.Show(SoundPlayed{.path = row.bornAudioPath, .entityId = -1, .loops = false});
}

void Prepare(Monster& monster) {
  monster.spellMgr->Init();
  monster.battle.battleLogic->SetupMonsterMapBuffs(monster);
  monster.spellMgr->SetupGroupSpell();
  monster.spellMgr->PlayPassiveSkills();
}

// A boss stands frozen in its first pose until the room lets it go.
void ShowBirth(Monster& monster, bool flashes) {
  Battle& battle = monster.battle;
  const MonsterData& row = RowOf(monster);
  if (IsTrap(row)) return;
  monster.body.PlayAnimation("start");
  if (IsBoss(row)) {
    if (IsShownBoss(monster)) battle.Show(AnimationSpeed{monster.entityId, 0});
    PlayBirthSound(battle, row);
  } else if (flashes) {
    battle.Show(BodyFlashed{monster.entityId});
  }
}

// The strongest of an end room without a boss is introduced to the player.
void SendEliteMonsterMsg(const Monster& monster) {
  Battle& battle = monster.battle;
  const Room* room = battle.map->GetCurRoom();
  const auto roomRow = room ? room->roomTplData() : nullptr;
  const auto spawn = roomRow ? GetConfigDic<MonsterspawnData>().Find(roomRow->monsterSpawn) : nullptr;
  const MonsterData& row = RowOf(monster);
  if (!spawn || spawn->isEndRoom != 1 || spawn->isBoss == 1 || row.bossShowPath.empty()) return;
  battle.Show(BattleViewMsg::EliteMonsterShow{.entity = monster.entityId, .monster = row.id});
}

void Wake(Monster& monster) {
  if (monster.IsDead()) return;
  const int kind = RowOf(monster).type;
  if (!IsShownBoss(monster)) {
    if (monster.IsEndMonsterBoss()) monster.battle.bus.Send(RoomFlowMsg{.id = MessageId::kBossShowEnd});
    SendEliteMonsterMsg(monster);
    monster.canAction = true;
    monster.StartMonsterAction();
  }
  if (kind != int(MonsterKind::kTrap) && kind != int(MonsterKind::kSummon)) monster.SetCanBeAtk(true);
}
}  // namespace

void SpawnMonsterLogic::StartSpawn(Battle& battle, Room* room, int row, std::function<void()> spawnEnd) {
  battle_ = &battle;
  room_ = room;
  spawnEnd_ = std::move(spawnEnd);
  hasBoss_ = false;
  if (!SetupDatas(row)) return Finish();
  routines_.push_back(battle.routines.Start(*this, interval_ > 0 ? SpawnMonsterWithTime() : SpawnMonsterCoroutine()));
}

// Whoever hears it may begin the next wave.
void SpawnMonsterLogic::Finish() {
  const auto end = std::exchange(spawnEnd_, nullptr);
  end();
}

void SpawnMonsterLogic::Stop() {
  for (RoutineHandle& routine : routines_) routine.Stop();
  routines_.clear();
}

// "1|2,4|a,b,c|1001,1002|0.5": how to choose, how many, points, monsters, seconds between them.
bool SpawnMonsterLogic::SetupDatas(int id) {
  const auto row = ConfigUtility::GetMonsterspawnwaveData(id);
  if (!room_ || !row) return false;

  const auto [type, count, points, monsters, seconds] = CellFields<std::string_view, 5, '|'>(row->waveInfo);
  type_ = SpawnMonsterType(Int(type));
  points_ = CellList<std::string_view, ','>(points);
  monsters_ = IntList(monsters);
  const double frames = Number(seconds) * kFramesPerSecond;
  interval_ = frames > 0 ? std::max(int(frames), 1) : 0;
  const int least = IntList(count)[0];
  count_ = battle_->random.Range(least, IntList(count).AtOrLast(1));
  if (!row->patrolInfo.empty()) patrols_ = CellList<std::string_view>(row->patrolInfo);

  ability_ = {};
  const BattleType battleType = battle_->data.battleType;
  if (battleType != BattleType::BT_WARRIOR_PVE && battleType != BattleType::BT_GUIDE_PVE) {
    ability_ = battle_->battleLogic->GetMonsterAbility();
  }
  return true;
}

SpawnMonsterLogic::SpawnInfoData SpawnMonsterLogic::Choose(int number) const {
  Random& random = battle_->random;
  const int points = points_.size(), monsters = monsters_.size();
  const bool drawsMonster = type_ == SpawnMonsterType::SMT_RANDOM || type_ == SpawnMonsterType::SMT_RANDOM_MON;
  const bool drawsPoint = type_ == SpawnMonsterType::SMT_RANDOM_MON || type_ == SpawnMonsterType::SMT_STE_POS;
  if (points == 0 || monsters == 0) return {};
  if (!drawsMonster && !drawsPoint && type_ != SpawnMonsterType::SMT_STEADY) return {};
  const int monster = monsters_[drawsMonster ? random.Range(0, monsters) : number % monsters];
  return {points_[drawsPoint ? random.Range(0, points) : number % points], monster};
}

// Null, with a line in the log, where the room has no such point or the game no such monster.
const Vec2* SpawnMonsterLogic::PlaceOf(const SpawnInfoData& planned) const {
  if (!ConfigUtility::GetMonsterData(planned.monsterId)) return nullptr;
  const Vec2* point = room_->FindSpawnPoint(planned.spawnIndex);
  if (!point) Log::Error("Not found Point: {0}", planned.spawnIndex);
  return point;
}

// ----- The two schedules -----

Routine SpawnMonsterLogic::SpawnMonsterCoroutine() {
  const bool isGuide = battle_->data.battleType == BattleType::BT_GUIDE_PVE;
  List<SpawnInfoData> wave;
  for (int i = 0; i < count_; ++i) wave.push_back(Choose(i));
  std::erase_if(wave, [this](const SpawnInfoData& planned) { return !PlaceOf(planned); });
  for (const SpawnInfoData& planned : wave) Announce(planned, !isGuide);
  co_await Frames(kSpawnTime);

  List<Counted<Monster>> monsters;
  for (const SpawnInfoData& planned : wave) {
    Monster* monster = CreateMonster(planned);
    if (!monster) continue;
    ShowBirth(*monster, !isGuide);
    Prepare(*monster);
    monsters.push_back(monster);
  }
  co_await Frames(kWakeTime);

  for (Monster* monster : monsters) Wake(*monster);
  co_await NextFrame();
  Finish();
}

Routine SpawnMonsterLogic::SpawnMonsterWithTime() {
  arrived_ = 0;
  for (int i = 0; i < count_; ++i) {
    routines_.push_back(battle_->routines.Start(*this, SpawnMonsters(i)));
    co_await Frames(interval_);
  }
  while (arrived_ < count_) co_await NextFrame();
  co_await NextFrame();
  Finish();
}

// One that can't come counts as arrived, or the wave would never end.
Routine SpawnMonsterLogic::SpawnMonsters(int number) {
  const SpawnInfoData planned = Choose(number);
  if (PlaceOf(planned)) {
    Announce(planned, true);
    co_await Frames(kSpawnTime);
    const Counted<Monster> monster = CreateMonster(planned);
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

void SpawnMonsterLogic::Announce(const SpawnInfoData& planned, bool showsOrdinary) const {
  const MonsterData& row = RowOf(planned.monsterId);
  if (IsTrap(row) || (!IsBoss(row) && !showsOrdinary)) return;
  const std::string_view effect = IsBoss(row) ? row.effectBossBorn : kSpawnEffectPath;
  if (!effect.empty()) {
    battle_->Show(EffectShown{.uid = battle_->NextEffectResId(),
                              .path = effect,
                              .position = *room_->FindSpawnPoint(planned.spawnIndex),
                              .seconds = kSpawnEffectSeconds});
  }
  if (!IsBoss(row)) PlayBirthSound(*battle_, row);
}

Monster* SpawnMonsterLogic::CreateMonster(const SpawnInfoData& planned) {
  const MonsterData& row = RowOf(planned.monsterId);
  const MonsterLevel strength = GetMonsterLevelData(row.propertyType);
  AvatarData data;
  data.tplId = planned.monsterId;
  data.quality = std::uint32_t(strength.quality);
  data.level = std::uint32_t(strength.level);
  Monster* monster = battle_->entities->CreateMonster(std::move(data), *room_->FindSpawnPoint(planned.spawnIndex));
  if (!monster) return nullptr;

  const int moves = CellList<int>(row.moveType)[0];
  if (!patrols_.empty() && (moves == 2 || moves == 3)) {
    monster->SetupPatrol(patrols_[nextPatrol_++ % patrols_.size()]);  // the last wave may have had more ways
  }
  if (IsShownBoss(*monster)) hasBoss_ = true;
  monster->SetCanBeAtk(false);
  battle_->Show(BattleViewMsg::ActiveAvatarHp{.entity = monster->entityId, .bar = HpBarType::Enemy});
  if (!ability_.second.empty()) {
    monster->attrMgr->SetupFixAttrDatas(ability_.second);
    monster->healthMgr->Reset();
  }
  return monster;
}

// A battle against monsters of one strength names it; else the stage says how strong each kind is.
MonsterLevel SpawnMonsterLogic::GetMonsterLevelData(int type) const {
  const BattleType battleType = battle_->data.battleType;
  const bool isSpecified = battleType == BattleType::BT_WARRIOR_PVE || battleType == BattleType::BT_EVENT_PVE ||
                           battleType == BattleType::BT_GUIDE_PVE;
  if (!isSpecified || battle_->data.specifyMonsterData.empty()) return MonsterAbility(ability_.first, type);
  const auto [quality, level] = CellFields<int, 2>(battle_->data.specifyMonsterData);
  return {quality, level};
}
