#include "ui/login/login_server_view.h"

#include <algorithm>

#include "base/text.h"
#include "engine/ui/kit.h"

std::string ServerNameWithState(const Messages::LoginAccountResponse::Server& server, std::string_view name) {
  constexpr int kFormats[] = {45, 46, 46, 47, 45};  // by status; the server decides who may enter
  return server.status() < std::size(kFormats) ? Format(Lang::Login(kFormats[server.status()]).Get(), name)
                                               : std::string(name);
}

void LoginServerItem::Show(const Server& server, std::string roleName, bool isLast, std::function<void()> onChosen) {
  onChosen_ = std::move(onChosen);
  choose.SetText(ServerNameWithState(server, std::to_string(server.showid()) + " " + server.name()));
  role.Set(std::move(roleName));
  last.Show(isLast);
  isNew.Show(server.isrecommand());
  isNew->color = Kit::kAccent;
}

REGISTER_COMPONENT(LoginServerItem);

void LoginServerView::SetupView(const Messages::LoginAccountResponse& account, const std::vector<Server>& servers,
                                std::uint32_t current) {
  account_ = account;
  servers_ = servers;
  std::vector<std::string> names = {Lang::Login(51)};
  int selected = 0;
  const auto chosen = std::ranges::find(servers_, current, [](const Server& server) { return server.id(); });
  for (const auto& group : account_.servergrouplist()) {
    names.push_back(group.name());
    const bool holdsCurrent = chosen != servers_.end() && chosen->servergroupid() == group.id();
    if (holdsCurrent && current != account_.lastserverid()) selected = static_cast<int>(names.size()) - 1;
  }
  groups->InitTabGroup(names, selected);
}

std::vector<LoginServerView::Entry> LoginServerView::MyServers() const {
  std::vector<Entry> mine;
  for (const Server& server : servers_) {
    for (const auto& role : account_.myserverlist()) {
      if (role.serverid() == server.id()) mine.push_back({server, role.role().name()});
    }
  }
  std::stable_partition(mine.begin(), mine.end(),
                        [this](const Entry& each) { return each.server.id() == account_.lastserverid(); });
  return mine;
}

void LoginServerView::OnGroup(int tab) {
  shown_.clear();
  if (tab == 0) {
    shown_ = MyServers();
  } else {
    const std::uint32_t group = account_.servergrouplist(tab - 1).id();
    for (const Server& server : servers_) {
      if (server.servergroupid() == group) shown_.push_back({server});
    }
  }
  list.Show(static_cast<int>(shown_.size()), [this](LoginServerItem& item, int i) {
    const Entry& entry = shown_[static_cast<std::size_t>(i)];
    item.Show(entry.server, entry.role, entry.server.id() == account_.lastserverid(), [this, server = entry.server] {
      Close();
      MessageManager::Instance().Dispatch(MsgType::LoginServerMsg::kSelectServerInfo, &server);
    });
  });
}

REGISTER_COMPONENT(LoginServerView);
