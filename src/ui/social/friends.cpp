#include <algorithm>
#include <vector>

#include "base/messages/friendviewmsg.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/marks/friend.h"
#include "config/texts/friend.h"
#include "core/common/screens/chatview.h"
#include "core/common/screens/friendaddpopview.h"
#include "core/common/screens/friendapplypopview.h"
#include "core/common/screens/friendinfopopview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "net/commands/social.h"
#include "net/messages/social.pb.h"
#include "player/rules/sort_orders.h"
#include "player/user_info_manager.h"
#include "ui/framework/lists.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/player_row.h"
#include "ui/parts/red_point.h"

namespace {
template <class Records>
std::vector<UserInfo> ToUsers(const Records& records) {
  std::vector<UserInfo> users;
  for (const Messages::UserInfo& record : records) users.push_back(ToUserInfo(record));
  return users;
}

template <class Request>
Request About(std::uint64_t user) {
  Request request;
  request.set_userid(user);
  return request;
}

// Some accept at once, and who has asked the player is a friend with that.
void TellOfNewFriends() {
  Tell(FriendViewMsg::RefreshFriendOnlineState());
  Tell(FriendViewMsg::RefreshFriendApply());
}
}  // namespace

// A friend, who is seen better than a line in a list would show them.
class FriendCard final : public UiPart {
 public:
  static constexpr Vec2f kSize{350, 392};

  Button card{*this, "card", " ", [](FriendCard& self) { ShowPlayerInfo(self.user_); }};
  HeadIcon head{*this, "head"};
  PlainText name{*this, "name"};
  Text state{*this, "state"};

  void Show(const UserInfo& user) {
    const bool isOnline = user.offlineTime == 0;
    user_ = user;
    head.Set(user, &ShowPlayerInfo);
    head.GetObject().GetOrAdd<CanvasGroup>().alpha = isOnline ? 1 : 0.6f;
    name.Set(user.name);
    state.Set(LastSeenText(user));
    state->color = isOnline ? UiConfig::kGain : Kit::kQuiet;
  }

 private:
  UserInfo user_;
};
REGISTER_COMPONENT(FriendCard);

// The player's friends, those first who are there.
class FriendView final : public View {
 public:
  Text title{*this, "title", Lang::Friend::FriendTitle};
  Button back{*this, "back", &FriendView::HideView};
  Text countLabel{*this, "countLabel", Lang::Friend::FriendTab};
  Text count{*this, "count"};
  GridList<FriendCard> list{*this, "friends", FriendCard::kSize};
  Picture emblem{*this, "emblem", "Ui|friends"};
  Button add{*this, "add", Lang::Friend::AddFriend, &FriendView::OnClickAddBtn};
  Button applications{*this, "applications", Lang::Friend::ApplicationsButton, &FriendView::OnClickApplyBtn};
  RedPoint mark{*this, "applications/mark", Marks::Friend};

  On added{*this, FriendViewMsg::AddFriend::kId, &FriendView::AskAgain};
  On deleted{*this, FriendViewMsg::DelFriend::kId, &FriendView::AskAgain};
  On online{*this, FriendViewMsg::RefreshFriendOnlineState::kId, &FriendView::AskAgain};

  FriendView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
    list.emptyText = Lang::Friend::NoFriends;
    list.growth = 1.4f;
  }
  void BeginShow(const Args&) override { OpenWith<GetAllFriend>({}, &FriendView::OnFriends); }
  void OnUncovered() override { AskAgain(); }
  void Renew() override {
    count.Set(Format("{0}/{1}", friends_.size(), Arg(GameArg::kMaxFriends)));
    emblem.Show(friends_.empty());
    list.Renew(static_cast<int>(friends_.size()), [this](FriendCard& card, int i) { card.Show(friends_[i]); });
  }

 private:
  void AskAgain() {
    if (GetObject().Active()) Send<GetAllFriend>({}, &FriendView::OnFriends, false);  // else the next opening does
  }
  void OnFriends(const GetAllFriendResponse& reply) {
    friends_ = ToUsers(reply.userlist());
    std::ranges::stable_sort(friends_, kFriendOrder);
    RenewSoon();
  }
  void OnClickApplyBtn() { OpenScreen(Screens::FriendApplyPopView()); }
  void OnClickAddBtn() {
    if (static_cast<int>(friends_.size()) >= Int(Arg(GameArg::kMaxFriends))) {
      return ScreenManager::Instance().ShowTip(Lang::Friend::FriendLimit.Get());
    }
    OpenScreen(Screens::FriendAddPopView());
  }

  std::vector<UserInfo> friends_;
};
REGISTER_VIEW(FriendView);

