/*
 * Buffs that change how their owner stands in the battle: states such as frozen or immune, a
 * switched camp, a forced choice of targets, and survival of a deadly hit. Lasting changes are
 * made in Begin and undone in TakeBack, so a new one needs both halves. Damage changes and
 * immunities are instead worked out from the record whenever they are asked for. Several buffs may
 * hold one owner at once, so camp, movement and animation speed come back after a check for what
 * still holds them.
 */
#include <algorithm>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/entity/player_ctrl.h"
#include "config/cells.h"
#include "config/enums/behaviourflagtype.h"

namespace {
// "behaviourFlagCarrier": puts its owner into a state, one of many. States that aren't listed here only last and look.
class StateBuff final : public BaseBehaviour {
  using enum BehaviourFlagType;

 public:
  using BaseBehaviour::BaseBehaviour;

  int GetBuffLifeTime() const override { return Call().behaviourFlagCarrier_Time(); }
  void Dispose() override {
    Finish();
    BaseBehaviour::Dispose();
  }

  // Adds up the rates of all matching entries before dividing, so the result is rounded down once.
  // With 400 damage and matching rates of 150 and 100 it returns 400 * 250 / 1000 = 100. Without a
  // match it returns 0.
  std::int64_t FilterDmg(std::int64_t damage, IEntity&, const BuffFilterDmgTypeData& hit) override {
    if (type_ != behaviourFlagCarrier_Type_IncreaseDamage) return 0;
    std::int64_t rates = 0;
    for (const auto& [type, extType, rate] : TripleList(Call().behaviourFlagCarrier_Param())) {
      if (Fits(type, hit.damageType) && Fits(extType, hit.extDamageType)) rates += rate;
    }
    return damage * rates / 1000;
  }
  std::int64_t ConvertDmg(std::int64_t, IEntity& target, const BuffFilterDmgTypeData&) override;
  bool HasDamageImmune(const DamageTypeData& hit) override;
  bool IsImmuneState(ResistanceStateType state) override;

 private:
  const BehaviourFlagCarrierData::Reader& Call() const { return *data_->behaviourFlagCarrier_Call(); }
  // A wanted value of 0 in the record matches every type.
  static bool Fits(int wanted, int type) { return wanted == 0 || wanted == type; }

  void SetupParams() override { type_ = Call().behaviourFlagCarrier_Type(); }
  void Begin() override {
    if (!Happens(Call().behaviourFlagCarrier_Rate())) return Finish();  // lets go of another's hold, if any
    SetupArtEffect(Call().behaviourFlagCarrier_ArtEffect());
    hasTakenHold_ = true;
    Hold(true);
  }
  bool IsBuffEnd() const override { return HasLasted(GetBuffLifeTime()); }
  // A deadly state strikes here, not in Begin, so it needs a frame to run after the chance roll
  // has passed.
  void Frame() override {
    if (type_ == behaviourFlagCarrier_Type_Dead) Kill();
  }
  void TakeBack() override { Hold(false); }

  // Called with true from Begin and with false from TakeBack. Whatever a state sets for true must
  // be undone for false in the same place.
  void Hold(bool isOn);
  void HoldControl(Avatar& avatar, bool isOn);
  void HoldMovement(Avatar& avatar, bool isOn);
  void Limit(BattleActionLimitType action, bool isOn);
  void Kill();
  void ShowImmunity(std::string_view effect);

