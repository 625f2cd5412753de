#pragma once
#include <functional>
#include <string>

#include "ui/parts/head_icon.h"

// Lists of other players. RowList<PlayerRow> does for friends, applicants, invitations and found players,
// RowList<RankRow> for every ranking.

// Whether somebody is online, or how long ago they were.
std::string LastSeenText(const UserInfo& user);

// Who somebody is, and what the player can do with them: what a touch on a head leads to.
void ShowPlayerInfo(const UserInfo& user);

// A player with a line about them and up to two buttons. The row as a whole can be pressed, too.
//
//   RowList<PlayerRow> applicants{*this, "applicants", PlayerRow::kHeight};
//   applicants.Show(count, [this](PlayerRow& row, int i) {
//     row.Show({.user = users_[i],
//               .first = {Lang::Friend::Accept, [this, i] { Answer(i, true); }},
//               .second = {Lang::Friend::Refuse, [this, i] { Answer(i, false); }}});
//   });
class PlayerRow final : public UiPart {
 public:
  static constexpr float kHeight = 148;

  struct Action {
    std::string text{};
    std::function<void()> onClick{};  // none: no button
  };
  struct Data {
    UserInfo user{};
    std::string state{};  // none: when they were last seen
    Action first{}, second{};
    HeadIconItem::Callback onClick{};  // on the row, and on the head
    HeadIconItem::Callback onHead{};   // on the head, where that leads elsewhere
    bool isChosen = false;
    bool isMarked = false;  // there is something new from them
  };

  Button card{*this, "card", " ", &PlayerRow::PressRow};
  HeadIcon head{*this, "head"};
  PlainText name{*this, "name"};
  Picture online{*this, "online", "Ui|round"};
  Text state{*this, "state"};
  Button second{*this, "second", &PlayerRow::PressSecond};
  Button first{*this, "first", &PlayerRow::PressFirst};
  Picture mark{*this, "mark", "Ui|dot"};

  void Show(Data data);

 private:
  void PressRow();
  void PressFirst() { data_.first.onClick(); }
  void PressSecond() { data_.second.onClick(); }

  Data data_;
};

// A place in a ranking: medals for the first three. The player's own place stands out.
class RankRow final : public UiPart {
 public:
  static constexpr float kHeight = 120;

  Picture card{*this, "card", "Ui|card"};
  Picture medal{*this, "medal"};
  Text rank{*this, "rank"};
  HeadIcon head{*this, "head"};
  PlainText name{*this, "name"};
  Text note{*this, "note"};
  Text value{*this, "value"};

  // `value` is a text, for each ranking counts something else; a note stands below the name. Place 0: not in it.
  void Show(std::uint32_t place, const UserInfo& user, std::string_view value, std::string_view note = {});
};
