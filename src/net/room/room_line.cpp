#include "net/room/room_line.h"

#include <utility>

#include "base/log.h"
#include "net/messages/room_line.pb.h"
#include "net/room/enet_host.h"

namespace {
class EnetLine final : public RoomLine {
 public:
  ~EnetLine() override { Drop(); }

  bool Connect(const std::string& host, std::uint16_t port) override {
    if (!host_) host_ = MakeEnetHost(nullptr, 1);
    Drop();
    ENetAddress address{.host = 0, .port = port};
    if (enet_address_set_host(&address, host.c_str()) != 0) return false;
    peer_ = enet_host_connect(host_.get(), &address, kEnetChannels, 0);
    if (peer_) SetEnetTimeout(peer_);
    return peer_;
  }

  void Disconnect() override {
    if (peer_ && peer_->state == ENET_PEER_STATE_CONNECTED) return enet_peer_disconnect_later(peer_, 0);
    Drop();
  }

  void Send(const RoomNet::RoomMessage& message) override {
    if (peer_) SendOverEnet(peer_, kReliable, message.SerializeAsString());
  }
  void SendUnreliably(const RoomNet::RoomMessage& message) override {
    if (peer_) SendOverEnet(peer_, kUnreliable, message.SerializeAsString());
  }

  void Service(Listener& listener) override {
    if (!host_) return;
    ENetEvent event;
    while (enet_host_service(host_.get(), &event, 0) > 0) {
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
  // The server hears of it, or it would keep the player's place for a line that nobody holds.
  void Drop() {
    if (peer_) enet_peer_disconnect_now(std::exchange(peer_, nullptr), 0);
  }

  EnetHost host_;
  ENetPeer* peer_ = nullptr;
};
}  // namespace

std::unique_ptr<RoomLine> MakeRoomLine() { return std::make_unique<EnetLine>(); }
