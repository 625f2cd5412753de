#include <algorithm>

#include "config/arguments.h"
#include "config/tables/mail.h"
#include "config/texts/mail.h"
#include "config/texts/picture.h"
#include "core/common/date_text.h"
#include "core/common/language_manager.h"
#include "core/common/screens/mailinfopopview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/social.h"
#include "net/messages/social.pb.h"
#include "player/models/mails.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/time_left.h"
#include "ui/rewards/rewards.h"

namespace {
constexpr TimeLeftRow kExpires[] = {{kDay, Lang::Mail::DaysLeft, TimeLeftRow::Begun},
                                    {kHour, Lang::Mail::HoursLeft, TimeLeftRow::Begun},
                                    {kMinute, Lang::Mail::MinutesLeft, TimeLeftRow::Begun}};

// Players write letters, whose markup isn't obeyed.
std::string Written(const MailInfo& mail, std::string_view text) {
  constexpr int kLetter = 2;
  const auto row = GetConfigDic<MailData>().Find(mail.tplId);
  return row && row->type == kLetter ? Plain(text) : std::string(text);
}

Sprite IconOf(Assets& assets, const MailInfo& mail) {
  const auto row = GetConfigDic<MailData>().Find(mail.tplId);
  return assets.LoadSprite(row ? row->picPath : "Ui|mail");
}
}  // namespace

// A mail in the list, with the first three things that come with it.
class MailItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text title{*this, "title"};
  Text sender{*this, "sender"};
  Text date{*this, "date"};
  Text timeLeft{*this, "timeLeft"};
  Picture rewardLabel{*this, "rewardLabel", Lang::Picture::MailRewardLabel};
  ItemCell items[3]{{*this, "item1"}, {*this, "item2"}, {*this, "item3"}};
  Picture mask{*this, "mask", "Ui|inset"};
  Text read{*this, "read", Lang::Mail::MailRead};
  Button collect{*this, "collect", Lang::Mail::CollectMail, &MailItem::Collect};
  Button open{*this, "open", Lang::Mail::OpenMail, &MailItem::Open};

  Every tick{*this, 10, &MailItem::CalculateTime};

  void SetData(MailInfo& mail);

 private:
  void CalculateTime();
  void Collect();
  void OnCollected();
  void Open() { OpenScreen(Screens::MailInfoPopView{.mail = mail_.get()}); }

  Weak<MailInfo> mail_;
};

void MailItem::SetData(MailInfo& mail) {
  mail_ = &mail;
  title.Set(Written(mail, mail.title));
  icon.Set(IconOf(GetApp().assets, mail));
  sender.Set(Written(mail, mail.senderName));
  date.Set(DateText(mail.time));
  CalculateTime();
  rewardLabel.Show(!mail.itemList.empty());
  for (std::size_t i = 0; i < std::size(items); ++i) {
    items[i].Show(i < mail.itemList.size());
    if (i < mail.itemList.size()) items[i].Set(mail.itemList[i]);
  }
  mask.Show(mail.hasRead);
  read.Show(mail.hasRead);
  collect.Show(!mail.hasRead && !mail.itemList.empty());
}

void MailItem::CalculateTime() {
  if (!mail_) return;
  timeLeft.Set(TimeLeftText(TimeManager::Instance().GetLeftTimeSpan(mail_->pastTime), kExpires));
}

void MailItem::Collect() {
  MailReadRequest request;
  request.add_mailidlist(mail_->dataId);
  Send<MailRead>(std::move(request), &MailItem::OnCollected);
}

void MailItem::OnCollected() {
  if (!mail_) return;
  mail_->hasRead = true;
  ShowRewardList(RewardItems{mail_->itemList});
}
REGISTER_COMPONENT(MailItem);

