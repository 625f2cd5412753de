#pragma once
#include "ui/framework/view.h"

struct ChatItemData;

// The latest chat lines of all channels, at the edge of the hall. A touch opens the chat. As long as it is there, it
// asks for what others have written.
class LobbyChatPanel final : public UIPanelBase {
 public:
  Button card{*this, "card", " ", &LobbyChatPanel::Open};
  Picture icon{*this, "icon", "Ui|chat"};
  Picture mark{*this, "mark", "Ui|dot"};
  Node lines{*this, "lines"};
  Text older{*this, "lines/older"};
  Text newest{*this, "lines/newest"};
  On added{*this, MsgType::ChatMsg::AddChat, &LobbyChatPanel::OnAdded};
  On read{*this, MsgType::ChatMsg::UpdateChatRedSign, &LobbyChatPanel::ShowMark};
  Every poll{*this, 2, &LobbyChatPanel::Ask};

  void OnCreate() override;

 private:
  void Open();
  void Ask();
  void OnAdded(const Args& args);
  void Add(const ChatItemData& line);
  void ShowMark();
};
