#pragma once
#include <span>
#include <string>

#include "config/language_row.h"
#include "core/common/date_time.h"

inline constexpr TimeSpan kDay{86400}, kHour{3600}, kMinute{60}, kSecond{1};

// What a count-down says while at least one whole `unit` is left. {0} in the text is the number of these units, {1}
// that of the next smaller ones: "2 d 5 h".
struct TimeLeftRow {
  enum Rounding : std::int8_t {
    Down,
    Up,         // 2 h 1 s are 3 hours, 2 h are 2
    Begun,      // both are 3
    AtLeastOne  // down, but never 0
  };

  TimeSpan unit;
  LangText text;
  Rounding rounding = Down;
};

// The text of the largest unit that fits, from a table that begins with the largest. Its last row does for all that is
// less; a span that is over reads as 0.
//
//   constexpr TimeLeftRow kSeason[] = {{kDay, Lang::BattlePass::SeasonDaysHours},
//                                      {kHour, Lang::BattlePass::SeasonHoursMinutes},
//                                      {kMinute, Lang::BattlePass::SeasonMinutesSeconds}};
//   season.Set(TimeLeftText(left, kSeason));
std::string TimeLeftText(TimeSpan left, std::span<const TimeLeftRow> rows);
