#include "net/protocol/protocol_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <deque>
#include <map>
#include <mutex>
#include <optional>

#include "base/text.h"
#include "config/black_tortoise.h"
#include "config/config_manager.h"
#include "config/packed_config.h"
#include "config/texts/networkconfig.h"
#include "loopback_server.h"
#include "net/commands/hero.h"
#include "net/commands/session.h"
#include "net/commands/social.h"
#include "net/messages/social.pb.h"
#include "servers/game/game_server.h"
#include "temporary_folder.h"
#include "test_client.h"

// The request queue against the real game server, with a line between them that can fail.

namespace {
using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

enum class Fault { None, CutReply, ErrorPage, WrongBytes, EmptyReply, TooBusy, Silence };

// Passes requests on to the server and damages the replies as told, one fault for each.
class FaultyLine {
 public:
  explicit FaultyLine(GameService& service) : service_(service) { service.SetUrl(server_.Url("")); }
  ~FaultyLine() { isOpen_ = false; }

  std::string Url() const { return server_.Url(""); }

  void Fail(const std::vector<Fault>& faults) {
    const std::lock_guard lock(mutex_);
    faults_.assign(faults.begin(), faults.end());
  }

  struct Request {
    std::string command;
    std::string body;
    std::string secrets;  // of the session
  };
  std::vector<Request> Requests() {
    const std::lock_guard lock(mutex_);
    return requests_;
  }
  void Forget() {
    const std::lock_guard lock(mutex_);
    requests_.clear();
  }

 private:
  static std::string_view Header(std::string_view text, std::string_view name) {
    const std::size_t start = text.find(std::string("\r\n") + std::string(name) + ":");
    if (start == text.npos) return {};
    text.remove_prefix(start + name.size() + 3);
    return Trim(text.substr(0, text.find("\r\n")));
  }

  void Answer(const std::string& text, const LoopbackServer::Send& send) {
    const std::string command = text.substr(5, text.find(' ', 5) - 5);
    const std::string body = text.substr(text.find("\r\n\r\n") + 4);
    Fault fault = Fault::None;
    {
      const std::lock_guard lock(mutex_);
      requests_.push_back({command, body, std::string(Header(text, "SECRET")) + std::string(Header(text, "TOKEN"))});
      if (!faults_.empty()) {
        fault = faults_.front();
        faults_.pop_front();
      }
    }
    std::string reply =
        fault == Fault::TooBusy
            ? std::string("\x08\x10")
            : service_.Answer(
                  {.command = command, .secret = Header(text, "SECRET"), .token = Header(text, "TOKEN"), .body = body});
    const char* status = "200 OK";
    std::size_t missing = 0;
    switch (fault) {
      case Fault::CutReply:
        missing = 1;
        break;
      case Fault::ErrorPage:
        status = "502 Bad Gateway";
        reply = "<html>12</html>";
        break;
      case Fault::WrongBytes:
        reply = "<html>welcome to the hotel</html>";
        break;
      case Fault::EmptyReply:
        reply.clear();
        break;
      case Fault::Silence:
        while (isOpen_) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return;
      default:
        break;
    }
    send(Format("HTTP/1.1 {0}\r\nContent-Length: {1}\r\n\r\n", status, reply.size()));
    send(std::string_view(reply).substr(0, reply.size() - missing));
  }

