#pragma once
#include <cstdint>
#include <vector>

namespace Messages {
class EnterPlaceResponse;
class PlayerAttrUpdate;
class WildBoss;
}  // namespace Messages

// The wild bosses of the rogue runs. Runs fill a bar; once it is full, there are bosses to fight.
struct WildBossModel {
  WildBossModel() = default;
  explicit WildBossModel(const Messages::EnterPlaceResponse& login);
  void Update(const Messages::PlayerAttrUpdate& update);

  bool initialized = false;  // no screen shows the bosses before
  std::int32_t grade = 0;
  std::int32_t progress = 0;
  std::vector<std::int32_t> bossIdList;  // to be fought now

  int maxProgress() const;  // of the grade

 private:
  void Read(const Messages::WildBoss& record);
};

WildBossModel& OwnWildBoss();
