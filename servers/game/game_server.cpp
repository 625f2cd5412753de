#include "servers/game/game_server.h"

#include <algorithm>
#include <cctype>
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
#include "config/config_manager.h"
#include "config/texts/login.h"
#include "net/commands/session.h"
#include "net/message_fields.h"
#include "net/message_json.h"
#include "servers/game/accounts.h"
#include "servers/game/gift_codes.h"

namespace {
using google::protobuf::Message;

constexpr std::uint64_t kServer = 1;
constexpr std::uint32_t kReady = 5;  // its status: neither closed nor busy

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

// Whether nothing but time went by, within one day.
bool IsSame(const Player& before, const Player& after) {
  if (DayOf(before.servertime()) != DayOf(after.servertime())) return false;
  const auto timeless = [](Player player) {
    player.clear_servertime();
    for (Messages::RecoverItem& item : *player.mutable_recoveritemlist()) item.clear_curtime();
    return player.SerializeAsString();
  };
  return timeless(before) == timeless(after);
}

// A refusal without a message: the client reads it as a result code.
std::string Refuse(ErrorCodeEnum code) { return std::to_string(code); }
}  // namespace

GameService::GameService(std::string folder)
    : clock([] { return static_cast<std::uint64_t>(std::time(nullptr)); }),
      worldFile_(folder + "/world.json"),
      players_(std::move(folder)) {
  const auto text = ReadFile(worldFile_);
  JsonValue records;
  if (text && !ReadJson(*text, records)) throw FileError(worldFile_ + " is damaged");
  world_.Read(records);
}

