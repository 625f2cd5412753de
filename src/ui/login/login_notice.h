#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/http.h"
#include "config/texts/login.h"
#include "config/texts/notice.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"
#include "ui/parts/text_page.h"

// What the operators have to say before a login, one notice behind each tab.
class NoticePanel final : public UiPart {
 public:
  struct Notice {
    std::string first_title, second_title, content;
  };

  Text title{*this, "title"};
  Tabs tabs{*this, "tabs", &NoticePanel::OnTab};
  Text subtitle{*this, "subtitle"};
  TextPage content{*this, "content"};
  Toggle notToday{*this, "notToday", Lang::Login::NotToday, &NoticePanel::OnNotToday};
  Button sure{*this, "sure", Lang::Notice::Confirm, &NoticePanel::OnSure};

  void Show(std::vector<Notice> notices, bool canClose);

 private:
  void OnTab(int tab);
  void OnNotToday(bool on);
  void OnSure();

  std::vector<Notice> notices_;
  bool canClose_ = true;
};

// Fetches the notices and what is switched on for the distributor's players, for the login screen, which it belongs to.
class LoginNotice final : public Component {
 public:
  void Start();  // also after the player chose another section of servers

  void ShowToday();                   // after a login, unless the player has seen the notices today
  void RequestNotice(bool canClose);  // while the servers are under maintenance the notices stay
  bool IsShowNoticePanel() const;

  std::function<void()> onOptions;  // SdkInterface::channelOptions has changed

 private:
  Routine FetchNotice(bool canClose);
  Routine FetchOptions(std::string address);

  RoutineHandle optionRequest_;
};
