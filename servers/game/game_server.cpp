#include "servers/game/game_server.h"

#include <ctime>
#include <memory>
#include <random>
#include <utility>

#include "base/files.h"
#include "base/guard.h"
#include "base/hash.h"
#include "base/json.h"
#include "base/text.h"
#include "config/black_tortoise.h"
#include "net/message_fields.h"
#include "net/message_json.h"

namespace {
using google::protobuf::Message;

constexpr std::uint64_t kServer = 1;
constexpr std::uint64_t kPlayersPerServer = 10000;  // a player's id modulo this is the server's

std::uint64_t Now() { return static_cast<std::uint64_t>(std::time(nullptr)); }

std::string RandomText() {
  std::random_device random;
  std::string bytes;
  for (int i = 0; i < 16; ++i) bytes += static_cast<char>(random());
  return Hex(bytes);
}

// The key is what the last reply gave, unless the client or this server has started anew since. As it is one byte, the
// others are tried too. False where the bytes are no such request under any.
bool Unscramble(const std::string& body, std::uint8_t key, Message& request) {
  for (int i = 0; i < 256; ++i) {
    std::string plain = body;
    BlackTortoise::XOREncrypt(plain, static_cast<std::uint8_t>(key + i));
    if (request.ParseFromString(plain) && request.GetReflection()->GetUnknownFields(request).empty()) return true;
  }
  return false;
}

// A refusal without a message: the client reads it as a result code.
std::string Refuse(ErrorCodeEnum code) { return std::to_string(code); }
}  // namespace

std::string GameService::Answer(const GameCall& call) {
  const std::lock_guard lock(mutex_);
  const CommandEntry* entry = FindCommand(call.command);
  if (!entry) return Refuse(ERR_MSG_NOT_EXIST_HANDLE);
  if (call.body.empty()) return Refuse(ERR_PARAMS);
  if (call.command == LoginAccount::kInfo.name || call.command == LoginGame::kInfo.name) {
    return Run(*entry, beforeLogin_, call.body);
  }

  const auto found = sessions_.find(call.token);
  if (found == sessions_.end() || found->second.secret != call.secret) return Refuse(ERR_ACCOUNT_NOT_LOGIN);
  Session& session = found->second;
  std::string request = std::string(call.command) + '\n' + std::string(call.body);
  if (request == session.lastRequest) return session.lastReply;

  const int sequence = static_cast<std::uint8_t>(call.body.back());
  if (call.command == EnterPlace::kInfo.name) session.sequence = 0;
  if (session.sequence >= 0) {
    if (sequence != session.sequence) return Refuse(ERR_PARAMS);
    session.sequence = (sequence + 1) % 256;
  }
  session.lastReply = Run(*entry, session, call.body);
  session.lastRequest = std::move(request);
  return session.lastReply;
}

std::string GameService::Run(const CommandEntry& entry, Session& session, std::string_view body) {
  const std::string_view command = entry.info->name;
  const bool isScrambled = BlackTortoise::IsScrambled(command);
  const std::unique_ptr<Message> request(entry.request->New());
  const std::unique_ptr<Message> reply(entry.response->New());
  body.remove_suffix(1);  // the sequence byte
  bool isRead = request->ParseFromArray(body.data(), static_cast<int>(body.size()));
  if (isScrambled) isRead = Unscramble(std::string(body), session.scrambleKey, *request);
  if (!isRead) return Refuse(ERR_PARAMS);

  ErrorCodeEnum result = ERR_UNKNOW;
  Guard(command, [&] { result = Perform(command, session, *request, *reply); });
  if (result != SUCCESSED && result != ERR_IN_LOGIN_QUEUE) reply->Clear();
  SetResult(*reply, result);
  std::string bytes = reply->SerializeAsString();
  if (isScrambled) {
    session.scrambleKey = static_cast<std::uint8_t>(std::random_device()());
    bytes += static_cast<char>(session.scrambleKey);
  }
  return bytes;
}

ErrorCodeEnum GameService::Perform(std::string_view command, const Session& session, const Message& request,
                                   Message& reply) {
  if (command == LoginAccount::kInfo.name) {
    OnLoginAccount(static_cast<const LoginAccountRequest&>(request), static_cast<LoginAccountResponse&>(reply));
    return SUCCESSED;
  }
  if (command == LoginGame::kInfo.name) {
    return OnLoginGame(static_cast<const LoginGameRequest&>(request), static_cast<LoginGameResponse&>(reply));
  }
  if (command == LoginQueue::kInfo.name) {
    const bool isExit = static_cast<const LoginQueueRequest&>(request).isexit();
    return isExit ? SUCCESSED : AdmitPlayer(session.account, static_cast<LoginQueueResponse&>(reply));
  }

  Player player = LoadPlayer(session.account);
  player.set_servertime(Now());
  RecoverEnergy(player, player.servertime());
  const Player before = player;
  const std::string file = PlayerFile(session.account);
  KeptRecords records(file.substr(0, file.rfind('.')));
  const ErrorCodeEnum result = behaviours_.Run(command, player, records, request, reply);
  if (result != SUCCESSED) return result;
  if (command == EnterPlace::kInfo.name) reply.CopyFrom(player);

  RecoverEnergy(player, player.servertime());
  const bool isChanged = player.SerializeAsString() != before.SerializeAsString();
  if (auto* update = isChanged ? MutableAttrUpdate(reply) : nullptr) WriteChanges(before, player, *update);
  if (isChanged || !FileExists(file)) WriteFile(file, WriteMessageJson(player));
  records.Save();
  return SUCCESSED;
}

