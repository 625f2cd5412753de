#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "servers/game/behaviours.h"
#include "servers/local_server.h"
#include "servers/room/room_server.h"

// The game server that comes with the client: it answers every command, keeps players in files, and speaks the protocol
// that protocol_manager.h describes from the other end. It welcomes every account name and asks for no password, since
// only this machine reaches it.

// One command as it arrives.
struct GameCall {
  std::string_view command;
  std::string_view secret;
  std::string_view token;
  std::string_view body;
};

// The server without its line.
class GameService {
 public:
  // The folder holds what players.h tells of, and a file with what players share.
  explicit GameService(std::string folder);

  void SetUrl(std::string url) { url_ = std::move(url); }  // where players of the account server find this one
  std::string Answer(const GameCall& call);                // from any thread
  std::string Redeem(std::uint64_t player, const std::string& code);  // a gift code; the same

  std::function<std::uint64_t()> clock;  // seconds since 1970; a test sets its own
  RoomServer* rooms = nullptr;
  // By which a test speaks as another server: it may perform the command, or answer in its place.
  using StandIn = std::function<ErrorCodeEnum(std::string_view command, google::protobuf::Message& reply,
                                              const std::function<ErrorCodeEnum()>& perform)>;
  StandIn standIn;
  // Or plays a player's part: what this changes the client learns from the next reply.
  void Change(std::uint64_t player, const std::function<void(Caller&)>& change);
  int waiting = 0;  // players before the next one who logs in; one leaves the queue at each question
  // Texts come in the language of whoever asks. Beside a client in the same process that is the client's anyway.
  bool isAlone = false;

 private:
  struct Session {
    std::uint64_t player = 0;    // 0 before the login
    Player told;                 // as the client knows the player
    std::uint32_t language = 0;  // a LanguageTypeEnum; 0: nobody has said
    std::string secret;
    int sequence = -1;             // the byte that the next request must end with; any until EnterPlace
    std::uint8_t scrambleKey = 0;  // of the next request
    // A request that comes a second time gets its old answer, and is not applied again.
    std::string lastRequest;
    std::string lastReply;
  };

  std::string Run(const CommandEntry& entry, Session& session, std::string_view body);
  static void SpeakAs(Session& session, const google::protobuf::Message& request);
  void KeepWorld();  // writes what players share, if it has changed
  ErrorCodeEnum Perform(std::string_view command, Session& session, const google::protobuf::Message& request,
                        google::protobuf::Message& reply);
  ErrorCodeEnum Play(std::string_view command, Session& session, const google::protobuf::Message& request,
                     google::protobuf::Message& reply);
  void OnLoginAccount(const Messages::LoginAccountRequest& request, Messages::LoginAccountResponse& reply);
  ErrorCodeEnum OnLoginGame(const Messages::LoginGameRequest& request, Messages::LoginGameResponse& reply);

  template <class Reply>
  ErrorCodeEnum AdmitPlayer(std::uint64_t player, Reply& reply);

  std::mutex mutex_;
  std::string worldFile_;
  std::string url_;
  Behaviours behaviours_;
  Players players_;
  GameRecords world_;
  std::map<std::uint64_t, std::string> cookies_;          // by player, to prove that LoginAccount came before LoginGame
  std::map<std::string, Session, std::less<>> sessions_;  // by token
  std::set<std::string, std::less<>> replaced_;           // tokens of players who have logged in anew since
  Session beforeLogin_;
};

class GameServer {
 public:
  explicit GameServer(const std::string& folder, int port = 0);
  std::string Url() const { return line_.Url(); }
  // Before anybody logs in.
  void SetQueue(int waiting) { service_.waiting = waiting; }
  void SetAlone() { service_.isAlone = true; }
  void SetClock(std::function<std::uint64_t()> clock) { service_.clock = std::move(clock); }
  void SetStandIn(GameService::StandIn standIn) { service_.standIn = std::move(standIn); }
  void Change(std::uint64_t player, const std::function<void(Caller&)>& change) { service_.Change(player, change); }

 private:
  RoomServer rooms_;
  GameService service_;
  LocalServer line_;
};
