#pragma once
#include <algorithm>
#include <cstdint>
#include <string_view>
#include <vector>

#include "config/cells.h"
#include "config/enums/buildingtype.h"
#include "net/messages/session.pb.h"

namespace Messages {
class EnterPlaceResponse;
}  // namespace Messages
enum class TipPlace : std::int32_t;
enum class GuideLevelP : std::int32_t;

// What the game server knows of a player is what it tells the client at the start of the game. So that message serves
// as the player's state and, written as JSON, as the player's file.
using Player = Messages::EnterPlaceResponse;

constexpr int kDiamond = 200000001;
constexpr int kCoin = 200000002;
constexpr int kEnergy = 200000003;
constexpr int kGuardianExperience = 400000001;

Player NewPlayer(std::uint64_t now);
std::string FirstName();                // of whoever has chosen none, in the language of the moment
Player GrownPlayer(std::uint64_t now);  // with a full bag, to see what new players don't reach for long

// Game days begin at 05:00, weeks on Mondays. This server's clock shows UTC.
constexpr std::uint64_t DayOf(std::uint64_t time) { return (time - std::min<std::uint64_t>(time, 5 * 3600)) / 86400; }
constexpr std::uint64_t BeginOfDay(std::uint64_t day) { return day * 86400 + 5 * 3600; }  // as DayOf counts them
constexpr std::uint64_t WeekOf(std::uint64_t time) { return (DayOf(time) + 3) / 7; }
constexpr std::uint64_t NextWeekAt(std::uint64_t time) { return BeginOfDay((WeekOf(time) + 1) * 7 - 3); }
constexpr int WeekdayOf(std::uint64_t time) { return int((DayOf(time) + 3) % 7) + 1; }  // 1 is Monday
constexpr std::uint32_t DayLeft(std::uint64_t now) {                                    // seconds
  return static_cast<std::uint32_t>(BeginOfDay(DayOf(now) + 1) - now);
}
constexpr std::uint32_t WeekLeft(std::uint64_t now) {
  return DayLeft(now) + 86400 * static_cast<std::uint32_t>(7 - WeekdayOf(now));
}

// Gives back the energy that has grown since the last time.
void RecoverEnergy(Player& player, std::uint64_t now);

// Items that are counted. Costs and rewards are cells of config tables: "200000002,100|200000001,5".
std::uint32_t CountOf(const Player& player, int item);
void Give(Player& player, int item, std::uint32_t count);
void GiveReward(Player& player, std::string_view reward);
// And says what it was. Gear comes at a level that its page has promised.
void GiveReward(Player& player, std::string_view reward, Messages::AllReward& told, int gearLevel = 1);
bool Pay(Player& player, std::string_view cost);  // all of it, or nothing and false
bool Pay(Player& player, const std::vector<ItemCount>& cost);
bool Pay(Player& player, const ItemCount& cost);
bool PayFor(Player& player, std::string_view price, std::uint32_t number);  // of something with that price
bool PayOneOf(Player& player, std::string_view prices);  // "item,count|item,count": the first that the player can pay
bool PayRevival(Player& player);                         // in a battle

// What guardian and hero learn in a won fight, whatever it is: as much as its energy is worth.
void GiveExperience(Player& player, int energy);

// For the next thing that the player gets. Never one that something had before: the client may still know that.
std::uint64_t NewId(const Player& player);
Messages::EquipItem& GiveEquip(Player& player, int item, int level = 1);  // with affixes of its own
Messages::SkillBook& GiveSkillBook(Player& player, int item);
Messages::Beacon& GiveBeacon(Player& player, int item);
Messages::Rune& GiveRune(Player& player, int item);
// Or what he turns into for a player who has him.
void GiveServant(Player& player, int servant, Messages::AllReward& told);
Messages::Hero* FindHero(Player& player, int hero);  // null where the player doesn't own that hero
int BuildingLevel(const Player& player, BuildingType building);
MainLine BestRun(const Player& player);
bool IsFunctionOpen(const Player& player, GuideLevelP function);

// A red point of the lobby.
void SetTip(Player& player, TipPlace place, bool isSet);

// The picture, frame or dress of a list that is worn, or 0.
int Worn(const google::protobuf::RepeatedPtrField<Messages::headPic>& list);

template <class List, class Value>
bool Has(const List& list, const Value& value) {
  return std::ranges::find(list, value) != list.end();
}

// FindIn(player.servantlist(), &Messages::Servant::tplid, id); null where there is none.
template <class List, class Key, class Value>
auto* FindIn(List& list, Key key, Value value) {
  const auto found =
      std::find_if(list.begin(), list.end(), [&](const auto& element) { return (element.*key)() == value; });
  return found == list.end() ? nullptr : &*found;
}

// What changed between two states, in the form that a client applies to its copy. What the update has no room for (a
// servant's new level, an activity's text) is told by the replies of its commands.
void WriteChanges(const Player& before, const Player& after, Messages::PlayerAttrUpdate& update);
