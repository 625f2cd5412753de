#include <algorithm>
#include <tuple>
#include <vector>

#include "config/marks/guildapply.h"
#include "config/tables/guildlevel.h"
#include "config/texts/friend.h"
#include "config/texts/guild.h"
#include "core/common/screens/guildmemberview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/models/guild_model.h"
#include "player/user_info_manager.h"
#include "ui/framework/lists.h"
#include "ui/framework/popup.h"
#include "ui/framework/ui_config.h"
#include "ui/guild/guild_page.h"
#include "ui/parts/head_icon.h"
#include "ui/parts/player_row.h"

namespace {
std::string OnlineText(const UserInfo& user) {
  if (user.offlineTime == 0) return Lang::Guild::Online;
  const TimeManager& clock = TimeManager::Instance();
  const TimeSpan since = clock.GetDateTime() - clock.GetTime(static_cast<std::int64_t>(user.offlineTime));
  if (since > TimeSpan::Of(30, 0, 0, 0)) return Lang::Guild::SeenLongAgo;
  if (since.Days() >= 1) return Format(Lang::Guild::SeenDaysAgo.Get(), since.Days());
  if (since.Hours() >= 1) return Format(Lang::Guild::SeenHoursAgo.Get(), since.Hours());
  if (since.Minutes() >= 1) return Format(Lang::Guild::SeenMinutesAgo.Get(), since.Minutes());
  return Format(Lang::Guild::SeenSecondsAgo.Get(), std::max(since.Seconds(), 0));  // the clocks may differ a little
}

// Leaders first. Whoever has been away for the shortest time stands above those who are there.
bool ComesBefore(const GuildMemberInfo& a, const GuildMemberInfo& b) {
  const auto key = [](const GuildMemberInfo& member) {
    return std::tuple(member.post, ~member.user.offlineTime, ~member.user.guardianLevel, member.user.id);
  };
  return key(a) < key(b);
}

bool IsOwn(const GuildMemberInfo& member) { return member.user.id == User().playerInfo.id; }
bool CanExpel(const GuildMemberInfo& member) {
  return !IsOwn(member) && OwnGuild().guildPost != GuildPost::Member && OwnGuild().guildPost < member.post;
}
}  // namespace

class GuildMemberNode final : public UiPart {
 public:
  static constexpr Vec2f kSize{350, 392};

  Picture card{*this, "card", "Ui|card"};
  HeadIcon head{*this, "head"};
  PlainText name{*this, "name"};
  Text level{*this, "level"};
  Picture badge{*this, "badge", "Ui|pill"};
  Text post{*this, "post"};
  Picture online{*this, "online", "Ui|round"};
  Text state{*this, "state"};
  Text points{*this, "points"};
  Button options{*this, "options", " ", [](GuildMemberNode& node) { node.onOptions(); }};
  Picture optionsIcon{*this, "options/icon", "Ui|gear"};

  std::function<void()> onOptions;

  void SetData(const GuildMemberInfo& member) {
    const bool isOnline = member.user.offlineTime == 0;
    card.Set(GetApp().assets.LoadSprite(IsOwn(member) ? "Ui|cardChosen" : "Ui|card"));
    head.Set(member.user);
    head.GetObject().GetOrAdd<CanvasGroup>().alpha = isOnline ? 1 : 0.5f;
    name.Set(member.user.name);
    name->color = isOnline ? Kit::kBright : Kit::kQuiet;
    level.Set(Format(Lang::Guild::Level.Get(), member.user.guardianLevel));
    post.Set(NameOf(member.post));
    post->color = member.post == GuildPost::Member ? Kit::kQuiet : Kit::kAccent;
    online->color = isOnline ? UiConfig::kGain : Kit::kQuiet;
    state.Set(OnlineText(member.user));
    points.Set(Format(Lang::Guild::ActionPoints.Get(), member.actionPoint));
    options.Show(CanExpel(member));
  }
};
REGISTER_COMPONENT(GuildMemberNode);

// What the player can do with a member.
class GuildMemberOptions final : public UiPart {
 public:
  PlainText title{*this, "title"};
  Node acts{*this, "acts"};  // those that are there close up
  Button promote{*this, "acts/promote", Lang::Guild::PromoteButton, &GuildMemberOptions::Promote};
  Button demote{*this, "acts/demote", Lang::Guild::DemoteButton, &GuildMemberOptions::Demote};
  Button transfer{*this, "acts/transfer", Lang::Guild::TransferButton, &GuildMemberOptions::Transfer};
  Button expel{*this, "acts/expel", Lang::Guild::ExpelButton, &GuildMemberOptions::Expel};
  Button close{*this, "close", &GuildMemberOptions::Close};

  void Open(const GuildMemberInfo& member, std::function<void()> onChange);
  void Close() { GetObject().SetActive(false); }

 private:
  static constexpr std::uint32_t kPromotion = 1, kDemotion = 2;

