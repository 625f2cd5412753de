#include "checks/data_check.h"

#include "base/log.h"
#include "checks/battle_check.h"
#include "checks/item_check.h"
#include "checks/point_check.h"
#include "checks/rate_check.h"
#include "checks/reference_check.h"
#include "checks/reward_check.h"
#include "checks/score_check.h"
#include "checks/sound_check.h"
#include "checks/table_check.h"

std::vector<std::string> CheckData(const GameData& data) {
  // The client's readers would say the same once more.
  const Log::Sink before = Log::SetSink([](Log::Level, std::string_view) {});
  std::vector<std::string> all = data.Faults();
  for (const auto check : {CheckTables, CheckReferences, CheckPoints, CheckBattle, CheckItems, CheckRates, CheckRewards,
                           CheckScores, CheckSounds}) {
    const std::vector<std::string> found = check(data);
    all.insert(all.end(), found.begin(), found.end());
  }
  Log::SetSink(before);
  return all;
}
