#include "core/common/date_time.h"

#include <chrono>

#include "base/text.h"
#include "config/texts/commontips.h"
#include "config/texts/mail.h"
#include "core/common/date_text.h"

namespace {
std::chrono::sys_days DayOf(DateTime time) {
  return std::chrono::floor<std::chrono::days>(std::chrono::sys_seconds(std::chrono::seconds(time.seconds)));
}
std::chrono::year_month_day CalendarOf(DateTime time) { return DayOf(time); }
}  // namespace

DateTime DateTime::On(int year, int month, int day, int hour, int minute, int second) {
  const std::chrono::sys_days date =
      std::chrono::year(year) / std::chrono::month(unsigned(month)) / std::chrono::day(unsigned(day));
  return DateTime{std::chrono::sys_seconds(date).time_since_epoch().count()} + TimeSpan::Of(0, hour, minute, second);
}

int DateTime::Year() const { return int(CalendarOf(*this).year()); }
int DateTime::Month() const { return int(unsigned(CalendarOf(*this).month())); }
int DateTime::Day() const { return int(unsigned(CalendarOf(*this).day())); }
int DateTime::DayOfWeek() const { return int(std::chrono::weekday(DayOf(*this)).iso_encoding()); }

std::string DateTime::Text() const { return DateText(*this) + Format(" {0:D2}:{1:D2}", Hour(), Minute()); }

std::string DateText(DateTime day) { return Format(Lang::Mail::MailDate.Get(), day.Year(), MonthText(day), day.Day()); }

std::string MonthText(DateTime day) {
  const std::string_view name = Lang::CommonTips::Month[day.Month() - 1].Get();
  return name.empty() ? std::to_string(day.Month()) : std::string(name);
}
