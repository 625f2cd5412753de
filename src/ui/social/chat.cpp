#include "ui/social/chat.h"

#include <algorithm>
#include <map>
#include <optional>
#include <vector>

#include "base/messages/chatmsg.h"
#include "base/messages/friendviewmsg.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/text_reference.h"
#include "config/texts/chat.h"
#include "core/common/screens/banspeaktipsview.h"
#include "core/common/screens/chatview.h"
#include "core/common/text_checks.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"
#include "net/result_codes.h"
#include "net/room/room_client.h"
#include "player/chat_manager.h"
#include "player/models/guild_model.h"
#include "player/rules/sort_orders.h"
#include "player/user_info_manager.h"
#include "ui/framework/lists.h"
#include "ui/framework/tab_group.h"
#include "ui/parts/player_row.h"
#include "ui/social/team.h"

namespace {
std::uint64_t OwnId() { return User().playerInfo.id; }

bool InTeam() { return RoomClient::Exists() && RoomClient::Instance().InRoom(); }

// An invitation is no text to read: it names a room.
std::string ContentOf(const ChatItemData& line) {
  if (line.chatType != ChatType::TeamInvite) return line.content;
  return line.userInfo.id == OwnId() ? Lang::Chat::OwnInvite : Lang::Chat::InviteContent;
}

void AnswerInvite(const ChatItemData& line) {
  if (!IsValidInvite(line) || InTeam()) return AcceptTeamInvite(line);  // which says why not
  ScreenManager::Instance().ShowDialog(Format(Lang::Chat::JoinTeamQuestion.Get(), Plain(line.userInfo.name)),
                                       [line] { AcceptTeamInvite(line); });
}
}  // namespace

// ---------------------------------------------------------------------------------------------------------------------

// The text of a chat line in its bubble, which is as large as the text; name and head beside it.
class ChatBubbleLayout final : public LayoutGroup {
 public:
  Vec2f PreferredSize(float width) const override { return {width, kName + Bubble(width).y + 2 * kGap}; }
  void Arrange() override;

  bool isOwn = false;  // these stand at the right

 private:
  static constexpr float kHead = 92, kSide = 24, kName = 40, kGap = 8;
  static constexpr Vec2f kPadding{26, 16};

  Vec2f Bubble(float width) const {
    const float widest = (width - kHead - 3 * kSide) * 0.85f - 2 * kPadding.x;
    return GetObject().Find("content")->Get<TextWidget>()->PreferredSize(widest) + kPadding * 2;
  }
};
REGISTER_COMPONENT(ChatBubbleLayout);

void ChatBubbleLayout::Arrange() {
  const Vec2f bubble = Bubble(GetObject().Size().x);
  const float side = isOwn ? 1.f : 0.f, way = isOwn ? -1.f : 1.f, beside = way * (kHead + 2 * kSide);
  const auto put = [&](std::string_view name, Vec2f place, Vec2f size) {
    GetObject().Find(name)->area = {{side, 1}, {side, 1}, {side, 1}, place, size};
  };
  put("head", {way * kSide, -kGap}, {kHead, kHead});
  put("name", {beside, -kGap}, {600, kName});
  put("bubble", {beside, -kGap - kName}, bubble);
  put("content", {beside + way * kPadding.x, -kGap - kName - kPadding.y}, bubble - kPadding * 2);
}

class ChatRow final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  HeadIcon head{*this, "head"};
  PlainText name{*this, "name"};
  Picture bubble{*this, "bubble"};
  PlainText content{*this, "content"};

  void Show(const ChatItemData& line) {
    const bool isOwn = line.userInfo.id == OwnId();
    head.Set(line.userInfo, line.channel == ChatChannel::Guild ? nullptr : &ShowPlayerInfo);
    name.Set(line.userInfo.name);
    name->style.across = isOwn ? TextStyle::Across::Right : TextStyle::Across::Left;
    bubble.Set(GetApp().assets.LoadSprite(isOwn ? "Ui|card" : "Ui|panelLight"));
    const bool isInvite = line.chatType == ChatType::TeamInvite && !isOwn;
    const std::string state =
        isInvite ? Format("  [{0}]", (IsValidInvite(line) ? Lang::Chat::InviteJoin : Lang::Chat::InviteExpired).Get())
                 : "";
    content.Set(ContentOf(line) + state);
    std::function<void(const PointerEvent&)> answer;
    if (isInvite) answer = [line](const PointerEvent&) { AnswerInvite(line); };
    GetObject().GetOrAdd<ClickListener>().onClick = answer;
    content->color = isOwn ? Kit::kBright : Color::Hex(0x3a3050);
    Get<ChatBubbleLayout>()->isOwn = isOwn;
  }
};
REGISTER_COMPONENT(ChatRow);

