#include "net/room/room_line.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include <atomic>
#include <chrono>
#include <string>
#include <thread>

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
}  // namespace
