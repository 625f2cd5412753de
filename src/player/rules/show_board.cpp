/*
 * Keeps the wish as a flag beside the moment it was made. IsMuted clears an outdated flag before
 * it reads it, so asking can write to the preferences.
 */
#include "player/rules/show_board.h"

#include <string>

#include "base/integer.h"
#include "base/preferences.h"
#include "base/text.h"
#include "core/common/time_manager.h"

namespace {
constexpr std::string_view kSince = "ShowBoardTimeStamp", kMuted = "ShowBoardNoTip";
constexpr int kNewDay = 5;  // o'clock
constexpr TimeSpan kWholeDay = TimeSpan::Of(1, 0, 0, 0);
}  // namespace

bool ShowBoard::IsMuted(Preferences& preferences) {
  const TimeManager& time = TimeManager::Instance();
  const DateTime now = time.GetDateTime(), since = time.GetTime(ToInt64(preferences.GetText(kSince, "0")));
  // Only the hours are compared: a wish of 03:00 ends by 06:00, while one of 22:00 still holds at
  // 06:00, after 8 hours.
  const bool hasNewDayCome = since.Hour() < kNewDay && now.Hour() >= kNewDay;
  if (hasNewDayCome || now - since >= kWholeDay) preferences.SetInt(kMuted, 0);
  return preferences.GetInt(kMuted) > 0;
}

void ShowBoard::SetMuted(Preferences& preferences, bool isMuted) {
  preferences.SetText(kSince, std::to_string(TimeManager::Instance().GetCurrentTime()));
  preferences.SetInt(kMuted, isMuted ? 1 : 0);
}
