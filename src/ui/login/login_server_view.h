#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "config/texts/login.h"
#include "net/messages/session.pb.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"
#include "ui/parts/head_icon.h"

// The sign beside a server's name: grey while it is closed, green, gold where much goes on, red when it is full.
Color ServerStateColor(const Messages::LoginAccountResponse::Server& server);

// A server with its state, and the player's role on it, where there is one.
class LoginServerItem final : public UiPart {
 public:
  Button choose{*this, "name", &LoginServerItem::OnChoose};
  Picture state{*this, "state", "Ui|state"};
  HeadIcon head{*this, "head"};
  Text role{*this, "role"};
  Text heading{*this, "heading", Lang::Login::OtherServers};
  Text last{*this, "last", Lang::Login::LastServer};
  Text isNew{*this, "new", Lang::Login::NewServer};

  using Server = Messages::LoginAccountResponse::Server;
  // `role`: the player there; none: he has none.
  void ShowHeading();
  void Show(const Server& server, const Messages::UserInfo* role, bool isLast, std::function<void()> onChosen);

 private:
  void OnChoose() { onChosen_(); }

  std::function<void()> onChosen_;
};

// Lets the player choose the server to enter: the first page has those where they already play, the last one on top,
// each other page a group of servers. The choice goes out as LoginServerMsg::kSelectServerInfo.
class LoginServerView final : public UiPart {
 public:
  Text title{*this, "title", Lang::Login::ChangeServer};
  Button back{*this, "back", &LoginServerView::Close};
  Tabs groups{*this, "groups", &LoginServerView::OnGroup};
  RowList<LoginServerItem> list{*this, "servers"};

  using Server = Messages::LoginAccountResponse::Server;
  void SetupView(const Messages::LoginAccountResponse& account, const std::vector<Server>& servers,
                 std::uint32_t current);

 private:
  struct Entry {
    Server server;
    std::optional<Messages::UserInfo> role{};
    bool isHeading = false;  // between the last server and the player's other ones
  };
  std::vector<Entry> MyServers() const;
  void OnGroup(int tab);
  void Close() { GetObject().SetActive(false); }

  Messages::LoginAccountResponse account_;
  std::vector<Server> servers_;  // the highest id first
  std::vector<Entry> shown_;
};
