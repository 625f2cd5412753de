#include "battle/mode/run/run_battle_logic.h"

#include <stdexcept>

#include "base/log.h"
#include "base/messages/battlemsg.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/map.h"
#include "battle/map/map_creator.h"
#include "config/tables/map.h"
#include "config/tables/room.h"

namespace {
constexpr int kDepartTime = 20;  // frames in which the hero takes his leave, and what lies about flies to him

const RoomCross* EntryOf(const Room& room) {
  const auto& entries = room.allInCrossDic();
  const auto entry = std::ranges::find(entries, true, &RoomCross::enable);
  return entry == entries.end() ? nullptr : &*entry;
}

Vec2 EntranceOf(const Room& room) {
  const RoomCross* entry = EntryOf(room);
  return entry ? room.Placed(entry->asset->inside) : room.GetBornPoint();
}

bool HasFight(const Room& room) {
  const auto row = room.roomTplData();
  return row && row->monsterSpawn > 0;
}
}  // namespace

Hero* RunBattleLogic::player() const {
  const auto& heroes = battle_.entities->HeroEntityIds();
  IEntity* hero = heroes.empty() ? nullptr : battle_.entities->GetEntityByID(heroes.front());
  return hero && !hero->IsDead() ? static_cast<Hero*>(hero) : nullptr;
}

Room& RunBattleLogic::CurRoom() const { return *battle_.map->GetCurRoom(); }

Vec2 RunBattleLogic::PlaceInRoom(std::string_view name) const {
  const Room& room = CurRoom();
  const Vec2* point = FindAsset(room.asset.points, name);
  return point ? room.Placed(*point) : room.GetBornPoint();
}

// ----- The first room -----

void RunBattleLogic::LoadMapResources() {
  BuildRoom(FirstRoom(), {}, true);
  battle_.collisions->UpdateRoomWallBounds(CurRoom().roomId);
}

void RunBattleLogic::LoadHeroRes() {
  PveBattleLogic::LoadHeroRes();
  if (IsResumed()) ComeIn(*player());
}

void RunBattleLogic::ExpectRoom(int mapId) {
  const int spawn = MapCreator(battle_).DrawMonsterSpawn(mapId);
  if (spawn > 0) spawnsToCome_.push_back(spawn);
}

void RunBattleLogic::Begin() {
  PveBattleLogic::Begin();
  BeginRoom();
}

// ----- A room -----

// The doors of a run are no ways by themselves: their gates stay closed, also when the fight is over.
void RunBattleLogic::BeginRoom() {
  Room& room = CurRoom();
  for (auto* doors : {&room.allInCrossDic(), &room.allOutCrossDic()}) {
    for (RoomCross& door : *doors) {
      door.graph.reset();
      if (door.enable) room.OpenDoor(door, false);
    }
  }
  isRoomOver_ = false;
  actionPoints_.Clear();
  if (Hero* hero = player()) hero->lockRevDmg = false;
  OnRoomBegin(room);
  SetupMusic(room);
  if (!WasRoomOver() && HasFight(room)) return room.SetupFsmActive(true);
  // Nothing leads on from the last room: the run is won, also one whose client ended before it could say so.
  room.bossRoom && !IsGameEnd() ? PveBattleLogic::GameOver({}) : FinishRoom(true);
}

void RunBattleLogic::SetupMusic(const Room& room) {
  const auto row = GetConfigDic<MapData>().Find(battle_.data.battleId);
  if (!row) return;
  const std::string_view music = room.bossRoom && !row->bossBgPath.empty() ? row->bossBgPath : row->bgPath;
  if (!music.empty() && std::exchange(music_, music) != music) battle_.Show(MusicChanged{music});
}

// Rooms end the same way wherever they stand in a run: the last one wins it, whatever its row says.
void RunBattleLogic::GameOver(const RoomFlowMsg& message) {
  if (CurRoom().bossRoom) return PveBattleLogic::GameOver(message);
  OnRoomEndMsg(message);
}

void RunBattleLogic::OnRoomEndMsg(const RoomFlowMsg& message) {
  const bool isCleared = message.text != "0";
  if (!isRoomOver_ && isCleared && CurRoom().bossRoom) return PveBattleLogic::GameOver(message);
  FinishRoom(isCleared);
}

