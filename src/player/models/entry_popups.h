#pragma once
#include <optional>

class Preferences;
enum class ViewType;
struct ActivityModel;

// The screen that opens by itself when the player comes into the lobby; at most one.
class EntryPopups {
 public:
  explicit EntryPopups(Preferences& preferences) : preferences_(preferences) {}

  // Which it is now, if any. The caller sees to it that no other screen stands in front and that no guide runs.
  std::optional<ViewType> Choose();
  void ChargeActivityShown();
  void MainActivityShown();

  void Login() { hasNewGift_ = false; }  // what was new to the last player
  // After each update. A gift is new until the next one.
  void SetTimeGiftActivity(const ActivityModel& activities);

 private:
  Preferences& preferences_;
  bool hasNewGift_ = false;
};

EntryPopups& OwnEntryPopups();
