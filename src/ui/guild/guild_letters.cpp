#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "base/text.h"
#include "config/texts/guild.h"
#include "core/common/date_text.h"
#include "core/common/time_manager.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "net/result_codes.h"
#include "player/models/guild_model.h"
#include "ui/guild/guild_page.h"
#include "ui/parts/text_page.h"

// A mail to all members.
class GuildMailView final : public View {
 public:
  Text title{*this, "title", Lang::Guild::MailTitle};
  Button back{*this, "back", &GuildMailView::HideView};
  Text subjectLabel{*this, "subjectLabel", Lang::Guild::MailSubject};
  TextField subject{*this, "subject"};
  Text contentLabel{*this, "contentLabel", Lang::Guild::MailText};
  TextField content{*this, "content"};
  Button send{*this, "send", Lang::Guild::MailSend, &GuildMailView::OnClickSendBtn};

  void BeginShow(const Args&) override {
    subject->SetValue(Lang::Guild::GuildMail);
    content->SetValue({});
  }

 private:
  void OnClickSendBtn() {
    const GuildText head{subject, GuildArg::kMailThemeLength, Lang::Guild::MailSubjectTooLong,
                         Lang::Guild::MailSubjectBlocked, Lang::Guild::MailSubjectEmpty};
    const GuildText body{content, GuildArg::kMailContentLength, Lang::Guild::MailTextTooLong,
                         Lang::Guild::MailTextBlocked, Lang::Guild::MailTextEmpty};
    if (!AreFine({head, body})) return;
    GuildSendMailRequest request;
    request.set_title(subject->Value());
    request.set_content(content->Value());
    SendHearingRefusals<GuildSendMail>(std::move(request), &GuildMailView::OnSent);
  }
  void OnSent(const GuildSendMailResponse& reply) {
    const bool isSent = AcceptGuildResult(reply.result(), {viewType()});
    if (reply.result() == ERR_GUILD_MAIL_CD) return HideView();
    if (!isSent) return;
    Tip(Lang::Guild::MailSent.Get());
    OwnGuild().mailCd = reply.mailcdtime();
    TellHall();
    HideView();
  }
};
REGISTER_VIEW(GuildMailView);

// What happened in the guild, the latest day and its latest hour first.
class GuildLogsView final : public AskingFirst<View> {
 public:
  Text title{*this, "title", Lang::Guild::GuildLog};
  Button back{*this, "back", &GuildLogsView::HideView};
  TextPage days{*this, "days"};

  void BeginShow(const Args&) override { OpenInGuild<GuildGetLogs>(&GuildLogsView::OnLogs); }

 private:
  static std::string TextOf(const Messages::GuildLog& event) {
    constexpr std::uint32_t kFirst = 1, kLast = 7;
    if (event.type() < kFirst || event.type() > kLast) return {};
    const auto name = [&](int i) { return i < event.arglist_size() ? Plain(event.arglist(i)) : std::string(); };
    return Format(Lang::Guild::LogJoined[static_cast<int>(event.type() - kFirst)].Get(), name(0), name(1));
  }
  void OnLogs(const GuildGetLogsResponse& reply);
};
REGISTER_VIEW(GuildLogsView);

void GuildLogsView::OnLogs(const GuildGetLogsResponse& reply) {
  std::vector<std::pair<DateTime, std::string>> lists;  // by the day at midnight
  for (int i = reply.loglist_size(); i-- > 0;) {
    const Messages::GuildLog& event = reply.loglist(i);
    const std::string happened = TextOf(event);
    if (happened.empty()) continue;
    const DateTime time = TimeManager::Instance().GetTime(static_cast<std::int64_t>(event.time()));
    auto day = std::ranges::find(lists, time.Date(), &std::pair<DateTime, std::string>::first);
    if (day == lists.end()) {
      day = lists.insert(day, {time.Date(), Format("<color=#ffc23d>{0}</color>", DateText(time))});
    }
    day->second += Format("\n{0:D2}:{1:D2}  {2}", time.Hour(), time.Minute(), happened);
  }
  std::string text;
  for (const auto& [day, list] : lists) text += (text.empty() ? "" : "\n\n") + list;
  days.Set(text);
}
