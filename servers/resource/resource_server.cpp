#include "servers/resource/resource_server.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <stdexcept>
#include <utility>

#include "base/files.h"
#include "base/hash.h"
#include "base/text.h"
#include "config/enums/maskbit.h"
#include "config/enums/switchhandle.h"

namespace {
constexpr std::array<std::string_view, 9> kFaults = {"none",    "withdrawal", "maintenance", "new-version", "down",
                                                     "garbage", "wrong-md5",  "cut-off",     "dead-region"};

// The client gets half of it and then nothing more.
void BreakOff(httplib::Response& response, std::string bytes) {
  const std::size_t size = bytes.size();
  response.set_content_provider(size, "application/octet-stream",
                                [bytes = std::move(bytes)](std::size_t offset, std::size_t, httplib::DataSink& sink) {
                                  if (offset == 0) sink.write(bytes.data(), bytes.size() / 2);
                                  return offset == 0;
                                });
}
}  // namespace

ResourceServer::ResourceServer(const std::string& folder, std::string gameServerUrl, int port, ResourceFault fault)
    : fault_(fault), line_(port) {
  for (const std::string& name : ListFiles(folder)) {
    std::string bytes = ReadFile(folder + "/" + name).value();
    if (name.starts_with("patch/")) {
      archives_["android-" + name.substr(6)] = std::move(bytes);
    } else if (name != "serverList.json") {
      documents_[name] = std::move(bytes);
    }
  }
  ReadList(folder, gameServerUrl);

  line_.http.Get(R"(/res/([^/]+)/([^/]+))", [this](const httplib::Request& request, httplib::Response& response) {
    const std::string name = request.matches[2];
    if (name.ends_with(".bytes")) {
      OnServerList(response);
    } else {
      OnArchive(name, response);
    }
  });
  line_.http.Get(R"(/res/([^/]+))", [this](const httplib::Request& request, httplib::Response& response) {
    const auto document = documents_.find(request.matches[1]);
    if (document == documents_.end()) {
      response.status = 404;
    } else {
      response.set_content(document->second, "application/json");
    }
  });
  // What players write to those who make the game. Nobody reads it here.
  line_.http.Post("/res/feedback", [](const httplib::Request&, httplib::Response& response) {
    response.set_content(R"({"result":1})", "application/json");
  });
  line_.Start();
}

void ResourceServer::ReadList(const std::string& folder, const std::string& gameServerUrl) {
  const std::optional<std::string> text = ReadFile(folder + "/serverList.json");
  std::string errors;
  if (!text || !ReadJson(*text, list_, &errors)) {
    throw std::runtime_error(folder + "/serverList.json is no list of servers\n" + errors);
  }
  std::string here = Url();
  for (ServerInfo& server : list_.infos) {
    const auto fill = [&](std::string& address) { address = Format(address, here, gameServerUrl); };
    for (std::string* address : {&server.noticeUrl, &server.optionUrl, &server.feedBackUrl, &server.cdKeyAddr}) {
      fill(*address);
    }
    for (LoginInfo& login : server.loginInfos) {
      fill(login.loginAddr);
      fill(login.noticeUrl);
    }
    AssetInfo& assets = server.assetInfo;
    assets.cdnUrls = {here};
    assets.patchVersion = std::to_string(archives_.size());
    for (const auto& [name, bytes] : archives_) {
      const int id = int(assets.patchInfos.size()) + 1;
      assets.patchInfos.push_back(
          {.id = id, .amd5 = Hex(Md5(bytes)), .size = std::ceil(float(bytes.size()) / 1e6f), .url = name.substr(8)});
    }
  }
}

bool ResourceServer::Takes(ResourceFault fault) { return fault_.compare_exchange_strong(fault, ResourceFault::None); }

void ResourceServer::OnServerList(httplib::Response& response) {
  ServerInfoList list = list_;
  const auto open = [&](SwitchHandle handle) {
    std::string switches;
    for (int i = 0; i <= int(handle); ++i) switches += i == int(handle) ? "1" : "0:";
    for (ServerInfo& server : list.infos) server.switchBits = switches;
  };
  if (Takes(ResourceFault::Down)) return BreakOff(response, std::string(1000, ' '));
  if (Takes(ResourceFault::Garbage)) {
    response.status = 502;
    return response.set_content("<html>Bad gateway</html>", "text/html");
  }
  if (Takes(ResourceFault::Withdrawal)) open(SwitchHandle::kWithDrawalHandle);
  if (Takes(ResourceFault::Maintenance)) open(SwitchHandle::kMaintainHandle);
  if (Takes(ResourceFault::NewVersion)) {
    for (ServerInfo& server : list.infos) {
      server.anAppId = Url();
      for (LoginInfo& login : server.loginInfos) login.mask |= 1 << int(MaskBit::kHasNewVersionBit);
    }
  }
  if (Takes(ResourceFault::DeadRegion)) {
    for (ServerInfo& server : list.infos) {
      server.loginInfos.push_back({.id = 1000, .loginAddr = "http://127.0.0.1:1", .regionName = "Nowhere"});
    }
  }
  response.set_content(WriteServerList(list), "application/octet-stream");
}

void ResourceServer::OnArchive(const std::string& name, httplib::Response& response) {
  const auto archive = archives_.find(name);
  if (archive == archives_.end()) {
    response.status = 404;
    return;
  }
  std::string bytes = archive->second;
  if (Takes(ResourceFault::CutOff)) return BreakOff(response, bytes);
  if (Takes(ResourceFault::WrongMd5)) bytes[bytes.size() / 2] ^= 1;
  response.set_content(bytes, "application/zip");
}

ResourceFault ResourceServer::FaultNamed(std::string_view name) {
  const auto found = std::ranges::find(kFaults, name);
  if (found == kFaults.end()) throw std::runtime_error("there is no fault " + std::string(name));
  return ResourceFault(found - kFaults.begin());
}

std::string ResourceServer::FaultNames() {
  std::string names;
  for (const std::string_view name : kFaults) names += (names.empty() ? "" : ", ") + std::string(name);
  return names;
}
