#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "base/log.h"
#include "base/text.h"
#include "config/black_tortoise.h"
#include "config/config_manager.h"
#include "net/message_json.h"
#include "net/messages/records.pb.h"
#include "net/protocol/protocol_manager.h"

// Replies of the game server: the first byte says which command they are for, the second what the HTTP status was.

namespace {
struct Host : ProtocolHost {
  void Lock() override { ++locks; }
  void UnLock() override { --locks; }
  void UnLockAll() override { locks = 0; }
  void ShowTip(std::string_view) override {}
  void ShowConfirm(std::string_view, const Callback<>& onButton) override { button = onButton; }
  void ShowRetry(std::string_view, const Callback<>& onRetry, const Callback<>&) override { button = onRetry; }
  void SynchronizationServerData(const Messages::PlayerAttrUpdate& update) override { WriteMessageJson(update); }
  void GotoAppStore() override {}
  void ForgetLoginMethod() override {}
  void SaveRecords() override {}
  void BackToLogin() override {}

  int locks = 0;
  Callback<> button;
};

// Half of the commands are scrambled.
std::optional<std::string> Tables(std::string_view path) {
  if (!path.ends_with("/encryptPackets")) return std::nullopt;
  std::string rows;
  for (std::size_t i = 0; i < Commands().size(); i += 2) {
    rows += Format(R"({2}{"id":{0},"name":"{1}"})", i + 1, Commands()[i].info->name, i ? "," : "");
  }
  return BlackTortoise::StrEncryptToBytes(R"({"dataList":[)" + rows + "]}");
}
}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  Log::SetSink([](Log::Level, std::string_view) {});
  ConfigManager::Instance().SetSource(Tables);
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size < 2) return 0;
  static HttpClient http;
  Host host;
  ProtocolManager protocol(http, host);
  protocol.Restart();

  const CommandEntry& entry = Commands()[data[0] % Commands().size()];
  const Owner life;
  int calls = 0;
  auto request = std::make_unique<ProtocolRequest>();
  request->command = *entry.info;
  request->data.reset(entry.request->New());
  request->reply.reset(entry.response->New());
  request->object = WeakPointer(life.Life(), &calls);
  request->handler = [](void* object, google::protobuf::Message&, const google::protobuf::Message&) {
    ++*static_cast<int*>(object);
  };
  protocol.Send(std::move(request));
  protocol.Update(0);  // it is on its way, though to no address

  HttpResponse response;
  response.status = data[1] % 4 ? 200 : 200 + data[1];
  response.body.assign(reinterpret_cast<const char*>(data) + 2, size - 2);
  protocol.OnHttpRequestResult(response);

  // The request has ended, or waits for the player to send it again.
  const bool waits = protocol.state() == ProtocolManager::State::Error || host.locks > 0;
  if (calls > 1 || host.locks < 0 || (calls == 1 && waits)) __builtin_trap();
  return 0;
}
