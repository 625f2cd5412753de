#include "battle/map/room.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/map/map.h"
#include "config/tables/room.h"

namespace {
constexpr RoomDir kSides[] = {RoomDir::Down, RoomDir::Left, RoomDir::Right, RoomDir::Up};

RoomCross* Find(std::vector<RoomCross>& doors, std::string_view id) {
  const auto found = std::ranges::find(doors, id, &RoomCross::crossId);
  return found == doors.end() ? nullptr : &*found;
}

const Vec2* FindPoint(const AssetMap<Vec2>& points, std::string_view name) { return FindAsset(points, name); }

// The name of the spawn set that a cell such as "IL,Yard1|IR,Yard2" has for an entry; empty where it has none.
std::string_view SpawnSetOf(std::string_view cell, std::string_view entry) {
  for (std::string_view rest : Split(cell, '|')) {
    if (NextPart(rest, ',') == entry) return NextPart(rest, ',');
  }
  return {};
}
}  // namespace

Room::Room(Battle& battle, int roomId, int roomTplId, const RoomAsset& asset, bool isMaster)
    : roomId(roomId), roomTplId(roomTplId), asset(asset), isMasterLine(isMaster), battle_(battle) {
  for (const DoorAsset& door : asset.doors) {
    (door.isExit ? exits_ : entries_)
        .push_back({.asset = &door, .roomId = roomId, .isUnlocked = door.isGateOpen, .isGateOpen = door.isGateOpen});
  }
}

Room::~Room() = default;

Ref<const RoomData> Room::roomTplData() const { return GetConfigDic<RoomData>().Find(roomTplId); }

RoomCross* Room::GetInCrossInfo(std::string_view id) { return Find(entries_, id); }
RoomCross* Room::GetOutCrossInfo(std::string_view id) { return Find(exits_, id); }

std::vector<RoomDir> Room::GetAvailableDir() const {
  std::vector<RoomDir> free;
  for (const RoomDir side : kSides) {
    const auto isJoined = [side](const RoomCross& door) { return door.enable && door.dir() == side; };
    if (std::ranges::none_of(entries_, isJoined) && std::ranges::none_of(exits_, isJoined)) free.push_back(side);
  }
  return free;
}

void Room::SetRoomInCross(const Room* previous, std::string_view previousOutId, std::string_view inId, bool move) {
  RoomCross* entry = GetInCrossInfo(inId);
  if (!entry || !previous) {
    position_ = {};
    bornRoom = true;
    return;
  }
  if (move) {
    const auto exit = std::ranges::find(previous->exits_, previousOutId, &RoomCross::crossId);
    if (exit != previous->exits_.end()) position_ = previous->Placed(exit->asset->point) - entry->asset->point;
  }
  entry->enable = true;
  entry->otherRoomId = previous->roomId;
  entry->otherCrossId = previousOutId;
}

void Room::SetRoomOutCross(int nextRoomId, std::string_view nextInId, std::string_view outId) {
  RoomCross* exit = GetOutCrossInfo(outId);
  if (!exit) return;
  exit->enable = true;
  exit->otherRoomId = nextRoomId;
  exit->otherCrossId = nextInId;
}

void Room::SetupRoomInOutState(std::string_view inId, std::span<const int> nextRoomIds, bool isBorn) {
  bornRoom = isBorn;
  bossRoom = nextRoomIds.empty();
  RoomCross* entry = GetInCrossInfo(inId);
  if (entry) {
    entry->enable = true;
  } else if (isBorn) {
    SetupBornSpawnPoints(inId);
  }
  for (RoomCross& exit : exits_) {
    if (nextRoomIds.empty()) return;
    if (entry && exit.dir() == entry->dir()) continue;
    exit.enable = true;
    exit.otherRoomId = nextRoomIds.front();
    nextRoomIds = nextRoomIds.subspan(1);
  }
}

bool Room::IsWalledUp(const RoomCross& door) const {
  const auto isJoined = [gap = door.crossId().substr(1)](const RoomCross& other) {
    return other.enable && other.crossId().substr(1) == gap;
  };
  return std::ranges::none_of(entries_, isJoined) && std::ranges::none_of(exits_, isJoined);
}

void Room::OpenDoor(RoomCross& door, bool isOpen) {
  door.isUnlocked = isOpen;
  MoveGate(door);
}

void Room::MoveGates() {
  for (std::vector<RoomCross>* doors : {&entries_, &exits_}) {
    for (RoomCross& door : *doors) {
      if (door.enable) MoveGate(door);
    }
  }
}

void Room::MoveGate(RoomCross& door) {
  const bool isOpen = door.isUnlocked && battle_.map->curRoomId == roomId;
  if (door.asset->gate == Box() || door.isGateOpen == isOpen) return;
  door.isGateOpen = isOpen;
  battle_.Show(DoorChanged{roomId, door.crossId(), isOpen});
  if (isOpen) return;
  // Nobody gets out of a wall again.
  List<Avatar*> avatars;
  battle_.entities->GetAllAvatars(avatars);
  for (Avatar* avatar : avatars) {
    if (Placed(door.asset->gate).Contains(avatar->GetPosition())) {
      avatar->SetupPosition(Placed(door.asset->inside), true);
    }
  }
}

List<Box> Room::OwnWallBounds() const {
  List<Box> walls;
  for (const Box& wall : asset.walls) walls.push_back(Placed(wall));
  for (const std::vector<RoomCross>* doors : {&entries_, &exits_}) {
    for (const RoomCross& door : *doors) {
      if (!IsWalledUp(door)) continue;
      for (const Box& wall : door.asset->plug) walls.push_back(Placed(wall));
    }
  }
  return walls;
}

