#include "battle/flow/rules/battle_room_end_logic.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "config/cells.h"
#include "config/enums/battlefailendtype.h"
#include "config/tables/endroomevent.h"
#include "config/tables/monster.h"
#include "config/tables/monsterspawn.h"

namespace {
constexpr std::string_view kDestinationPrefab = "Common/Battle/Common/DestinationEffect_new";
constexpr int kOpensDoors = 3;  // kind of a room's end event

constexpr int Kind(BattleEndType type) { return int(type); }
constexpr int Kind(BattleFailEndType type) { return int(type); }

bool IsGoal(const BattleResultParam& rule) {
  return rule.endType == Kind(BattleEndType::BET_GUARDGOAL) || rule.endType == Kind(BattleEndType::BET_OTHER);
}

// Since the monsters of the room began to come. Parameters count in 1/30 s.
bool IsTime(const Battle& battle, std::string_view time) {
  return battle.frameCount() - battle.counters.spawnStartFrame >= FramesOf(Int(time));
}

// "1001,1002", each at least once.
bool AreDead(const Battle& battle, std::string_view ids, int lowest = 0) {
  const auto& dead = battle.counters.killCountMonsterIds;
  const IntList wanted(ids);
  return std::all_of(wanted.begin(), wanted.end(),
                     [&](int id) { return id < lowest || std::find(dead.begin(), dead.end(), id) != dead.end(); });
}

// "1001:2,1002:1"
bool AreDeadSoOften(const Battle& battle, std::string_view counts) {
  const auto& dead = battle.counters.killCountMonsterIds;
  for (const std::string_view entry : Split(counts, ',')) {
    const auto [id, count] = CellFields<int, 2, ':'>(entry);
    if (std::count(dead.begin(), dead.end(), id) < count) return false;
  }
  return true;
}
}  // namespace

int CountMonsters(const Battle& battle) {
  int count = 0;
  for (const auto& entity : battle.entities->LiveEntities()) {
    if (entity->logicEntityType() != EntityType::ET_MONSTER) continue;
    const Avatar* avatar = entity->AsAvatar();
    if (!avatar || !avatar->avatarData.isMonster) continue;
    const auto row = GetConfigDic<MonsterData>().Find(avatar->avatarData.tplId);
    if (row && (row->type < int(MonsterKind::kSolidTrap) || row->type > int(MonsterKind::kSummon))) ++count;
  }
  return count;
}

bool IsGoalReached(const Battle& battle, BattleEndType type, std::string_view params) {
  switch (type) {
    case BattleEndType::BET_ALLCLEAR:
      return CountMonsters(battle) < 1;
    case BattleEndType::BET_WAVECOUNT:
      return battle.counters.battleWaveCount >= Int(params);
    case BattleEndType::BET_KILLCOUNT:
      return battle.counters.killCount >= Int(params);
    case BattleEndType::BET_BATTLETIME:
      return IsTime(battle, params);
    case BattleEndType::BET_KILLSPECIAL:
      return AreDead(battle, params);
    case BattleEndType::BET_KILL_SPE_COUNT:
      return AreDeadSoOften(battle, params);
    default:
      return false;
  }
}

BattleRoomEndLogic::BattleRoomEndLogic(Battle& battle) : battle_(battle) {
  BattleBus& bus = battle.bus;
  subscriptions_.push_back(bus.Listen(this, &BattleRoomEndLogic::OnAvatarDeadMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kRoomStartSpawnLogic, this, &BattleRoomEndLogic::OnRoomStartSpawnMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kRoomWaveClear, this, &BattleRoomEndLogic::OnWaveClearMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kRoomSpawnEnd, this, &BattleRoomEndLogic::OnSpawnEndMsg));
  subscriptions_.push_back(bus.Listen(this, &BattleRoomEndLogic::OnShowHitWhiteMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kSingleLineEnter, this, &BattleRoomEndLogic::OnSingleLineEnterMsg));
  subscriptions_.push_back(bus.Listen(MessageId::kShowSpecialScore, this, &BattleRoomEndLogic::OnSpecifyScoreMsg));
  subscriptions_.push_back(bus.Listen(this, &BattleRoomEndLogic::OnRoomEndMsg));
}

