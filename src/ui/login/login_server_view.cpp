#include "ui/login/login_server_view.h"

#include <algorithm>

#include "base/messages/loginservermsg.h"
#include "base/text.h"
#include "config/texts/login.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"

Color ServerStateColor(const Messages::LoginAccountResponse::Server& server) {
  constexpr unsigned kClosed = 0x8a93a8, kReady = 0x6cc24a, kBusy = 0xffc23d, kFull = 0xee5562;
  constexpr unsigned kColors[] = {kClosed, kBusy, kBusy, kFull,
                                  kClosed};  // by status; the server decides who may enter
  return Color::Hex(server.status() < std::size(kColors) ? kColors[server.status()] : kReady);
}

void LoginServerItem::ShowHeading() {
  for (Widget* part : std::initializer_list<Widget*>{&choose, &state, &head, &role, &last, &isNew}) part->Hide();
  heading.Show();
}

void LoginServerItem::Show(const Server& server, const Messages::UserInfo* player, bool isLast,
                           std::function<void()> onChosen) {
  onChosen_ = std::move(onChosen);
  heading.Hide();
  for (Widget* part : std::initializer_list<Widget*>{&choose, &state, &role}) part->Show();
  choose.SetText(std::to_string(server.showid()) + " " + server.name());
  state->color = ServerStateColor(server);
  head.Show(player);
  if (player) head.Set(ToUserInfo(*player));
  role.Set(player ? player->name() : std::string());
  last.Show(isLast);
  isNew.Show(server.isrecommand());
  isNew->color = Kit::kAccent;
}

REGISTER_COMPONENT(LoginServerItem);

void LoginServerView::SetupView(const Messages::LoginAccountResponse& account, const std::vector<Server>& servers,
                                std::uint32_t current) {
  account_ = account;
  servers_ = servers;
  std::vector<std::string> names = {Lang::Login::MyServers};
  int selected = 0;
  const auto chosen = std::ranges::find(servers_, current, [](const Server& server) { return server.id(); });
  for (const auto& group : account_.servergrouplist()) {
    names.push_back(group.name());
    const bool holdsCurrent = chosen != servers_.end() && chosen->servergroupid() == group.id();
    if (holdsCurrent && current != account_.lastserverid()) selected = static_cast<int>(names.size()) - 1;
  }
  groups->InitTabGroup(names, selected);
  groups->ShareWidth();
}

std::vector<LoginServerView::Entry> LoginServerView::MyServers() const {
  std::vector<Entry> mine;
  for (const Server& server : servers_) {
    for (const auto& role : account_.myserverlist()) {
      if (role.serverid() == server.id()) mine.push_back({server, role.role()});
    }
  }
  std::stable_partition(mine.begin(), mine.end(),
                        [this](const Entry& each) { return each.server.id() == account_.lastserverid(); });
  const bool isLastFirst = !mine.empty() && mine.front().server.id() == account_.lastserverid();
  if (isLastFirst && mine.size() > 1) mine.insert(mine.begin() + 1, Entry{.server = {}, .isHeading = true});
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
    const Entry& entry = shown_[i];
    if (entry.isHeading) return item.ShowHeading();
    item.Show(entry.server, entry.role ? &*entry.role : nullptr, entry.server.id() == account_.lastserverid(),
              [this, server = entry.server] {
                Close();
                Tell(LoginServerMsg::SelectServerInfo{.server = &server});
              });
  });
}

REGISTER_COMPONENT(LoginServerView);
