#include "ui/battle/rogue_buff_node.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/data/build/run_buffs.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/weapon/weapon.h"
#include "config/tables/blessbuff.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/spell.h"
#include "config/tables/survivebuffbasic.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "engine/app.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/battle/hud_tip.h"
#include "ui/framework/ui_config.h"
#include "ui/rogue/run_texts.h"

REGISTER_COMPONENT(RogueBuffNode);

namespace {
template <class Row>
void AddBuffs(const std::vector<BattleRogueInfoData::RogueBuffData>& held, std::vector<HeldBuff>& buffs) {
  for (const auto& buff : held) {
    const auto row = GetConfigDic<Row>().Find(buff.buffId);
    if (!row) continue;
    buffs.push_back({.icon = row->icon,
                     .name = Utility::GetLangValueByLine(row->name),
                     .text = Utility::GetLangValueByLine(row->info),
                     .level = buff.buffLevel,
                     .quality = buff.buffQuality,
                     .numbered = std::is_same_v<Row, RandombuffbasicData> ? buff.buffId : 0,
                     .tag = row->buffTag});
  }
}

void AddBlessings(const Battle& battle, std::vector<HeldBuff>& buffs) {
  const auto& players = battle.data.curPlayers;
  const auto own = std::ranges::find(players, User().playerInfo.id, &BattlePlayerData::userId);
  if (own == players.end()) return;
  for (const int id : own->buffIds) {
    const auto blessing = GetConfigDic<BlessbuffData>().Find(id);
    const auto spell = GetConfigDic<SpellData>().Find(blessing ? blessing->spellId : 0);
    if (!spell) continue;
    buffs.push_back({.icon = spell->iconPath,
                     .name = Utility::GetLangValueByLine(spell->nameTextPath),
                     .text = Utility::GetLangValueByLine(spell->infoTextPath)});
  }
}
}  // namespace

std::vector<HeldBuff> HeldBuffs(const Battle& battle) {
  std::vector<HeldBuff> buffs;
  const BattleType type = battle.data.battleType;
  if (type == BattleType::BT_SURVIVE_ROGUE) {
    AddBuffs<SurvivebuffbasicData>(battle.battleLogic->GetBattleViewShowBuffData().battleBuffDatas, buffs);
  } else if (type == BattleType::BT_ROGUE_PVE) {
    AddBuffs<RandombuffbasicData>(battle.battleLogic->GetBattleViewShowBuffData().battleBuffDatas, buffs);
  } else {
    AddBlessings(battle, buffs);
  }
  return buffs;
}

int CountOtherBuffs(const Battle& battle) {
  const BattleViewShowBuffData held = battle.battleLogic->GetBattleViewShowBuffData();
  const Hero* hero = BattleManager::Instance().GetPlayer();
  const Weapon* weapon = hero ? hero->weaponMgr->GetActiveWeapon() : nullptr;
  int count = 0;
  for (const auto& upgrades : held.battleWeaponBuffIds) {
    if (weapon && weapon->infoData() && upgrades.weaponId == weapon->infoData()->equipId) {
      count += int(upgrades.weaponBuffIds.size());
    }
  }
  for (const auto& buff : held.battleTimeBuffDatas) count += buff.IsValid(battle.data.run.stageIndex);
  return count;
}

void RogueBuffNode::InitData(const HeldBuff& buff) {
  buff_ = buff;
  icon.Set(GetApp().assets.LoadSprite(buff.icon));
  level.Set(buff.level > 1 ? Format(Lang::BattlePve::BuffLevel.Get(), buff.level) : "");
  level->color = UiConfig::QualityColor(buff.quality + 1);
}

void RogueBuffNode::Tell() {
  ShowHudTip(frame.GetObject(), buff_.name,
             buff_.numbered ? BlessingText(buff_.numbered, buff_.quality, buff_.level) : std::string(buff_.text));
}
