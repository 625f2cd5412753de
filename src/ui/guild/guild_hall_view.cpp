#include <algorithm>

#include "config/marks/guildaction.h"
#include "config/marks/guildaction2.h"
#include "config/marks/guildapply.h"
#include "config/tables/guildlevel.h"
#include "config/texts/guild.h"
#include "config/texts/lobby.h"
#include "core/common/screens/guildactionview.h"
#include "core/common/screens/guildapplyview.h"
#include "core/common/screens/guildlogsview.h"
#include "core/common/screens/guildmailview.h"
#include "core/common/screens/guildmemberview.h"
#include "core/common/screens/guildmissionview.h"
#include "core/common/screens/guildsettingview.h"
#include "core/common/screens/guildshopview.h"
#include "core/screen_manager.h"
#include "engine/ui/kit.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/models/guild_model.h"
#include "player/user_info_manager.h"
#include "ui/guild/guild_page.h"
#include "ui/parts/help_view.h"
#include "ui/parts/red_point.h"
#include "ui/social/chat.h"

// The home of a player's guild: what it is, the player's place in it, and the ways to all that members do.
class GuildHallView final : public GuildPage {
 public:
  Button back{*this, "back", &GuildHallView::HideView};
  Text title{*this, "title", Lang::Lobby::Guild};
  HelpButton help{*this, "help", Lang::Guild::HelpContent, Lang::Guild::HelpTitle};

  Picture card{*this, "card", "Ui|panel"};
  Picture glow{*this, "glow", "Ui|glow"};
  Picture flag{*this, "flag"};
  PlainText name{*this, "name"};
  Text id{*this, "id"};
  Text level{*this, "level"};
  Picture experience{*this, "experience", "Ui|barBack"};
  Picture experienceFill{*this, "experience/fill", "Ui|bar"};
  Text experienceText{*this, "experience/text"};
  Text leader{*this, "leader"};
  Text members{*this, "members"};
  Text funds{*this, "funds"};
  Picture page{*this, "page", "Ui|panelLight"};
  PlainText notice{*this, "notice"};
  Button exit{*this, "exit", " ", &GuildHallView::OnClickGuildExitBtn};
  Picture exitIcon{*this, "exit/icon", "Ui|exit"};

  Picture own{*this, "own", "Ui|pill"};
  Text post{*this, "post"};
  Text contribution{*this, "contribution"};

  Button action{*this, "action", Lang::Guild::GuildAction,
                [](GuildHallView&) { OpenScreen(Screens::GuildActionView()); }};
  Picture actionIcon{*this, "action/icon", "GuildHall|action"};
  RedPoint actionMark{*this, "action/mark", [] {
                        const UserInfoManager& user = User();
                        return user.RedTip(Marks::GuildAction) || user.RedTip(Marks::GuildAction2);
                      }};
  Button missions{*this, "missions", Lang::Guild::GuildMissions,
                  [](GuildHallView&) { OpenScreen(Screens::GuildMissionView()); }};
  Picture missionsIcon{*this, "missions/icon", "GuildHall|missions"};
  Button shop{*this, "shop", Lang::Guild::GuildShop, [](GuildHallView&) { OpenScreen(Screens::GuildShopView()); }};
  Picture shopIcon{*this, "shop/icon", "GuildHall|shop"};

  Node office{*this, "office"};  // what is there closes up
  Button membersList{*this, "office/members", Lang::Guild::MembersButton,
                     [](GuildHallView&) { OpenScreen(Screens::GuildMemberView()); }};
  Picture membersIcon{*this, "office/members/icon", "Ui|team"};
  Button log{*this, "office/log", Lang::Guild::GuildLog, [](GuildHallView&) { OpenScreen(Screens::GuildLogsView()); }};
  Picture logIcon{*this, "office/log/icon", "Ui|scroll"};
  Button applications{*this, "office/applications", Lang::Guild::ApplicationsButton,
                      [](GuildHallView&) { OpenScreen(Screens::GuildApplyView()); }};
  Picture applicationsIcon{*this, "office/applications/icon", "Ui|person"};
  RedPoint applicationsMark{*this, "office/applications/mark", Marks::GuildApply};
  Button mail{*this, "office/mail", Lang::Guild::GuildMail, &GuildHallView::OnClickMailBtn};
  Picture mailIcon{*this, "office/mail/icon", "Ui|mail"};
  Button settings{*this, "office/settings", Lang::Guild::SettingsButton,
                  [](GuildHallView&) { OpenScreen(Screens::GuildSettingView()); }};
  Picture settingsIcon{*this, "office/settings/icon", "Ui|gear"};
  PanelOf<GuildChatPanel> chat{*this, "chat"};