  void Ask(LangText question, void (GuildMemberOptions::*act)()) {
    ScreenManager::Instance().ShowDialog(question.Get(), [self = Weak<GuildMemberOptions>(this), act] {
      if (self) ((*self).*act)();
    });
  }
  void Promote() { Ask(Lang::Guild::PromoteQuestion, &GuildMemberOptions::SendPromotion); }
  void Demote() { Ask(Lang::Guild::DemoteQuestion, &GuildMemberOptions::SendDemotion); }
  void Transfer();
  void Expel() { Ask(Lang::Guild::ExpelQuestion, &GuildMemberOptions::SendExpulsion); }

  void SendPromotion() { SendTitle(kPromotion); }
  void SendDemotion() { SendTitle(kDemotion); }
  void SendTitle(std::uint32_t type) {
    GuildOperaTitleRequest request;
    request.set_uid(member_);
    request.set_type(type);
    SendHearingRefusals<GuildOperaTitle>(std::move(request), &GuildMemberOptions::OnTitle);
  }
  void SendTransfer() {
    GuildTranLeaderRequest request;
    request.set_uid(member_);
    SendHearingRefusals<GuildTranLeader>(std::move(request), &GuildMemberOptions::OnTransferred);
  }
  void SendExpulsion() {
    GuildKickRequest request;
    request.set_uid(member_);
    SendHearingRefusals<GuildKick>(std::move(request), &GuildMemberOptions::OnExpelled);
  }

  void OnTitle(const GuildOperaTitleResponse& reply, const GuildOperaTitleRequest& request) {
    if (reply.result() == ERR_GUILD_MAX_ELDER_COUNT) return Tip(Lang::Guild::OfficerLimit.Get());
    const bool isDone = AcceptGuildResult(reply.result(), {Screens::GuildMemberView::kType});
    OnAnswer(isDone, reply.result(), request.type() == kPromotion ? Lang::Guild::PromoteDone : Lang::Guild::DemoteDone);
  }
  void OnTransferred(const GuildTranLeaderResponse& reply) {
    OnAnswer(ProtocolManager::Instance().ProcessResultCode(reply.result()), reply.result(), Lang::Guild::TransferDone);
  }
  void OnExpelled(const GuildKickResponse& reply) {
    OnAnswer(AcceptGuildResult(reply.result(), {Screens::GuildMemberView::kType}), reply.result(),
             Lang::Guild::ExpelDone);
  }
  void OnAnswer(bool isDone, std::uint32_t result, LangText success) {
    if (isDone) Tip(success.Get());
    if (isDone || result == ERR_GUILD_OTHER_NOT_IN) onChange_();  // in the latter case the list was old
  }

  std::uint64_t member_ = 0;
  std::function<void()> onChange_;
};
REGISTER_COMPONENT(GuildMemberOptions);

void GuildMemberOptions::Open(const GuildMemberInfo& member, std::function<void()> onChange) {
  const bool isLeader = OwnGuild().guildPost == GuildPost::Chairman;
  member_ = member.user.id;
  onChange_ = std::move(onChange);
  title.Set(member.user.name);
  expel.Show(CanExpel(member));
  promote.Show(isLeader && member.post == GuildPost::Member);
  demote.Show(isLeader && member.post == GuildPost::Officer);
  transfer.Show(isLeader);
}

void GuildMemberOptions::Transfer() {
  const TimeSpan left = LeftUntil(OwnGuild().manTranCdTime);
  if (left > TimeSpan())
    return Tip(Format(Lang::Guild::TransferCooldown.Get(), left.TotalHours(), left.Minutes(), left.Seconds()));
  Ask(Lang::Guild::TransferQuestion, &GuildMemberOptions::SendTransfer);
}

// Everybody in the guild.
class GuildMemberView final : public AskingFirst<GuildPage> {
 public:
  Button back{*this, "back", &GuildMemberView::HideView};
  Text title{*this, "title", Lang::Guild::MembersTitle};
  GridList<GuildMemberNode> list{*this, "members", GuildMemberNode::kSize};

  GuildMemberView() { list.growth = 1.3f; }
  void BeginShow(const Args&) override { OpenInGuild<GuildGetPlayers>(&GuildMemberView::OnPlayers); }
  void Renew() override {
    list.Renew(static_cast<int>(OwnGuild().guildMemberInfos.size()), [this](GuildMemberNode& node, int i) {
      const GuildMemberInfo& member = OwnGuild().guildMemberInfos[i];
      node.SetData(member);
      node.onOptions = [this, member] {
        ShowPopup<GuildMemberOptions>(GetObject()).Open(member, [this] { ReadAnew(); });
      };
    });
  }

