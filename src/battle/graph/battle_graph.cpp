#include "battle/graph/battle_graph.h"

#include <array>
#include <stdexcept>

#include "base/graph_actions.h"
#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/entity_manager.h"
#include "battle/graph/actions.h"
#include "battle/map/map.h"

GraphObject ObjectOf(const Avatar* avatar) {
  return avatar ? GraphObject{.kind = int(BattleObjectKind::kEntity), .id = avatar->entityId, .point = {}}
                : GraphObject();
}

Avatar* AvatarOf(const Battle& battle, const GraphObject& object) {
  if (object.kind != int(BattleObjectKind::kEntity)) return nullptr;
  IEntity* entity = battle.entities->GetEntityByID(object.id);
  return entity ? entity->AsAvatar() : nullptr;
}

Vec2 PositionOf(const Battle& battle, const GraphObject& object) {
  const Avatar* avatar = AvatarOf(battle, object);
  return avatar ? avatar->GetPosition() : object.point;
}

int BattleGraphHost::Frame() const { return battle.frameCount(); }
Random& BattleGraphHost::Source() { return battle.random; }

void BattleGraphHost::SendTo(const GraphObject& target, MsgId event, int data) {
  const Avatar* wanted = AvatarOf(battle, target);
  const Room* place = target.kind == int(BattleObjectKind::kRoom) ? battle.map->GetRoom(target.id) : nullptr;
  for (BattleGraph* graph : battle.graphs->Running()) {
    const bool isMeant = (wanted && graph->host.avatar == wanted) || (place && graph->host.room == place);
    if (isMeant) graph->machine.Send(event, data);
  }
}

void BattleGraphHost::SendToAll(MsgId event, int data) {
  for (BattleGraph* graph : battle.graphs->Running()) {
    const Room* room = graph->host.room;
    if (!room || room->active) graph->machine.Send(event, data);  // rooms that nobody sees yet stand still
  }
}

BattleGraph::BattleGraph(const StateGraph& graph, const BattleGraphHost& host, const GraphObject& owner)
    : host(host), machine(graph, this->host, owner) {
  host.battle.graphs->Add(*this);
}

BattleGraph::~BattleGraph() {
  if (host.battle.graphs) host.battle.graphs->Remove(*this);
}

std::span<const std::span<const GraphActionType>> BattleGraphActions() {
  static const std::array tables{CommonGraphActions(), UtilityActions(),  MovementActions(),
                                 SpellActions(),       SpawnActions(),    RoomConditionActions(),
                                 RoomCommandActions(), RoomQueryActions()};
  return tables;
}

const StateGraph* BattleGraphs::Find(std::string_view path) {
  const auto found = graphs_.find(path);
  if (found != graphs_.end()) return found->second.get();
  std::unique_ptr<StateGraph>& graph = graphs_[std::string(path)];
  try {
    const std::string* text = FindAsset(battle_.assets.graphs, path);
    if (!text) throw std::runtime_error("there is no such graph");
    graph = std::make_unique<StateGraph>(*text, BattleGraphActions());
  } catch (const std::runtime_error& error) {
    Log::Error("The graph {0} can't be used: {1}", path, error.what());
  }
  return graph.get();
}
