#include "battle/battle.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/param_modify.h"
#include "battle/data/weapon/weapon.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "config/cells.h"
#include "config/tables/item.h"

void Weapon::Active() {
  Avatar& owner = *GetOwner();
  if (info_) owner.attrMgr->SetupActiveWeapon(true, *info_);
  if (item_ && owner.warningMgr && !owner.avatarData.isMonster) {
    owner.warningMgr->ChangeWarningRange(Fixed(item_->weaponBulletDistance + 5.0f));
  }
  ResetTimes();
  if (info_ && info_->equipServerId != 0) {
    tellBullets_.Stop();
    tellBullets_ = battle.routines.Start(*this, TellBulletsLater());
  } else {
    UseBulletCount(0);
  }
  if (owner.focusMgr) {
    const auto [x, y] = CellFields<int, 2>(data_->weaponRadiusOffset());
    owner.focusMgr->SetupOffsetVec({Fixed(x) / 1000, Fixed(y) / 1000});
    owner.focusMgr->Update();
  }
}

void Weapon::Disactive() {
  if (info_) GetOwner()->attrMgr->SetupActiveWeapon(false, *info_);
  SetupAvatarSpeed(false);
  SetState(State::END);
}

void Weapon::SetupDataFakeState(bool isFake) {
  ParamModifyMgr* modifications = GetOwner()->GetParamModifyMgr();
  if (!modifications) return;
  if (isFake) {
    modifications->RemoveSpecifyData(*data_);
  } else {
    modifications->AddSpecifyData(data_.get());
  }
}

void Weapon::BindServants(std::span<const BattleServantData>) {}
void Weapon::BindParts(std::span<const BattleEquipPartData>) {}
void Weapon::BindRunes(std::span<const BattleWeaponRuneData>) {}
const BattleServantData* Weapon::GetChangeServantData() const { return {}; }
void Weapon::SetupServantSpells(bool) {}
void Weapon::SetupWeaponPartSpells() {}
void Weapon::ResumeServantSpells() {}
void Weapon::ReloadWeaponSpells() {}
void Weapon::ActiveAnyWeaponSkills() {}
void Weapon::OnBulletCollision(BaseBullet&, const PCollision2DData&) {}
void Weapon::SetupExtraAttrs(bool isAdd, std::span<const AttrData> attrs) {
  GetOwner()->attrMgr->SetTmpAttrDatas(attrs, isAdd);
}
void Weapon::FillTalentSpells() {}
int Weapon::GetEquipPos() const { return item_ ? item_->equipPosType : 0; }
