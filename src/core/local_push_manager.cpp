#include "core/local_push_manager.h"

#include "base/guard.h"
#include "core/common/time_manager.h"

void LocalPushManager::SendNotification(NotificationInfo notification) {
  const int hour = notification.fireTime.Hour();
  const bool isDay = 9 <= hour && hour <= 20;
  if (preferences_.GetInt("kGameNotify") == 0 || (!isDay && preferences_.GetInt("kNightNotify") == 0)) return;
  notification.fireTime = {TimeManager::Instance().GetUtcTimeStamp(notification.fireTime)};
  Guard("a notification", [&] { platform_.Notify(notification); });
}
