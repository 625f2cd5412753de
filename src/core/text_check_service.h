#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "base/http.h"
#include "base/owner.h"
#include "base/routine.h"
#include "core/client_settings.h"

class App;

enum class CheckResult : std::int32_t { Success, Suspicion, Nopass };

// Asks an outside service whether others may read what a player typed. Requests are signed with the build's secret; a
// text that the service doesn't judge, for whatever reason, doesn't pass.
class TextCheckService : public Owner {
 public:
  TextCheckService(App& app, HttpClient& http, const ClientSettings& settings)
      : app_(app), http_(http), settings_(settings) {}

  // The screen is locked until the callback.
  void RequestSensitiveStr(std::uint64_t userId, std::string_view text, int textType,
                           std::function<void(CheckResult)> callback);

  HttpRequest MakeRequest(std::uint64_t userId, std::string_view text, int textType, std::int64_t serverTime,
                          int nonce) const;
  static CheckResult ReadVerdict(const HttpResponse& response);

 private:
  Routine Ask(HttpRequest request, std::function<void(CheckResult)> callback);

  App& app_;
  HttpClient& http_;
  const ClientSettings& settings_;
};
