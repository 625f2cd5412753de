#include "servers/game/players.h"

#include <stdexcept>
#include <string_view>
#include <utility>

#include "base/files.h"
#include "base/text.h"
#include "net/message_json.h"

namespace {
constexpr std::uint64_t kServer = 1;
constexpr std::uint64_t kPlayersPerServer = 10000;  // a player's id modulo this is the server's
constexpr std::uint64_t kFirstResident = 900000 * kPlayersPerServer + kServer;

std::uint64_t IdOf(std::uint64_t account) { return account * kPlayersPerServer + kServer; }
bool IsId(std::uint64_t id) { return id == IdOf(id / kPlayersPerServer); }  // players type them

// What differs from a new player, for each resident.
constexpr std::string_view kResidents =
#include "servers/game/residents.inc"
    ;

struct RecordsInFile {
  JsonValue records;
};
JSON_FIELDS(RecordsInFile, records)

// Lists that the resident has replace those of the new player.
Player Resident(const JsonValue& description) {
  Player own;
  if (!ReadMessageJson(WriteJson(description), own)) throw std::logic_error("a resident is damaged");
  Player player = NewPlayer(0);
  std::vector<const google::protobuf::FieldDescriptor*> fields;
  own.GetReflection()->ListFields(own, &fields);
  for (const auto* field : fields) player.GetReflection()->ClearField(&player, field);
  player.MergeFrom(own);
  return player;
}
}  // namespace

std::uint64_t Players::FindAccount(const std::string& name) {
  std::map<std::string, std::uint64_t> accounts = Accounts();
  const auto [account, isNew] = accounts.try_emplace(name, accounts.size() + 1);
  if (isNew) WriteFile(AccountsFile(), WriteJson(accounts));
  return IdOf(account->second);
}

std::map<std::string, std::uint64_t> Players::Accounts() const {
  std::map<std::string, std::uint64_t> accounts;
  const auto text = ReadFile(AccountsFile());
  if (text && !ReadJson(*text, accounts)) throw FileError(AccountsFile() + " is damaged");
  return accounts;
}

std::string Players::FileOf(std::uint64_t id) const {
  return Format("{0}/player{1}.json", folder_, id / kPlayersPerServer);
}

Players::Kept& Players::Load(std::uint64_t id) const {
  const auto [entry, isNew] = kept_.try_emplace(id);
  Kept& kept = entry->second;
  if (!isNew) return kept;
  try {
    const std::string file = FileOf(id);
    const auto text = ReadFile(file);
    kept.hasEntered = text.has_value();
    if (!text) {
      kept.player = NewPlayer(0);
      return kept;
    }
    RecordsInFile own;
    if (!ReadMessageJson(*text, kept.player) || !ReadJson(*text, own)) throw FileError(file + " is damaged");
    kept.own.Read(own.records);
  } catch (...) {
    kept_.erase(entry);
    throw;
  }
  return kept;
}

void Players::Save(std::uint64_t id, const Player& player) {
  Kept& kept = kept_.at(id);
  std::string text = WriteMessageJson(player);
  text.resize(text.rfind('}'));
  WriteFile(FileOf(id), text + ", \"records\": " + kept.own.Write() + "}\n");
  kept.player = player;
  kept.own.Keep();
  kept.hasEntered = true;
}

const std::map<std::uint64_t, Player>& Players::Residents() const {
  if (!residents_.empty()) return residents_;
  JsonValue all;
  ReadJson(kResidents, all);
  for (const JsonValue& resident : all.Items()) {
    residents_[kFirstResident + residents_.size() * kPlayersPerServer] = Resident(resident);
  }
  return residents_;
}

const Player* Players::Find(std::uint64_t id) const {
  const auto resident = Residents().find(id);
  if (resident != Residents().end()) return &resident->second;
  if (!IsId(id) || (!kept_.contains(id) && !FileExists(FileOf(id)))) return nullptr;
  const Kept& kept = Load(id);
  return kept.hasEntered ? &kept.player : nullptr;
}

std::vector<std::uint64_t> Players::Ids() const {
  std::vector<std::uint64_t> ids;
  for (const auto& [id, resident] : Residents()) ids.push_back(id);
  for (const auto& [name, account] : Accounts()) {
    if (Find(IdOf(account))) ids.push_back(IdOf(account));
  }
  return ids;
}

Messages::UserInfo Players::InfoOf(std::uint64_t id, std::uint64_t now) const {
  constexpr std::uint64_t kSilence = 150;  // a client is heard of every two minutes
  Messages::UserInfo info;
  const Player* player = Find(id);
  if (!player) return info;
  info.set_id(id);
  info.set_name(player->name());
  info.set_pic(Worn(player->piclist()));
  info.set_headframe(Worn(player->headframelist()));
  info.set_guardianlevel(player->guardianlevel());
  info.set_rogue_record(player->roguerecord().grade() * 1000 + player->roguerecord().stage());
  if (!IsResident(id) && player->servertime() + kSilence < now) info.set_offlinetime(player->servertime());
  return info;
}
