#include "net/room/room_line.h"

#include <atomic>
#include <optional>
#include <thread>
#include <utility>

#include "base/log.h"
#include "net/messages/room_line.pb.h"
#include "net/room/enet_host.h"

namespace {
// Where a host is, asked for on a thread that nothing waits for: a name server that keeps silent takes its time, and
// the client may end meanwhile.
class HostLookup {
 public:
  explicit HostLookup(const std::string& name) {
    std::thread([host = host_, name] {
      ENetAddress address{};
      if (enet_address_set_host(&address, name.c_str()) == 0) *host = address.host;
    }).detach();
  }
  enet_uint32 Host() const { return *host_; }  // ENET_HOST_ANY: there is no answer yet

 private:
  const std::shared_ptr<std::atomic<enet_uint32>> host_ = std::make_shared<std::atomic<enet_uint32>>(ENET_HOST_ANY);
};

class EnetLine final : public RoomLine {
 public:
  ~EnetLine() override { Drop(); }

  bool Connect(const std::string& host, std::uint16_t port) override {
    if (!host_) host_ = MakeEnetHost(nullptr, 1);
    Drop();
    address_ = {.host = ENET_HOST_ANY, .port = port};
    if (enet_address_set_host_ip(&address_, host.c_str()) == 0) return Call();
    lookup_.emplace(host);
    return true;
  }

  void Disconnect() override {
    if (peer_) enet_peer_disconnect_later(peer_, 0);
  }
  // The server hears of it, or it would keep the player's place for a line that nobody holds.
  void Drop() override {
    lookup_.reset();
    if (peer_) enet_peer_disconnect_now(std::exchange(peer_, nullptr), 0);
  }

  void Send(const RoomNet::RoomMessage& message) override {
    if (peer_) SendOverEnet(peer_, kReliable, message.SerializeAsString());
  }
  void SendUnreliably(const RoomNet::RoomMessage& message) override {
    if (peer_) SendOverEnet(peer_, kUnreliable, message.SerializeAsString());
  }

  void Service(Listener& listener) override {
    if (!host_) return;
    if (lookup_ && lookup_->Host() != ENET_HOST_ANY) {
      address_.host = lookup_->Host();
      lookup_.reset();
      Call();
    }
    ENetEvent event;
    while (ServiceEnet(host_.get(), event)) {
      switch (event.type) {
        case ENET_EVENT_TYPE_CONNECT:
          listener.OnLineConnected();
          break;
        case ENET_EVENT_TYPE_DISCONNECT:
          if (event.peer == peer_) peer_ = nullptr;
          listener.OnLineDisconnected();
          break;
        case ENET_EVENT_TYPE_RECEIVE: {
          RoomNet::RoomMessage message;
          const bool isRead = message.ParseFromArray(event.packet->data, int(event.packet->dataLength));
          enet_packet_destroy(event.packet);
          isRead ? listener.OnMessage(message) : Log::Error("The room server sent what is no message.");
          break;
        }
        case ENET_EVENT_TYPE_NONE:
          break;
      }
    }
    enet_host_flush(host_.get());
  }

 private:
  bool Call() {
    peer_ = enet_host_connect(host_.get(), &address_, kEnetChannels, 0);
    if (peer_) SetEnetTimeout(peer_);
    return peer_;
  }

  EnetHost host_;
  ENetAddress address_{};
  std::optional<HostLookup> lookup_;
  ENetPeer* peer_ = nullptr;
};
}  // namespace

std::unique_ptr<RoomLine> MakeRoomLine() { return std::make_unique<EnetLine>(); }