// Players who may become friends: those that the server suggests, or the one whose id the player knows.
class FriendAddPopView final : public View {
 public:
  Text title{*this, "title", Lang::Friend::AddFriend};
  Button back{*this, "back", &FriendAddPopView::HideView};
  TextField input{*this, "input", Lang::Friend::EnterPlayerId};
  Button clear{*this, "clear", " ", &FriendAddPopView::OnClickClearBtn};
  Picture clearIcon{*this, "clear/icon", "Ui|close"};
  Button search{*this, "search", " ", &FriendAddPopView::OnClickSearchBtn};
  Picture searchIcon{*this, "search/icon", "Ui|search"};
  RowList<PlayerRow> list{*this, "players", PlayerRow::kHeight};

  FriendAddPopView() { showMode = ViewShowMode::WaitNetwork; }
  void BeginShow(const Args&) override {
    input->SetValue({});
    shown_ = &recommended_;
    OpenWith<GetFriendRecommended>({}, &FriendAddPopView::OnRecommended);
  }
  void Renew() override;

 private:
  struct FriendAddUserData {
    UserInfo userInfo;
    bool hasAsk = false;
  };
  using Found = std::vector<FriendAddUserData>;

  template <class Records>
  static Found ToFound(const Records& records) {
    Found found;
    for (UserInfo& user : ToUsers(records)) found.push_back({std::move(user)});
    return found;
  }

  void OnRecommended(const GetFriendRecommendedResponse& reply) { recommended_ = ToFound(reply.userlist()); }
  void OnClickClearBtn() {
    input->SetValue({});
    Look(recommended_);
  }
  void OnClickSearchBtn();
  void OnFound(const SearchPlayerResponse& reply) {
    found_ = ToFound(reply.userlist());
    Look(found_);
  }
  void Look(const Found& players) {
    shown_ = &players;
    list->ShowStart();
    RenewSoon();
  }
  void Ask(const UserInfo& user) {
    Send<AskFriendApply>(About<AskFriendApplyRequest>(user.id), &FriendAddPopView::OnAsked);
  }
  void OnAsked(const AskFriendApplyResponse& reply, const AskFriendApplyRequest& request);

  Found recommended_, found_;
  const Found* shown_ = &recommended_;
};
REGISTER_VIEW(FriendAddPopView);

void FriendAddPopView::Renew() {
  list.emptyText = shown_ == &found_ ? Lang::Friend::PlayerNotFound : Lang::Friend::NoRecommendations;
  list.Renew(static_cast<int>(shown_->size()), [this](PlayerRow& row, int i) {
    const FriendAddUserData& player = (*shown_)[i];
    PlayerRow::Action ask;
    if (!player.hasAsk) ask = {Lang::Friend::AddFriend, [this, user = player.userInfo] { Ask(user); }};
    row.Show({.user = player.userInfo, .first = ask, .onClick = &ShowPlayerInfo});
  });
}

void FriendAddPopView::OnClickSearchBtn() {
  const auto tip = [](std::string_view text) { ScreenManager::Instance().ShowTip(text); };
  const std::string_view text = input->Value();
  if (text.empty()) return tip(Lang::Friend::EnterPlayerId.Get());
  const auto id = ReadNumber<std::uint64_t>(Trim(text));
  if (!id) return tip(Lang::Friend::InvalidId.Get());
  if (*id == User().playerInfo.id) return tip(Lang::Friend::OwnId.Get());
  Send<SearchPlayer>(About<SearchPlayerRequest>(*id), &FriendAddPopView::OnFound);
}

