#pragma once
#include <span>
#include <vector>

#include "battle/setup.h"

// The buffs of a run, as its screens list them and a hero gets them.
struct BattleViewShowBuffData {
  std::vector<BattleRogueInfoData::RogueBuffData> battleBuffDatas;
  std::vector<BattleRogueInfoData::RogueWeaponBuffData> battleWeaponBuffIds;
  std::vector<BattleRogueInfoData::RogueTimeBuffData> battleTimeBuffDatas;

  // Those that the servants of a weapon bring. Of two with the same id the one with the better skill counts.
  void Add(std::span<const BattleRogueInfoData::RogueBuffData> ofServants);
};

namespace BuildRules {

inline constexpr int kWholeRun = 9999;  // how many stages a buff lasts that has no end

// 0 for none.
int SpellOf(const BattleRogueInfoData::RogueBuffData& buff);
int SpellOfOther(int buffId);  // row of otherBuffBasic

bool DoServantsBless(const BattleData& run);  // some grades of the rogue mode ask for none of it

}  // namespace BuildRules