// The player's mails.
class MailView final : public View {
 public:
  Text title{*this, "title", Lang::Mail::MailTitle};
  Button back{*this, "back", &MailView::HideView};
  Text countLabel{*this, "countLabel", Lang::Mail::MailCount};
  Text count{*this, "count"};
  Text unread{*this, "unread"};
  RowList<MailItem> list{*this, "mails", 156};
  Picture emptyIcon{*this, "emptyIcon", "Ui|mail"};
  Text empty{*this, "empty", Lang::Mail::NoMail};
  Button collectAll{*this, "collectAll", Lang::Mail::CollectAll, &MailView::OnClickReceiveBtn};
  Button deleteRead{*this, "deleteRead", Lang::Mail::DeleteRead, &MailView::OnClickDeleteBtn};

  MailView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
  }
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  using Ids = google::protobuf::RepeatedField<std::uint64_t>;
  Ids IdsOf(bool hasRead) const;  // of those that are shown
  static bool CheckMailInclude(const MailInfo& mail, const Ids& ids) {
    return std::ranges::find(ids, mail.dataId) != ids.end();
  }

  void OnMails(const MailGetResponse& reply, const MailGetRequest& request);
  void OnClickReceiveBtn();
  void OnAllRead(const MailReadResponse& reply, const MailReadRequest& request);
  void OnClickDeleteBtn();
  void OnDeleted(const MailDeleteResponse& reply, const MailDeleteRequest& request);

  std::vector<Weak<MailInfo>> mails_;
};

void MailView::BeginShow(const Args&) {
  MailGetRequest request;
  request.set_isall(OwnMails().empty());
  request.set_language(static_cast<std::uint32_t>(LanguageManager::Instance().currentLanguage()));
  OpenWith<MailGet>(std::move(request), &MailView::OnMails);
}

void MailView::OnMails(const MailGetResponse& reply, const MailGetRequest& request) {
  if (request.isall()) OwnMails().clear();
  for (const Messages::Mail& record : reply.maillist()) {
    std::erase_if(OwnMails(), [&](const auto& mail) { return mail->dataId == record.dataid(); });  // it was sent again
    OwnMails().push_back(std::make_unique<MailInfo>(record));
  }
  const DateTime now = TimeManager::Instance().GetDateTime();
  std::erase_if(OwnMails(), [now](const auto& mail) { return now >= mail->pastTime; });
  SortMails(OwnMails());
}

// While it is open, all keep their places.
void MailView::Renew() {
  mails_.clear();
  for (const auto& mail : OwnMails()) {
    if (TimeManager::Instance().GetLeftTimeSpan(mail->pastTime) > TimeSpan()) mails_.emplace_back(mail.get());
  }
  const auto size = static_cast<int>(mails_.size());
  count.Set(Format("{0}/{1}", size, Int(Arg(MailArg::kCapacity))));
  const int unreadCount = IdsOf(false).size();
  unread.Set(Format(Lang::Mail::UnreadCount.Get(), unreadCount));
  empty.Show(size == 0);
  emptyIcon.Show(size == 0);
  list.Widget::Show(size > 0);
  list.Renew(size, [this](MailItem& row, int i) {
    if (const Weak<MailInfo>& mail = mails_[i]) row.SetData(*mail);
  });
}

MailView::Ids MailView::IdsOf(bool hasRead) const {
  Ids ids;
  for (const Weak<MailInfo>& mail : mails_) {
    if (mail && mail->hasRead == hasRead) ids.Add(mail->dataId);
  }
  return ids;
}

void MailView::OnClickReceiveBtn() {
  MailReadRequest request;
  *request.mutable_mailidlist() = IdsOf(false);
  if (request.mailidlist().empty()) return ScreenManager::Instance().ShowTip(Lang::Mail::NothingToCollect.Get());
  Send<MailRead>(std::move(request), &MailView::OnAllRead);
}