class ChatList final : public MeasuredList<ChatRow> {
 public:
  using MeasuredList::MeasuredList;
  void Bind(Object& object) override {
    MeasuredList::Bind(object);
    Template().GetOrAdd<ChatBubbleLayout>();
  }
};

// ---------------------------------------------------------------------------------------------------------------------

// What players write to all, to one another, to their team and to their guild. Arguments: the channel to begin with,
// and for private lines with whom.
class ChatView final : public View {
 public:
  Text title{*this, "title"};
  Button back{*this, "back", &ChatView::HideView};
  Tabs channels{*this, "channels", &ChatView::OnChannel};
  Text recent{*this, "recent", Lang::Chat::PartnerList};
  RowList<PlayerRow> partners{*this, "partners", PlayerRow::kHeight};
  ChatList list{*this, "lines", 120};
  Text noTeam{*this, "noTeam", Lang::Chat::NoTeam};
  TextField input{*this, "input", Lang::Chat::InputPlaceholder};
  Button send{*this, "send", Lang::Chat::SendButton, &ChatView::OnClickSendBtn};

  On added{*this, &ChatView::OnAdded};
  OnRoom changed{*this};

  ChatView() {
    list.emptyText = Lang::Chat::NoMessages;
    partners.emptyText = Lang::Chat::NoPartner;
  }
  void BeginShow(const Args& args) override {
    drafts_.clear();
    Open(args);
  }
  void UpdateView(const Args& args) override { Open(args); }
  void Renew() override;

 private:
  static constexpr ChatChannel kChannels[] = {ChatChannel::World, ChatChannel::Private, ChatChannel::Team,
                                              ChatChannel::Guild};

  // To whom the player writes: the channel, and in private the partner.
  using Recipient = std::pair<ChatChannel, std::uint64_t>;
  Recipient To() const { return {channel_, channel_ == ChatChannel::Private && partner_ ? partner_->id : 0}; }

  void Open(const Args& args);
  void OnChannel(int tab);
  void ShowTitle();
  std::vector<ChatItemData> Lines() const;  // of the channel, in the order of their time
  std::vector<UserInfo> Partners() const;   // whoever wrote first last stands on top
  void ShowPartners();
  void Choose(const UserInfo& partner);
  void OnAdded(const ChatMsg::AddChat& message);
  void ReadLatest();
  void TakeUpDraft() { input->SetValue(drafts_[To()]); }

  void OnClickSendBtn();
  void OnAnswered(bool isTaken);

  ChatChannel channel_ = ChatChannel::World;
  std::vector<ChatItemData> lines_;
  std::vector<UserInfo> partners_;
  std::optional<UserInfo> partner_;
  bool goesToEnd_ = false;
  std::map<Recipient, std::string> drafts_;  // what is written for one shall not go to another
  std::string sent_;                         // the line on its way; it stands in the field until the server has it
  Recipient sentTo_;
  std::int64_t sendTime_ = 0;  // of the last line to everybody
};
REGISTER_VIEW(ChatView);

void ChatView::Open(const Args& args) {
  const bool hasGuild = OwnGuild().guildInfo.id != 0;
  const Screens::ChatView opened = args;
  ChatChannel first = opened.channel;
  if (first == ChatChannel::Guild && !hasGuild) first = ChatChannel::World;
  if (opened.partner) partner_ = *opened.partner;
  if (first == ChatChannel::Private) {
    Tell(FriendViewMsg::RefreshFriendOnlineState());
  }
  std::vector<std::string> names{Lang::Chat::WorldTab, Lang::Chat::PrivateTab, Lang::Chat::TeamTab};
  if (hasGuild) names.emplace_back(Lang::Chat::GuildTab);
  input->onChange = [this](const std::string& text) { drafts_[To()] = text; };
  input->onEndEdit = [this](const std::string&) {
    if (!GetApp().input.WasPressed(kKeyEnter)) return;
    OnClickSendBtn();
    if (GetObject().Active()) input->Focus();
  };
  sent_.clear();
  channels->InitTabGroup(names, static_cast<int>(std::ranges::find(kChannels, first) - kChannels));
}

void ChatView::OnChannel(int tab) {
  channel_ = kChannels[tab];
  ReadLatest();
  TakeUpDraft();
}

void ChatView::Choose(const UserInfo& partner) {
  partner_ = partner;
  ReadLatest();
  TakeUpDraft();
}

void ChatView::OnAdded(const ChatMsg::AddChat& message) {
  const std::vector<ChatItemData>& added = message.added->lines;
  const auto isShown = [this](const ChatItemData& line) {
    const bool isPrivate = channel_ == ChatChannel::Private && partner_;
    return line.channel == channel_ && (!isPrivate || OwnChats().PartnerOf(line).id == partner_->id);
  };
  if (GetObject().Active() && std::ranges::any_of(added, isShown)) ReadLatest();
}