  GameService& service_;
  std::atomic<bool> isOpen_ = true;
  std::mutex mutex_;
  std::deque<Fault> faults_;
  std::vector<Request> requests_;
  LoopbackServer server_{
      [this](const std::string& request, const LoopbackServer::Send& send) { Answer(request, send); }};
};

class ProtocolTest : public testing::Test, public Requester {
 protected:
  ProtocolTest() { ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA)); }

  void Login() {
    client_.Login(line_.Url());
    line_.Forget();
  }

  // A purchase that must neither be lost nor made twice: a new name costs 100 diamonds.
  void Rename(const char* name = "Zoe") {
    UpdatePlayerNameRequest request;
    request.set_name(name);
    Send<UpdatePlayerName>(std::move(request), &ProtocolTest::OnRenamed);
  }
  void OnRenamed(const UpdatePlayerNameResponse&, const UpdatePlayerNameRequest& request) {
    EXPECT_FALSE(client_.host.updates.empty()) << "the player's state changes before the handler hears of it";
    renamed_.push_back(request.name());
  }

  void ComeToForeground() { SendHearingRefusals<HeartBeat>({}, &ProtocolTest::OnForeground); }
  void OnForeground() { isForeground_ = true; }

  // Presses the button of each box until the purchase is through.
  void ConfirmUntilRenamed() {
    std::size_t seen = client_.host.boxes.size();
    client_.Until([&] {
      if (client_.host.boxes.size() > seen) {
        ++seen;
        EXPECT_EQ(client_.host.locks, 1) << "the screen is locked until the purchase is through";
        EXPECT_EQ(client_.protocol.state(), ProtocolManager::State::Error);
        Send<UpdateChat>();  // dropped: it comes again anyway
        client_.host.button();
      }
      return !renamed_.empty();
    });
  }

  TemporaryFolder folder_;
  GameService service_{folder_.path};
  FaultyLine line_{service_};
  TestClient client_;
  std::vector<std::string> renamed_;
  bool isForeground_ = false;
};

TEST_F(ProtocolTest, RequestsGoOutOneByOneWithTheirSequenceBytes) {
  Login();
  Send<UpdateChat>();
  EXPECT_EQ(client_.host.locks, 0);
  Send<GetAllFriend>();
  Rename();
  EXPECT_EQ(client_.host.locks, 2);
  client_.Until([&] { return !renamed_.empty(); });
  EXPECT_EQ(client_.host.locks, 0);

  const auto requests = line_.Requests();
  ASSERT_THAT(requests, SizeIs(3));
  EXPECT_EQ(requests[0].body, "\1");  // an empty message, and the first byte after EnterPlace
  EXPECT_EQ(requests[1].command, "GetAllFriend");
  EXPECT_EQ(requests[1].body, "\x08\x01\2");
  EXPECT_EQ(requests[2].body.back(), 3);
}

TEST_F(ProtocolTest, APurchaseIsMadeOnceWhateverTheLineDoes) {
  const struct {
    const char* name;
    std::initializer_list<Fault> faults;
    std::size_t boxes;
    LangText told;
  } kCases[] = {
      {"cut off in mid-reply", {Fault::CutReply}, 1, Lang::Networkconfig::RequestErrorMsg},
      {"an error page", {Fault::ErrorPage, Fault::ErrorPage}, 2, Lang::Networkconfig::UnreadableAnswerMsg},
      {"bytes that are no message", {Fault::WrongBytes}, 1, Lang::Networkconfig::UnreadableAnswerMsg},
      {"no bytes at all", {Fault::EmptyReply}, 1, Lang::Networkconfig::UnreadableAnswerMsg},
      {"the server wants fewer requests", {Fault::TooBusy, Fault::TooBusy}, 2, Lang::Networkconfig::RequestErrorMsg},
  };
  Login();
  const std::uint32_t diamonds = client_.Count(kDiamond);
  std::uint32_t made = 0;
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.name);
    client_.host.boxes.clear();
    line_.Forget();
    line_.Fail(test.faults);
    renamed_.clear();
    Rename();
    ConfirmUntilRenamed();
    EXPECT_THAT(renamed_, ElementsAre("Zoe"));
    EXPECT_THAT(client_.host.boxes, AllOf(SizeIs(test.boxes), Each(test.told.Get())));
    EXPECT_EQ(client_.host.locks, 0);
    const auto attempts = line_.Requests();
    EXPECT_THAT(attempts, SizeIs(test.boxes + 1));
    for (const auto& attempt : attempts) EXPECT_EQ(attempt.body, attempts[0].body);
    ++made;
  }
  client_.Login(line_.Url());
  EXPECT_EQ(client_.Count(kDiamond), diamonds - 100 * made);
}

