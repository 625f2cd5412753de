#include "servers/room/room_server.h"

#include <chrono>
#include <utility>

#include "base/guard.h"

namespace {
constexpr std::size_t kMostLines = 64;

// ENet keeps a number for whoever uses a peer.
RoomService::Line LineOf(const ENetPeer* peer) {
  return static_cast<RoomService::Line>(reinterpret_cast<std::uintptr_t>(peer->data));
}
}  // namespace

RoomServer::RoomServer(std::uint16_t port, double speed) {
  ENetAddress address{.host = 0, .port = port};
  enet_address_set_host_ip(&address, kAddress);
  host_ = MakeEnetHost(&address, kMostLines);
  enet_socket_get_address(host_->socket, &address);
  port_ = address.port;
  const auto over = [this](std::size_t channel) {
    return [this, channel](RoomService::Line line, const RoomNet::RoomMessage& message) {
      SendOverEnet(peers_.at(line), channel, message.SerializeAsString());
    };
  };
  service_.send = over(kReliable);
  service_.sendUnreliably = over(kUnreliable);
  service_.drop = [this](RoomService::Line line) {
    enet_peer_disconnect_now(peers_.at(line), 0);
    peers_.erase(line);
  };
  thread_ = std::thread([this, speed] { Run(speed); });
}

RoomServer::~RoomServer() {
  isEnding_ = true;
  thread_.join();
}

std::vector<RoomNet::RoomEntry> RoomServer::Rooms(std::string_view name) const {
  const std::lock_guard lock(mutex_);
  return service_.Rooms(name);
}

void RoomServer::Remove(std::uint64_t user) {
  const std::lock_guard lock(mutex_);
  leaving_.push_back(user);
}

void RoomServer::Run(double speed) {
  constexpr enet_uint32 kWait = 5;  // milliseconds
  const auto start = std::chrono::steady_clock::now();
  while (!isEnding_) {
    ENetEvent event;
    const bool hasEvent = ServiceEnet(host_.get(), event, kWait);
    const double now = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() * speed;
    const std::lock_guard lock(mutex_);
    Guard("the room server", [&] {
      for (const std::uint64_t user : std::exchange(leaving_, {})) service_.RemoveUser(user);
      if (hasEvent) Handle(event, now);
      service_.Step(now);
    });
  }
}

void RoomServer::Handle(const ENetEvent& event, double now) {
  if (event.type == ENET_EVENT_TYPE_CONNECT) {
    event.peer->data = reinterpret_cast<void*>(static_cast<std::uintptr_t>(++lastLine_));
    SetEnetTimeout(event.peer);
    // Else both ends drop what is sent unreliably wherever the delay varies.
    enet_peer_throttle_configure(event.peer, ENET_PEER_PACKET_THROTTLE_INTERVAL, ENET_PEER_PACKET_THROTTLE_ACCELERATION,
                                 0);
    peers_[lastLine_] = event.peer;
    service_.Connect(lastLine_);
  }
  if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
    peers_.erase(LineOf(event.peer));
    service_.Disconnect(LineOf(event.peer));
  }
  if (event.type == ENET_EVENT_TYPE_RECEIVE) {
    RoomNet::RoomMessage message;
    const bool isRead = message.ParseFromArray(event.packet->data, static_cast<int>(event.packet->dataLength));
    enet_packet_destroy(event.packet);
    if (isRead) service_.Receive(LineOf(event.peer), message, now);
  }
}
