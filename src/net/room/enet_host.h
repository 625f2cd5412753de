#pragma once
#include <enet/enet.h>

#include <memory>
#include <stdexcept>
#include <string>

#include "net/room/room_line.h"

// An end of a room line: the same for the client and the server that comes with it.
struct EnetHostEnd {
  void operator()(ENetHost* host) const { enet_host_destroy(host); }
};
using EnetHost = std::unique_ptr<ENetHost, EnetHostEnd>;

// On the channel of the others, what is sent unreliably would wait for lost messages.
constexpr std::size_t kReliable = 0, kUnreliable = 1, kEnetChannels = 2;

// For a server with the address that it listens on.
inline EnetHost MakeEnetHost(const ENetAddress* address, std::size_t lines) {
  static const bool isReady = enet_initialize() == 0;
  EnetHost host(isReady ? enet_host_create(address, lines, kEnetChannels, 0, 0) : nullptr);
  if (!host) throw std::runtime_error("There is no port for the room server's line.");
  host->maximumPacketSize = kRoomMessageLimit;
  return host;
}

// Both ends give a line up when they have heard nothing for kSecondsOfSilence. ENet would do so because of one message
// that was lost too often, though all else comes through.
inline void SetEnetTimeout(ENetPeer* peer) {
  constexpr enet_uint32 kWait = 30000;  // milliseconds
  enet_peer_timeout(peer, 0, kWait, kWait);
}

// What got lost goes out again at least every second. ENet doubles its wait each time: after five losses, as happen on
// a bad line every few minutes, half a minute would pass, in which all behind that message waits, too, and then it
// gives the line up.
inline void HastenResends(ENetHost* host) {
  constexpr enet_uint32 kLongestWait = 1000;  // milliseconds
  for (ENetPeer* peer = host->peers; peer != host->peers + host->peerCount; ++peer) {
    ENetList& sent = peer->sentReliableCommands;
    for (auto node = enet_list_begin(&sent); node != enet_list_end(&sent); node = enet_list_next(node)) {
      auto* command = reinterpret_cast<ENetOutgoingCommand*>(node);
      if (command->roundTripTimeout <= kLongestWait) continue;
      command->roundTripTimeout = kLongestWait;
      peer->nextTimeout = host->serviceTime;
    }
  }
}

// All that reaches or leaves a host does so in here. It says whether there is an event, and waits that long for one.
inline bool ServiceEnet(ENetHost* host, ENetEvent& event, enet_uint32 milliseconds = 0) {
  HastenResends(host);
  return enet_host_service(host, &event, milliseconds) > 0;
}

inline void SendOverEnet(ENetPeer* peer, std::size_t channel, const std::string& bytes) {
  const enet_uint32 way = channel == kReliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNRELIABLE_FRAGMENT;
  ENetPacket* packet = enet_packet_create(bytes.data(), bytes.size(), way);
  if (packet && enet_peer_send(peer, enet_uint8(channel), packet) != 0) enet_packet_destroy(packet);
}