TEST_F(ProtocolTest, AReportMayBeAnsweredWithNoBytes) {
  Login();
  line_.Fail({Fault::EmptyReply, Fault::EmptyReply});
  Send<ViewAD>({}, false);
  ComeToForeground();
  client_.Until([&] { return isForeground_; });
  EXPECT_THAT(client_.host.boxes, IsEmpty());
  EXPECT_THAT(line_.Requests(), SizeIs(2));
}

TEST_F(ProtocolTest, ALateReplyIsAskedForAgainAndTheThirdTimeEndsTheSession) {
  Login();
  line_.Fail({Fault::Silence, Fault::None, Fault::Silence, Fault::Silence, Fault::Silence});
  const auto waitInVain = [&] {
    const std::size_t boxes = client_.host.boxes.size();
    const std::size_t requests = line_.Requests().size();
    client_.Until([&] { return line_.Requests().size() > requests; });
    client_.Frame(30);
    EXPECT_THAT(client_.host.boxes, SizeIs(boxes));
    client_.Frame(0.1f);
    ASSERT_THAT(client_.host.boxes, SizeIs(boxes + 1));
  };
  Rename();
  waitInVain();
  client_.host.button();
  client_.Until([&] { return renamed_.size() == 1; });

  Rename("Ada");
  for (int i = 0; i < 3; ++i) {
    waitInVain();
    EXPECT_EQ(client_.host.returns, 0);
    client_.host.button();
  }
  EXPECT_EQ(client_.host.returns, 1);
  EXPECT_EQ(client_.host.locks, 0);
  EXPECT_NE(client_.host.boxes[2], client_.host.boxes[3]) << "the last box says that the line is down";
  Rename("dropped");
  EXPECT_EQ(client_.host.locks, 0);

  Login();
  Rename("Eve");
  client_.Until([&] { return renamed_.size() == 2; });
  EXPECT_THAT(renamed_, ElementsAre("Zoe", "Eve"));
}

TEST_F(ProtocolTest, RequestsInTheBackgroundAreSentAgainUnnoticedTwice) {
  Login();
  line_.Fail({Fault::ErrorPage, Fault::WrongBytes, Fault::CutReply});
  Send<UpdateChat>();
  for (std::size_t sent = 1; sent <= 3; ++sent) {
    client_.Until([&] { return client_.protocol.state() == ProtocolManager::State::Running; });
    client_.Until([&] { return client_.protocol.state() != ProtocolManager::State::Running; });
    client_.Frame(1);
    EXPECT_THAT(line_.Requests(), SizeIs(sent)) << "the line gets a moment to come back";
    EXPECT_EQ(client_.host.boxes.size(), sent == 3);
    client_.Frame(1);
  }
  client_.host.button();
  client_.Until([&] { return line_.Requests().size() == 4; });
  Rename();
  client_.Until([&] { return !renamed_.empty(); });
  EXPECT_THAT(client_.host.boxes, SizeIs(1));
}

// It can't be paused, and the line may be back before anybody presses a button.
TEST_F(ProtocolTest, ATeamsFightIsCoveredOnlyByWhatThePlayerWaitsFor) {
  const std::vector<Fault> kFaults = {Fault::ErrorPage, Fault::WrongBytes, Fault::CutReply, Fault::TooBusy,
                                      Fault::ErrorPage, Fault::Silence,    Fault::Silence,  Fault::Silence};
  Login();
  client_.host.isInTeamFight = true;
  line_.Fail(kFaults);
  int answers = 0;
  struct Poll : Requester {
    void Ask(int* answers) {
      answers_ = answers;
      Send<UpdateChat>({}, &Poll::OnAnswer, false);
    }
    void OnAnswer() { ++*answers_; }
    int* answers_ = nullptr;
  } poll;
  poll.Ask(&answers);
  std::size_t sent = 0;
  for (const Fault fault : kFaults) {
    ++sent;
    client_.Until([&] {
      if (client_.protocol.state() != ProtocolManager::State::Running) client_.Frame(0.1f);
      return line_.Requests().size() == sent;
    });
    if (fault == Fault::Silence) client_.Frame(31);
  }
  client_.Until([&] {
    if (client_.protocol.state() != ProtocolManager::State::Running) client_.Frame(0.1f);
    return answers == 1;
  });
  EXPECT_THAT(client_.host.boxes, IsEmpty());
  EXPECT_EQ(client_.host.returns, 0);

  line_.Fail({Fault::ErrorPage});
  Rename();
  client_.Until([&] { return !client_.host.boxes.empty(); });
  client_.host.button();
  client_.Until([&] { return !renamed_.empty(); });
}