  // Empty until SetupParams has run. An empty value equals none of the types, so the queries
  // answer 0 or false until then.
  std::optional<BehaviourFlagType> type_;
  // Set once the chance roll has passed, so that a buff whose roll failed never gives immunity to
  // damage.
  bool hasTakenHold_ = false;
  int showTime_ = 0;  // when it last showed an immunity
};

// ----- What begins and ends with it -----

void StateBuff::Hold(bool isOn) {
  // The three limits below belong to the battle and not to the owner, so they are set before the
  // check that the owner is an avatar.
  Avatar* avatar = OwnerAvatar();
  if (type_ == behaviourFlagCarrier_Type_NoDodge) Limit(BattleActionLimitType::LIMIT_DODGE, isOn);
  if (type_ == behaviourFlagCarrier_Type_NoFire) Limit(BattleActionLimitType::LIMIT_FIRE, isOn);
  if (type_ == behaviourFlagCarrier_Type_NoSpell) Limit(BattleActionLimitType::LIMIT_SPELL, isOn);
  if (!avatar) return;
  if (type_ == behaviourFlagCarrier_Type_NoFocus) avatar->SetCanNotBeFocus(isOn);
  if (type_ == behaviourFlagCarrier_Type_NoMove) HoldMovement(*avatar, isOn);
  if (type_ == behaviourFlagCarrier_Type_Control || type_ == behaviourFlagCarrier_Type_Frozen)
    HoldControl(*avatar, isOn);
}

void StateBuff::HoldControl(Avatar& avatar, bool isOn) {
  // Must come before inControl is set, because it tells a first hold from a further one. A second
  // control state on the same avatar doesn't interrupt it again.
  if (isOn && !avatar.inControl) {
    if (avatar.spellMgr) avatar.spellMgr->CancelSpells();
    if (avatar.weaponMgr) avatar.weaponMgr->ReleaseTrigger();
    avatar.Stay();
    avatar.body.PlayAnimation("stand");
  }
  avatar.inControl.Set(isOn);
  if (isOn && type_ == behaviourFlagCarrier_Type_Frozen) battle_.Show(AnimationSpeed{avatar.entityId, 0});
  // Read after the release: if inControl still holds for another reason, the animation keeps its
  // present speed.
  if (!isOn && !avatar.inControl) battle_.Show(AnimationSpeed{avatar.entityId, 1});
}

void StateBuff::HoldMovement(Avatar& avatar, bool isOn) {
  avatar.attrMgr->lockMoveSpeed.Set(isOn);
  Hero* hero = avatar.AsHero();
  if (hero && hero->playerCtrlRenderer) {
    // The player's own move state is stopped apart from the speed lock, as it belongs to the
    // renderer's controller. It resumes only if lockMoveSpeed reads false after the change above.
    if (isOn) hero->playerCtrlRenderer->ForceEndMoveState();
    if (!avatar.attrMgr->lockMoveSpeed) hero->playerCtrlRenderer->ResumeMoveState();
  }
  Limit(BattleActionLimitType::LIMIT_MOVE, isOn);
}

// For all players, whoever carries the state.
void StateBuff::Limit(BattleActionLimitType action, bool isOn) {
  // The message below carries no values, so the limit has to be changed before it is shown.
  battle_.battleLimitTypes[Number(action)].Set(isOn);
  battle_.Show(BattleViewMsg::BattleActionLimit());
}

void StateBuff::Kill() {
  if (Avatar* avatar = OwnerAvatar()) {
    avatar->healthMgr->ClearHp();
    avatar->deadType = 1;
    // An avatar that has already entered death doesn't run its death logic a second time. Health
    // is cleared and deadType set beforehand, so that logic finds both in place.
    if (avatar->enterDeadTime() < 1) avatar->RunDeadLogic();
  }
  // Ends the buff even when the owner is no avatar; otherwise Frame would come back here each
  // time.
  Finish();
}

// ----- What it answers -----

// More damage by the target's health, up to a share of the attack.
std::int64_t StateBuff::ConvertDmg(std::int64_t, IEntity& target, const BuffFilterDmgTypeData&) {
  // Both types use the same kind of record, so the fields named for MaxHp below also hold the
  // settings of LoseHp.
  const MaxHpData* call = nullptr;
  if (type_ == behaviourFlagCarrier_Type_MaxHp) call = Call().behaviourFlagCarrier_MaxHp_Call();
  if (type_ == behaviourFlagCarrier_Type_LoseHp) call = Call().behaviourFlagCarrier_LoseHp_Call();
  // The caster comes from logic_, so once the check below has passed, logic_ can be used without
  // another test.
  const Avatar* caster = logic_ ? logic_->GetOwner() : nullptr;
  const Avatar* avatar = target.AsAvatar();
  if (!call || !caster || !avatar) return 0;
  std::int64_t attack = caster->attrMgr->GetAttrValue(AttrType::AT_ATK_MAX);
  if (call->behaviourFlagCarrier_Type_MaxHp_CountWeapon == 1) attack = logic_->GetWeaponAtkValue(attack);
  std::int64_t health = avatar->attrMgr->GetAttrValue(AttrType::AT_HP);
  // For LoseHp the base is the health already lost: 10000 at most and 4000 left gives 6000.
  if (type_ == behaviourFlagCarrier_Type_LoseHp) health -= avatar->healthMgr->curAvatarHp();
  // Both sides are in thousandths. With attack 500 and limit 2000 the cap is 1000; health 30000 at
  // rate 50 gives 1500, so the result is 1000.
  return std::min(attack * call->behaviourFlagCarrier_Type_MaxHp_AtkLimit / 1000,
                  health * call->behaviourFlagCarrier_Type_MaxHp_Rate / 1000);
}

// Immune to kinds of damage, or else to elements; 0 stands for all. It lasts until the ended buff leaves.
bool StateBuff::HasDamageImmune(const DamageTypeData& hit) {
  if (type_ != behaviourFlagCarrier_Type_Invincible || !hasTakenHold_) return false;
  const IntList elements(Call().behaviourFlagCarrier_Param());
  const PairList kinds(Call().behaviourFlagCarrier_ParamExtra());
  const bool isAnyElement = elements.empty() || elements.Contains(0);
  // Elements count only if no kinds are listed. Once there are kinds, the loop below alone
  // decides.
  bool isImmune = kinds.empty() && (isAnyElement || elements.Contains(hit.dmgType));
  for (const auto& [type, subType] : kinds) {
    isImmune = isImmune || (Fits(type, hit.damageType) && Fits(subType, hit.extDamageType));
  }
  if (!isImmune) return false;
  constexpr std::string_view kEffects[] = {
      "Common/Effect/Prefabs/BattleScenes/ImmuneDamage/Effect_ImmuneDamage",
      "Common/Effect/Prefabs/BattleScenes/ImmuneDamage/Effect_ImmuneDamage_1",
      "Common/Effect/Prefabs/BattleScenes/ImmuneDamage/Effect_ImmuneDamage_2",
      "Common/Effect/Prefabs/BattleScenes/ImmuneDamage/Effect_ImmuneDamage_3",
      "Common/Effect/Prefabs/BattleScenes/ImmuneDamage/Effect_ImmuneDamage_4",
      "Common/Effect/Prefabs/BattleScenes/ImmuneDamage/Effect_ImmuneDamage_5",
      "Common/Effect/Prefabs/BattleScenes/ImmuneDamage/Effect_ImmuneDamage_6",
  };
  // An element from 1 to 6 has its own effect if the record names elements without 0. A hit of
  // element 3 then shows the entry at index 3; all other cases show the one at index 0.
  const bool hasOwn = !isAnyElement && hit.dmgType > 0 && hit.dmgType < int(std::size(kEffects));
  ShowImmunity(kEffects[hasOwn ? hit.dmgType : 0]);
  return true;
}

bool StateBuff::IsImmuneState(ResistanceStateType state) {
  if (type_ != behaviourFlagCarrier_Type_Resistance || IsEnd()) return false;
  const Split names(Call().behaviourFlagCarrier_Param(), ',');
  const bool isImmune = std::any_of(names.begin(), names.end(), [state](std::string_view name) {
    const auto immunity = EnumByName<ResistanceStateType>(name);
    return immunity == ResistanceStateType::All || immunity == state;
  });
  if (!isImmune) return false;
  // Other states are resisted without a sign.
  if (state == ResistanceStateType::Control || state == ResistanceStateType::Frozen) {
    ShowImmunity("Common/Effect/Prefabs/BattleScenes/Resistance/Effect_Resistance");
  }
  return true;
}

// Affects the display alone: the callers report immunity even when nothing is shown. After an
// effect at 100, the next can come at 111. The interval is shared by damage and state immunity of
// this buff.
void StateBuff::ShowImmunity(std::string_view effect) {
  constexpr int kInterval = 11;
  if (Now() - showTime_ < kInterval) return;
  owner_->body.PlayEffect({.path = effect, .seconds = 1, .point = EffectPointType::Top});
  showTime_ = Now();
}

// "behaviourTargetModify": its owner fights for the camp of the sender. The camp that it began in comes back with the
// end of the last such buff.
class CampBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  // What ChangeCampTypes needs to put the owner back. The last two stay null unless the owner is a
  // bullet.
  struct Camp {
    CampSet friends;
    EntityType type{};
    Counted<IEntity> owner;  // of a bullet
    Counted<ILogicBase> logic;
  };

