#include "core/common/time_manager.h"

#include <time.h>

#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/texts/networkconfig.h"

namespace {
constexpr int kRefreshHour = 5;
constexpr float kTick = 1;
}  // namespace

double TimeManager::Elapsed() const {
  if (stopwatch) return stopwatch();
  timespec time{};
  clock_gettime(CLOCK_BOOTTIME, &time);  // the others stand still while the machine sleeps
  return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

void TimeManager::ResetSystemTime(std::uint32_t serverTime, int zone, int serverStartZone) {
  serverTime_ = serverTime;
  started_ = Elapsed();
  timeZone = zone;
  serverStartTimeZone = serverStartZone;
  isSet_ = true;
  day_ = GetFiveClockDateTime(GetCurrentTime());
}

std::int64_t TimeManager::GetCurrentTime() const {
  return isSet_ ? serverTime_ + static_cast<std::int64_t>(Elapsed() - started_) : 0;
}

DateTime TimeManager::GetFiveClockDateTime(std::int64_t seconds) const {
  const DateTime time = GetTime(seconds);
  return (time.Hour() < kRefreshHour ? time.AddDays(-1) : time).At(kRefreshHour);
}

TimeSpan TimeManager::GetLeftTimeSpan(DateTime time) const {
  ExpectEnd(time);
  return time - GetDateTime();
}

void TimeManager::ExpectEnd(DateTime time) const {
  if (time >= GetDateTime() && (nextEnd_ == DateTime() || time < nextEnd_)) nextEnd_ = time;
}

// A second later, for some rules still count the last one.
bool TimeManager::HasSomethingEnded() {
  const bool hasEnded = nextEnd_ != DateTime() && nextEnd_ < GetDateTime();
  if (hasEnded) nextEnd_ = {};
  return hasEnded;
}

TimeSpan TimeManager::GetTimeLeft() const { return GetFiveClockDateTime(GetCurrentTime()).AddDays(1) - GetDateTime(); }

int TimeManager::GetCurWeekOfDay() const { return GetFiveClockDateTime(GetCurrentTime()).DayOfWeek(); }

DateTime TimeManager::GetNextDayTime() const {
  const auto [hour, minute] = CellFields<int, 2, ':'>(Arg(GameArg::kDailyResetTime));
  const DateTime now = GetDateTime();
  return (now.Hour() >= hour ? now.AddDays(1) : now).At(hour, minute);
}

std::string TimeManager::GetTimeString(TimeSpan span) {
  const auto text = [](LangText form, auto... parts) { return Format(form.Get(), parts...); };
  if (span.Days() >= 1) return text(Lang::Networkconfig::DaysHours, span.Days(), span.Hours());
  if (span.Hours() >= 1) return text(Lang::Networkconfig::HoursMinutes, span.Hours(), span.Minutes());
  if (span.Minutes() >= 1) return text(Lang::Networkconfig::MinutesSeconds, span.Minutes(), span.Seconds());
  return text(Lang::Networkconfig::Seconds, span.Seconds());
}

std::string TimeManager::GetTimeStrWithDay(TimeSpan span) {
  return Format("{0:D2}:{1:D2}:{2:D2}", span.TotalHours(), span.Minutes(), span.Seconds());
}

void TimeManager::Update(float seconds) {
  if (!isSet_) return;
  sinceTick_ += seconds;
  if (sinceTick_ <= kTick) return;
  sinceTick_ = 0;
  const DateTime day = GetFiveClockDateTime(GetCurrentTime());
  if (day == day_) return;
  day_ = day;
  Tell(GlobalMsg::NewDayBegun());
}
