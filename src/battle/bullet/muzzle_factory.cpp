#include "base/log.h"
#include "battle/battle.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/logic_base.h"

// Each stands at the end of muzzle_kinds.cpp.
BaseMuzzle* MakeChantMuzzle(Battle&, ILogicBase*);
BaseMuzzle* MakeChargeMuzzle(Battle&, ILogicBase*);
BaseMuzzle* MakeLeadMuzzle(Battle&, ILogicBase*);
BaseMuzzle* MakeChargeMultiMuzzle(Battle&, ILogicBase*);
BaseMuzzle* MakeLaserMuzzle(Battle&, ILogicBase*);

namespace {
BaseMuzzle* MakeKind(Battle& battle, ILogicBase* logic, MuzzleKind kind) {
  switch (kind) {
    case MuzzleKind::abilityShotMode_Mode_Chant:
      return MakeChantMuzzle(battle, logic);
    case MuzzleKind::abilityShotMode_Mode_Charge:
      return MakeChargeMuzzle(battle, logic);
    case MuzzleKind::abilityShotMode_Mode_Lead:
      return MakeLeadMuzzle(battle, logic);
    case MuzzleKind::abilityShotyMode_Mode_Charge_Multi:
      return MakeChargeMultiMuzzle(battle, logic);
    case MuzzleKind::abilityShotyMode_Mode_Laser:
      return MakeLaserMuzzle(battle, logic);
    case MuzzleKind::None:
    case MuzzleKind::abilityShotyMode_Mode_Shot:
      break;
  }
  return new BaseMuzzle(battle, logic);
}
}  // namespace

Counted<BaseMuzzle> MakeMuzzle(Battle& battle, ILogicBase* logic, IEntity& owner, const AbilityData& record,
                               bool hasCallBack) {
  if (!record.abilityShotPoint || !record.abilityShotDirection) {
    Log::Error("ability \"{0}\" doesn't say from where and which way it fires", record.abilityName);
    return nullptr;
  }
  const MuzzleKind kind = record.abilityShotMode ? record.abilityShotMode->kind : MuzzleKind::None;
  Counted<BaseMuzzle> muzzle = battle.Keep(MakeKind(battle, logic, kind));
  muzzle->Init(owner, record, hasCallBack);
  return muzzle;
}
