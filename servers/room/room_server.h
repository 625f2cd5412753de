#pragma once
#include <atomic>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "net/room/enet_host.h"
#include "servers/room/room_service.h"

// The room server that comes with the client, on a thread of its own. Only this machine reaches it.
class RoomServer {
 public:
  // Any free port where it is 0. A test can let time go by faster.
  explicit RoomServer(std::uint16_t port = 0, double speed = 1);
  ~RoomServer();

  static constexpr const char* kAddress = "127.0.0.1";
  std::uint16_t Port() const { return port_; }
  std::vector<RoomNet::RoomEntry> Rooms(std::string_view name = {}) const;  // that have it in their name
  void Remove(std::uint64_t user);                                          // from his room, soon

 private:
  void Run(double speed);
  void Handle(const ENetEvent& event, double now);

  EnetHost host_;
  std::uint16_t port_ = 0;
  mutable std::mutex mutex_;
  RoomService service_;
  std::vector<std::uint64_t> leaving_;  // users; only the own thread may send
  std::map<RoomService::Line, ENetPeer*> peers_;
  RoomService::Line lastLine_ = 0;
  std::atomic<bool> isEnding_ = false;
  std::thread thread_;
};
