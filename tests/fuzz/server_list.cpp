#include <cstddef>
#include <cstdint>
#include <string>

#include "config/black_tortoise.h"
#include "config/server_list.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  ReadServerList(bytes);
  // Enciphered, so that the reader of the list itself sees what the search tries.
  if (const auto list = ReadServerList(BlackTortoise::StrEncryptToBytes(bytes))) {
    for (const ServerInfo& server : list->infos) server.GetLoginInfoByAppId("Asia");
  }
  return 0;
}