void FriendAddPopView::OnAsked(const AskFriendApplyResponse&, const AskFriendApplyRequest& request) {
  ScreenManager::Instance().ShowTip(Lang::Friend::RequestSent.Get());
  for (Found* players : {&recommended_, &found_}) {
    for (FriendAddUserData& player : *players) player.hasAsk |= player.userInfo.id == request.userid();
  }
  TellOfNewFriends();
}

// Who wants to be a friend of the player.
class FriendApplyPopView final : public View {
 public:
  Text title{*this, "title", Lang::Friend::ApplicationsTitle};
  Button back{*this, "back", &FriendApplyPopView::HideView};
  RowList<PlayerRow> list{*this, "applicants", PlayerRow::kHeight};
  Button clearAll{*this, "clearAll", Lang::Friend::RefuseAll, &FriendApplyPopView::OnClickClearAllBtn};
  On changed{*this, FriendViewMsg::RefreshFriendApply::kId, &FriendApplyPopView::AskAgain};

  FriendApplyPopView() {
    showMode = ViewShowMode::WaitNetwork;
    list.emptyText = Lang::Friend::NoApplications;
  }
  void BeginShow(const Args&) override { OpenWith<GetAllFriendApply>({}, &FriendApplyPopView::OnApplicants); }
  void Renew() override;

 private:
  void AskAgain() {
    if (GetObject().Active()) Send<GetAllFriendApply>({}, &FriendApplyPopView::OnApplicants);
  }
  void OnApplicants(const GetAllFriendApplyResponse& reply) { Keep(ToUsers(reply.applyuserlist())); }
  void Keep(std::vector<UserInfo> applicants) {
    applicants_ = std::move(applicants);
    if (applicants_.empty()) User().SetRedTip(Marks::Friend, false);
  }
  void OnAgreed(const AgreeFriendApplyResponse& reply, const AgreeFriendApplyRequest& request);
  void OnRefused() { Tell(FriendViewMsg::RefreshFriendApply()); }
  void OnClickClearAllBtn() {
    if (!applicants_.empty()) Send<CleanFriendApply>({}, &FriendApplyPopView::OnCleaned);
  }
  void OnCleaned() { Keep({}); }

  std::vector<UserInfo> applicants_;
};
REGISTER_VIEW(FriendApplyPopView);

void FriendApplyPopView::Renew() {
  constexpr float kTop = 116;
  const float bottom = applicants_.empty() ? 40 : 140;  // the button is there only with somebody to refuse
  clearAll.Show(!applicants_.empty());
  list.GetObject().area.position.y = (bottom - kTop) / 2;
  list.GetObject().area.size.y = -kTop - bottom;
  list.Renew(static_cast<int>(applicants_.size()), [this](PlayerRow& row, int i) {
    const UserInfo& user = applicants_[i];
    const auto agree = [this, id = user.id] {
      Send<AgreeFriendApply>(About<AgreeFriendApplyRequest>(id), &FriendApplyPopView::OnAgreed);
    };
    const auto refuse = [this, id = user.id] {
      Send<RefusedFriendApply>(About<RefusedFriendApplyRequest>(id), &FriendApplyPopView::OnRefused);
    };
    row.Show({.user = user,
              .first = {Lang::Friend::Accept, agree},
              .second = {Lang::Friend::Refuse, refuse},
              .onClick = &ShowPlayerInfo});
  });
}

void FriendApplyPopView::OnAgreed(const AgreeFriendApplyResponse&, const AgreeFriendApplyRequest& request) {
  const auto user = std::ranges::find(applicants_, request.userid(), &UserInfo::id);
  if (user != applicants_.end()) Tell(FriendViewMsg::AddFriend{.user = &*user});
  Tell(FriendViewMsg::RefreshFriendApply());
}

