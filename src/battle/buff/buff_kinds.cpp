/*
 * Makes a buff from its kind, and tells which class of immunity may refuse one. A table pairs the
 * kinds with the Make functions that BUFF_KIND defines beside the classes, so no class but the
 * base needs to be known here. MakeBuff looks a kind up in it and falls back to BaseBehaviour;
 * what it returns is still blank and needs InitWithData. GetFunctionStr stands apart from this: it
 * reads a record alone, so it can be asked before a buff is made.
 */
#include "battle/buff/buff_kinds.h"

#include <algorithm>

// Each stands at the end of the file that defines the kind.
std::unique_ptr<BaseBehaviour> MakeAttrBuff(Battle&);
// Declared by hand, since this file doesn't see the classes. The name must be Make plus the class
// name, just as BUFF_KIND joins it; a wrong one compiles here and fails when the program is
// linked.
std::unique_ptr<BaseBehaviour> MakeDeadListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeStateBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeBulletNumberBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeMoveListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeAuraBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeRangeEnemyListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeDistanceListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeSpecificBuffDmgBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeHitListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeEotBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeParamModifyBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeSwitchWeaponListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeSpellListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeRoomStateListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeHitCountListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeReloadBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeCastSpellBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeBulletDamageBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeDodgeListenerBuff(Battle&);
// For behaviourDodgeModify. The example at the top of base_behaviour.h is written with this class.
std::unique_ptr<BaseBehaviour> MakeDodgeAttrModifyBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeMultipleCastBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeBeHitListenerBuff(Battle&);
// For behaviourPartModify, not to be mixed up with MakeParamModifyBuff, which serves
// behaviourParamModify.
std::unique_ptr<BaseBehaviour> MakeParamUnitModifyBuff(Battle&);
// For behaviourSpellModify. Kind and class are named differently here, so look for the pair in the
// table.
std::unique_ptr<BaseBehaviour> MakeSpellChargeBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeFatalBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeStackTimesBuff(Battle&);
// For behaviourMirage.
std::unique_ptr<BaseBehaviour> MakeTrailShowBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeIntervalListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeCastShieldBuff(Battle&);
// For behaviourHpListener. The class stands in attribute_listeners.cpp, as do those for
// behaviourAttr, behaviourStandardListener and behaviourAttrChange.
std::unique_ptr<BaseBehaviour> MakeHpPercentBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeOnAttrListenerBuff(Battle&);
// For behaviourTargetModify.
std::unique_ptr<BaseBehaviour> MakeCampBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeMoverModifyBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeTransListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeBuffDisappearBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeTransferEnergyModifyBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeElementEnergyModifyBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeElementEffectListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeDodgeTimesListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeShieldRecoverBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeAttributeExchangeBuff(Battle&);
// For behaviourStandardListener, while behaviourStandardNum goes to MakeStandardNumBuff.
std::unique_ptr<BaseBehaviour> MakeAttrStandardListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeAttrChangeBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeAccumulateBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeTauntTargetBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeMagazineNumBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeBulletAtrModifyBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeWeaponElementBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeAutoReloadBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeSpellCDListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeShieldHpBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeDamageAddBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeAdditionDamageBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeShotListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeHitInvincibleExtendBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeReloadNumListenerBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeDecDmgBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeDodgeInvincibleExtendBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeBreakShieldBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeStandardNumBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeOutlineLightBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeAngleBundleBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeMoveDirectionBuff(Battle&);
std::unique_ptr<BaseBehaviour> MakeColorBlinkBuff(Battle&);

