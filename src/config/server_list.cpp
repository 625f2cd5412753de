#include "config/server_list.h"

#include <algorithm>
#include <utility>

#include "config/black_tortoise.h"

const LoginInfo& ServerInfo::GetLoginInfoByAppId(std::string_view key) const {
  const auto found = std::ranges::find_if(loginInfos, [&](const LoginInfo& info) {
    return std::ranges::find(info.timezones, key) != info.timezones.end();
  });
  return found == loginInfos.end() ? loginInfos.at(0) : *found;
}

std::optional<ServerInfoList> ReadServerList(std::string bytes) {
  ServerInfoList list;
  if (!ReadJson(std::string_view(BlackTortoise::ByteDecrypt(std::move(bytes))), list)) return std::nullopt;
  const auto hasNoLogin = [](const ServerInfo& info) { return info.loginInfos.empty(); };
  if (list.infos.empty() || std::ranges::any_of(list.infos, hasNoLogin)) return std::nullopt;
  for (ServerInfo& info : list.infos) {
    std::erase_if(info.assetInfo.patchInfos, [](const PatchInfo& archive) { return archive.amd5.empty(); });
  }
  return list;
}

std::string WriteServerList(const ServerInfoList& list) { return BlackTortoise::StrEncryptToBytes(WriteJson(list)); }
