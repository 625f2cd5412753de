#include "ui/login/login_notice.h"

#include <chrono>
#include <ctime>

#include "base/log.h"
#include "config/texts/networkconfig.h"
#include "core/common/app_setting.h"
#include "core/common/language_manager.h"
#include "core/init_app.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "session/sdk_interface.h"
#include "ui/framework/popup.h"

namespace {
constexpr const char* kNoticeTipsKey = "kNoticeTipsKey";

// The player's own clock, in steps of 100 ns since the year 1, as the preference holds it.
std::int64_t LocalTicks(bool nextMidnight) {
  const std::time_t now = std::time(nullptr);
  std::tm local = *std::localtime(&now);
  if (nextMidnight) {
    local.tm_mday += 1;
    local.tm_hour = local.tm_min = local.tm_sec = 0;
  }
  return (std::int64_t(timegm(&local)) + 62135596800) * 10'000'000;
}

HttpTransfer Fetch(App& app, const std::string& address) {
  HttpRequest request{.url = address + "?r=" + std::to_string(app.random.Range(0, INT32_MAX))};
  request.headers = {{"Cache-Control", "max-age=0, no-cache, no-store"}, {"Pragma", "no-cache"}};
  return HttpClient::Instance().Send(std::move(request));
}
}  // namespace

// ---------------------------------------------------------------------------------------------------------------------

void NoticePanel::Show(std::vector<Notice> notices, bool canClose) {
  notices_ = std::move(notices);
  canClose_ = canClose;
  std::vector<std::string> names;
  for (const Notice& notice : notices_) names.push_back(notice.first_title);
  tabs->InitTabGroup(names, 0);
  tabs->ShareWidth();
  notToday->SetOnQuietly(true);
  OnNotToday(true);
}

void NoticePanel::OnTab(int tab) {
  const Notice& notice = notices_[tab];
  title.Set(notice.first_title);
  subtitle.Set(notice.second_title);
  content.Set(notice.content);
}

void NoticePanel::OnNotToday(bool on) {
  GetApp().preferences.SetText(kNoticeTipsKey, on ? std::to_string(LocalTicks(true)) : "0");
}

void NoticePanel::OnSure() {
  if (!canClose_) return;
  GetObject().SetActive(false);
  TrackMgr::SendGameTrack("Notice_Close", "Notice_Close");
}

REGISTER_COMPONENT(NoticePanel);

// ---------------------------------------------------------------------------------------------------------------------

void LoginNotice::Start() {
  if (AppSetting::Instance().IsSwitchOpen(SwitchHandle::kMaintainHandle)) RequestNotice(false);

  SdkInterface::Instance().channelOptions = {};
  onOptions();
  optionRequest_.Stop();
  const std::string& address = InitApp::Instance().GetCurServerInfo().optionUrl;
  if (!address.empty()) optionRequest_ = StartRoutine(FetchOptions(address));
}

bool LoginNotice::IsShowNoticePanel() const {
  const std::string until = GetApp().preferences.GetText(kNoticeTipsKey, "0");
  return until == "0" || LocalTicks(false) > ToInt64(until);
}

void LoginNotice::ShowToday() {
  if (IsShowNoticePanel()) RequestNotice(true);
}

void LoginNotice::RequestNotice(bool canClose) { StartRoutine(FetchNotice(canClose)); }

Routine LoginNotice::FetchNotice(bool canClose) {
  const InitApp& start = InitApp::Instance();
  const std::string& ofRegion = start.GetCurLoginInfo().noticeUrl;
  const std::string address = ofRegion.empty() ? start.GetCurServerInfo().noticeUrl : ofRegion;
  if (address.empty()) co_return;
  const HttpTransfer transfer = Fetch(GetApp(), address);
  co_await WaitLocked(transfer);
  const HttpResponse& response = transfer.Response();
  if (!response.error.empty()) {
    Log::Warning("the notices: {0}", response.error);
    const NoticeAction again = [self = Weak(this), canClose] {
      if (self) self->RequestNotice(canClose);
    };
    ScreenManager::Instance().ShowRetry(Lang::Networkconfig::RequestErrorMsg.Get(), again);
    co_return;
  }

  JsonValue document;
  ReadJson(response.body, document);
  const std::string language = std::to_string(static_cast<int>(LanguageManager::Instance().currentLanguage()));
  std::vector<NoticePanel::Notice> notices;
  for (const JsonValue& notice : document.Items()) {
    const JsonValue& text = notice[language];
    if (text.IsObject()) {
      notices.push_back({text["first_title"].Text(), text["second_title"].Text(), text["content"].Text()});
    }
  }
  if (!notices.empty()) ShowPopup<NoticePanel>(GetObject()).Show(std::move(notices), canClose);
}

Routine LoginNotice::FetchOptions(std::string address) {
  Log::Info("RequestOptionData: {0}", address);
  const HttpTransfer transfer = Fetch(GetApp(), address);
  while (!transfer.IsDone()) co_await NextFrame();
  JsonValue document;
  if (!ReadJson(transfer.Response().body, document)) {
    Log::Warning("the channel's options can't be read: {0}", transfer.Response().error);
    co_return;
  }
  const std::string channel = SdkInterface::Instance().GetGCChannelID();
  ReadJson(document["channelOptionData"][channel], SdkInterface::Instance().channelOptions);
  onOptions();
}

REGISTER_COMPONENT(LoginNotice);