TEST_F(ProtocolTest, APlayerWhomTryingAgainDoesNotHelpMayLeaveForTheLogin) {
  Login();
  client_.protocol.StartTick();
  line_.Fail({Fault::ErrorPage, Fault::ErrorPage, Fault::ErrorPage, Fault::None, Fault::ErrorPage, Fault::ErrorPage});
  std::size_t boxes = 0;
  const auto failsAndOffersLogin = [&] {
    ++boxes;
    client_.host.wayToLogin = {};
    client_.Until([&] { return client_.host.boxes.size() == boxes; });
    return bool(client_.host.wayToLogin);
  };
  Rename();
  EXPECT_FALSE(failsAndOffersLogin());
  client_.host.button();
  EXPECT_TRUE(failsAndOffersLogin());
  client_.host.button();
  EXPECT_TRUE(failsAndOffersLogin());
  client_.host.button();
  client_.Until([&] { return !renamed_.empty(); });

  Rename("Ada");
  EXPECT_FALSE(failsAndOffersLogin()) << "the line was good in between";
  client_.host.button();
  EXPECT_TRUE(failsAndOffersLogin());
  client_.host.wayToLogin();
  EXPECT_EQ(client_.host.returns, 1);
  EXPECT_EQ(client_.host.locks, 0);
}

// As the result of a battle that ends while the player is asked about a failed heartbeat.
TEST_F(ProtocolTest, WhatThePlayerWaitsForIsKeptWhileABoxIsUp) {
  Login();
  line_.Fail({Fault::ErrorPage, Fault::ErrorPage, Fault::ErrorPage});
  Send<HeartBeat>({}, false);
  client_.Until([&] {
    client_.Frame(0.1f);
    return !client_.host.boxes.empty();
  });
  Rename();
  Rename("Ada");
  client_.host.button();
  client_.Until([&] { return renamed_.size() == 2; });
  EXPECT_EQ(client_.host.locks, 0);
}

TEST_F(ProtocolTest, WhoeverCantLogInMayBeginAnew) {
  client_.protocol.SetServer("http://127.0.0.1:1");  // as of a region where nobody answers
  client_.protocol.Restart();
  Send<LoginAccount>();
  client_.Until([&] { return client_.host.boxes.size() == 1; });
  client_.host.button();
  client_.Until([&] { return bool(client_.host.wayToLogin); });
  client_.host.wayToLogin();
  EXPECT_EQ(client_.host.returns, 1);
  EXPECT_EQ(client_.host.locks, 0);
}

// Whoever listened on the way would have the session. 0.0.0.0 is this machine, too, but isn't known as such.
TEST_F(ProtocolTest, NothingGoesToAnotherMachineUnencrypted) {
  Login();
  std::string elsewhere = line_.Url();
  elsewhere.replace(elsewhere.find("127.0.0.1"), 9, "0.0.0.0");
  client_.protocol.SetServer(elsewhere);
  client_.protocol.InitProtocolHeader("secret", "token");
  Rename();
  client_.Until([&] { return !client_.host.boxes.empty(); });
  EXPECT_THAT(line_.Requests(), IsEmpty());

  client_.protocol.allowPlainHttp = true;  // as the settings may say
  client_.host.button();
  client_.Until([&] { return !line_.Requests().empty(); });
  EXPECT_EQ(line_.Requests()[0].secrets, "secrettoken");
}

TEST_F(ProtocolTest, AThousandRequestsWaitTheirTurn) {
  Login();
  for (int i = 0; i < 1000; ++i) Send<GetNotice>();
  Rename();
  EXPECT_EQ(client_.host.locks, 1001);
  client_.Until([&] { return !renamed_.empty(); });
  EXPECT_EQ(client_.host.locks, 0);
  EXPECT_THAT(line_.Requests(), SizeIs(1001));
}