// ----- A room's rules -----

void BattleRoomEndLogic::OnRoomStartSpawnMsg(const RoomFlowMsg& message) {
  OnRoomEnd();
  curEnterIds_.clear();
  curBeHitCount_ = 0;
  Battle::Counters& counters = battle_.counters;
  counters.singleLineErrorCount = counters.killCount = counters.battleWaveCount = 0;
  counters.killCountMonsterIds.clear();
  hasSpawnEnded_ = false;

  const auto row = message.text.empty() ? nullptr : GetConfigDic<MonsterspawnData>().Find(Int(message.text));
  const auto read = [](std::string_view rules, Rules& list) {
    for (std::string_view rule : Split(rules, '&')) {
      const int kind = Int(NextPart(rule, '|'));
      list.push_back({.endType = kind, .strParams = rule});
    }
  };
  if (row) read(row->endRoomType, winRules_);
  if (row) read(row->failTarget, failRules_);
  if (winRules_.empty()) winRules_.push_back({.endType = Kind(BattleEndType::BET_ALLCLEAR)});
  for (const BattleResultParam& rule : winRules_) {
    if (IsGoal(rule)) SetupPathData(rule);
  }
  // The first to come in wait for the others of their team: its clock begins with this frame.
  const bool hasWaited = battle_.setup.isTeam && counters.roomStartFrame >= counters.spawnStartFrame;
  if (hasWaited) counters.roomStartFrame = battle_.frameCount() - 1;
  counters.spawnStartFrame = battle_.frameCount();

  // Only the first of each has a place; another never holds.
  const auto goal = std::find_if(winRules_.begin(), winRules_.end(), IsGoal);
  if (goal != winRules_.end()) ShowDestination(*goal);
  const auto path = std::find_if(failRules_.begin(), failRules_.end(), [](const BattleResultParam& rule) {
    return rule.endType == Kind(BattleFailEndType::BFET_MONSTER_PATH);
  });
  if (path != failRules_.end()) ShowDestination(*path);
}

std::optional<Vec2> BattleRoomEndLogic::FindPoint(std::string_view params) const {
  const Room* room = battle_.map->GetCurRoom();
  const Vec2* point = room ? room->FindSpawnPoint(NextPart(params, ',')) : nullptr;
  return point ? std::optional(*point) : std::nullopt;
}

Avatar* BattleRoomEndLogic::WalkerOf(const BattleResultParam& rule) const {
  if (rule.endType == Kind(BattleEndType::BET_OTHER)) {
    return battle_.entities->GetAvatarByMonsterId(Int(CellFields<std::string_view, 2>(rule.strParams)[1]));
  }
  for (const int id : battle_.entities->HeroEntityIds()) {
    IEntity* hero = battle_.entities->GetEntityByID(id);
    if (hero && !hero->IsDead()) return hero->AsAvatar();
  }
  return nullptr;
}

// The screens show how far it has come.
void BattleRoomEndLogic::SetupPathData(const BattleResultParam& rule) const {
  const std::optional<Vec2> point = FindPoint(rule.strParams);
  Avatar* walker = point ? WalkerOf(rule) : nullptr;
  if (!walker) return;
  walker->pathEndVec = *point;
  walker->startPosVec = walker->GetPosition();
}

void BattleRoomEndLogic::ShowDestination(BattleResultParam& rule) {
  rule.point = FindPoint(rule.strParams);
  if (!rule.point) return;
  destinations_.push_back(battle_.NextEffectResId());
  battle_.Show(EffectShown{.uid = destinations_.back(),
                           .entityId = -1,
                           .path = kDestinationPrefab,
                           .point = EffectPointType::EPT_NORMAL,
                           .position = *rule.point,
                           .direction = {},
                           .seconds = 0,
                           .follows = false,
                           .isMuzzleEffect = false,
                           .hasDisappear = false,
                           .keyword = {},
                           .scale = 1000});
}