void RunBattleLogic::FinishRoom(bool isCleared) {
  if (std::exchange(isRoomOver_, true)) return;
  PveBattleLogic::OnRoomEndMsg({});
  CleanAllMonsters();
  if (Hero* hero = player()) hero->lockRevDmg = true;
  OnRoomOver(isCleared);
}

void RunBattleLogic::End() {
  PveBattleLogic::End();
  if (isWin_) FinishRoom(true);
}

// From the door as far into the room as its fight needs to begin.
void RunBattleLogic::ComeIn(Hero& hero) const {
  const Vec2 door = EntranceOf(CurRoom()), way = CurRoom().ClosestInside(door) - door;
  hero.SetupPosition(door + battle_.collisions->AdjustTargetVelocityExt(door, way, kHalf), true);
}

// ----- The way on -----

void RunBattleLogic::OpenPortals() {
  for (const RoomCross& door : CurRoom().allOutCrossDic()) {
    const auto event = door.enable ? BehindDoor(door.otherRoomId) : std::nullopt;
    if (!event) continue;
    actionPoints_.Add({.type = RogueActionType::RAT_ENTERROOM_ACTION,
                       .position = CurRoom().Placed(door.asset->inside),
                       .roomId = door.otherRoomId,
                       .event = *event});
  }
}

void RunBattleLogic::OnInput(const BattleInput& input) {
  if (input.kind != InputKind::kAction) return PveBattleLogic::OnInput(input);
  const Hero* hero = player();
  ActionPoint* point = hero && !passage_ ? actionPoints_.Find(input.id) : nullptr;
  const bool isThere = point && point->state == ActionPoint::State::kOpen &&
                       Distance(point->position, hero->GetPosition()) <= ActionPoints::kReach * 2;
  if (!isThere) return;  // pressed too late
  if (point->type != RogueActionType::RAT_ENTERROOM_ACTION) return OnAction(*point);
  for (const RoomCross& door : CurRoom().allOutCrossDic()) {
    if (door.enable && door.otherRoomId == point->roomId) return BeginPassage(point->roomId, door.crossId());
  }
}

void RunBattleLogic::BeginPassage(int roomId, std::string_view doorId) {
  Hero* hero = player();
  if (!hero || passage_) return;
  passage_ = {.roomId = roomId, .doorId = std::string(doorId)};
  hero->SetLockState(true);
  hero->Stay();
  for (const auto gift : {DropAsset::Gives::kHealth, DropAsset::Gives::kAmmunition}) {
    battle_.map->drops.FlyToHero(*hero, gift);
  }
  battle_.Show(BattleMsg::EnterNextRoom{.room = roomId, .isSideRoom = doorId.empty()});
  building_ = battle_.routines.Start(*this, BuildNextRoom());
}

Routine RunBattleLogic::BuildNextRoom() {
  const int end = battle_.frameCount() + kDepartTime;
  co_await Until([this, end] { return battle_.frameCount() >= end; });
  const Box here = CurRoom().RenderBounds();
  try {
    Room& next = BuildRoom(passage_->roomId, (here.Center() + here.Size() * 3).Flat(), false);
    next.active = false;
    passage_->isBuilt = true;
  } catch (const std::runtime_error& error) {
    Log::Error("Not load map prefab: {0}", error.what());
    StayHere();
  }
}

void RunBattleLogic::StayHere() {
  if (!passage_) return;
  building_.Stop();
  if (passage_->isBuilt) battle_.map->RemoveRoom(passage_->roomId);
  passage_.reset();
  if (Hero* hero = player()) hero->SetLockState(false);
}

void RunBattleLogic::EnterNextRoom() {
  if (!passage_ || !passage_->isBuilt) return;
  const Passage passage = *std::exchange(passage_, std::nullopt);
  const int last = battle_.map->curRoomId;
  const Vec2 entrance = EntranceOf(*battle_.map->GetRoom(passage.roomId));
  battle_.map->drops.Clear();
  battle_.bus.Send(RoomFlowMsg{.id = MessageId::kLeaveRoom, .roomId = last, .text = passage.doorId});
  battle_.bus.Send(
      RoomFlowMsg{.id = MessageId::kEnterRoom, .roomId = passage.roomId, .position = entrance, .flag = true});
  if (Hero* hero = player()) {
    ComeIn(*hero);
    hero->SetLockState(false);
  }
  battle_.map->RemoveRoom(last);
  battle_.Show(RoomRemoved{last});
  battle_.Show(RoomAdded{passage.roomId});
  BeginRoom();
}
