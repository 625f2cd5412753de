#pragma once
#include <string>
#include <vector>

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
};

// The chat lines of all channels, at the edge of the hall, the latest in sight. A touch opens the chat. As long as it is
// there, it asks for what others have written.
class LobbyChatPanel final : public UIPanelBase {
 public:
  Button card{*this, "card", " ", &LobbyChatPanel::Open};
  Picture icon{*this, "icon", "Ui|chat"};
  Text label{*this, "label", Lang::Lobby(29)};
  LobbyChatLines lines{*this, "card/lines"};
  On added{*this, MsgType::ChatMsg::AddChat, &LobbyChatPanel::OnAdded};
  Every poll{*this, 2, &LobbyChatPanel::Ask};

  void OnStart() override;

 private:
  void Open();
  void Ask();
  void OnAdded(const Args& args);
  void Take(std::vector<ChatItemData> added);  // in the order of their time

  std::vector<std::string> texts_;
};
