#include <algorithm>

#include "base/http.h"
#include "base/json.h"
#include "base/log.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/website.h"
#include "config/tables/websitegroup.h"
#include "config/text_reference.h"
#include "config/texts/feedback.h"
#include "config/texts/website.h"
#include "core/common/screens/webshowpopview.h"
#include "core/common/time_manager.h"
#include "core/init_app.h"
#include "core/platform.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/protocol/protocol_manager.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/framework/view.h"

namespace {
void ShowTip(LangText text) { ScreenManager::Instance().ShowTip(text.Get()); }

struct FeedbackReply {
  std::uint32_t result = 0;  // as the game server's replies have it
};
JSON_FIELDS(FeedbackReply, result)
}  // namespace

// A web page. A desktop shows it in the browser, so there is nothing to see here. Argument: the address; without one it
// is that of the customer service.
class WebShowPopView final : public View {
 public:
  Button back{*this, "back", &WebShowPopView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::WebShowPopView opened = args;
    std::string address = SdkInterface::Instance().settings().customerService;
    if (!opened.address.empty()) address = opened.address;
    if (!address.empty()) Platform::Instance().OpenUrl(address);
    HideView();
  }
};
REGISTER_VIEW(WebShowPopView);

// ---------------------------------------------------------------------------------------------------------------------

class WebsiteLinkNode final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Button open{*this, "open", &WebsiteLinkNode::OnOpen};

  void Set(const WebsitegroupData& site) {
    link_ = site.link;
    icon.Set(GetApp().assets.LoadSprite(site.sprite));
    open.SetText(Utility::GetLangValueByLine(site.name));
  }

 private:
  void OnOpen() { Platform::Instance().OpenUrl(link_); }
  std::string link_;
};
REGISTER_COMPONENT(WebsiteLinkNode);

// Where else on the net the game is.
class WebsiteLinkView final : public View {
 public:
  Text title{*this, "title", Lang::Website::WebsiteTitle};
  Button close{*this, "close", &WebsiteLinkView::HideView};
  RowList<WebsiteLinkNode> links{*this, "links", 120};

  void BeginShow(const Args& args) override;
};

void WebsiteLinkView::BeginShow(const Args&) {
  std::vector<const WebsitegroupData*> sites;
  const auto channel = GetConfigDic<WebsiteData>().Find(SdkInterface::Instance().channelId());
  for (const int id : IntList(channel ? channel->websiteGroup : "")) {
    const auto site = GetConfigDic<WebsitegroupData>().Find(id);
    if (site && site->id > 0) sites.push_back(site.get());
  }
  if (sites.empty()) return HideView();
  links.Show(int(sites.size()), [sites](WebsiteLinkNode& row, int i) { row.Set(*sites[i]); });
}
REGISTER_VIEW(WebsiteLinkView);

// ---------------------------------------------------------------------------------------------------------------------

// The player writes to those who make the game, a few times a day.
class FeedbackView final : public View {
 public:
  Text title{*this, "title", Lang::Feedback::FeedbackTitle};
  Button back{*this, "back", &FeedbackView::HideView};
  Text categoryTitle{*this, "categoryTitle", Lang::Feedback::CategoryTitle};
  Toggle categories[3]{{*this, "category1", "1", &FeedbackView::OnCategory},
                       {*this, "category2", "2", &FeedbackView::OnCategory},
                       {*this, "category3", "3", &FeedbackView::OnCategory}};
  TextField content{*this, "content", Lang::Feedback::InputPlaceholder};
  Text count{*this, "count"};
  Button submit{*this, "submit", Lang::Feedback::SubmitButton, &FeedbackView::OnSubmit};
  Picture lock{*this, "submit/lock", "Ui|lock"};

  void OnCreate() override;
  void BeginShow(const Args& args) override;
  void OnFrame() override;

 private:
  void OnCategory();
  void OnSubmit();
  bool IsLimitReached();
  Routine Send();
  void OnSent(const HttpResponse& response);
  std::string KeyOf(std::string_view name) const { return std::string(name) + std::to_string(User().playerInfo.id); }

  int category_ = 0;  // from 1; 0: none yet
};