 private:
  void OnPlayers(const GuildGetPlayersResponse& reply) {
    auto& members = OwnGuild().guildMemberInfos;
    OwnGuild().SetMembers(reply);
    std::ranges::sort(members, &ComesBefore);
    if (const Weak<Object> options = Find("GuildMemberOptions")) options->SetActive(false);
  }
  void ReadAnew() { OwnGuild().RequestGuildInfo(Bind<&GuildMemberView::OnGuild>(this)); }
  void OnGuild() {
    TellHall();
    Send<GuildGetPlayers>({}, &GuildMemberView::OnPlayers);
  }
};
REGISTER_VIEW(GuildMemberView);

// ---------------------------------------------------------------------------------------------------------------------

// Who wants to join.
class GuildApplyView final : public AskingFirst<View> {
 public:
  Text title{*this, "title", Lang::Guild::ApplicationsTitle};
  Button back{*this, "back", &GuildApplyView::HideView};
  Text count{*this, "count"};
  RowList<PlayerRow> list{*this, "applicants", PlayerRow::kHeight};
  Button refuseAll{*this, "clearAll", Lang::Guild::RefuseAll, &GuildApplyView::OnClickRefuseAllBtn};

  GuildApplyView() { list.emptyText = Lang::Guild::NoApplications; }
  void BeginShow(const Args&) override { OpenInGuild<GuildGetAskList>(&GuildApplyView::OnApplicants); }
  void Renew() override;

 private:
  void OnApplicants(const GuildGetAskListResponse& reply) {
    applicants_.clear();
    for (const Messages::UserInfo& record : reply.asklist()) applicants_.push_back(ToUserInfo(record));
    CheckMark();
  }
  void Remove(std::uint64_t applicant) {
    std::erase_if(applicants_, [=](const UserInfo& user) { return user.id == applicant; });
    CheckMark();
  }
  void CheckMark() {
    if (applicants_.empty()) User().SetRedTip(Marks::GuildApply, false);
  }

  void Accept(std::uint64_t applicant);
  void OnAccepted(const GuildAgreeAskResponse& reply, const GuildAgreeAskRequest& request);
  void Refuse(std::uint64_t applicant) {
    GuildRejectAskRequest request;
    request.set_uid(applicant);
    SendHearingRefusals<GuildRejectAsk>(std::move(request), &GuildApplyView::OnRefused);
  }
  void OnRefused(const GuildRejectAskResponse& reply, const GuildRejectAskRequest& request) {
    const bool isGone = reply.result() == ERR_GUILD_NOT_EXIST;  // no more than a tip
    const bool isDone = isGone ? ProtocolManager::Instance().ProcessResultCode(reply.result())
                               : AcceptGuildResult(reply.result(), {viewType()});
    if (isDone) Remove(request.uid());
  }
  void OnClickRefuseAllBtn() { SendHearingRefusals<GuildRejectAllAsk>({}, &GuildApplyView::OnAllRefused); }
  void OnAllRefused(const GuildRejectAllAskResponse& reply) {
    if (!AcceptGuildResult(reply.result(), {viewType()})) return;
    applicants_.clear();
    CheckMark();
  }

  std::vector<UserInfo> applicants_;
};
REGISTER_VIEW(GuildApplyView);

void GuildApplyView::Renew() {
  count.Set(Format(Lang::Guild::ApplicationCount.Get(), applicants_.size(), Int(Arg(GuildArg::kMaxApplyNum))));
  refuseAll.Show(!applicants_.empty());
  list.Renew(static_cast<int>(applicants_.size()), [this](PlayerRow& row, int i) {
    const UserInfo& user = applicants_[i];
    row.Show({.user = user,
              .state = Format(Lang::Guild::Level.Get(), user.guardianLevel),
              .first = {Lang::Friend::Accept, [this, id = user.id] { Accept(id); }},
              .second = {Lang::Friend::Refuse, [this, id = user.id] { Refuse(id); }}});
  });
}

void GuildApplyView::Accept(std::uint64_t applicant) {
  const GuildInfo& guild = OwnGuild().guildInfo;
  const int room = ConfigUtility::GetGuildlevelData(static_cast<int>(guild.level))->peopleNum;
  if (static_cast<int>(guild.members) >= room) return Tip(Lang::Guild::GuildFull.Get());
  GuildAgreeAskRequest request;
  request.set_id(applicant);
  SendHearingRefusals<GuildAgreeAsk>(std::move(request), &GuildApplyView::OnAccepted);
}

void GuildApplyView::OnAccepted(const GuildAgreeAskResponse& reply, const GuildAgreeAskRequest& request) {
  if (reply.result() == ERR_GUILD_MEMBER_LIMIT) return Tip(Lang::Guild::GuildFull.Get());
  const bool isAccepted = AcceptGuildResult(reply.result(), {viewType()});
  if (isAccepted) ++OwnGuild().guildInfo.members;
  if (isAccepted || reply.result() == ERR_GUILD_OTHER_IN) Remove(request.id());
  if (isAccepted) TellHall();
}
