#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "net/messages/records.pb.h"
#include "servers/game/player.h"
#include "servers/game/records.h"

// All players of the server: a file for each, and one with the names of their accounts. Three residents live here, too,
// so that somebody who plays alone finds friends, rivals and a guild. They never log in; residents.inc tells of them.
class Players {
 public:
  explicit Players(std::string folder) : folder_(std::move(folder)) {}

  // --- To look at others
  const Player* Find(std::uint64_t id) const;  // null where nobody with that id has ever been in the game
  std::vector<std::uint64_t> Ids() const;      // residents first
  const std::map<std::uint64_t, Player>& Residents() const;
  bool IsResident(std::uint64_t id) const { return Residents().contains(id); }
  Messages::UserInfo InfoOf(std::uint64_t id, std::uint64_t now) const;  // as friends, ranks and chats show somebody

  // --- For the server itself, which changes only the player whose command it answers
  struct Kept {
    Player player;
    GameRecords own;
    bool hasEntered = false;  // there is a file
  };
  std::uint64_t FindAccount(const std::string& name);  // the player's id; a new name gets one
  Kept& Open(std::uint64_t id) { return Load(id); }
  void Save(std::uint64_t id, const Player& player);  // and the records as they are now

 private:
  std::string AccountsFile() const { return folder_ + "/accounts.json"; }
  std::string FileOf(std::uint64_t id) const;
  std::map<std::string, std::uint64_t> Accounts() const;
  Kept& Load(std::uint64_t id) const;

  std::string folder_;
  mutable std::map<std::uint64_t, Kept> kept_;  // each read from its file once
  mutable std::map<std::uint64_t, Player> residents_;
};