namespace {
// One row of the table. A plain function pointer is enough, as a Make function carries no state,
// and it lets the table be constexpr.
struct BuffDef {
  // Belongs in one row alone: the search stops at the first match, so a second row for it would
  // never be used.
  BehaviourKind kind;
  std::unique_ptr<BaseBehaviour> (*make)(Battle&);
};

// A new kind needs its class with BUFF_KIND, a declaration above and a row here. Without the row
// nothing complains: MakeBuff() hands out the plain base, and the hooks of the class never run.
// The rows may stand in any order.
constexpr BuffDef kBuffs[] = {
    {BehaviourKind::behaviourAttributeModify, MakeAttrBuff},
    {BehaviourKind::behaviourDeadListener, MakeDeadListenerBuff},
    {BehaviourKind::behaviourFlagCarrier, MakeStateBuff},
    {BehaviourKind::behaviourBulletShotNumberListener, MakeBulletNumberBuff},
    {BehaviourKind::behaviourMoveListener, MakeMoveListenerBuff},
    {BehaviourKind::behaviourAura, MakeAuraBuff},
    {BehaviourKind::behaviourRangeEnemyListener, MakeRangeEnemyListenerBuff},
    {BehaviourKind::behaviourDistanceListener, MakeDistanceListenerBuff},
    {BehaviourKind::behaviourSpecificBuffDamage, MakeSpecificBuffDmgBuff},
    {BehaviourKind::behaviourHitListener, MakeHitListenerBuff},
    {BehaviourKind::behaviourEotBuff, MakeEotBuff},
    {BehaviourKind::behaviourParamModify, MakeParamModifyBuff},
    {BehaviourKind::behaviourSwitchWeaponListener, MakeSwitchWeaponListenerBuff},
    {BehaviourKind::behaviourSpellListener, MakeSpellListenerBuff},
    {BehaviourKind::behaviourRoomListener, MakeRoomStateListenerBuff},
    {BehaviourKind::behaviourHitCountNumberListener, MakeHitCountListenerBuff},
    {BehaviourKind::behaviourReloadListener, MakeReloadBuff},
    {BehaviourKind::behaviourCastSpell, MakeCastSpellBuff},
    {BehaviourKind::behaviourBulletDamage, MakeBulletDamageBuff},
    {BehaviourKind::behaviourDodgeListener, MakeDodgeListenerBuff},
    {BehaviourKind::behaviourDodgeModify, MakeDodgeAttrModifyBuff},
    {BehaviourKind::behaviourMultipleCast, MakeMultipleCastBuff},
    {BehaviourKind::behaviourBeHitListener, MakeBeHitListenerBuff},
    {BehaviourKind::behaviourPartModify, MakeParamUnitModifyBuff},
    {BehaviourKind::behaviourSpellModify, MakeSpellChargeBuff},
    {BehaviourKind::behaviourFatal, MakeFatalBuff},
    {BehaviourKind::behaviourBuffNum, MakeStackTimesBuff},
    {BehaviourKind::behaviourMirage, MakeTrailShowBuff},
    {BehaviourKind::behaviourIntervalListener, MakeIntervalListenerBuff},
    {BehaviourKind::behaviourShield, MakeCastShieldBuff},
    {BehaviourKind::behaviourHpListener, MakeHpPercentBuff},
    {BehaviourKind::behaviourAttr, MakeOnAttrListenerBuff},
    {BehaviourKind::behaviourTargetModify, MakeCampBuff},
    {BehaviourKind::behaviourMoverModify, MakeMoverModifyBuff},
    {BehaviourKind::behaviourTransListener, MakeTransListenerBuff},
    {BehaviourKind::behaviourBuffDisappear, MakeBuffDisappearBuff},
    {BehaviourKind::behaviourTransferEnergyModify, MakeTransferEnergyModifyBuff},
    {BehaviourKind::behaviourElementEnergyModify, MakeElementEnergyModifyBuff},
    {BehaviourKind::behaviourElementListener, MakeElementEffectListenerBuff},
    {BehaviourKind::behaviourDodgeTimesListener, MakeDodgeTimesListenerBuff},
    {BehaviourKind::behaviourShieldRecover, MakeShieldRecoverBuff},
    {BehaviourKind::behaviourAttributeExchange, MakeAttributeExchangeBuff},
    {BehaviourKind::behaviourStandardListener, MakeAttrStandardListenerBuff},
    {BehaviourKind::behaviourAttrChange, MakeAttrChangeBuff},
    {BehaviourKind::behaviourBuffAccumulate, MakeAccumulateBuff},
    {BehaviourKind::behaviourTauntTarget, MakeTauntTargetBuff},
    {BehaviourKind::behaviourMagazineBulletNumberListener, MakeMagazineNumBuff},
    {BehaviourKind::behaviourBulletExtraAttr, MakeBulletAtrModifyBuff},
    {BehaviourKind::behaviourWeaponElement, MakeWeaponElementBuff},
    {BehaviourKind::behaviourAutoReload, MakeAutoReloadBuff},
    {BehaviourKind::behaviourSpellCoolDownListener, MakeSpellCDListenerBuff},
    {BehaviourKind::behaviourShieldHp, MakeShieldHpBuff},
    {BehaviourKind::behaviourDmgAdd, MakeDamageAddBuff},
    {BehaviourKind::behaviourAdditionDamage, MakeAdditionDamageBuff},
    {BehaviourKind::behaviourShotListener, MakeShotListenerBuff},
    {BehaviourKind::behaviourHitInvincibleExtend, MakeHitInvincibleExtendBuff},
    {BehaviourKind::behaviourReloadNumListener, MakeReloadNumListenerBuff},
    {BehaviourKind::behaviourDecDmg, MakeDecDmgBuff},
    {BehaviourKind::behaviourDodgeInvincibleExtend, MakeDodgeInvincibleExtendBuff},
    {BehaviourKind::behaviourBreakShield, MakeBreakShieldBuff},
    {BehaviourKind::behaviourStandardNum, MakeStandardNumBuff},
    {BehaviourKind::behaviourOutlineLight, MakeOutlineLightBuff},
    {BehaviourKind::behaviourAngleBundle, MakeAngleBundleBuff},
    {BehaviourKind::behaviourMoveDirection, MakeMoveDirectionBuff},
    {BehaviourKind::behaviourColorBlink, MakeColorBlinkBuff},
};
}  // namespace

