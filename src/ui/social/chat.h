#pragma once
#include <string>
#include <vector>

#include "config/enums.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"

struct ChatItemData;

// A chat line as the hall shows it: the channel, who wrote it, and what.
class LobbyChatItem final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Text line{*this, "line"};
};

class LobbyChatLines final : public MeasuredList<LobbyChatItem> {
 public:
  using MeasuredList::MeasuredList;
  void Bind(Object& object) override;
  void ShowLatest(int count);  // as many as there is room for, from the beginning of a line
};

// The chat lines of all channels, at the edge of the hall, the latest in sight. A touch opens the chat. As long as it
// is there, it asks for what others have written.
class LobbyChatPanel : public UIPanelBase {
 public:
  Button card{*this, "card", " ", &LobbyChatPanel::Open};
  Picture icon{*this, "icon", "Ui|chat"};
  Text label{*this, "label", Lang::Lobby(29)};
  LobbyChatLines lines{*this, "card/lines"};
  On added{*this, MsgType::ChatMsg::AddChat, &LobbyChatPanel::OnAdded};
  Every poll{*this, 2, &LobbyChatPanel::Ask};

  LobbyChatPanel() = default;
  void OnStart() override;

 protected:
  LobbyChatPanel(ChatChannel opens, ChatChannel only) : opens_(opens), only_(only) {}
  std::string_view LayoutName() const override { return "LobbyChatPanel"; }

 private:
  void Open();
  void Ask();
  void OnAdded(const Args& args);
  void Take(std::vector<ChatItemData> added);  // in the order of their time
  void ShowLines();

  ChatChannel opens_ = ChatChannel::World;
  ChatChannel only_{};  // which it shows; none: all
  std::vector<std::string> texts_;
};

// In the room of a team: from here the player writes to its members.
class TeamChatPanel final : public LobbyChatPanel {
 public:
  TeamChatPanel() : LobbyChatPanel(ChatChannel::Team, {}) {}
};

// What the members of the guild write, in its hall.
class GuildChatPanel final : public LobbyChatPanel {
 public:
  GuildChatPanel() : LobbyChatPanel(ChatChannel::Guild, ChatChannel::Guild) {}
};