TEST_F(ProtocolTest, AHandlerIsDroppedWithItsObjectButTheRequestIsMade) {
  Login();
  struct Screen : Requester {
    void Buy(int* calls) {
      UpdatePlayerNameRequest request;
      request.set_name("Bob");
      calls_ = calls;
      Send<UpdatePlayerName>(std::move(request), &Screen::OnBought);
    }
    void OnBought() { ++*calls_; }
    int* calls_ = nullptr;
  };
  int calls = 0;
  auto screen = std::make_unique<Screen>();
  screen->Buy(&calls);
  screen.reset();
  Rename();
  client_.Until([&] { return !renamed_.empty(); });
  EXPECT_EQ(calls, 0);
  EXPECT_THAT(client_.host.updates, SizeIs(2));
}

// Some commands are scrambled with a key that changes with every reply.
TEST_F(ProtocolTest, ScrambledCommandsSurviveResendsEmptyRepliesAndANewLogin) {
  const auto tables = PackedConfig(GAME_DATA);
  ConfigManager::Instance().SetSource([tables](std::string_view path) {
    if (!path.ends_with("/encryptPackets")) return tables(path);
    return std::optional(BlackTortoise::StrEncryptToBytes(
        R"({"dataList":[{"id":1,"name":"UpdatePlayerName"},{"id":2,"name":"EnterPlace"}]})"));
  });
  for (int login = 0; login < 2; ++login) {
    Login();
    line_.Fail({Fault::None, Fault::EmptyReply, Fault::None, Fault::CutReply});
    for (std::size_t i = 0; i < 4; ++i) {
      renamed_.clear();
      Rename();
      ConfirmUntilRenamed();
    }
    EXPECT_THAT(client_.host.boxes, SizeIs(2));
    const auto sent = line_.Requests();
    const auto isOpen = [](const auto& request) { return request.body.starts_with("\n\3Zoe"); };
    EXPECT_FALSE(std::all_of(sent.end() - 4, sent.end(), isOpen));  // one key of 256 changes nothing
    client_.host.boxes.clear();
    client_.protocol.BackToLogin();
  }
  // The server knows nothing of the client's last key after a restart.
  const GameServer restarted(folder_.path);
  client_.Login(restarted.Url());
  EXPECT_EQ(client_.Count(kDiamond), 200u);
}

struct ResultCase {
  std::uint32_t code;
  int tips, boxes, returns, returnsAfterButton, storeVisits, forgottenLogins;
};

TEST_F(ProtocolTest, ResultCodesLeadWhereTheyShould) {
  const ResultCase kCases[] = {
      {ERR_PARAMS, 1, 0, 0, 0, 0, 0},
      {0, 1, 0, 0, 0, 0, 0},
      {9999, 1, 0, 0, 0, 0, 0},
      {ERR_ACCOUNT_LOCKED, 0, 1, 0, 1, 0, 0},
      {ERR_CHECK_LOGIN, 1, 0, 1, 1, 0, 1},
      {ERR_ACCOUNT_NOT_LOGIN, 1, 0, 1, 1, 0, 0},
      {ERR_VERSION_ERROR, 0, 1, 0, 1, 1, 0},
      {ERR_CLIENT_REQUST_TOO_MUCH, 0, 1, 0, 0, 0, 0},
  };
  for (const ResultCase& test : kCases) {
    SCOPED_TRACE(test.code);
    client_.host = TestHost();
    client_.protocol.Restart();
    EXPECT_FALSE(client_.protocol.ProcessResultCode(test.code));
    EXPECT_EQ(client_.host.returns, test.returns);
    if (client_.host.button) client_.host.button();
    EXPECT_THAT(client_.host.tips, SizeIs(test.tips));
    EXPECT_THAT(client_.host.boxes, SizeIs(test.boxes));
    EXPECT_EQ(client_.host.returns, test.returnsAfterButton);
    EXPECT_EQ(client_.host.storeVisits, test.storeVisits);
    EXPECT_EQ(client_.host.forgottenLogins, test.forgottenLogins);
  }
  client_.host = TestHost();
  EXPECT_TRUE(client_.protocol.ProcessResultCode(SUCCESSED));
  EXPECT_FALSE(client_.protocol.ProcessResultCode(ERR_PARAMS, false));
  EXPECT_THAT(client_.host.tips, IsEmpty());
}