void ChatView::ReadLatest() {
  if (channel_ == ChatChannel::Private) {
    const std::vector<UserInfo> partners = Partners();
    if (!partner_ && !partners.empty()) partner_ = partners.front();
    if (partner_) OwnChats().MarkRead(partner_->id);
  }
  goesToEnd_ = true;
  RenewSoon();
}

void ChatView::Renew() {
  const bool isPrivate = channel_ == ChatChannel::Private;
  const bool lacksTeam = channel_ == ChatChannel::Team && !InTeam();
  ShowTitle();
  if (Tab* tab = channels->GetTab(1)) tab->ShowRedPoint(OwnChats().HasUnread());
  recent.Show(isPrivate);
  partners.Widget::Show(isPrivate);
  noTeam.Show(lacksTeam);
  for (Widget* part : std::initializer_list<Widget*>{&list, &input, &send}) part->Show(!lacksTeam);
  if (isPrivate) ShowPartners();

  const float side = isPrivate ? 560.f : 40.f;  // the partners stand at the left
  list.GetObject().area = Area::At({0, 1}, {side, -188}, {1520 - side, 620});
  std::vector<ChatItemData> lines = Lines();
  const auto isSame = [](const ChatItemData& a, const ChatItemData& b) {
    return a.time == b.time && a.userInfo.id == b.userInfo.id && a.content == b.content;
  };
  const auto firstChanged = std::ranges::mismatch(lines, lines_, isSame).in1 - lines.begin();
  lines_ = std::move(lines);
  list.Renew(
      static_cast<int>(lines_.size()), [this](ChatRow& row, int i) { row.Show(lines_[i]); },
      static_cast<int>(firstChanged));
  if (std::exchange(goesToEnd_, false)) list->SetNormalizedPosition({0, 0});
}

void ChatView::ShowTitle() {
  for (std::string_view name : TextList(Arg(ChatArg::kChannelTitles))) {
    if (Int(NextPart(name, ',')) == static_cast<int>(channel_)) title.Set(Utility::GetLangValueByLine(name));
  }
}

std::vector<ChatItemData> ChatView::Lines() const {
  std::vector<ChatItemData> lines =
      channel_ != ChatChannel::Team ? OwnChats().GetChatDatasByChannel(channel_)
      : InTeam()                    ? OwnChats().GetTeamChatDataByRoomId(RoomClient::Instance().CurrentRoom()->roomId)
                                    : std::vector<ChatItemData>();
  if (channel_ == ChatChannel::Private) {
    std::erase_if(lines,
                  [&](const ChatItemData& line) { return !partner_ || OwnChats().PartnerOf(line).id != partner_->id; });
  }
  std::ranges::stable_sort(lines, kChatOrder);
  return lines;
}

std::vector<UserInfo> ChatView::Partners() const {
  std::vector<UserInfo> partners;
  std::vector<ChatItemData> all = OwnChats().GetChatDatasByChannel(ChatChannel::Private);
  std::ranges::stable_sort(all, kChatOrder);
  for (const ChatItemData& line : all) {
    const UserInfo& partner = OwnChats().PartnerOf(line);
    const auto known = std::ranges::find(partners, partner.id, &UserInfo::id);
    known == partners.end() ? partners.push_back(partner) : void(*known = partner);  // the latest is what holds
  }
  std::ranges::reverse(partners);
  const bool isNew = partner_ && std::ranges::find(partners, partner_->id, &UserInfo::id) == partners.end();
  if (isNew) partners.insert(partners.begin(), *partner_);
  return partners;
}

void ChatView::ShowPartners() {
  partners_ = Partners();
  partners.Renew(static_cast<int>(partners_.size()), [this](PlayerRow& row, int i) {
    const UserInfo& user = partners_[i];
    row.Show({.user = user,
              .onClick = [this](const UserInfo& partner) { Choose(partner); },
              .onHead = &ShowPlayerInfo,
              .isChosen = partner_ && partner_->id == user.id,
              .isMarked = OwnChats().HasUnread(user.id)});
  });
}

void ChatView::OnAnswered(bool isTaken) {
  std::string& draft = drafts_[sentTo_];
  if (isTaken && draft.starts_with(sent_)) {  // behind it may stand what the player wrote since
    draft.erase(0, sent_.size());
    TakeUpDraft();
  }
  sent_.clear();
}