  void Begin() override {
    if (!sender_ || !Happens(data_->behaviourTargetModify_Call()->behaviourTargetModify_Rate())) return Finish();
    const CampBuff* other = FindOther();
    // Must be read before the camp changes. If another camp buff is there, the owner's present
    // camp is already a borrowed one, so the saved camp is handed on. When A saved camp X and B
    // comes later, B also keeps X and can restore it after A has gone.
    original_ = other ? other->original_ : ReadCamp();
    owner_->ChangeCampTypes(sender_->GetSameCampTypes(), sender_, logic_, sender_->logicEntityType());
    isOn_ = true;
  }
  void TakeBack() override {
    // A buff that never changed the camp has nothing saved to restore. While another one remains,
    // the owner keeps its present camp.
    if (!isOn_ || FindOther()) return;
    owner_->ChangeCampTypes(original_.friends, original_.owner, original_.logic, original_.type);
  }

  Camp ReadCamp() const {
    Camp camp{owner_->GetSameCampTypes(), owner_->logicEntityType(), nullptr, nullptr};
    if (const auto* bullet = dynamic_cast<const BaseBullet*>(owner_)) {
      camp.owner = bullet->owner();
      camp.logic = bullet->GetCurLogic();
    }
    return camp;
  }
  // The cast relies on CampBuff being the one class behind this kind of behaviour.
  const CampBuff* FindOther() const {
    List<BaseBehaviour*> buffs;
    owner_->buffMgr->GetBuffsByType(BehaviourKind::behaviourTargetModify, buffs);
    const auto found = std::find_if(buffs.begin(), buffs.end(), [this](const auto* buff) { return buff != this; });
    return found == buffs.end() ? nullptr : static_cast<const CampBuff*>(*found);
  }