TEST_F(ProtocolTest, ARefusalIsShownAndLeavesTheQueueGoing) {
  Login();
  for (int i = 0; i < 11; ++i) Rename();  // the diamonds are enough for ten
  client_.Until([&] { return !client_.host.tips.empty(); });
  EXPECT_THAT(renamed_, SizeIs(10));
  EXPECT_EQ(client_.host.locks, 0);

  // A new login elsewhere ends this session; the server then refuses what waits here with a bare code.
  Rename();
  TestClient other;
  other.Login(line_.Url());
  EXPECT_EQ(other.Count(kDiamond), 0u);
  TestHost& host = client_.host;
  client_.Until([&] { return !host.boxes.empty(); });  // which says so, before the way back to the login
  EXPECT_EQ(host.returns, 0);
  host.button();
  EXPECT_EQ(host.returns, 1);
}

TEST_F(ProtocolTest, ARefusalCanBeABareNumberWithASign) {
  Login();
  Rename();
  client_.Frame();
  client_.protocol.OnHttpRequestResult({.status = 200, .error = {}, .body = "+3"});
  EXPECT_THAT(client_.host.tips, SizeIs(1));
  EXPECT_EQ(client_.host.locks, 0);
}

// The end of a fight waits for the answer to its report, whichever form that has.
TEST_F(ProtocolTest, WhoHearsRefusalsHearsABareNumberToo) {
  Login();
  ComeToForeground();
  client_.Frame();
  client_.protocol.OnHttpRequestResult({.status = 200, .error = {}, .body = "3"});
  EXPECT_TRUE(isForeground_);
  EXPECT_EQ(client_.host.locks, 0);
}

TEST_F(ProtocolTest, TheHeartbeatReportsTheRepliesAndLogoutEndsIt) {
  Login();
  client_.protocol.StartTick();
  Rename();
  client_.Until([&] { return !renamed_.empty(); });
  line_.Forget();
  client_.protocol.Step(119);
  client_.Frame();
  EXPECT_THAT(line_.Requests(), IsEmpty());
  client_.protocol.Step(1);
  client_.Until([&] { return line_.Requests().size() == 1; });
  HeartBeatRequest heartbeat;
  const std::string body = line_.Requests()[0].body;
  ASSERT_TRUE(heartbeat.ParseFromString(body.substr(0, body.size() - 1)));
  EXPECT_TRUE(heartbeat.isfrontdesk());
  EXPECT_EQ(heartbeat.requestcount(), 4u);  // three of the login, and the new name

  client_.protocol.LogoutGame();
  client_.Until([&] { return client_.host.returns == 1; });
  EXPECT_EQ(client_.host.savedRecords, 1);
  client_.protocol.Step(500);
  EXPECT_EQ(client_.protocol.state(), ProtocolManager::State::Pause);
}

TEST_F(ProtocolTest, NoOtherServerOrSessionGetsTheSecretsOfTheLast) {
  const auto secrets = [&] {
    line_.Forget();
    Send<GetNotice>();
    client_.Until([&] { return !line_.Requests().empty(); });
    return line_.Requests()[0].secrets;
  };
  Login();
  EXPECT_NE(secrets(), "");
  client_.protocol.SetServer(line_.Url());
  EXPECT_EQ(secrets(), "");
  client_.Until([&] { return client_.host.returns == 1; });  // the server knows no such player

  Login();
  client_.protocol.BackToLogin();
  client_.protocol.Restart();
  EXPECT_EQ(secrets(), "");
}

TEST_F(ProtocolTest, NothingIsSentInTheOpen) {
  client_.protocol.SetServer("http://192.0.2.1");  // an address that nobody has
  client_.protocol.Restart();
  Send<HeroEquip>();
  client_.Frame();
  client_.Frame();
  EXPECT_THAT(client_.host.boxes, SizeIs(1));
}
}  // namespace