void ChatView::OnClickSendBtn() {
  if (!sent_.empty()) return;
  const auto tip = [](std::string_view text) { ScreenManager::Instance().ShowTip(text); };
  const UserInfoManager& player = User();
  const std::int64_t now = TimeManager::Instance().GetCurrentTime();
  const std::string text = input->Value();
  std::string checked = text;
  if (player.chatBanEndTime != 0 && static_cast<std::int64_t>(player.chatBanEndTime) >= now) {
    return OpenScreen(Screens::BanSpeakTipsView());
  }
  if (Trim(text).empty()) return tip(Lang::Chat::EmptyMessage.Get());
  if (Utility::CutInput(checked, Int(Arg(ChatArg::kMaxMessageWidth)))) return tip(Lang::Chat::MessageTooLong.Get());
  if (channel_ == ChatChannel::World && now - sendTime_ < Int(Arg(ChatArg::kWorldInterval))) {
    return tip(Lang::Chat::WorldCooldown.Get());
  }
  if (channel_ == ChatChannel::Team && !InTeam()) return;
  if (channel_ == ChatChannel::Guild && OwnGuild().guildInfo.id == 0) {
    tip(Utility::GetTextByErrorCode(static_cast<int>(ErrorCodeEnum::ERR_GUILD_NOT_IN)));
    return HideView();
  }
  if (Utility::MaskForbiddenWords(checked)) {
    drafts_[To()].clear();
    TakeUpDraft();
    return tip(Lang::Chat::BlockedWord.Get());
  }
  if (channel_ == ChatChannel::Private && !partner_) return;
  if (channel_ == ChatChannel::Team) {
    if (!RoomClient::Instance().SendRoomChat(text)) return;
    drafts_[To()].clear();
    return TakeUpDraft();
  }
  if (channel_ == ChatChannel::World) sendTime_ = now;
  const std::string to = channel_ == ChatChannel::Private ? std::to_string(partner_->id) : std::string();
  sent_ = text;
  sentTo_ = To();
  OwnChats().RequestSendChat(channel_, ChatType::Chat, text, to, Bind<&ChatView::OnAnswered>(this));
}

// ---------------------------------------------------------------------------------------------------------------------

REGISTER_COMPONENT(LobbyChatItem);
REGISTER_COMPONENT(LobbyChatPanel);
REGISTER_COMPONENT(GuildChatPanel);
REGISTER_COMPONENT(TeamChatPanel);

namespace {
std::string StripText(const ChatItemData& line) {
  const LangText format = line.channel == ChatChannel::World     ? Lang::Chat::WorldLine
                          : line.channel == ChatChannel::Private ? Lang::Chat::PrivateLine
                          : line.channel == ChatChannel::Team    ? Lang::Chat::TeamLine
                                                                 : Lang::Chat::GuildLine;
  return Format(format.Get(), Plain(line.userInfo.name + ": " + ContentOf(line)));
}
}  // namespace

void LobbyChatLines::Bind(Object& object) {
  MeasuredList::Bind(object);
  emptyText = Lang::Chat::NoMessages;
  Template().GetOrAdd<LineLayout>().vertical = true;        // close to one another
  if ((*this)->moreBefore) (*this)->moreBefore->Destroy();  // so low a strip is no place for a shade
}

void LobbyChatLines::ShowLatest(int count) {
  ListWidget& list = **this;
  const float room = list.GetObject().Size().y;
  float shown = 0;
  for (int row = count - 1; row >= 0; --row) {
    const float height = RowSize(list, row);
    if (shown > 0 && shown + height > room) break;
    shown += height;
  }
  list.marginEnd = std::max(0.f, room - shown);
  list.Reload(1);
  if (shown > room) list.SetScrollPosition(list.ScrollPosition() - (shown - room));  // one that is too long by itself
}

void LobbyChatPanel::Ask() { OwnChats().RequestChatContent(); }

// An opened screen's lists stand at their start; here the latest lines are to be seen.
void ChatStrip::OnEnable() {
  UiPart::OnEnable();
  texts_.clear();
}

void ChatStrip::Renew() {
  constexpr std::ptrdiff_t kMost = 30;  // what is older stands in the chat itself
  std::vector<const ChatItemData*> latest;
  for (const ChatItemData& line : OwnChats().chatItemDatas()) {
    if (only_ == ChatChannel() || line.channel == only_) latest.push_back(&line);
  }
  std::ranges::stable_sort(latest, kChatOrder);
  if (std::ssize(latest) > kMost) latest.erase(latest.begin(), latest.end() - kMost);
  std::vector<std::string> texts;
  for (const ChatItemData* line : latest) texts.push_back(StripText(*line));
  if (texts == texts_ && !texts.empty()) return;  // a finger may have moved it
  texts_ = std::move(texts);
  const int count = static_cast<int>(texts_.size());
  lines.Show(count, [this](LobbyChatItem& item, int i) { item.line.Set(texts_[i]); });
  lines.ShowLatest(count);
}