std::string GameService::Answer(const GameCall& call) {
  const std::lock_guard lock(mutex_);
  const CommandEntry* entry = FindCommand(call.command);
  if (!entry) return Refuse(ERR_MSG_NOT_EXIST_HANDLE);
  if (call.body.empty()) return Refuse(ERR_PARAMS);
  if (call.command == LoginAccount::kInfo.name || call.command == LoginGame::kInfo.name) {
    return Run(*entry, beforeLogin_, call.body);
  }

  const auto found = sessions_.find(call.token);
  if (found == sessions_.end() || found->second.secret != call.secret) {
    return Refuse(replaced_.contains(call.token) ? ERR_ACCOUNT_ALREADY_LOGIN : ERR_ACCOUNT_NOT_LOGIN);
  }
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

std::string GameService::Redeem(std::uint64_t player, const std::string& code) {
  const std::lock_guard lock(mutex_);
  world_.Forget();
  std::string answer = RedeemCode(world_, players_.Find(player) ? player : 0, code);
  KeepWorld();
  return answer;
}

void GameService::Change(std::uint64_t player, const std::function<void(Caller&)>& change) {
  const std::lock_guard lock(mutex_);
  Players::Kept& kept = players_.Open(player);
  Player changed = kept.player;
  Caller caller{player, clock(), changed, kept.own, world_, players_, rooms};
  change(caller);
  KeepWorld();
  players_.Save(player, changed);
}

void GameService::KeepWorld() {
  if (!world_.HasChanged()) return;
  WriteFile(worldFile_, world_.Write());
  world_.Keep();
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
  if (isAlone) SpeakAs(session, *request);

  ErrorCodeEnum result = ERR_UNKNOW;
  const auto perform = [&] { return Perform(command, session, *request, *reply); };
  const bool isAnswered = Guard(command, [&] { result = standIn ? standIn(command, *reply, perform) : perform(); });
  if (!isAnswered) reply->Clear();  // a refusal can say more, as from when on it will be granted
  SetResult(*reply, result);
  std::string bytes = reply->SerializeAsString();
  if (isScrambled) {
    session.scrambleKey = static_cast<std::uint8_t>(std::random_device()());
    bytes += static_cast<char>(session.scrambleKey);
  }
  return bytes;
}

// Some requests name the language; it holds until another does. Before the login nobody keeps one.
void GameService::SpeakAs(Session& session, const Message& request) {
  const auto* field = request.GetDescriptor()->FindFieldByName("language");
  std::uint32_t language = field ? request.GetReflection()->GetUInt32(request, field) : 0;
  if (language == 0) language = session.language;
  if (session.player) session.language = language;
  ConfigManager::Instance().SetLanguage(language ? static_cast<LanguageTypeEnum>(language) : LanguageTypeEnum::EN);
}

ErrorCodeEnum GameService::Perform(std::string_view command, Session& session, const Message& request, Message& reply) {
  if (command == LoginAccount::kInfo.name) {
    OnLoginAccount(static_cast<const LoginAccountRequest&>(request), static_cast<LoginAccountResponse&>(reply));
    return SUCCESSED;
  }
  if (command == LoginGame::kInfo.name) {
    return OnLoginGame(static_cast<const LoginGameRequest&>(request), static_cast<LoginGameResponse&>(reply));
  }
  if (command == LoginQueue::kInfo.name) {
    const bool isExit = static_cast<const LoginQueueRequest&>(request).isexit();
    return isExit ? SUCCESSED : AdmitPlayer(session.player, static_cast<LoginQueueResponse&>(reply));
  }
  return Play(command, session, request, reply);
}

ErrorCodeEnum GameService::Play(std::string_view command, Session& session, const Message& request, Message& reply) {
  Players::Kept& kept = players_.Open(session.player);
  kept.own.Forget();  // what a refused command changed
  world_.Forget();
  Player player = kept.player;
  Caller caller{session.player, clock(), player, kept.own, world_, players_, rooms};
  const ErrorCodeEnum result = behaviours_.Run(command, caller, request, reply);
  if (result != SUCCESSED) return result;

  const bool isNewDay = DayOf(kept.player.servertime()) != DayOf(player.servertime());
  KeepWorld();
  if (isNewDay || !IsSame(kept.player, player) || kept.own.HasChanged()) players_.Save(session.player, player);
  kept.player.set_servertime(player.servertime());

  // Many replies have no room for changes. These wait for the next that has.
  if (command == EnterPlace::kInfo.name) reply.CopyFrom(player);
  auto* update = FindAttrUpdate(reply) || !IsSame(session.told, player) ? MutableAttrUpdate(reply) : nullptr;
  if (update) WriteChanges(session.told, player, *update);
  if (update || command == EnterPlace::kInfo.name) session.told = std::move(player);
  return SUCCESSED;
}

void GameService::OnLoginAccount(const LoginAccountRequest& request, LoginAccountResponse& reply) {
  const std::uint64_t id = players_.FindAccount(request.openid().empty() ? request.accountname() : request.openid());
  Players::Kept& kept = players_.Open(id);
  const std::uint64_t deleteTime = kept.own.Of<AccountRecord>().deleteTime;
  if (deleteTime != 0 && deleteTime <= clock()) {
    world_.Forget();
    Caller caller{id, clock(), kept.player, kept.own, world_, players_, rooms};
    behaviours_.Delete(caller);
    KeepWorld();
    kept = {};
  }
  AccountRecord& account = kept.own.Of<AccountRecord>();
  if (!kept.hasEntered) {
    const bool isGrown = request.accountname().starts_with("Veteran");
    kept.player = isGrown ? GrownPlayer(clock()) : NewPlayer(clock());
    if (isGrown) {
      kept.player.set_name(request.accountname());
      account.kinds = {1, 2};
      kept.own.Keep();
    }
  }
  reply.mutable_logicidlist()->Assign(account.kinds.begin(), account.kinds.end());
  reply.set_deletetime(account.deleteTime);
  cookies_[id] = RandomText();
  reply.set_accountid(id);
  reply.set_logincookie(cookies_[id]);
  reply.set_openid(request.openid());
  auto& server = *reply.add_serverlist();
  server.set_id(kServer);
  server.set_showid(kServer);
  server.set_realid(kServer);
  server.set_name(std::string(Lang::Login::HomeServer.Get()));
  server.set_url(url_);
  server.set_status(kReady);
  server.set_servergroupid(kServer);
  auto& group = *reply.add_servergrouplist();
  group.set_id(kServer);
  group.set_name("Home");
  if (!kept.hasEntered) return;
  reply.set_lastserverid(kServer);
  auto& mine = *reply.add_myserverlist();
  mine.set_serverid(kServer);
  *mine.mutable_role() = players_.InfoOf(id, clock());
}

ErrorCodeEnum GameService::OnLoginGame(const LoginGameRequest& request, LoginGameResponse& reply) {
  const auto cookie = cookies_.find(request.accountid());
  if (cookie == cookies_.end() || cookie->second != request.logincookie()) return ERR_CHECK_LOGIN;
  // An account plays in one place at a time. A client that only returned to the login goes on with its key.
  Session session;
  session.player = request.accountid();
  session.language = request.language();
  if (rooms) rooms->Remove(session.player);  // or his team would wait for him
  session.secret = RandomText();
  std::erase_if(sessions_, [&](const auto& other) {
    if (other.second.player != session.player) return false;
    session.scrambleKey = other.second.scrambleKey;
    replaced_.insert(other.first);
    return true;
  });

  const ErrorCodeEnum result = AdmitPlayer(session.player, reply);
  Players::Kept& kept = players_.Open(session.player);
  // The account's login names no language, this one does. Whoever begins grown has his own name.
  if (!kept.hasEntered && kept.player.guardianlevel() == 1) kept.player.set_name(FirstName());
  session.told = kept.player;
  reply.set_isnewplayer(!kept.hasEntered);
  reply.set_secret(session.secret);
  reply.set_token(RandomText());
  sessions_[reply.token()] = std::move(session);
  return result;
}

template <class Reply>
ErrorCodeEnum GameService::AdmitPlayer(std::uint64_t id, Reply& reply) {
  constexpr int kSecondsEach = 15;
  if (waiting > 0) {
    Messages::LoginQueueData& queue = *reply.mutable_queuedata();
    queue.set_pos(static_cast<std::uint32_t>(waiting));
    queue.set_totalcount(static_cast<std::uint32_t>(waiting));
    queue.set_waittime(static_cast<std::uint32_t>(waiting * kSecondsEach));
    --waiting;
    return ERR_IN_LOGIN_QUEUE;
  }
  const Player& player = players_.Open(id).player;
  Messages::User& user = *reply.add_users();
  user.set_id(id);
  user.set_name(player.name());
  user.set_level(player.level());
  user.set_registertime(player.startservertime());
  return SUCCESSED;
}

GameServer::GameServer(const std::string& folder, int port) : service_(folder), line_(port) {
  service_.SetUrl(line_.Url());
  service_.rooms = &rooms_;
  line_.http.Put("/(\\w+)", [this](const httplib::Request& request, httplib::Response& response) {
    response.body = service_.Answer({.command = request.matches[1].str(),
                                     .secret = request.get_header_value("SECRET"),
                                     .token = request.get_header_value("TOKEN"),
                                     .body = request.body});
  });
  line_.http.Post("/cdkey", [this](const httplib::Request& request, httplib::Response& response) {
    const std::string player = request.get_param_value("uid");
    const bool isNumber = !player.empty() && player.size() < 19 &&
                          std::ranges::all_of(player, [](unsigned char c) { return std::isdigit(c); });
    response.body = service_.Redeem(isNumber ? std::stoull(player) : 0, request.get_param_value("cdkey"));
  });
  line_.Start();
}
