#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "base/singleton.h"
#include "core/common/date_time.h"

// The game server's clock. All times of the game are the server's: whole seconds since 1970 UTC on the wire, and dates
// in the server's time zone for people. The device's own clock and zone take no part.
//
//   const TimeSpan left = TimeManager::Instance().GetLeftTimeSpan(time.GetTime(shop.closes));
//   countDown.Set(TimeManager::GetTimeString(left));
//
// A game day begins at 05:00. Count-downs are texts in the language of the moment: whoever shows one asks again after a
// change of language.
class TimeManager : public Singleton<TimeManager> {
 public:
  // The clock goes by these from now on; the reply to EnterPlace brings them.
  void ResetSystemTime(std::uint32_t serverTime, int zone, int serverStartZone);
  std::int64_t GetCurrentTime() const;  // seconds since 1970 UTC
  DateTime GetDateTime() const { return GetTime(GetCurrentTime()); }

  int timeZone = 0;             // the server's, in hours from UTC
  int serverStartTimeZone = 0;  // by which the day is counted on which a server opened

  // --- Seconds since 1970 UTC to dates, and back
  DateTime GetTime(std::int64_t seconds) const { return {seconds + timeZone * 3600}; }
  std::string GetPeriodText(std::uint64_t from, std::uint64_t until) const {
    return GetTime(std::int64_t(from)).Text() + " - " + GetTime(std::int64_t(until)).Text();
  }
  std::int64_t GetUtcTimeStamp(DateTime time) const { return time.seconds - timeZone * 3600; }

  // --- Days
  DateTime GetFiveClockDateTime(std::int64_t seconds) const;  // when the game day of that moment began
  TimeSpan GetLeftTimeSpan(DateTime time) const;
  TimeSpan GetTimeLeft() const;  // to the next game day
  int GetCurWeekOfDay() const;   // of the game day: 1 is Monday, 7 Sunday
  // When the data opens the next day. Only the hours are compared: from 05:00 on, 05:45 means tomorrow's.
  DateTime GetNextDayTime() const;
  DateTime GetBeforeDayTime() const { return GetNextDayTime().AddDays(-1); }

  // --- What ends or comes back by itself. Whoever asks how long something still lasts is told so by the round that
  // brings all screens up to date, and need not look at the clock for it.
  void ExpectEnd(DateTime time) const;
  bool HasSomethingEnded();  // since the last call

  // --- Count-downs: the two largest parts ("2 d 5 h"), or hours, minutes and seconds ("26:05:07")
  static std::string GetTimeString(TimeSpan span);
  static std::string GetTimeStrWithDay(TimeSpan span);

  // --- The new day. When it has begun GlobalMsg::NewDayBegun says so; once the server has confirmed it,
  // BroadcastNewDay follows.
  void Update(float seconds);  // of the game, every frame

  std::function<double()> stopwatch;  // seconds that go on whatever the client does; a test sets its own

 private:
  double Elapsed() const;

  std::int64_t serverTime_ = 0;  // when the stopwatch showed started_
  double started_ = 0;
  bool isSet_ = false;
  float sinceTick_ = 0;
  mutable DateTime nextEnd_{};  // the first that is expected; the others are asked for again then
  DateTime day_;                // the game day that the player's state is of
};
