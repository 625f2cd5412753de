#include "battle/data/build/run_buffs.h"

#include <algorithm>

#include "battle/data/build/build_rules.h"
#include "config/tables/mainrogue.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/randombuffspell.h"

int BuildRules::SpellOf(const BattleRogueInfoData::RogueBuffData& buff) {
  const auto row = GetRogueRandomBuffSpell(buff.buffId, buff.buffQuality, buff.buffLevel);
  return row ? row->spellId : 0;
}

int BuildRules::SpellOfOther(int buffId) {
  const auto row = GetConfigDic<OtherbuffbasicData>().Find(buffId);
  return row ? row->spellId : 0;
}

bool BuildRules::DoServantsBless(const BattleData& run) {
  const auto grade = GetConfigDic<MainrogueData>().Find(run.trialGradeId);
  return run.battleType == BattleType::BT_ROGUE_PVE && (!grade || grade->soulBuffAd.empty());
}

void BattleViewShowBuffData::Add(std::span<const BattleRogueInfoData::RogueBuffData> ofServants) {
  for (const auto& buff : ofServants) {
    const auto same = std::ranges::find(battleBuffDatas, buff.buffId, &BattleRogueInfoData::RogueBuffData::buffId);
    if (same == battleBuffDatas.end()) {
      battleBuffDatas.push_back(buff);
    } else if (BuildRules::SpellOf(*same) < BuildRules::SpellOf(buff)) {
      *same = buff;
    }
  }
}
