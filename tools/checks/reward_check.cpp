#include "checks/reward_check.h"

#include "base/text.h"
#include "config/registry.h"

namespace {
struct Promise {
  std::string_view shown, given;  // columns
};
constexpr Promise kPromises[] = {{"rewardShow", "reward"},
                                 {"rewardShow", "basicReward"},
                                 {"firstRewardShow", "firstReward"},
                                 {"assistRewardShow", "assistBasicReward"}};
}  // namespace

std::vector<std::string> CheckRewards(const GameData& data) {
  std::vector<std::string> lines;
  ConfigManager tables(data.Tables());
  for (const ConfigInfo& info : ConfigTables()) {
    for (const Promise& promise : kPromises) {
      const Ref<const Column> shown = info.FindColumn(promise.shown), given = info.FindColumn(promise.given);
      // Where a list shows one reward for each kind of map, the server multiplies what it gives.
      if (!shown || !given || shown->syntax != given->syntax) continue;
      const ConfigTable& table = tables.GetConfigDicByType(info.id);
      for (int i = 0; i < table.Size(); ++i) {
        const auto promised = std::get<std::string_view>(ReadField(table.Row(i), *shown));
        const auto comes = std::get<std::string_view>(ReadField(table.Row(i), *given));
        if (promised == comes) continue;
        lines.push_back(Format("{0} {1} {2}: the page shows \"{3}\", but {4} gives \"{5}\"", info.fileName,
                               *static_cast<const std::int32_t*>(table.Row(i)), promise.shown, promised, promise.given,
                               comes));
      }
    }
  }
  return lines;
}
