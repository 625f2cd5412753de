/*
 * Puts a weapon into its owner's hands, takes it out again, and credits energy for its hits.
 * Active adds attributes, spells, equip buffs and the servants' attack, then readies bullets and
 * focus; Disactive takes these bonuses back and ends in state END. equipBuffUids_ and
 * isServantAttrAdd_ remember what was added between the two calls.
 */
#include <algorithm>

#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/item.h"

void Weapon::Active() {
  Avatar& owner = *GetOwner();
  if (info_) owner.attrMgr->SetupActiveWeapon(true, *info_);
  // A player's warning range reaches 5 beyond the bullet's distance: 10 gives 15. Monsters keep
  // their own.
  if (item_ && owner.warningMgr && !owner.avatarData.isMonster) {
    owner.warningMgr->ChangeWarningRange(Fixed(item_->weaponBulletDistance + 5.0f));
  }
  GiveSpells(SpellsOf(kOwn));
  const auto& record = data_->Record();
  equipBuffUids_ = SetupBuffs(record.weaponEquipBehaviourCall_Path, record.weaponEquipBehaviourCall,
                              record.weaponEquipBehaviourCall_Array);
  GiveSpells(SpellsOf(kTalents));
  // Active doesn't call SpellsOf(kServants), so the servants must have been worked out before for
  // extAddAttrs_ to hold their attack.
  SetupServantAttrs(true);
  if (curBullets_ < 1) Reload();
  if (info_ && info_->equipServerId != 0) {
    // Stops a routine left from an earlier activation, so that two don't report the bullets side
    // by side.
    tellBullets_.Stop();
    tellBullets_ = battle.routines.Start(*this, TellBulletsLater());
  } else {
    TellBullets(0, 0);
  }
  if (owner.focusMgr) {
    const auto [x, y] = CellFields<int, 2>(data_->weaponRadiusOffset());
    // The offsets are in thousandths: 1500 becomes 1.5.
    owner.focusMgr->SetupOffsetVec({Fixed(x) / 1000, Fixed(y) / 1000});
    owner.focusMgr->Update();
  }
}

void Weapon::Disactive() {
  Avatar& owner = *GetOwner();
  if (info_) owner.attrMgr->SetupActiveWeapon(false, *info_);
  SetupAvatarSpeed(false);
  TakeSpells(SpellsOf(kOwn));
  TakeSpells(SpellsOf(kTalents));
  if (owner.buffMgr) owner.buffMgr->RemoveBuffByUids(equipBuffUids_);
  equipBuffUids_.clear();
  SetupServantAttrs(false);
  if (IsInReload()) {  // the bullets that it took go back, and it begins anew
    // A negative payment returns bullets: with 12 loaded it pays -12. It must come before
    // curBullets_ is set to 0, or nothing would go back. Bullets of the normal colour aren't
    // returned.
    if (color_ != BulletColorType::weaponBulletColor_Normal) PayBullets(-curBullets_);
    curBullets_ = totalReloadTime_ = 0;
  }
  tellBullets_.Stop();
  idleTime_ = -1;
  SetState(State::END);
}

int Weapon::GetEquipPos() const { return item_ ? item_->equipPosType : 0; }

void Weapon::SetupExtraAttrs(bool isAdd, std::span<const AttrData> attrs) {
  GetOwner()->attrMgr->SetTmpAttrDatas(attrs, isAdd);
}

void Weapon::SetupServantAttrs(bool isAdd) {
  // A repeated call with the same value does nothing, so the attack can't be added or removed
  // twice in a row.
  if (isServantAttrAdd_ == isAdd) return;
  isServantAttrAdd_ = isAdd;
  SetupExtraAttrs(isAdd, extAddAttrs_);
}

// A player's hit on an enemy gives energy: for the servant's form, for skills, and for element reactions.
void Weapon::OnBulletCollision(BaseBullet& bullet, const PCollision2DData& data) {
  Hero* owner = GetOwner()->AsHero();
  if (!owner || !data.avatar || owner->IsInSameCamp(data.collisionType) || !item_) return;
  if (!bullet.CollisionAddEnergy()) return;
  const auto& args = *battle.argHelper;
  const auto energy = EnergyOfHit(item_->transformEnergy, info_->equipStar, owner->GetTransferEnergyRate(),
                                  args.shootingEnergyPer, args.shootingFramePer);
  // A hit that counts gives at least 1, even if EnergyOfHit comes to 0.
  owner->AddServantEnergy(int(std::max<std::int64_t>(energy, 1)), 0);
  owner->AddSpellEnergy(info_->equipStar, item_->id);
  if (Avatar* hit = data.avatar->AsAvatar(); hit && hit->elementEffectMgr) {
    hit->elementEffectMgr->AddElementEffectEnergy(*owner, GetLogicElementType(), *item_, info_->equipStar, *this,
                                                  data.collisionPos);
  }
}
