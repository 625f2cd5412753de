#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "base/state_graph.h"
#include "battle/memory.h"

class Avatar;
class Battle;
class Room;
struct RoomCross;

// What objects of graphs are in a battle: GraphObject{int(BattleObjectKind::kEntity), entityId}.
enum class BattleObjectKind { kNone, kEntity, kPoint, kRoom, kDoor };

GraphObject ObjectOf(const Avatar* avatar);                         // none for null
Avatar* AvatarOf(const Battle& battle, const GraphObject& object);  // null where it is none, or gone
Vec2 PositionOf(const Battle& battle, const GraphObject& object);   // of an entity, or the point itself

// What graphs of a battle run for: a monster, a room or a door. Actions reach their world through it:
//   BattleGraphHost& host = run.Host<BattleGraphHost>();
class BattleGraphHost : public GraphHost {
 public:
  explicit BattleGraphHost(Battle& battle) : battle(battle) {}

  int Frame() const override;
  Random& Source() override;
  void SendTo(const GraphObject& target, MsgId event, int data) override;  // a room's hear it with those of its doors
  void SendToAll(MsgId event, int data) override;

  Battle& battle;
  Avatar* avatar = nullptr;  // of a monster's behaviour
  Room* room = nullptr;      // of a room's flow, and of its doors'
  RoomCross* door = nullptr;
};

// A graph and who follows it. Monsters, rooms and doors own theirs and step it; BattleGraphs knows them all, for
// events.
class BattleGraph : public Recycled {
 public:
  BattleGraph(const StateGraph& graph, const BattleGraphHost& host, const GraphObject& owner);
  ~BattleGraph();
  BattleGraph(const BattleGraph&) = delete;

  BattleGraphHost host;
  StateMachine machine;
};

// The graphs of a battle, each read once, and all that run.
class BattleGraphs {
 public:
  explicit BattleGraphs(Battle& battle) : battle_(battle) {}
  const StateGraph* Find(std::string_view path);  // null, with a line in the log, when it is missing or bad

  void Add(BattleGraph& graph) { running_.push_back(&graph); }
  void Remove(BattleGraph& graph) { std::erase(running_, &graph); }
  const List<BattleGraph*>& Running() const { return running_; }  // in the order of their start

 private:
  Battle& battle_;
  std::map<std::string, std::unique_ptr<StateGraph>, std::less<>> graphs_;
  List<BattleGraph*> running_;
};
