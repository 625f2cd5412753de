#include <string>
#include <vector>

#include "base/http.h"
#include "base/json.h"
#include "base/log.h"
#include "config/cells.h"
#include "config/text_reference.h"
#include "config/texts/lobby.h"
#include "core/init_app.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "net/protocol/protocol_manager.h"
#include "player/user_info_manager.h"
#include "ui/rewards/rewards.h"

namespace {
// What the service of the codes answers; its numbers may stand in quotes.
std::int64_t NumberOf(const JsonValue& value) {
  const std::string text = value.Text();
  return text.empty() ? value.Int() : Long(text);
}

std::vector<Item> ItemsOf(const JsonValue& entries) {
  std::vector<Item> items;
  for (const JsonValue& entry : entries.Items()) {
    ItemPreview preview;
    if (entry.Items().size() > 2) preview.level = static_cast<std::uint32_t>(NumberOf(entry[2]));
    items.emplace_back(static_cast<int>(NumberOf(entry[0])), static_cast<std::uint64_t>(NumberOf(entry[1])), preview);
  }
  return items;
}
}  // namespace

// A code from a letter or a stream brings gifts. A service of its own knows the codes; what it grants comes into the
// bag with the next heartbeat.
class CdkeyPopView final : public View {
 public:
  Text title{*this, "title", Lang::Lobby::GiftCode};
  Button back{*this, "back", &CdkeyPopView::HideView};
  TextField code{*this, "code", Lang::Lobby::GiftCodePlaceholder};
  Button exchange{*this, "exchange", Lang::Lobby::Exchange, &CdkeyPopView::Exchange};
  Button cancel{*this, "cancel", Lang::Lobby::Cancel, &CdkeyPopView::HideView};

  void BeginShow(const Args&) override { code->SetValue(""); }

 private:
  void Exchange() {
    if (!code->Value().empty()) StartRoutine(Ask());
  }

  Routine Ask() {
    const LoginInfo& region = InitApp::Instance().GetCurLoginInfo();
    HttpRequest request{.method = "POST", .url = region.cdKeyAddr};
    request.headers = {{"Cache-Control", "max-age=0, no-cache, no-store"},
                       {"Pragma", "no-cache"},
                       {"Content-Type", "application/x-www-form-urlencoded"}};
    const auto player = static_cast<std::int32_t>(User().playerInfo.id);  // as the service has it
    request.body = WebForm(
        {{"uid", std::to_string(player)}, {"cdkey", code->Value()}, {"region", std::to_string(region.regionId)}});
    const HttpTransfer transfer = HttpClient::Instance().Send(std::move(request));
    co_await WaitLocked(transfer);
    OnAnswer(transfer.Response());
  }

  void OnAnswer(const HttpResponse& response) {
    JsonValue answer;
    if (!response.error.empty() || !ReadJson(response.body, answer)) {
      Log::Warning("the gift code wasn't redeemed: {0}", response.error);
      return ScreenManager::Instance().ShowDialog(Utility::WhyUseless(response).Get(),
                                                  Bind<&CdkeyPopView::Exchange>(this));
    }
    if (!ProtocolManager::Instance().ProcessResultCode(static_cast<std::uint32_t>(NumberOf(answer["result"])))) return;
    RewardItems won{ItemsOf(answer["reward"])};
    for (Item& equip : ItemsOf(answer["equip"])) won.items.push_back(std::move(equip));
    ShowRewardList(won);
    HeartBeatRequest request;
    request.set_isfrontdesk(true);
    Send<HeartBeat>(std::move(request));
  }
};
REGISTER_VIEW(CdkeyPopView);
