#include "battle/mode/run/room_events.h"

#include <algorithm>

#include "base/log.h"
#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/data/build/run_buffs.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/npcreward.h"
#include "config/tables/npcwheel.h"

using BuildRules::SpellOfOther;
using RogueBuff = BattleRogueInfoData::RogueBuffData;

namespace {
constexpr std::string_view kGainEffect = "Common/Effect/Prefabs/BattleScenes/ChoseBuffEnd/ChoseBuffEnd";

// Of two the old one goes first, with all that it did.
void ChangeSpell(Hero& hero, int added, int removed) {
  if (removed != 0) hero.spellMgr->CancelWithTraces(removed, false);
  if (added != 0) hero.spellMgr->AddRunSpell(added);
}

const RogueBuff* FindBuff(const Battle& battle, int id) {
  if (!battle.data.run.info) return nullptr;
  const auto& buffs = battle.data.run.info->battleBuffDatas;
  const auto found = std::ranges::find(buffs, id, &RogueBuff::buffId);
  return found == buffs.end() ? nullptr : &*found;
}

void RaiseBuff(const Battle& battle, Hero& hero, int id, int levels) {
  const RogueBuff* now = FindBuff(battle, id);
  if (!now) return;
  RogueBuff before = *now;
  before.buffLevel -= levels;
  ChangeSpell(hero, BuildRules::SpellOf(*now), BuildRules::SpellOf(before));
}

// ----- The kinds -----

void RaiseHealth(Battle& battle, Hero& hero, const RoomEventData& data, const RunAnswer&) {
  const int bonus = GetRogueCtrlParam(battle.data, RogueCtrlType::RCT_LIFE_BALL);
  hero.attrMgr->AddBaseAttrs(AttrType::AT_HP, 0, ChangedBy(bonus, data.add));
  hero.healthMgr->Reset();
  battle.Show(BattleViewMsg::RogueLifeUp{.entity = hero.entityId});
}

void ChooseBuff(Battle& battle, Hero& hero, const RoomEventData& data, const RunAnswer& answer) {
  if (answer.id < 1) return;
  const auto chosen = std::ranges::find(data.buff_choose, answer.id, &RoomEventData::BuffChooseData::buff_id);
  if (data.is_level_up) {
    RaiseBuff(battle, hero, answer.id, 1);
  } else if (chosen != data.buff_choose.end()) {
    ChangeSpell(hero, BuildRules::SpellOf({chosen->buff_id, chosen->level, chosen->quality}), 0);
  } else {
    return Log::Error("Not found Buff: {0}", answer.id);
  }
  RunGifts::ShowGain(hero);
}

void LevelUpBuff(Battle& battle, Hero& hero, const RoomEventData& data, const RunAnswer& answer) {
  if (answer.id < 1) return;
  RaiseBuff(battle, hero, answer.id, data.add);
  RunGifts::ShowGain(hero);
}

void UpgradeWeapons(Battle&, Hero& hero, const RoomEventData&, const RunAnswer& answer) {
  for (const WeaponEvolveSendSubData& pick : answer.weapons) {
    Weapon* weapon = hero.weaponMgr->GetWeaponByItemId(pick.weapon_id);
    const int spell = weapon ? SpellOfOther(pick.buff_id) : 0;
    if (spell != 0) weapon->skills.AddTalent(spell, weapon == hero.weaponMgr->GetActiveWeapon());
  }
  RunGifts::ShowGain(hero);
}

void GiveBuffs(Hero& hero, std::string_view ids) {
  for (const int id : IntList(ids)) RunGifts::GiveBuff(hero, id);
  RunGifts::ShowGain(hero);
}

// Its items come with the server's answer.
void TakePrize(Battle& battle, Hero& hero, const RoomEventData& data, const RunAnswer&) {
  constexpr int kHealth = 3, kBuffs = 4;
  const auto row = GetConfigDic<NpcwheelData>().Find(data.choose);
  if (row && row->type == kHealth) RunGifts::Heal(battle, hero, Int(row->param));
  if (row && row->type == kBuffs) GiveBuffs(hero, row->param);
}

void TakeSupply(Battle& battle, Hero& hero, const RoomEventData&, const RunAnswer& answer) {
  constexpr int kBuffs = 1, kHealth = 2;
  const auto row = GetConfigDic<NpcrewardData>().Find(answer.id);
  if (row && row->type == kHealth) RunGifts::Heal(battle, hero, Int(row->param));
  if (row && row->type == kBuffs) GiveBuffs(hero, row->param);
}

constexpr RoomEventKind kPlain;
constexpr std::pair<RogueEventType, RoomEventKind> kKinds[] = {
    {RogueEventType::RET_Coupon, {}},
    {RogueEventType::RET_LifeBall, {false, RaiseHealth}},
    {RogueEventType::RET_SingleBuff, {false, ChooseBuff}},
    {RogueEventType::RET_BuffUp, {false, LevelUpBuff}},
    {RogueEventType::RET_WeaponUp, {false, UpgradeWeapons}},
    {RogueEventType::RET_DoubleBuff, {}},
    {RogueEventType::RET_ItemReward, {}},
    {RogueEventType::RET_DropReward, {}},
    {RogueEventType::RET_EffectChange, {true, TakePrize}},
    {RogueEventType::RET_ResNpc, {true, TakeSupply}},
    {RogueEventType::RET_Shop, {true}},      // its goods are events
    {RogueEventType::RET_RestRoom, {true}},  // it heals before anybody is asked
    {RogueEventType::RET_Turntable, {}},
    {RogueEventType::RET_RewardBox, {}},
};
}  // namespace

const RoomEventKind& KindOf(RogueEventType type) {
  const auto found = std::ranges::find(kKinds, type, &std::pair<RogueEventType, RoomEventKind>::first);
  return found == std::end(kKinds) ? kPlain : found->second;
}

namespace RunGifts {

void Heal(Battle& battle, Hero& hero, int percent) { HealPerMille(battle, hero, percent * 10); }

void HealPerMille(Battle& battle, Hero& hero, int rate) {
  const int bonus = GetRogueCtrlParam(battle.data, RogueCtrlType::RCT_REST_HP);
  const int whole = ChangedBy(bonus, rate);
  hero.RestoreHp(hero.healthMgr->curMaxHp() * whole / 1000);
  battle.Show(BattleViewMsg::RogueLifeUp{.entity = hero.entityId});
}

// One that he has begins anew.
void GiveBuff(Hero& hero, int otherBuffId) {
  const int spell = SpellOfOther(otherBuffId);
  ChangeSpell(hero, spell, spell);
}
void TakeBuff(Hero& hero, int otherBuffId) { ChangeSpell(hero, 0, SpellOfOther(otherBuffId)); }

void ShowGain(Hero& hero) { hero.body.PlayEffect({.path = kGainEffect, .seconds = 2, .point = EffectPointType::Hit}); }

}  // namespace RunGifts
