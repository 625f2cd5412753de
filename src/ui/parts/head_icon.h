#pragma once
#include <functional>

#include "config/texts/picture.h"
#include "player/player_info.h"
#include "ui/framework/view.h"

// A player, wherever one is shown: face, frame, the badge of the guardian's grade, and who is a game master.
class HeadIconItem final : public UiPart {
 public:
  Picture face{*this, "face"};
  Picture frame{*this, "frame", "HeadIcon|frameWood"};
  Node effect{*this, "effect"};  // of the frame, else of the face
  Picture badge{*this, "badge"};
  Picture gameMaster{*this, "gameMaster", Lang::Picture::GameMasterMark};

  using Callback = std::function<void(const UserInfo&)>;
  void Show(const UserInfo& user, Callback onClick = {});

  void OnCreate() override;

 private:
  void ShowEffect(std::string_view path);

  Sprite ownFrame_;  // of those who wear none
};

// As a widget of a screen, as large as its layout makes it:
//
//   HeadIcon head{*this, "head"};
//   head.Set(friend, [](const UserInfo& user) { ShowFriend(user.id); });
class HeadIcon : public ComponentWidget<HeadIconItem> {
 public:
  HeadIcon(Widgets& owner, std::string_view name) : ComponentWidget(owner, name, Kind::Picture) {}
  void Set(const UserInfo& user, HeadIconItem::Callback onClick = {}) { (*this)->Show(user, std::move(onClick)); }
  Object& Build(Object& parent, std::string_view name) override;
};