// Another player, and what one can do with them. Argument: their UserInfo, of which what has changed is asked for.
class FriendInfoPopView final : public View {
 public:
  Text title{*this, "title", Lang::Friend::PersonalTab};
  Button back{*this, "back", &FriendInfoPopView::HideView};
  HeadIcon head{*this, "head"};
  PlainText name{*this, "name"};
  Text userId{*this, "userId"};
  Text state{*this, "state"};
  Button deleteFriend{*this, "deleteFriend", Lang::Friend::DeleteFriend, &FriendInfoPopView::OnClickDelFriendBtn};
  Button privateChat{*this, "privateChat", Lang::Friend::PrivateChat, &FriendInfoPopView::OnClickPrivateChatBtn};
  Button addFriend{*this, "addFriend", Lang::Friend::AddFriend, &FriendInfoPopView::OnClickAddFriendBtn};

  FriendInfoPopView() { showMode = ViewShowMode::WaitNetwork; }
  void BeginShow(const Args& args) override {
    const Screens::FriendInfoPopView opened = args;
    user_ = *opened.user;
    hasAskFriend_ = false;
    OpenWith<GetPlayerInfo>(About<GetPlayerInfoRequest>(user_.id), &FriendInfoPopView::OnPlayerInfo);
  }

 private:
  void OnPlayerInfo(const GetPlayerInfoResponse& reply);
  void OnClickAddFriendBtn() {
    if (hasAskFriend_) return ScreenManager::Instance().ShowTip(Lang::Friend::RequestSent.Get());
    Send<AskFriendApply>(About<AskFriendApplyRequest>(user_.id), &FriendInfoPopView::OnAsked);
  }
  void OnAsked() {
    hasAskFriend_ = true;
    TellOfNewFriends();
    Send<GetPlayerInfo>(About<GetPlayerInfoRequest>(user_.id), &FriendInfoPopView::OnAnswered, false);
  }
  void OnAnswered(const GetPlayerInfoResponse& reply) {
    OnPlayerInfo(reply);
    ScreenManager::Instance().ShowTip((reply.isfriend() ? Lang::Friend::NowFriends : Lang::Friend::RequestSent).Get());
  }
  void OnClickDelFriendBtn() {
    ScreenManager::Instance().ShowDialog(Format(Lang::Friend::DeleteQuestion.Get(), Plain(user_.name)),
                                         Bind<&FriendInfoPopView::Delete>(this));
  }
  void Delete() { Send<DeleteFriend>(About<DeleteFriendRequest>(user_.id), &FriendInfoPopView::OnDeleted); }
  void OnDeleted() {
    hasAskFriend_ = false;
    addFriend.Show();
    deleteFriend.Hide();
    Tell(FriendViewMsg::DelFriend());
  }
  void OnClickPrivateChatBtn() {
    OpenScreen(Screens::ChatView{.channel = ChatChannel::Private, .partner = &user_});
    HideView();
  }

  UserInfo user_;
  bool hasAskFriend_ = false;  // since it was opened
};
REGISTER_VIEW(FriendInfoPopView);

void FriendInfoPopView::OnPlayerInfo(const GetPlayerInfoResponse& reply) {
  user_.id = reply.id();
  user_.name = reply.name();
  user_.headPic = reply.pic();
  user_.framePic = reply.headframe();
  user_.guardianLevel = reply.guardianlevel();
  user_.offlineTime = reply.offlinetime();
  head.Set(user_);
  name.Set(user_.name);
  userId.Set(Format(Lang::Friend::PlayerId.Get(), user_.id));
  state.Set(LastSeenText(user_));
  const bool isOwn = user_.id == User().playerInfo.id;
  addFriend.Show(!isOwn && !reply.isfriend());
  deleteFriend.Show(!isOwn && reply.isfriend());
  privateChat.Show(!isOwn && reply.isfriend());
}