// For behaviourHpListener the row leads to MakeHpPercentBuff and so to an HpPercentBuff. The
// result has its uid but no owner or record yet; kind() and GetName(), for instance, read data_,
// which is empty until InitWithData() has run.
std::unique_ptr<BaseBehaviour> MakeBuff(Battle& battle, BehaviourKind kind) {
  // Compares the kinds instead of using them as an index, so new values in the enum don't shift
  // the rows.
  const auto found =
      std::find_if(std::begin(kBuffs), std::end(kBuffs), [&](const BuffDef& def) { return def.kind == kind; });
  // The end must be ruled out before found is followed. BaseBehaviour can be used as it is, since
  // its Begin() and Frame() do nothing and IsBuffEnd() ends it by behaviourStackLifeTime.
  return found == std::end(kBuffs) ? std::make_unique<BaseBehaviour>(battle) : found->make(battle);
}

// Empty means that no class of immunity applies. The flag part is asked first and settles the
// matter alone; the attribute part counts just for a record without it.
std::optional<ResistanceStateType> GetFunctionStr(const BehaviourData& record) {
  if (const auto* state = record.behaviourFlagCarrier_Call) {
    if (state->behaviourFlagCarrier_Type == BehaviourFlagType::behaviourFlagCarrier_Type_Control)
      return ResistanceStateType::Control;
    if (state->behaviourFlagCarrier_Type == BehaviourFlagType::behaviourFlagCarrier_Type_Frozen)
      return ResistanceStateType::Frozen;
    // Other flags belong to no class here. Returning at this point keeps the attribute part from
    // being asked.
    return {};
  }
  // Either pointer may be null, so each is tested before it is followed; a record without an entry
  // ends as no slowdown.
  const auto* change = record.behaviourAttributeModify_Call;
  const auto* entry = change ? change->behaviourAttributeModify_Type : nullptr;
  // One negative number is enough: an added value of -50 with an added rate of 200 is still a
  // slowdown, as the two aren't weighed against each other. Cuts in attributes other than AT_SPEED
  // don't count.
  const bool isSlower =
      entry && entry->behaviourAttributeModify_Type_AtrType == AttrType::AT_SPEED &&
      (entry->behaviourAttributeModify_Type_AddValue < 0 || entry->behaviourAttributeModify_Type_AddRate < 0);
  // The value is wrapped by hand, since a bare enum value and std::nullopt have no common type for
  // the conditional operator.
  return isSlower ? std::optional(ResistanceStateType::SlowDown) : std::nullopt;
}
