#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// The cipher of the data that the client ships or exchanges: config tables, server list, player snapshots of a room.
// TEA on every whole block of 8 bytes; a shorter tail stays plain. There is no checksum: a wrong key gives wrong text.
namespace BlackTortoise {

using Key = std::array<std::uint32_t, 4>;

// The key of this build, set by CLIENT_DATA_KEY when the project is configured. Whoever enciphers data for this client,
// and everyone in a team room, must have the same.
const Key& DataKey();

// The text, always valid UTF-8.
std::string ByteDecrypt(std::string bytes, const Key& key = DataKey());
std::string StrEncryptToBytes(std::string text, const Key& key = DataKey());

// Scrambles bytes in place, and a second time back. The key of the moment belongs to the session with the game server.
void XOREncrypt(std::string& bytes, std::uint8_t key);
bool IsScrambled(std::string_view command);  // whether its request and reply travel so

}  // namespace BlackTortoise