List<Box> Room::WallBounds() const {
  List<Box> walls = OwnWallBounds();
  for (const std::vector<RoomCross>* doors : {&entries_, &exits_}) {
    for (const RoomCross& door : *doors) {
      if (!door.enable) continue;
      for (const Box& wall : door.asset->channel) walls.push_back(Placed(wall));
    }
  }
  return walls;
}

List<Box> Room::LowBounds() const {
  List<Box> walls;
  for (const Box& wall : asset.low) walls.push_back(Placed(wall));
  return walls;
}

List<Box> Room::UnwalkableBounds() const {
  List<Box> boxes;
  for (const Box& box : asset.noPath) boxes.push_back(Placed(box));
  for (const List<Box>& more : {WallBounds(), LowBounds()}) boxes.insert(boxes.end(), more.begin(), more.end());
  for (const auto& prop : brokens) {
    if (!prop->IsBroken()) boxes.push_back(prop->box());
  }
  return boxes;
}

void Room::CreateSpawnPoint() {
  const Ref<const RoomData> row = roomTplData();
  if (!row) return;
  const bool isGuide = battle_.data.battleType == BattleType::BT_GUIDE_PVE;
  for (const RoomCross& door : entries_) {
    if (!door.enable && !isGuide) continue;
    const std::string_view set = SpawnSetOf(row->perfabSpawnPoints, door.crossId());
    if (set.empty()) continue;
    LoadSpawnSet(std::string(row->pathSpawnPoints).append(set));
    return;
  }
}

void Room::SetupBornSpawnPoints(std::string_view in) {
  const Ref<const RoomData> row = roomTplData();
  const std::string_view set = row ? SpawnSetOf(row->perfabSpawnPoints, in) : std::string_view();
  if (set.empty()) {
    Log::Error("Not found Path: {0}", in);
  } else {
    LoadSpawnSet(std::string(row->pathSpawnPoints).append(set));
  }
}

void Room::LoadSpawnSet(std::string_view path) {
  const SpawnSetAsset* set = FindAsset(battle_.assets.spawnSets, path);
  if (!set) {
    Log::Error("There are no spawn points {0}", path);
    return;
  }
  spawnPoints_ = set->points;
  patrolPoints_ = set->patrol;
  for (AssetMap<Vec2>* points : {&spawnPoints_, &patrolPoints_}) {
    for (auto& [name, point] : *points) point = Placed(point);
  }
}

const Vec2* Room::FindSpawnPoint(std::string_view name) const { return FindPoint(spawnPoints_, name); }
const Vec2* Room::FindPatrolPoint(std::string_view name) const { return FindPoint(patrolPoints_, name); }

const Vec2* Room::SpawnPointAt(int index) const {
  if (index < 0 || index >= int(spawnPoints_.size())) return nullptr;
  std::vector<const AssetMap<Vec2>::value_type*> points;
  for (const auto& point : spawnPoints_) points.push_back(&point);
  std::ranges::stable_sort(points, {}, [](const auto* point) { return point->first.size(); });  // "2" before "10"
  return &points[index]->second;
}

Vec2 Room::GetBornPoint() const {
  const Vec2* point = FindPoint(asset.points, "born");
  return point ? Placed(*point) : Vec2();
}

void Room::CreateRoomModer() {
  const Ref<const RoomData> row = roomTplData();
  if (!row || row->perfabDecorationName.empty()) return;
  const int count = 1 + int(std::ranges::count(row->perfabDecorationName, '|'));
  decoration = battle_.random.Range(0, count);
}

Box Room::InnerBounds() const {
  const Box bounds = RenderBounds();
  return Box::Around(bounds.Center(), bounds.Size() * (Fixed(4) / 5));
}

bool Room::IsWellInside(Vec2 point) const { return InnerBounds().Contains(point); }
Vec2 Room::ClosestInside(Vec2 point) const { return InnerBounds().ClosestPoint(point).Flat(); }

std::unique_ptr<BattleGraph> Room::MakeGraph(std::string_view path, BattleObjectKind kind, RoomCross* door) {
  const StateGraph* text = path.empty() ? nullptr : battle_.graphs->Find(path);
  if (!text) return nullptr;
  BattleGraphHost host(battle_);
  host.room = this;
  host.door = door;
  auto made = std::make_unique<BattleGraph>(*text, host, GraphObject{.kind = int(kind), .id = roomId, .point = {}});
  made->machine.Start();
  return made;
}

void Room::StartGraphs() {
  graph = MakeGraph(asset.graph, BattleObjectKind::kRoom, nullptr);
  initGraph = MakeGraph(asset.initGraph, BattleObjectKind::kRoom, nullptr);
  for (BattleGraph* waiting : {graph.get(), initGraph.get()}) {
    if (waiting) waiting->machine.active = false;
  }
  for (std::vector<RoomCross>* doors : {&entries_, &exits_}) {
    for (RoomCross& door : *doors) {
      if (door.enable) door.graph = MakeGraph(door.asset->graph, BattleObjectKind::kDoor, &door);
    }
  }
}

void Room::StepGraphs() {
  if (!active) return;
  if (initGraph) initGraph->machine.Step();
  if (!graph) return;
  graph->machine.Step();
  for (std::vector<RoomCross>* doors : {&entries_, &exits_}) {
    for (RoomCross& door : *doors) {
      if (door.graph) door.graph->machine.Step();
    }
  }
}

void Room::SetupFsmActive(bool isActive) {
  if (graph) graph->machine.active = isActive;
}
