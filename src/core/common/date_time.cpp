#include "core/common/date_time.h"

#include <chrono>

#include "base/text.h"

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

std::string DateTime::Text() const {
  const auto two = [](int number) { return (number < 10 ? "0" : "") + std::to_string(number); };
  return Format("{0}-{1}-{2} {3}:{4}", Year(), two(Month()), two(Day()), two(Hour()), two(Minute()));
}