  bool isOn_ = false;
  Camp original_;
};

// "behaviourTauntTarget": its owner only goes for those that a search found at the start.
class TauntTargetBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  void Begin() override {
    const auto& call = *data_->behaviourTauntTarget_Call();
    Avatar* avatar = OwnerAvatar();
    SetupSearch(call.behaviourTauntTarget_Target());
    // Without an avatar, its warningMgr or a search, the buff stays but taunts nobody.
    if (!avatar || !avatar->warningMgr || !search_) return;
    // The targets are stored under this buff's uid, which TakeBack uses to remove them again. The
    // search isn't repeated later, so newcomers aren't added.
    avatar->warningMgr->SetupTauntTargets(uid(), FindTargets(), call.behaviourTauntTarget_CanCover() == 1);
    avatar->body.PlayAnimation("stand");
    avatar->Stay();
  }
  void TakeBack() override {
    Avatar* avatar = OwnerAvatar();
    if (avatar && avatar->warningMgr) avatar->warningMgr->CleanTauntTargets(uid());
  }
};

// "behaviourFatal": its owner survives a deadly hit with some health, a few times.
class FatalBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

  // Each call on an avatar uses up one rescue, so it mustn't be called merely to ask. A maximum of
  // 8000 with rate 100 and value 50 keeps 8000 * 100 / 1000 + 50 = 850.
  std::int64_t HealthToKeep() override {
    const Avatar* avatar = OwnerAvatar();
    if (!avatar) return 0;
    const auto& call = *data_->behaviourFatal_Call();
    // Worked out before the effects start, so changes they make to the maximum don't alter this
    // result.
    const std::int64_t health = avatar->attrMgr->GetAttrValue(AttrType::AT_HP) * call.behaviourFatal_LifeRate() / 1000 +
                                call.behaviourFatal_LifeValue();
    for (IEntity* target : FindTargets()) {
      Start(call.effects(), *target);
    }
    // With a limit of 2 the second rescue ends the buff, yet still returns its health.
    if (++rescues_ >= call.behaviourFatal_NumInBattle()) Finish();
    return health;
  }

 private:
  void SetupParams() override { SetupSearch(data_->behaviourFatal_Call()->behaviourFatal_Target(), sender_); }

  int rescues_ = 0;
};
}  // namespace

BUFF_KIND(StateBuff)
BUFF_KIND(FatalBuff)
BUFF_KIND(CampBuff)
BUFF_KIND(TauntTargetBuff)