void MailView::OnAllRead(const MailReadResponse&, const MailReadRequest& request) {
  RewardItems rewards;
  for (const auto& mail : OwnMails()) {
    if (!CheckMailInclude(*mail, request.mailidlist())) continue;
    mail->hasRead = true;
    rewards.items.insert(rewards.items.end(), mail->itemList.begin(), mail->itemList.end());
  }
  ShowRewardList(rewards);
}

void MailView::OnClickDeleteBtn() {
  MailDeleteRequest request;
  *request.mutable_mailidlist() = IdsOf(true);
  if (request.mailidlist().empty()) return ScreenManager::Instance().ShowTip(Lang::Mail::NothingToDelete.Get());
  Send<MailDelete>(std::move(request), &MailView::OnDeleted);
}

void MailView::OnDeleted(const MailDeleteResponse&, const MailDeleteRequest& request) {
  std::erase_if(OwnMails(), [&](const auto& mail) { return CheckMailInclude(*mail, request.mailidlist()); });
}
REGISTER_VIEW(MailView);

// One mail with its whole text and all that comes with it.
class MailInfoPopView final : public View {
 public:
  Text title{*this, "title"};
  Button back{*this, "back", &MailInfoPopView::HideView};
  Picture icon{*this, "icon"};
  Text sender{*this, "sender"};
  Text date{*this, "date"};
  Text timeLeft{*this, "timeLeft"};
  Picture page{*this, "page", "Ui|panelLight"};
  Text content{*this, "content"};
  Picture rewardLabel{*this, "rewardLabel", Lang::Picture::MailRewardLabel};
  ItemCells items{*this, "items", {130, 130}};
  Text read{*this, "read", Lang::Mail::MailRead};
  Button collect{*this, "collect", Lang::Mail::CollectAttachments, &MailInfoPopView::RequestMailRead};
  Every tick{*this, 10, &MailInfoPopView::CalculateTime};

  MailInfoPopView() { showMode = ViewShowMode::WaitNetwork; }
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  void CalculateTime();
  MailReadRequest ReadRequest() const;
  void RequestMailRead();
  void OnRead();

  Weak<MailInfo> mail_;
};

void MailInfoPopView::BeginShow(const Args& args) {
  const Screens::MailInfoPopView opened = args;
  mail_ = opened.mail;
  if (!mail_->hasRead && mail_->itemList.empty()) OpenWith<MailRead>(ReadRequest(), &MailInfoPopView::OnRead);
}

void MailInfoPopView::Renew() {
  if (!mail_) return HideViewSoon();
  title.Set(Written(*mail_, mail_->title));
  content.Set(Written(*mail_, mail_->content));
  icon.Set(IconOf(GetApp().assets, *mail_));
  sender.Set(Format(Lang::Mail::Sender.Get(), Written(*mail_, mail_->senderName)));
  date.Set(DateText(mail_->time));
  CalculateTime();
  const bool hasItems = !mail_->itemList.empty();
  rewardLabel.Show(hasItems);
  items.Widget::Show(hasItems);
  items.ShowItems(mail_->itemList);
  read.Show(mail_->hasRead);
  collect.Show(!mail_->hasRead && hasItems);
}

void MailInfoPopView::CalculateTime() {
  if (!mail_) return;
  const TimeSpan left = TimeManager::Instance().GetLeftTimeSpan(mail_->pastTime);
  if (left <= TimeSpan()) return HideViewSoon();
  timeLeft.Set(TimeLeftText(left, kExpires));
}

MailReadRequest MailInfoPopView::ReadRequest() const {
  MailReadRequest request;
  request.add_mailidlist(mail_->dataId);
  return request;
}

void MailInfoPopView::RequestMailRead() { Send<MailRead>(ReadRequest(), &MailInfoPopView::OnRead); }

void MailInfoPopView::OnRead() {
  if (!mail_) return;
  mail_->hasRead = true;
  const RewardItems rewards{mail_->itemList};
  if (rewards.items.empty()) return;
  ShowRewardList(rewards);
  HideView();
}
REGISTER_VIEW(MailInfoPopView);
