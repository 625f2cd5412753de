#include <stdexcept>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/flow/pve_battle_logic.h"
#include "battle/map/map.h"
#include "battle/map/map_creator.h"
#include "config/arguments.h"
#include "config/cells.h"

void PveBattleLogic::LoadBattle() {
  LoadMapResources();
  LoadHeroRes();
}

void PveBattleLogic::LoadMapResources() {
  MapCreator(battle_).SetupMap(battle_.data.battleId);
  if (const Room* born = battle_.map->GetBornRoom()) battle_.collisions->UpdateRoomWallBounds(born->roomId);
}

void PveBattleLogic::LoadHeroRes() {
  const auto& players = battle_.data.curPlayers;
  const Room* born = battle_.map->GetBornRoom();
  if (players.empty() || !born) throw std::runtime_error("A battle needs a player and a start room.");
  const int count = battle_.setup.isTeam ? int(players.size()) : 1;
  const Vec2 middle = born->GetBornPoint();
  for (int i = 0; i < count; ++i) {
    const Vec2 aside = kRight2 * kHalf * (2 * i - count + 1);  // in a row, or only one would be seen
    const Vec2 place = middle + battle_.collisions->AdjustTargetVelocityExt(middle, aside, kHalf);
    if (!CreateHeroInstance(players[i], place)) throw std::runtime_error("A player has no hero.");
  }
}

Hero* PveBattleLogic::CreateHeroInstance(const BattlePlayerData& player, Vec2 position) {
  Hero* hero = battle_.entities->CreateHero(player.avatarData, position);
  if (!hero) return nullptr;
  hero->userId = player.userId;
  EquipHero(*hero, player, false);
  hero->SetLockState(true);  // until the battle starts
  return hero;
}

void PveBattleLogic::EquipHero(Hero& hero, const BattlePlayerData& player, bool isRevive) {
  WeaponMgr& weapons = *hero.weaponMgr;
  weapons.SetupServantDatas(player.servantDatas);
  weapons.SetupWeaponPartDatas(player.equipPartDatas);
  weapons.SetupWeaponRuneDatas(player.weaponRuneDatas);
  weapons.SetupCurWeapon();

  SetupBlessBuff(hero, player);
  SetupMapBuffs(hero);
  SetupOtherSpells(hero);
  hero.attrMgr->SetupSoulHostelAttrs(player.battleSoulHostelDatas);
  if (isRevive) SetupPlayerExtDatas(hero, true);
  hero.spellMgr->SetupGroupSpell();
  hero.spellMgr->PlayPassiveSkills();
  if (!isRevive) {
    hero.AddServantEnergy(Int(Arg(BattleArg::kStartServantEnergy)), 0);
    SetupPlayerExtDatas(hero, false);  // may set the energies to what they were
  }
  hero.spellMgr->AddSpellEnergy(0);  // tells what is there
  hero.AddServantEnergy(0, 0);
  hero.healthMgr->Reset();  // gear changes the maxima without a word
  hero.magicMgr->Reset();
  battle_.Show(BattleViewMsg::InitHero{.entity = hero.entityId, .isRevived = isRevive});
}

void PveBattleLogic::SetupBlessBuff(Hero& hero, const BattlePlayerData& player) {
  hero.spellMgr->SetupGroupSkillDatas(player.buffIds);
}
