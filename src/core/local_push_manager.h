#pragma once
#include "base/preferences.h"
#include "core/platform.h"

// Notices that the device shows while the player is away, as far as the settings allow them.
class LocalPushManager {
 public:
  LocalPushManager(Platform& platform, const Preferences& preferences)
      : platform_(platform), preferences_(preferences) {}

  void SendNotification(NotificationInfo notification);  // whose time is the server's
  void CancelAllNotifications() { platform_.CancelAllNotifications(); }

 private:
  Platform& platform_;
  const Preferences& preferences_;
};
