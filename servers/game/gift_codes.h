#pragma once
#include <cstdint>
#include <string>

class GameRecords;

// The service of the gift codes, which knows players only by their number: 0 for nobody. It tells what a code brings;
// the player gets it with the next heartbeat. This one knows a single code, "WELCOME", which each player has once.
std::string RedeemCode(GameRecords& world, std::uint64_t player, const std::string& code);
