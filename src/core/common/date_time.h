#pragma once
#include <compare>
#include <cstdint>
#include <string>

// Dates, times of day and the spans between them, in whole seconds and without a time zone: whoever makes a date knows
// whose clock it shows (see time_manager.h).

struct TimeSpan {
  std::int64_t seconds = 0;

  static constexpr TimeSpan Of(std::int64_t days, std::int64_t hours, std::int64_t minutes, std::int64_t seconds) {
    return {((days * 24 + hours) * 60 + minutes) * 60 + seconds};
  }

  // The parts of the span; all are 0 or below where it is negative.
  constexpr int Days() const { return int(seconds / 86400); }
  constexpr int Hours() const { return int(seconds / 3600 % 24); }
  constexpr int Minutes() const { return int(seconds / 60 % 60); }
  constexpr int Seconds() const { return int(seconds % 60); }

  constexpr std::int64_t TotalHours() const { return seconds / 3600; }
  constexpr auto operator<=>(const TimeSpan&) const = default;
};

struct DateTime {
  std::int64_t seconds = 0;  // since 1970-01-01 00:00:00 on the same clock

  static DateTime On(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);

  int Year() const;
  int Month() const;
  int Day() const;
  int DayOfWeek() const;  // 1 is Monday, 7 Sunday
  int Hour() const { return int(SecondOfDay() / 3600); }
  int Minute() const { return int(SecondOfDay() / 60 % 60); }
  int Second() const { return int(SecondOfDay() % 60); }

  DateTime Date() const { return {seconds - SecondOfDay()}; }  // at midnight
  DateTime At(int hour, int minute = 0) const { return {Date().seconds + (hour * 60 + minute) * 60}; }
  DateTime AddDays(int days) const { return {seconds + std::int64_t(days) * 86400}; }

  std::string Text() const;  // "1 May 2026 18:30"

  DateTime operator+(TimeSpan span) const { return {seconds + span.seconds}; }
  DateTime operator-(TimeSpan span) const { return {seconds - span.seconds}; }
  TimeSpan operator-(DateTime other) const { return {seconds - other.seconds}; }
  auto operator<=>(const DateTime&) const = default;

 private:
  std::int64_t SecondOfDay() const { return (seconds % 86400 + 86400) % 86400; }
};
