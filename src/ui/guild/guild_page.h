#pragma once
#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <utility>

#include "config/arguments.h"
#include "config/language_row.h"
#include "config/tables/guildstage.h"
#include "config/texts/guild.h"
#include "core/common/date_time.h"
#include "player/models/guild_model.h"
#include "ui/framework/view.h"
#include "ui/parts/page.h"

// What the screens of the guild share.

// Asks the server for the guild. All pages of it close for somebody who is no longer in one.
void ReadGuildAnew();
void TellHall();  // scripts that the guild has changed; what shows it looks by itself

// True for success. A member who was expelled is told so, and all pages of the guild close. For one who has lost the
// right to do it the screens of `own` close, and the hall shows what is left. Other refusals are just told.
bool AcceptGuildResult(std::uint32_t result, std::initializer_list<ViewType> own);

void Tip(std::string_view text);

// A stage of the action, by its round and number: what it asks for and brings. Null where the table has none.
const GuildstageData* RowOfStage(std::uint32_t round, std::uint32_t sort);
float ShareLeft(const GuildActionStageInfo& stage);  // 0: it is cleared

bool MayAct(GuildArg posts);  // the player's post is in that list
std::string_view NameOf(GuildPost post);
void ShowFlag(Picture& picture, int guildIcon);
TimeSpan LeftUntil(std::uint64_t time);      // of the server; below 0 once it has passed
std::string ClockText(std::uint64_t until);  // "01:02:03" without whole days; empty once it has passed

// What players write for others to read. The checks run over all fields one after another, the first that fails shows
// its tip; a field with a forbidden word is emptied.
struct GuildText {
  TextField& field;
  GuildArg width;
  LangText tooLong, forbidden;
  LangText missing{};   // none: it can be empty
  LangText isNumber{};  // of names, which have their own list of words, too
};
bool AreFine(std::initializer_list<GuildText> texts);
inline GuildText GuildNameIn(TextField& field) {
  return {field,
          GuildArg::kNameLength,
          Lang::Guild::NameTooLong,
          Lang::Guild::NameBlocked,
          Lang::Guild::NameEmpty,
          Lang::Guild::NameDigitsOnly};
}
inline GuildText GuildNoticeIn(TextField& field) {
  return {field, GuildArg::kBillboardLength, Lang::Guild::NoticeTooLong, Lang::Guild::NoticeBlocked};
}

// Tells a screen once that a new game day has begun, and that the server knows others of what it shows.
class DayWatch {
 public:
  void Begin();
  bool IsOver();

 private:
  DateTime next_;
};

// A page of the guild, which fills the display.
class GuildPage : public View {
 public:
  GuildPage() { backdrop = Backdrop::Room; }
};

// A screen that shows nothing without an answer of the server. A refusal closes it, and the hall of somebody who is no
// longer in the guild.
template <class Base>
class AskingFirst : public Base {
 protected:
  AskingFirst() { this->showMode = ViewShowMode::WaitNetwork; }

  template <class Command, class Screen, class... Parameters>
  void OpenInGuild(void (Screen::*handler)(Parameters...), typename Command::Request request = {}) {
    this->template OpenWith<Command>(std::move(request), handler, &ReadGuildAnew);
  }
};
