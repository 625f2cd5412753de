#pragma once
#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <map>
#include <stdexcept>
#include <string>
#include <thread>

#include "base/random.h"

// A bad line between clients and a server on this machine: it loses UDP packets, and holds the others for a while, so
// that they also overtake each other.
class UdpRelay {
 public:
  struct Way {
    int loss = 10;               // percent
    int least = 20, most = 100;  // milliseconds that a packet takes
  };

  UdpRelay(std::uint16_t server, std::uint32_t seed, Way way) : way_(way), server_(Local(server)), front_(Open()) {
    random_.Seed(seed);
    socklen_t length = sizeof(address_);
    getsockname(front_, reinterpret_cast<sockaddr*>(&address_), &length);
    thread_ = std::thread([this] { Run(); });
  }
  ~UdpRelay() {
    isEnding_ = true;
    thread_.join();
    close(front_);
    for (const auto& [client, back] : backs_) close(back);
  }

  std::uint16_t Port() const { return ntohs(address_.sin_port); }
  int Dropped() const { return dropped_; }
  std::atomic<bool> isBroken = false;  // nothing comes through

 private:
  using Clock = std::chrono::steady_clock;
  struct Packet {
    int socket;
    sockaddr_in to;
    std::string bytes;
  };

  static sockaddr_in Local(std::uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
  }
  static int Open() {
    const int opened = socket(AF_INET, SOCK_DGRAM, 0);
    const sockaddr_in any = Local(0);
    if (opened < 0 || bind(opened, reinterpret_cast<const sockaddr*>(&any), sizeof any) != 0) {
      throw std::runtime_error("there is no port for the relay");
    }
    return opened;
  }

  void Run() {
    while (!isEnding_) {
      std::vector<pollfd> sockets{{front_, POLLIN, 0}};
      for (const auto& [client, back] : backs_) sockets.push_back({back, POLLIN, 0});
      poll(sockets.data(), sockets.size(), 2);
      for (const pollfd& ready : sockets) {
        if (ready.revents & POLLIN) Take(ready.fd);
      }
      while (!underWay_.empty() && underWay_.begin()->first <= Clock::now()) {
        const Packet& packet = underWay_.begin()->second;
        sendto(packet.socket, packet.bytes.data(), packet.bytes.size(), 0,
               reinterpret_cast<const sockaddr*>(&packet.to), sizeof packet.to);
        underWay_.erase(underWay_.begin());
      }
    }
  }

  // Each client has a socket of its own towards the server, which tells them apart by it.
  void Take(int socket) {
    char bytes[4096];
    sockaddr_in from{};
    socklen_t length = sizeof from;
    const ssize_t count = recvfrom(socket, bytes, sizeof bytes, 0, reinterpret_cast<sockaddr*>(&from), &length);
    if (count <= 0) return;
    Packet packet{front_, from, std::string(bytes, std::size_t(count))};
    if (socket == front_) {
      const auto [back, isNew] = backs_.try_emplace(ntohs(from.sin_port), -1);
      if (isNew) back->second = Open();
      packet.socket = back->second;
      packet.to = server_;
    } else {
      for (const auto& [client, back] : backs_) {
        if (back == socket) packet.to = Local(client);
      }
    }
    if (isBroken || random_.Range(0, 100) < way_.loss) {
      ++dropped_;
    } else {
      underWay_.emplace(Clock::now() + std::chrono::milliseconds(random_.Range(way_.least, way_.most + 1)),
                        std::move(packet));
    }
  }

  const Way way_;
  const sockaddr_in server_;
  const int front_;
  sockaddr_in address_{};
  std::map<std::uint16_t, int> backs_;  // by the client's port
  std::multimap<Clock::time_point, Packet> underWay_;
  Random random_;
  std::atomic<int> dropped_ = 0;
  std::atomic<bool> isEnding_ = false;
  std::thread thread_;
};
