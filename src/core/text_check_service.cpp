#include "core/text_check_service.h"

#include "base/device_address.h"
#include "base/hash.h"
#include "base/json.h"
#include "base/log.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"

namespace {
constexpr const char* kSignature = "HMAC-SHA1";
constexpr const char* kVersion = "2.0";

// Everything but letters, digits and what Base64 has no need to escape.
std::string UrlEncode(std::string_view base64) {
  std::string encoded;
  for (const char c : base64) {
    if (c == '+') {
      encoded += "%2B";
    } else if (c == '/') {
      encoded += "%2F";
    } else if (c == '=') {
      encoded += "%3D";
    } else {
      encoded += c;
    }
  }
  return encoded;
}
}  // namespace

HttpRequest TextCheckService::MakeRequest(std::uint64_t userId, std::string_view text, int textType,
                                          std::int64_t serverTime, int nonce) const {
  JsonValue body;
  body.Set("account", std::to_string(userId));
  body.Set("content", text);
  body.Set("textType", textType);
  body.Set("ip", IPManager::GetIP(ADDRESSFAM::IPv4));
  const std::string time = std::to_string(serverTime * 1000);
  const std::string toSign =
      Format("boom-app-id={0}&boom-nonce={1}&boom-signature-method={2}&boom-timestamp={3}&boom-version={4}",
             settings_.textCheckAppId, nonce, kSignature, time, kVersion);
  return {.method = "POST",
          .url = settings_.textCheckAddress,
          .headers = {{"Content-Type", "application/json"},
                      {"boom-app-id", settings_.textCheckAppId},
                      {"boom-nonce", std::to_string(nonce)},
                      {"boom-signature-method", kSignature},
                      {"boom-timestamp", time},
                      {"boom-version", kVersion},
                      {"boom-signature", UrlEncode(ToBase64(HmacSha1(settings_.textCheckSecret, toSign)))}},
          .body = WriteJson(body),
          .secure = true};
}

CheckResult TextCheckService::ReadVerdict(const HttpResponse& response) {
  JsonValue reply;
  if (!response.IsOk() || !ReadJson(response.body, reply)) return CheckResult::Nopass;
  JsonValue result = reply["result"];
  if (result.IsText()) ReadJson(std::string_view(reply["result"].Text()), result);
  const JsonValue& action = result["action"];
  const std::int64_t verdict = action.IsText() ? ToInt64(action.Text(), -1) : action.Int(-1);
  return verdict == 0 || verdict == 1 ? CheckResult(verdict) : CheckResult::Nopass;
}

void TextCheckService::RequestSensitiveStr(std::uint64_t userId, std::string_view text, int textType,
                                           std::function<void(CheckResult)> callback) {
  const std::int64_t time = TimeManager::Instance().GetCurrentTime();
  const int nonce = app_.random.Range(100000, 9999999);
  app_.routines.Start(*this, Ask(MakeRequest(userId, text, textType, time, nonce), std::move(callback)));
}

Routine TextCheckService::Ask(HttpRequest request, std::function<void(CheckResult)> callback) {
  const HttpTransfer transfer = http_.Send(std::move(request));
  co_await WaitLocked(transfer);
  if (!transfer.Response().IsOk()) Log::Warning("the text check failed: {0}", transfer.Response().error);
  if (callback) callback(ReadVerdict(transfer.Response()));
}
