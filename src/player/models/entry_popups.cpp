#include "player/models/entry_popups.h"

#include <algorithm>

#include "base/json.h"
#include "base/preferences.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/enums/guidelevelp.h"
#include "config/marks/signin.h"
#include "core/common/screens/chargeactivityview.h"
#include "core/common/screens/mainactivityview.h"
#include "core/common/screens/signinview.h"
#include "core/common/screens/timegiftactivityview.h"
#include "core/common/time_manager.h"
#include "player/models/activity_model.h"
#include "player/rules/functions.h"
#include "player/user_info_manager.h"

namespace {
// They serve all players of the device.
constexpr std::string_view kChargeShown = "ChargeActivityHadPopup";
constexpr std::string_view kSeenGifts = "TimeGiftActivityIDs";
constexpr std::string_view kMainShown = "LastTimeToMainActivity";

// Such texts compare like the dates that they say.
std::string IsoText(DateTime time) {
  return Format("{0:D4}-{1:D2}-{2:D2}T{3:D2}:{4:D2}:{5:D2}", time.Year(), time.Month(), time.Day(), time.Hour(),
                time.Minute(), time.Second());
}

// None as long as there were none.
std::optional<std::vector<std::int32_t>> KnownGifts(const Preferences& preferences) {
  std::vector<std::int32_t> gifts;
  const bool isKnown = preferences.Has(kSeenGifts) && ReadJson(preferences.GetText(kSeenGifts), gifts);
  return isKnown ? std::optional(std::move(gifts)) : std::nullopt;
}

bool IsIsoText(std::string_view text) {
  return text.size() >= 19 && text[4] == '-' && text[7] == '-' && text[10] == 'T';
}
}  // namespace

std::optional<ViewType> EntryPopups::Choose() {
  const ActivityModel& activities = OwnActivities();
  if (MainLinePosition(Arg(GameArg::kEntryPopPosition)) > User().bestRun) return {};
  if (preferences_.GetInt(kChargeShown) <= 0 && activities.IsOpen(ActivityType::Charge)) {
    return Screens::ChargeActivityView::kType;
  }
  if (!KnownGifts(preferences_)) SetTimeGiftActivity(activities);
  if (hasNewGift_) return Screens::TimeGiftActivityView::kType;
  if (IsFunctionOpen(GuideLevelP::signButton) && User().RedTip(Marks::SignIn)) return Screens::SignInView::kType;

  std::string shown;
  ReadJson(preferences_.GetText(kMainShown), shown);
  const bool wasToday = IsIsoText(shown) && shown >= IsoText(TimeManager::Instance().GetBeforeDayTime());
  if (activities.IsOpen(ActivityType::Main) && !wasToday) return Screens::MainActivityView::kType;
  return {};
}

void EntryPopups::ChargeActivityShown() { preferences_.SetInt(kChargeShown, 1); }

void EntryPopups::MainActivityShown() {
  preferences_.SetText(kMainShown, WriteJson(IsoText(TimeManager::Instance().GetDateTime())));
}

void EntryPopups::SetTimeGiftActivity(const ActivityModel& activities) {
  std::vector<std::int32_t> now;
  for (const ActivitySource* gift : activities.GetActivitySourcesByType(ActivityType::TimeGift)) {
    now.push_back(gift->tplId);
  }
  const auto known = KnownGifts(preferences_);
  if (!known && now.empty()) return;
  hasNewGift_ =
      std::ranges::any_of(now, [&](int id) { return !known || std::ranges::find(*known, id) == known->end(); });
  preferences_.SetText(kSeenGifts, WriteJson(now));
}
