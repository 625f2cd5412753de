#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "base/singleton.h"
#include "config/enums/pushtype.h"
#include "core/common/date_time.h"
#include "core/password_store.h"

// What only the machine below the client can tell or do: a phone, or the desktop that this build runs on.

struct NotificationInfo {
  PushType pushType = PushType::Power;
  std::string title, explain;
  DateTime fireTime;  // UTC
};

class Platform : public OwnedSingleton<Platform> {
 public:
  virtual ~Platform() = default;

  // --- The device
  virtual float RefreshRate() const = 0;     // of the display, in hertz
  virtual std::string Language() const = 0;  // as a locale names it: "en_GB"
  virtual std::string Region() const = 0;  // the country's name in its own language, by which login regions are chosen
  virtual std::string System() const { return "unknown"; }  // its name and version
  // Per cent of the display's pixels that are drawn until the player chooses; -1: as the display's size suggests.
  virtual int Resolution() const = 0;
  virtual void KeepSystemSleep() = 0;  // the screen dims and sleeps as the player set up the device

  // --- Notices outside the client
  virtual void Notify(const NotificationInfo& notification) = 0;  // at its time
  virtual void CancelAllNotifications() = 0;                      // shown and waiting ones

  // --- What a store delivers beside the app. "0": all is there.
  virtual std::string FetchExpansionFile() = 0;

  std::unique_ptr<PasswordStore> passwords = std::make_unique<PasswordStore>();  // main() hands in the system's

  virtual void OpenUrl(std::string_view address) = 0;  // in the system's browser; web addresses only
  virtual void CopyText(std::string_view /*text*/) {}  // for other programs to paste
};

// The desktop notifies while the client runs or not at all, and has no store.
std::unique_ptr<Platform> MakeDesktopPlatform();