void BattleRoomEndLogic::OnRoomEnd() {
  winRules_.clear();
  failRules_.clear();
  for (const int uid : destinations_) battle_.Show(EffectHidden{uid, 0});
  destinations_.clear();
}

// ----- Judging -----

void BattleRoomEndLogic::Tell(const Rules& rules) {
  battle_.bus.Send(
      RoomFlowMsg{.id = &rules == &winRules_ ? MessageId::kRoomWaveEndSend : MessageId::kRoomWaveFailEndSend});
}

template <class Holds>
void BattleRoomEndLogic::Judge(Rules& rules, int endType, Holds holds) {
  const auto rule = std::find_if(rules.begin(), rules.end(), [endType](const BattleResultParam& other) {
    return other.endType == endType && !other.hasHeld;
  });
  if (rule == rules.end() || !holds(rule->strParams)) return;
  rule->hasHeld = true;
  Tell(rules);
  OnRoomEnd();
}

void BattleRoomEndLogic::JudgeGoal(BattleEndType type) {
  Judge(winRules_, Kind(type), [&](std::string_view params) { return IsGoalReached(battle_, type, params); });
}

// Whoever hears that a rule held may start the next room, with other rules.
template <class Holds>
bool BattleRoomEndLogic::JudgeFrame(Rules& rules, Holds holds) {
  bool hasEnded = false;
  for (std::size_t i = 0; i < rules.size(); ++i) {
    if (rules[i].hasHeld || !holds(rules[i])) continue;
    rules[i].hasHeld = hasEnded = true;
    Tell(rules);
  }
  if (hasEnded) OnRoomEnd();
  return hasEnded;
}

void BattleRoomEndLogic::Update() {
  const bool isWon = JudgeFrame(winRules_, [this](const BattleResultParam& rule) {
    if (IsGoal(rule)) return HasArrived(rule);
    const auto type = BattleEndType(rule.endType);
    return (type == BattleEndType::BET_BATTLETIME || (type == BattleEndType::BET_ALLCLEAR && hasSpawnEnded_)) &&
           IsGoalReached(battle_, type, rule.strParams);
  });
  if (isWon) return;
  JudgeFrame(failRules_, [this](const BattleResultParam& rule) {
    if (rule.endType == Kind(BattleFailEndType::BFET_BATTLE_TIME)) return IsTime(battle_, rule.strParams);
    return rule.endType == Kind(BattleFailEndType::BFET_MONSTER_PATH) && HaveMonstersArrived(rule);
  });
}

bool BattleRoomEndLogic::HasArrived(const BattleResultParam& rule) const {
  const Avatar* walker = rule.point ? WalkerOf(rule) : nullptr;
  if (!walker) return false;
  if (walker->pathEndVec == Vec2()) SetupPathData(rule);  // who came with a wave
  return Distance(*rule.point, walker->GetPosition()) <= kHalf;
}

bool BattleRoomEndLogic::HaveMonstersArrived(const BattleResultParam& rule) {
  if (!rule.point) return false;
  List<IEntity*> monsters;
  battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, monsters);
  for (const IEntity* monster : monsters) {
    const bool isNew = std::find(curEnterIds_.begin(), curEnterIds_.end(), monster->entityId) == curEnterIds_.end();
    if (isNew && Distance(*rule.point, monster->GetPosition()) <= kHalf) curEnterIds_.push_back(monster->entityId);
  }
  return int(curEnterIds_.size()) >= Int(CellFields<std::string_view, 2>(rule.strParams)[1]);
}

// ----- What happens -----

