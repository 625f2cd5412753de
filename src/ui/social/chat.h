#pragma once
#include <string>
#include <vector>

#include "config/enums/chatchannel.h"
#include "config/texts/lobby.h"
#include "core/common/screens/chatview.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"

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

// What was written last, at the edge of a page. A touch opens the chat.
class ChatStrip : public UiPart {
 public:
  Button card{*this, "card", " ", &ChatStrip::Open};
  Picture icon{*this, "icon", "Ui|chat"};
  Text label{*this, "label", Lang::Lobby::Chat};
  LobbyChatLines lines{*this, "card/lines"};

  void OnEnable() override;
  void Renew() override;

 protected:
  ChatStrip(ChatChannel opens, ChatChannel only) : opens_(opens), only_(only) {}
  std::string_view LayoutName() const override { return "LobbyChatPanel"; }

 private:
  void Open() { OpenScreen(Screens::ChatView{.channel = opens_}); }

  ChatChannel opens_;
  ChatChannel only_;  // which it shows; none: all
  std::vector<std::string> texts_;
};

// In the hall, which is below all pages: it asks for what others have written.
class LobbyChatPanel final : public ChatStrip {
 public:
  Every poll{*this, 2, &LobbyChatPanel::Ask};

  LobbyChatPanel() : ChatStrip(ChatChannel::World, {}) {}

 private:
  void Ask();
};

// In the room of a team: from here the player writes to its members.
class TeamChatPanel final : public ChatStrip {
 public:
  TeamChatPanel() : ChatStrip(ChatChannel::Team, {}) {}
};

// What the members of the guild write, in its hall.
class GuildChatPanel final : public ChatStrip {
 public:
  GuildChatPanel() : ChatStrip(ChatChannel::Guild, ChatChannel::Guild) {}
};
