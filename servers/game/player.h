#pragma once
#include <cstdint>
#include <string_view>

#include "net/messages/session.pb.h"

// What the game server knows of a player is what it tells the client at the start of the game. So that message serves
// as the player's state and, written as JSON, as the player's file.
using Player = Messages::EnterPlaceResponse;

constexpr int kDiamond = 200000001;
constexpr int kCoin = 200000002;
constexpr int kEnergy = 200000003;

Player NewPlayer(std::uint64_t now);
Player GrownPlayer(std::uint64_t now);  // with a full bag, to see what new players don't reach for long

// Gives back the energy that has grown since the last time.
void RecoverEnergy(Player& player, std::uint64_t now);

// Items that are counted. Costs and rewards are cells of config tables: "200000002,100|200000001,5".
std::uint32_t CountOf(const Player& player, int item);
void Give(Player& player, int item, std::uint32_t count);
void GiveReward(Player& player, std::string_view reward);
bool Pay(Player& player, std::string_view cost);  // all of it, or nothing and false

Messages::EquipItem& GiveEquip(Player& player, int item);
Messages::Hero* FindHero(Player& player, int hero);  // null where the player doesn't own that hero

// What changed between two states, in the form that a client applies to its copy.
void WriteChanges(const Player& before, const Player& after, Messages::PlayerAttrUpdate& update);
