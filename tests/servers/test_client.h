#pragma once
#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "base/http.h"
#include "net/commands/session.h"
#include "net/messages/hero.pb.h"
#include "net/messages/records.pb.h"
#include "net/messages/session.pb.h"
#include "net/protocol/protocol_manager.h"

// A client without screens: it counts what the queue asks of them, and presses buttons when a test says so.
struct TestHost : ProtocolHost {
  void Lock() override { ++locks; }
  void UnLock() override { --locks; }
  void UnLockAll() override { locks = 0; }
  void ShowTip(std::string_view text) override { tips.emplace_back(text); }
  void ShowConfirm(std::string_view text, const Callback<>& onButton) override {
    boxes.emplace_back(text);
    button = onButton;
  }
  void ShowRetry(std::string_view text, const Callback<>& onRetry, const Callback<>& onLogin) override {
    ShowConfirm(text, onRetry);
    wayToLogin = onLogin;
  }
  bool IsInTeamFight() const override { return isInTeamFight; }
  void SynchronizationServerData(const Messages::PlayerAttrUpdate& update) override { updates.push_back(update); }
  void GotoAppStore() override { ++storeVisits; }
  void ForgetLoginMethod() override { ++forgottenLogins; }
  void SaveRecords() override { ++savedRecords; }
  void BackToLogin() override { ++returns; }

  int locks = 0;
  bool isInTeamFight = false;
  std::vector<std::string> tips;
  std::vector<std::string> boxes;
  Callback<> button, wayToLogin;
  std::vector<Messages::PlayerAttrUpdate> updates;
  int storeVisits = 0;
  int forgottenLogins = 0;
  int savedRecords = 0;
  int returns = 0;
};

struct TestClient : Requester {
  using Requester::Send;
  using Requester::SendHearingRefusals;

  // One frame of the client, however long the test says it took.
  void Frame(float seconds = 0) {
    http.Poll();
    protocol.Step(seconds);
    protocol.Update(seconds);
  }

  void Until(const std::function<bool()>& isDone) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(3);
    while (!isDone()) {
      ASSERT_LT(std::chrono::steady_clock::now(), end) << "what the test waits for doesn't happen";
      Frame();
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
  }

  // From the login screen into the game.
  void Login(const std::string& url, const std::string& name = "zoe") {
    protocol.SetServer(url);
    protocol.Restart();
    LoginAccountRequest request;
    request.set_accountname(name);
    Send<LoginAccount>(std::move(request), &TestClient::OnLoginAccount);
    const int before = entries;
    Until([&] { return entries > before; });
  }
  void OnLoginAccount(const LoginAccountResponse& reply) {
    id = reply.accountid();
    protocol.SetServer(reply.serverlist(0).url());
    LoginGameRequest request;
    request.set_accountid(reply.accountid());
    request.set_logincookie(reply.logincookie());
    Send<LoginGame>(std::move(request), &TestClient::OnLoginGame);
  }
  void OnLoginGame(const LoginGameResponse& reply) {
    protocol.InitProtocolHeader(reply.secret(), reply.token());
    Send<EnterPlace>({}, &TestClient::OnEnterPlace);
  }
  void OnEnterPlace(const EnterPlaceResponse& reply) {
    player = reply;
    ++entries;
  }

  std::uint32_t Count(int item) const {
    for (const auto& held : player.itemlist()) {
      if (held.tplid() == item) return held.count();
    }
    return 0;
  }

  HttpClient http;
  TestHost host;
  ProtocolManager protocol{http, host};
  std::uint64_t id = 0;
  EnterPlaceResponse player;
  int entries = 0;
};
