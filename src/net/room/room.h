#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <variant>

#include "config/enums/roomgoaltype.h"
#include "config/enums/roomvisibletype.h"

namespace google::protobuf {
template <class Key, class T>
class Map;
}

// A team room as its members know it. Distinct from the rooms of a battle's map, so all of it lives in a namespace.
namespace RoomNet {

class Value;

// What members tell each other beside the battle itself: a table for the room and one for each member.
using Property = std::variant<std::monostate, bool, std::int32_t, std::int64_t, std::string>;

class Properties : public std::map<std::string, Property, std::less<>> {
 public:
  using map::map;

  // What has another type counts as absent.
  bool Flag(std::string_view key) const { return Get<bool>(key); }
  std::int32_t Number(std::string_view key) const { return Get<std::int32_t>(key); }
  std::string Text(std::string_view key) const { return Get<std::string>(key); }

  void Merge(const Properties& changes);  // an empty value removes the property

 private:
  template <class T>
  T Get(std::string_view key) const {
    const auto found = find(key);
    const T* value = found == end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : T{};
  }
};

using WireProperties = google::protobuf::Map<std::string, Value>;
void Write(const Properties& properties, WireProperties& wire);
Properties Read(const WireProperties& wire);

// The keys of a room's properties.
namespace RoomPropConfig {
constexpr const char* kEnterBattleData = "kEnterBattleData";          // JSON of EnterBattleData; empty: called off
constexpr const char* kEnterBattleErrorMsg = "kEnterBattleErrorMsg";  // text: who can't fight, and why
constexpr const char* kLevelNameMsg = "kLevelNameMsg";                // text: the room's goal
constexpr const char* kShowPlayerTeamView = "kShowPlayerTeamView";    // number; written: all open the team's screen
constexpr const char* kPauseBattleMsg = "kPauseBattleMsg";            // number: 1 is paused
constexpr const char* kBackToHomeMsg = "kBackToHomeMsg";              // toggled: all leave the battle
constexpr const char* kShowBattleResultMsg = "kShowBattleResultMsg";  // toggled: all see the result
constexpr const char* kBeaconId = "kBeaconId";                        // large number: the goal's item
}  // namespace RoomPropConfig

// And those of its members.
namespace RoomPlayerPropConfig {
constexpr const char* kIsLobbyReady = "kIsLobbyReady";            // flag: agrees to the battle
constexpr const char* kPlayerInfoData = "kPlayerInfoData";        // an enciphered PlayerNetInfo
constexpr const char* kPlayerPositionMsg = "kPlayerPositionMsg";  // text: where the hero stands in the hall
constexpr const char* kStartPosSync = "kStartPosSync";            // the same, for whoever came later
constexpr const char* kPlayerGameEndMsg = "kPlayerGameEndMsg";    // flag: the own battle is over
}  // namespace RoomPlayerPropConfig

struct PlayerBaseProps {
  std::uint64_t userId = 0;
  std::int32_t pic = 0;
  std::int32_t framePic = 0;
  std::uint32_t guardianLevel = 0;
  std::string nickName{};
  std::int64_t ping = 0;  // milliseconds
};

struct RoomBaseProps {
  std::string name{};
  std::uint8_t maxPlayerNum = 0;
  std::string content{};
  RoomGoalType roomGoal = RoomGoalType::Other;
  RoomVisibleType visible = RoomVisibleType::Private;
};

// Both have a byte form of their own. False where the bytes end too early; more behind the last field is passed over.
std::string Write(const PlayerBaseProps& props);
std::string Write(const RoomBaseProps& props);
bool Read(std::string_view bytes, PlayerBaseProps& props);
bool Read(std::string_view bytes, RoomBaseProps& props);

struct Player {
  std::int32_t actorNumber = -1;  // in the room, from 1
  PlayerBaseProps baseProps{};
  bool isLocal = false;
  bool isOnline = true;  // whoever lost the line keeps the place for a minute
  Properties properties{};
};

struct Room {
  std::uint64_t roomId = 0;
  RoomBaseProps baseProps{};
  std::int32_t masterId = 0;                 // who may kick, begin a battle and end it
  std::map<std::int32_t, Player> players{};  // by number: the same order for all members
  Properties properties{};

  Player* Find(std::int32_t actor) {
    const auto found = players.find(actor);
    return found == players.end() ? nullptr : &found->second;
  }
  const Player* Find(std::int32_t actor) const { return const_cast<Room*>(this)->Find(actor); }
};

}  // namespace RoomNet
