#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "net/messages/session.pb.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"

// A server's name, coloured by how full it is.
std::string ServerNameWithState(const Messages::LoginAccountResponse::Server& server, std::string_view name);

// A server with its state, and the player's role on it, where there is one.
class LoginServerItem final : public UIPanelBase {
 public:
  Button choose{*this, "name", &LoginServerItem::OnChoose};
  Text role{*this, "role"};
  Text last{*this, "last", Lang::Login(49)};
  Text isNew{*this, "new", Lang::Login(2003)};

  using Server = Messages::LoginAccountResponse::Server;
  void Show(const Server& server, std::string roleName, bool isLast, std::function<void()> onChosen);

 private:
  void OnChoose() { onChosen_(); }

  std::function<void()> onChosen_;
};

// Lets the player choose the server to enter: the first page has those where they already play, the last one on top,
// each other page a group of servers. The choice goes out as LoginServerMsg::kSelectServerInfo.
class LoginServerView final : public UIPanelBase {
 public:
  Text title{*this, "title", Lang::Login(7)};
  Button back{*this, "back", &LoginServerView::Close};
  Tabs groups{*this, "groups", &LoginServerView::OnGroup};
  RowList<LoginServerItem> list{*this, "servers"};

  using Server = Messages::LoginAccountResponse::Server;
  void SetupView(const Messages::LoginAccountResponse& account, const std::vector<Server>& servers,
                 std::uint32_t current);

 private:
  struct Entry {
    Server server;
    std::string role{};
  };
  std::vector<Entry> MyServers() const;
  void OnGroup(int tab);
  void Close() { GetObject().SetActive(false); }

  Messages::LoginAccountResponse account_;
  std::vector<Server> servers_;  // the highest id first
  std::vector<Entry> shown_;
};