void FeedbackView::OnCreate() {
  View::OnCreate();
  ToggleGroup& group = GetObject().Add<ToggleGroup>();
  group.canBeEmpty = true;
  std::string_view names = Arg(FeedbackArg::kCategories);
  for (Toggle& category : categories) {
    category->group = &group;
    category.GetObject().Find("Text")->Get<TextWidget>()->text = Utility::GetLangValueByLine(NextPart(names, '&'));
  }
}

void FeedbackView::BeginShow(const Args&) {
  for (Toggle& category : categories) category->SetOnQuietly(false);
  category_ = 0;
  content->SetValue({});
}

void FeedbackView::OnCategory() {
  category_ = 0;
  for (int i = 0; i < int(std::size(categories)); ++i) {
    if (categories[i]->On()) category_ = i + 1;
  }
}

void FeedbackView::OnFrame() {
  const int most = Int(Arg(FeedbackArg::kMaxLength));
  if (Utf16Length(content->Value()) > most) {
    content->SetValue(std::string(CutToUtf16Length(content->Value(), most)));
    ShowTip(Lang::Feedback::TextTooLong);
  }
  const int length = Utf16Length(content->Value());
  count.Set(Format(Lang::Feedback::CharacterCount.Get(), length));
  lock.Show(length < Int(Arg(FeedbackArg::kMinLength)) || category_ == 0);
}

void FeedbackView::OnSubmit() {
  if (IsLimitReached()) return ShowTip(Lang::Feedback::DailyLimit);
  if (Utf16Length(content->Value()) < Int(Arg(FeedbackArg::kMinLength))) return ShowTip(Lang::Feedback::TextTooShort);
  if (category_ == 0) return ShowTip(Lang::Feedback::NoCategory);
  StartRoutine(Send());
}

// Counted by the days of the calendar.
bool FeedbackView::IsLimitReached() {
  Preferences& preferences = GetApp().preferences;
  const TimeManager& time = TimeManager::Instance();
  const int stamp = preferences.GetInt(KeyOf("FeedbackTimeStamp"));
  constexpr std::int64_t kDaySeconds = 86400;
  if (stamp != 0 && time.GetTime(stamp).seconds / kDaySeconds != time.GetDateTime().seconds / kDaySeconds) {
    preferences.SetInt(KeyOf("FeedbackTimeStamp"), int(time.GetCurrentTime()));
    preferences.SetInt(KeyOf("FeedbackNum"), 0);
    return false;
  }
  return preferences.GetInt(KeyOf("FeedbackNum")) >= Int(Arg(FeedbackArg::kTimesPerDay));
}

Routine FeedbackView::Send() {
  const PlayerInfo& player = User().playerInfo;
  const HttpHeaders fields = {{"openId", std::to_string(SdkInterface::Instance().channelId())},
                              {"serverId", std::to_string(player.serverId)},
                              {"uid", std::to_string(player.id)},
                              {"name", player.name},
                              {"backContent", content->Value()},
                              {"type", std::to_string(category_)}};
  HttpRequest request{.method = "POST", .url = InitApp::Instance().GetCurServerInfo().feedBackUrl};
  request.headers = {{"Cache-Control", "max-age=0, no-cache, no-store"},
                     {"Pragma", "no-cache"},
                     {"Content-Type", "application/x-www-form-urlencoded"}};
  request.body = WebForm(fields);
  Log::Info("FeedBack Url: {0}", request.url);
  const HttpTransfer transfer = HttpClient::Instance().Send(std::move(request));
  co_await WaitLocked(transfer);
  OnSent(transfer.Response());
}

void FeedbackView::OnSent(const HttpResponse& response) {
  FeedbackReply reply;
  if (!response.IsOk() || !ReadJson(response.body, reply)) {
    Log::Info("the feedback was not sent: {0}", response.error);
    return ShowTip(Utility::WhyUseless(response));
  }
  if (!ProtocolManager::Instance().ProcessResultCode(reply.result)) return;
  Preferences& preferences = GetApp().preferences;
  preferences.SetInt(KeyOf("FeedbackNum"), preferences.GetInt(KeyOf("FeedbackNum")) + 1);
  preferences.SetInt(KeyOf("FeedbackTimeStamp"), int(TimeManager::Instance().GetCurrentTime()));
  ShowTip(Lang::Feedback::FeedbackSent);
  HideView();
}
REGISTER_VIEW(FeedbackView);
