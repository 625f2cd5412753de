#include <algorithm>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/data/build/build_spells.h"
#include "battle/data/build/run_buffs.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/mode/run/rogue_pve_battle_logic.h"
#include "battle/weapon/weapon.h"
#include "config/arguments.h"
#include "config/cells.h"

using BuildRules::SpellOfOther;
using TimeBuff = BattleRogueInfoData::RogueTimeBuffData;

// ----- A hero who comes, or comes back -----

void RoguePveBattleLogic::SetupOtherSpells(Hero& hero) {
  const BattleData& data = battle_.data;
  if (!data.run.info) return;
  List<int> spells;
  const Weapon* active = hero.weaponMgr->GetActiveWeapon();
  for (const auto& buff : data.run.info->battleBuffDatas) {
    if (!active || !active->skills.HasBetter(buff)) spells.push_back(BuildRules::SpellOf(buff));
  }
  for (const auto& buffs : data.run.info->battleWeaponBuffIds) {
    Weapon* weapon = hero.weaponMgr->GetWeaponByItemId(buffs.weaponId);
    if (!weapon) continue;
    for (const std::uint32_t id : buffs.weaponBuffIds) {
      const int spell = SpellOfOther(int(id));
      if (spell != 0) weapon->skills.AddTalent(spell, weapon == hero.weaponMgr->GetActiveWeapon());
    }
  }
  for (const TimeBuff& buff : data.run.info->battleTimeBuffDatas) {
    if (buff.IsValid(data.run.stageIndex)) spells.push_back(SpellOfOther(buff.buffId));
  }
  std::erase(spells, 0);
  hero.spellMgr->SetupOtherSpells(spells, false, false);
}

void RoguePveBattleLogic::SetupPlayerExtDatas(Hero& hero, bool isRevive) {
  const auto& info = battle_.data.run.info;
  if (!info) return;
  if (info->hpParam != 0) {
    hero.attrMgr->AddBaseAttrs(AttrType::AT_HP, 0, info->hpParam);
    hero.healthMgr->Reset();
  }
  if (isRevive) return;
  if (info->hp != 0) hero.healthMgr->SetupHpByRate(int(std::min(info->hp, 1000u)));
  if (info->mp != 0) hero.magicMgr->SetupCurMagicValue(hero.magicMgr->maxMagicValue() * info->mp / 1000);
}

bool RoguePveBattleLogic::SendRebirthMsg() {
  const auto& info = battle_.data.run.info;
  const int left = Int(Arg(MainRogueArg::kRebirthTimes)) - (info ? info->reviveTimes : 0);
  if (left > 0) battle_.Show(BattleViewMsg::RogueRebirth{.byItem = left, .byAdvert = left});
  return left > 0;
}

// ----- Buffs that last for some stages -----

void RoguePveBattleLogic::ProgressTimeBuffs() {
  Hero* hero = player();
  if (!hero || !battle_.data.run.info) return;
  const int stage = battle_.data.run.stageIndex;
  bool isChanged = false;
  for (const TimeBuff& buff : battle_.data.run.info->battleTimeBuffDatas) {
    const bool begins = stage == buff.startStage, isOver = stage > buff.startStage && !buff.IsValid(stage);
    if (SpellOfOther(buff.buffId) == 0 || (!begins && !isOver)) continue;
    begins ? RunGifts::GiveBuff(*hero, buff.buffId) : RunGifts::TakeBuff(*hero, buff.buffId);
    isChanged = true;
  }
  if (isChanged) battle_.Show(BattleViewMsg::RogueBuffChange());
}

// ----- Series: blessings of all four tags bring another one -----

void RoguePveBattleLogic::AddExtraTypeBuffs(Hero& hero, bool isTold) {
  BattleData& data = battle_.data;
  const bool isOpen = !data.curPlayers.empty() && data.curPlayers[0].hasServantSeries;
  if (!isOpen || !data.run.info) return;
  for (const auto& series : BuildRules::GetBlessingSeriesSpells(GetBattleViewShowBuffData().battleBuffDatas)) {
    hero.spellMgr->AddRunSpell(series.spellId, false);
    data.run.info->battleTimeBuffDatas.push_back({0, BuildRules::kWholeRun, series.buffId, true});
    data.run.hasExtraTypeBuff = true;
    if (isTold) battle_.Show(BattleViewMsg::RogueBuffChange());
    battle_.Show(BattleViewMsg::ShowRogueExtraBuff{.buff = series.buffId, .series = series.series});
  }
}

void RoguePveBattleLogic::RemoveExtraBuffs(Avatar& avatar, bool isSwitchWeapon) {
  if (!battle_.data.run.info) return;
  auto& timed = battle_.data.run.info->battleTimeBuffDatas;
  for (const TimeBuff& buff : timed) {
    if (buff.isClientAdd) avatar.spellMgr->CancelWithTraces(SpellOfOther(buff.buffId), isSwitchWeapon);
  }
  std::erase_if(timed, [](const TimeBuff& buff) { return buff.isClientAdd; });
}

void RoguePveBattleLogic::RenewExtraTypeBuffs(Avatar& avatar, bool isSwitchWeapon) {
  RemoveExtraBuffs(avatar, isSwitchWeapon);
  if (avatar.entityType == EntityType::ET_PLAYER) AddExtraTypeBuffs(static_cast<Hero&>(avatar), false);
}

// ----- What the screens list -----

BattleViewShowBuffData RoguePveBattleLogic::GetBattleViewShowBuffData() const {
  const Hero* hero = player();
  const Weapon* weapon = hero ? hero->weaponMgr->GetActiveWeapon() : nullptr;
  return GetWeaponShowBuffData(weapon ? weapon->GetEquipPos() : 0);
}

BattleViewShowBuffData RoguePveBattleLogic::GetWeaponShowBuffData(int equipPos) const {
  const auto& info = battle_.data.run.info;
  if (!info) return {};
  BattleViewShowBuffData shown{info->battleBuffDatas, info->battleWeaponBuffIds, info->battleTimeBuffDatas};
  const Hero* hero = player();
  if (!hero || !BuildRules::DoServantsBless(battle_.data)) return shown;
  std::erase_if(shown.battleBuffDatas, [](const auto& buff) { return buff.isWeapon; });
  const Weapon* active = hero->weaponMgr->GetActiveWeapon();
  if (!active || active->GetEquipPos() != equipPos) {
    std::erase_if(shown.battleTimeBuffDatas, [](const TimeBuff& buff) { return buff.isClientAdd; });
  }
  for (const auto& [id, weapon] : hero->weaponMgr->GetWeaponDatas()) {
    if (weapon->GetEquipPos() == equipPos) shown.Add(weapon->skills.ServantBlessings());
  }
  return shown;
}