  Every tick{*this, 1, &GuildHallView::Tick};
  Every news{*this, 10, &GuildHallView::OnUncovered};  // others act, too

  GuildHallView() { moneyTopInfo_ = {{MoneyType::GuildCoin}, {false}}; }
  void Renew() override;
  void OnUncovered() override { ReadGuildAnew(); }

 private:
  void Tick();
  void ShowMailPause();
  void OnClickMailBtn() {
    if (ClockText(OwnGuild().mailCd).empty()) OpenScreen(Screens::GuildMailView());
  }
  void OnClickGuildExitBtn() {
    ScreenManager::Instance().ShowDialog(Lang::Guild::LeaveQuestion.Get(),
                                         Bind<&GuildHallView::RequestGuildExit>(this));
  }
  void RequestGuildExit() { SendHearingRefusals<GuildExit>({}, &GuildHallView::OnExit); }
  void OnExit(const GuildExitResponse& reply) {
    if (AcceptGuildResult(reply.result(), {})) return HideView();
    if (reply.result() == ERR_GUILD_LEADER_EXIT) ReadGuildAnew();  // the leader was another one a moment ago
  }
};
REGISTER_VIEW(GuildHallView);

void GuildHallView::Renew() {
  const GuildModel& model = OwnGuild();
  const GuildInfo& guild = model.guildInfo;
  const auto row = GetConfigDic<GuildlevelData>().Find(static_cast<int>(guild.level));
  ShowFlag(flag, guild.iconTplId);
  name.Set(guild.name);
  id.Set(Format(Lang::Guild::GuildId.Get(), guild.id));
  level.Set(Format(Lang::Guild::Level.Get(), guild.level));
  leader.Set(Format(Lang::Guild::ChairmanName.Get(), Plain(guild.chairmanName)));
  members.Set(Format(Lang::Guild::MemberCount.Get(), guild.members, row ? row->peopleNum : 0));
  funds.Set(Format(Lang::Guild::Funds.Get(), guild.funds, row ? row->fundNum : 0));
  notice.Set(guild.notice);
  const int needed = row && int(guild.level) < Int(Arg(GuildArg::kMaxLevel)) ? row->exp : 0;
  experienceText.Set(needed > 0 ? Format("{0}/{1}", model.guildExp, needed) : "MAX");
  const float share = needed > 0 ? std::min(static_cast<float>(model.guildExp) / static_cast<float>(needed), 1.f) : 1;
  experienceFill.GetObject().area = {{0, 0}, {share, 1}, {0.5f, 0.5f}, {}, {-6, -6}};
  experienceFill.Show(share > 0);

  post.Set(Format(Lang::Guild::OwnPost.Get(), NameOf(model.guildPost)));
  contribution.Set(Format(Lang::Guild::OwnContribution.Get(), model.guildContributions));
  settings.Show(MayAct(GuildArg::kEditLimit));
  mail.Show(MayAct(GuildArg::kMailLimit));
  applications.Show(MayAct(GuildArg::kAgreeLimit));
  exit.Show(model.guildPost != GuildPost::Chairman);
  ShowMailPause();
}

// Any reply can say that the player is no longer in the guild.
void GuildHallView::Tick() {
  if (OwnGuild().guildInfo.id == 0) return void(AcceptGuildResult(ERR_GUILD_NOT_IN, {}));
  ShowMailPause();
}

void GuildHallView::ShowMailPause() {
  const std::string left = ClockText(OwnGuild().mailCd);
  mail.SetText(left.empty() ? std::string(Lang::Guild::GuildMail) : left);
  mailIcon.Set(GetApp().assets.LoadSprite(left.empty() ? "Ui|mail" : "Ui|hourglass"));
}
