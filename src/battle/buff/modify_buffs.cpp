#include <algorithm>

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_bullet.h"
#include "battle/data/param_modify.h"
#include "battle/data/unit_data.h"

namespace {
// "behaviourParamModify": changes a number in the documents of what its owner uses, once for each stack.
class ParamModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  const auto& Call() const { return *data_->behaviourParamModify_Call(); }

  void SetupParams() override {
    field_ = FieldPath(Call().behaviourParamModify_Type(), Call().behaviourParamModify_Param());
    if (ParamModifyMgr* documents = owner_->GetParamModifyMgr()) {
      Listen(documents->paramModifyEvent, &ParamModifyBuff::OnUse);
    }
  }
  bool IsBuffEnd() const override {
    return HasLasted(Call().behaviourParamModify_Time()) || BaseBehaviour::IsBuffEnd();
  }

  // Any modification of such documents counts as a use.
  void OnUse(const RecordInfo& document) {
    if (&document == field_.document()) ++uses_;
    const int limit = Call().behaviourParamModify_UseTime();
    if (limit > 0 && uses_ >= limit) Finish();
  }

  void Frame() override {
    if (times_ == 0) Add(stackTimes());
  }
  void OnStackChange() override {
    if (stackTimes() < times_) TakeBack();
    Add(stackTimes() - times_);
  }

  void Add(int times) {
    const auto& call = Call();
    ParamModifyData change{.field = field_,
                           .strKeyword = call.behaviourParamModify_Keyword(),
                           .strSubType = call.behaviourParamModify_WeaponType(),
                           .modifyValue = call.behaviourParamModify_AddValue(),
                           .modifyValueInside = call.behaviourParamModify_AddValueInside(),
                           .modifyRateInside = call.behaviourParamModify_RateInside(),
                           .modifyDamageRateInside = call.behaviourParamModify_DamageRateInside(),
                           .modifyLimit = call.behaviourParamModify_LowerLimit(),
                           .modifyRate = call.behaviourParamModify_Rate(),
                           .modifyDRate = call.behaviourParamModify_DamageRate(),
                           .modifyRateDivision = call.behaviourParamModify_DivisionRate()};
    change.Multiply(times);
    times_ += times;
    if (change.IsEmpty()) return;
    added_.push_back(change);
    if (ParamModifyMgr* documents = owner_->GetParamModifyMgr()) documents->AddModifyData(change);
  }
  void TakeBack() override {
    times_ = 0;
    ParamModifyMgr* documents = owner_->GetParamModifyMgr();
    for (const ParamModifyData& change : std::exchange(added_, {})) {
      if (documents) documents->RemoveModifyData(change);
    }
  }

  FieldPath field_;
  int times_ = 0;  // stacks that are in effect
  int uses_ = 0;
  List<ParamModifyData> added_;
};

// "behaviourPartModify": adds, replaces or removes effects, buffs, hits or paths in the documents of what its owner
// uses.
class ParamUnitModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  const auto& Call() const { return *data_->behaviourPartModify_Call(); }

  void Begin() override {
    const auto& call = Call();
    change_ = new ParamModifyUnitData;
    change_->modifyType = call.behaviourPartModify_Type();
    change_->useTime = change_->totalUseTime = call.behaviourPartModify_UseTimes();
    change_->field = FieldPath(call.behaviourPartModify_Parent(), call.behaviourPartModify_Param());
    change_->strKeyword = call.behaviourPartModify_Keyword();
    change_->strSubkeyword = call.behaviourPartModify_SubKeyword();
    change_->strSubType = call.behaviourPartModify_WeaponType();
    change_->modifyObj = ReadContent();
    change_->srcObj = data_;
    Send();
  }
  void TakeBack() override {
    change_->isWithdrawn = true;
    Send();
  }
  void Send() const {
    if (ParamModifyMgr* documents = owner_->GetParamModifyMgr()) documents->AddModifyUnitData(change_);
  }

  ParamModifyUnitData::Content ReadContent() const {
    const auto& call = Call();
    const auto single = [&](const RecordInfo& info) -> ParamModifyUnitData::Content {
      const auto held = battle_.unitData->GetHeld(call.behaviourPartModify_Content(), info);
      if (held.empty()) return {};
      return ParamModifyUnitData::Single{held.front()};
    };
    const auto list = [&](const RecordInfo& info) {
      return battle_.unitData->GetHeld(call.behaviourPartModify_Content_Array(), info);
    };
    switch (call.behaviourPartModify_Content_Type()) {
      case PartContent::path:
        return call.behaviourPartModify_Content_Path();
      case PartContent::behaviour:
        return single(BehaviourData::kInfo);
      case PartContent::behaviour_array:
        return list(BehaviourData::kInfo);
      case PartContent::effect:
        return single(EffectUnitData::kInfo);
      case PartContent::effect_array:
        return list(EffectUnitData::kInfo);
      case PartContent::bullet_collision_array:
        return list(BUEffectCollisionData::kInfo);
      default:
        return {};
    }
  }

  Counted<ParamModifyUnitData> change_;
};

// "behaviourMoverModify": the bullet that it sits on flies by other movers.
class MoverModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  void Begin() override {
    const auto& call = *data_->behaviourMoverModify_Call();
    bullet_ = dynamic_cast<BaseBullet*>(owner_);
    if (!bullet_) return Finish();
    battle_.unitData->ForEach(call.movers(), [this](const MoverUnitData& record) {
      auto mover = MakeMover(record, *bullet_);
      added_.push_back(mover.get());
      bullet_->ChangeMover(std::move(mover));
    });
  }
  void TakeBack() override {
    for (const BaseMover* mover : added_) bullet_->RemoveMover(*mover);
  }

  BaseBullet* bullet_ = nullptr;
  List<const BaseMover*> added_;
};
}  // namespace

BUFF_KIND(ParamModifyBuff)
BUFF_KIND(ParamUnitModifyBuff)
BUFF_KIND(MoverModifyBuff)
