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

inline void SendOverEnet(ENetPeer* peer, std::size_t channel, const std::string& bytes) {
  const enet_uint32 way = channel == kReliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNRELIABLE_FRAGMENT;
  ENetPacket* packet = enet_packet_create(bytes.data(), bytes.size(), way);
  if (packet && enet_peer_send(peer, enet_uint8(channel), packet) != 0) enet_packet_destroy(packet);
}
