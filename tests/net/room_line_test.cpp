#include "net/room/room_line.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include <atomic>
#include <chrono>
#include <string>
#include <thread>
#include <utility>

#include "config/enums/operationcode.h"
#include "net/messages/room_line.pb.h"
#include "net/room/enet_host.h"
#include "net/room/room_client.h"

namespace {
std::atomic<bool> isAsked = false, mayAnswer = false;
}

// In place of the system's, for all of this program: a name server that doesn't answer.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  if (name == std::string("silent.example")) {
    isAsked = true;
    while (!mayAnswer) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return EAI_AGAIN;
  }
  static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  return system(name, service, hints, found);
}

namespace {
// Where the client waited for it, this test wouldn't end.
TEST(RoomLineTest, ASilentNameServerHoldsNobodyUp) {
  constexpr float kSecondsAnAttempt = 5;
  RoomClient client;
  EXPECT_TRUE(client.Connect("silent.example", 1, {}));
  while (!isAsked) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  client.Update(kSecondsAnAttempt / 2);
  EXPECT_EQ(client.state(), RoomClient::State::Connecting);
  client.Update(kSecondsAnAttempt);
  EXPECT_EQ(client.state(), RoomClient::State::Disconnected);
  mayAnswer = true;
}

TEST(RoomLineTest, AServerIsFoundByItsName) {
  ENetAddress address{};
  enet_address_set_host_ip(&address, "127.0.0.1");
  const EnetHost server = MakeEnetHost(&address, 1);
  enet_socket_get_address(server->socket, &address);
  RoomClient client;
  client.Connect("localhost", address.port, {});
  while (client.state() == RoomClient::State::Connecting) {
    ENetEvent event;
    enet_host_service(server.get(), &event, 1);
    client.Update(0.001f);
  }
  EXPECT_EQ(client.state(), RoomClient::State::Connected);
}

// A line that ends when all has arrived: until then, answers come.
struct OpenLine final : RoomLine {
  bool Connect(const std::string&, std::uint16_t) override { return true; }
  void Disconnect() override {}
  void Drop() override {}
  void Send(const RoomNet::RoomMessage&) override {}
  void SendUnreliably(const RoomNet::RoomMessage&) override {}
  void Service(Listener& listener) override {
    std::exchange(next, [](Listener&) {})(listener);
  }
  std::function<void(Listener&)> next = [](Listener&) {};
};

TEST(RoomLineTest, WhoHasHungUpComesIntoNoRoom) {
  auto owned = std::make_unique<OpenLine>();
  OpenLine& line = *owned;
  RoomClient client(std::move(owned));
  const auto hear = [&](std::function<void(RoomLine::Listener&)> next) {
    line.next = std::move(next);
    client.Update(0.01f);
  };
  client.Connect("here", 1, {.userId = 1, .nickName = "Ann"});
  hear([](auto& listener) { listener.OnLineConnected(); });
  ASSERT_TRUE(client.JoinRoom(1));
  client.Disconnect();
  RoomNet::RoomMessage answer;
  answer.set_code(std::uint32_t(OperationCode::JoinGame));
  answer.set_room("1");
  answer.set_actor(1);
  hear([&](auto& listener) { listener.OnMessage(answer); });
  EXPECT_FALSE(client.InRoom());
  hear([](auto& listener) { listener.OnLineDisconnected(); });
  hear([](auto&) {});
  EXPECT_EQ(client.state(), RoomClient::State::Disconnected);
  EXPECT_FALSE(client.CurrentRoom());
}
}  // namespace