void BattleRoomEndLogic::OnWaveClearMsg(const RoomFlowMsg&) { JudgeGoal(BattleEndType::BET_WAVECOUNT); }

void BattleRoomEndLogic::OnSpawnEndMsg(const RoomFlowMsg&) { hasSpawnEnded_ = true; }

// Summons of heroes count too.
void BattleRoomEndLogic::OnAvatarDeadMsg(const AvatarDeadMsg& message) {
  const Avatar& avatar = *message.entity;
  if (avatar.entityType == EntityType::ET_PLAYER) return;
  battle_.counters.killCountMonsterIds.push_back(avatar.avatarData.tplId);
  ++battle_.counters.killCount;

  JudgeGoal(BattleEndType::BET_KILLCOUNT);
  CountKillScore(avatar);
  JudgeGoal(BattleEndType::BET_KILLSPECIAL);
  JudgeGoal(BattleEndType::BET_KILL_SPE_COUNT);
  Judge(failRules_, Kind(BattleFailEndType::BFET_SPECIFY_DEAD),
        [this](std::string_view ids) { return AreDead(battle_, ids, 1); });
  Judge(failRules_, Kind(BattleFailEndType::BFET_SPECIFY_MONSTER_DEAD),
        [this](std::string_view ids) { return AreDead(battle_, ids); });
  Judge(failRules_, Kind(BattleFailEndType::BFET_SPECIFY_MONSTER_COUNT),
        [this](std::string_view counts) { return AreDeadSoOften(battle_, counts); });
}

void BattleRoomEndLogic::CountKillScore(const Avatar& avatar) {
  bool isCounted = false;
  Judge(winRules_, Kind(BattleEndType::BET_MONSTER_SCORE), [&](std::string_view score) {
    if (avatar.killerId < 0) return false;
    isCounted = true;
    const auto row = GetConfigDic<MonsterData>().Find(avatar.avatarData.tplId);
    if (row) battle_.counters.specialScore += row->monsterDeadPoint;
    return battle_.counters.specialScore >= Int(score);
  });
  if (isCounted) battle_.bus.Send(RoomFlowMsg{.id = MessageId::kRoomSpecifyScore});
}

void BattleRoomEndLogic::OnSpecifyScoreMsg(const RoomFlowMsg&) {
  const auto isReached = [this](std::string_view score) { return battle_.counters.specialScore >= Int(score); };
  const auto rule = std::find_if(winRules_.begin(), winRules_.end(), [](const BattleResultParam& other) {
    const auto type = BattleEndType(other.endType);
    return !other.hasHeld && (type == BattleEndType::BET_HEART_SCORE || type == BattleEndType::BET_SPECIAL_SCORE);
  });
  if (rule != winRules_.end()) Judge(winRules_, rule->endType, isReached);
}

void BattleRoomEndLogic::OnShowHitWhiteMsg(const ShowHitWhiteMsg&) {
  if (failRules_.empty()) return;
  ++curBeHitCount_;
  Judge(failRules_, Kind(BattleFailEndType::BFET_HIT_COUNT),
        [this](std::string_view count) { return curBeHitCount_ >= Int(count); });
}

void BattleRoomEndLogic::OnSingleLineEnterMsg(const RoomFlowMsg& message) {
  if (!message.flag) ++battle_.counters.singleLineErrorCount;
  Judge(failRules_, Kind(BattleFailEndType::BFET_ENTER_ERR_LINE),
        [this](std::string_view count) { return battle_.counters.singleLineErrorCount >= Int(count); });
}

void BattleRoomEndLogic::OnRoomEndMsg(const RoomEndEventMsg& message) {
  static const MsgId kDoorsChange("doorBehaviorChangeType");
  curBeHitCount_ = 0;
  const auto row = GetConfigDic<EndroomeventData>().Find(message.endRoomEventId);
  if (row && row->eventType == kOpensDoors && row->parameter1.empty())
    BattleGraphHost(battle_).SendToAll(kDoorsChange, 1);
}