void GameService::OnLoginAccount(const LoginAccountRequest& request, LoginAccountResponse& reply) {
  const std::uint64_t account = FindAccount(request.openid().empty() ? request.accountname() : request.openid());
  const std::string file = PlayerFile(account);
  if (request.accountname() == "Veteran" && !FileExists(file)) WriteFile(file, WriteMessageJson(GrownPlayer(Now())));
  cookies_[account] = RandomText();
  reply.set_accountid(account);
  reply.set_logincookie(cookies_[account]);
  reply.set_openid(request.openid());
  reply.set_lastserverid(kServer);
  auto& server = *reply.add_serverlist();
  server.set_id(kServer);
  server.set_showid(kServer);
  server.set_realid(kServer);
  server.set_name("Local");
  server.set_url(url_);
  server.set_status(1);
  server.set_servergroupid(kServer);
  auto& group = *reply.add_servergrouplist();
  group.set_id(kServer);
  group.set_name("Home");
  auto& mine = *reply.add_myserverlist();
  mine.set_serverid(kServer);
  mine.mutable_role()->set_name(LoadPlayer(account).name());
}

ErrorCodeEnum GameService::OnLoginGame(const LoginGameRequest& request, LoginGameResponse& reply) {
  const auto cookie = cookies_.find(request.accountid());
  if (cookie == cookies_.end() || cookie->second != request.logincookie()) return ERR_CHECK_LOGIN;
  // An account plays in one place at a time. A client that only returned to the login goes on with its key.
  Session session;
  session.account = request.accountid();
  session.secret = RandomText();
  std::erase_if(sessions_, [&](const auto& other) {
    if (other.second.account != session.account) return false;
    session.scrambleKey = other.second.scrambleKey;
    return true;
  });

  const ErrorCodeEnum result = AdmitPlayer(session.account, reply);
  reply.set_isnewplayer(!FileExists(PlayerFile(session.account)));
  reply.set_secret(session.secret);
  reply.set_token(RandomText());
  sessions_[reply.token()] = std::move(session);
  return result;
}

template <class Reply>
ErrorCodeEnum GameService::AdmitPlayer(std::uint64_t account, Reply& reply) {
  constexpr int kSecondsEach = 15;
  if (waiting > 0) {
    Messages::LoginQueueData& queue = *reply.mutable_queuedata();
    queue.set_pos(static_cast<std::uint32_t>(waiting));
    queue.set_totalcount(static_cast<std::uint32_t>(waiting));
    queue.set_waittime(static_cast<std::uint32_t>(waiting * kSecondsEach));
    --waiting;
    return ERR_IN_LOGIN_QUEUE;
  }
  const Player player = LoadPlayer(account);
  Messages::User& user = *reply.add_users();
  user.set_id(account * kPlayersPerServer + kServer);
  user.set_name(player.name());
  user.set_level(player.level());
  user.set_registertime(player.startservertime());
  return SUCCESSED;
}

std::uint64_t GameService::FindAccount(const std::string& name) const {
  const std::string file = folder_ + "/accounts.json";
  std::map<std::string, std::uint64_t> accounts;
  if (const auto text = ReadFile(file); text && !ReadJson(*text, accounts)) throw FileError(file + " is damaged");
  const auto [account, isNew] = accounts.try_emplace(name, accounts.size() + 1);
  if (isNew) WriteFile(file, WriteJson(accounts));
  return account->second;
}

std::string GameService::PlayerFile(std::uint64_t account) const {
  return Format("{0}/player{1}.json", folder_, account);
}

Player GameService::LoadPlayer(std::uint64_t account) const {
  const std::string file = PlayerFile(account);
  const auto text = ReadFile(file);
  if (!text) return NewPlayer(Now());
  Player player;
  if (!ReadMessageJson(*text, player)) throw FileError(file + " is damaged");
  return player;
}

GameServer::GameServer(const std::string& folder, int port) : service_(folder), line_(port) {
  service_.SetUrl(line_.Url());
  line_.http.Put("/(\\w+)", [this](const httplib::Request& request, httplib::Response& response) {
    response.body = service_.Answer({.command = request.matches[1].str(),
                                     .secret = request.get_header_value("SECRET"),
                                     .token = request.get_header_value("TOKEN"),
                                     .body = request.body});
  });
  line_.Start();
}
