#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

// The list that the client fetches first of all from the resource server: where to log in, what to patch, and which
// features are switched on. It travels as JSON under the cipher of the game data.

struct PatchInfo {
  std::int32_t id = 0;  // of the archive in the local patch record
  std::string amd5{};   // of the archive, in lower case; one without it is for other devices, and left out
  float size = 0;       // as shown to the player
  std::string url{};    // file name below the download address
};
JSON_FIELDS(PatchInfo, id, amd5, size, url)

struct AssetInfo {
  std::string patchVersion{};
  std::vector<std::string> cdnUrls{};  // used in turn
  std::vector<PatchInfo> patchInfos{};
};
JSON_FIELDS(AssetInfo, patchVersion, cdnUrls, patchInfos)

// A region in which players log in. Empty texts leave what the server's entry says.
struct LoginInfo {
  std::int32_t id = 0;
  std::int32_t mask = 0;
  std::string loginAddr{};
  std::vector<std::string> timezones{};  // the keys by which GetLoginInfoByAppId finds the region
  std::vector<std::int32_t> sdkLogicIds{};
  std::string regionName{};
  std::string cdKeyAddr{};
  std::string loginVer{};
  std::string noticeUrl{};
  std::int32_t regionId = 0;
};
JSON_FIELDS(LoginInfo, id, mask, loginAddr, timezones, sdkLogicIds, regionName, cdKeyAddr, loginVer, noticeUrl,
            regionId)

struct ServerInfo {
  std::string loginVer{};
  std::string name{};
  std::string anAppId{};  // the app's page in the store
  std::string maintainTime{};
  std::string switchBits{};
  std::string cdKeyAddr{};
  std::string noticeUrl{};
  std::string optionUrl{};
  std::string feedBackUrl{};
  AssetInfo assetInfo;
  std::vector<LoginInfo> loginInfos{};  // at least one

  // The first region that has the key, a region's name or a channel's number; else the first of all.
  const LoginInfo& GetLoginInfoByAppId(std::string_view key) const;
};
JSON_FIELDS(ServerInfo, loginVer, name, anAppId, maintainTime, switchBits, cdKeyAddr, noticeUrl, optionUrl, feedBackUrl,
            assetInfo, loginInfos)

struct ServerInfoList {
  std::vector<ServerInfo> infos{};  // at least one
};
JSON_FIELDS(ServerInfoList, infos)

// Nothing where the bytes are no such list, or one that leaves no way to log in.
std::optional<ServerInfoList> ReadServerList(std::string bytes);
std::string WriteServerList(const ServerInfoList& list);
