#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/hero.h"

namespace {
// "behaviourMoveListener": the owner moves, or stands. Its effects start once the state has lasted long enough, in some
// kinds again after each period, and end with it.
class MoveListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourMoveListener_Call(); }

  void Frame() override {
    const auto& call = Call();
    const Avatar* avatar = OwnerAvatar();
    if (!avatar) return;
    if (avatar->inMoveState() != call.behaviourMoveListener_Type()) {
      return LeaveState(call.behaviourMoveListener_MoveClear() == 0);
    }
    if (stateTime_ < 1) stateTime_ = Now();
    if (Now() - stateTime_ < call.behaviourMoveListener_Time()) return;
    const bool repeats = call.behaviourMoveListener_TriggerType_Enhance();
    if (isOn_ && !(repeats && IsTime(call.behaviourMoveListener_Interal_Time()))) return;
    Start(call.effects(), *owner_, nullptr, &effectUids_);
    isOn_ = true;
    Stamp();
  }

  void TakeBack() override { LeaveState(true); }

  void LeaveState(bool endsEffects) {
    if (endsEffects) owner_->effectMgr->RemoveEffectByUids(effectUids_);
    effectUids_.clear();
    isOn_ = false;
    stateTime_ = 0;
  }

  int stateTime_ = 0;  // frame in which the state began, 0 for none
  bool isOn_ = false;
  List<int> effectUids_;
};

// "behaviourRoomListener": a room is entered or left, whoever's it is.
class RoomStateListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourRoomListener_Call(); }

  void SetupParams() override {
    const bool isInto = Call().behaviourRoomListener_Type_Into();
    SetupSearch(Call().behaviourRoomListener_Target());
    subscriptions_.push_back(battle_.bus.Listen(isInto ? MessageId::kEnterRoom : MessageId::kLeaveRoom, this,
                                                &RoomStateListenerBuff::OnRoomStateMsg));
  }

  void OnRoomStateMsg(const RoomFlowMsg&) {
    const auto& call = Call();
    for (IEntity* target : FindTargets()) {
      Start(call.effects(), *target);
    }
  }
};

// "behaviourDodgeListener": the owner's dodge starts or ends.
class DodgeListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourDodgeListener_Call(); }

  void SetupParams() override {
    SetupSearch(Call().behaviourDodgeListener_Target());
    if (Avatar* avatar = OwnerAvatar()) Listen(avatar->dodgeStateEvent, &DodgeListenerBuff::OnDodgeStateChangeEvent);
  }

  void OnDodgeStateChangeEvent(Avatar&, int state) {
    const auto& call = Call();
    const DodgeMoment moment = state == 0 ? DodgeMoment::Start : DodgeMoment::End;
    if (call.behaviourDodgeListener_Type() != moment || !IsTime(call.behaviourDodgeListener_TriggerInterval())) return;
    for (IEntity* target : FindTargets()) {
      Start(call.effects(), *target);
    }
    Stamp();
  }
};

// "behaviourIntervalListener": time passes.
class IntervalListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourIntervalListener_Call(); }

  void Begin() override {
    if (Call().behaviourIntervalListener_FirstInterval() != 1) Stamp();
  }

  void Frame() override {
    const auto& call = Call();
    if (!IsTime(call.behaviourIntervalListener_TriggerInterval())) return;
    Start(call.effects(), *owner_);
    Stamp();
  }
};

// "behaviourDodgeTimesListener": gives buffs while the owner's dodges, those left or those it can have, compare well
// with a number. They stay when it ends.
class DodgeTimesListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourDodgeTimesListener_Call(); }

  void SetupParams() override {
    SetupSearch(Call().behaviourDodgeTimesListener_Target());
    const DodgeTimesRule rule = Call().behaviourDodgeTimesListener_Type();
    Hero* hero = OwnerHero();
    if (hero && rule == DodgeTimesRule::Current) {
      lastTimes_ = hero->GetDodgeTimes();
      Judge(lastTimes_);
      Listen(hero->dodgeChargeEvent, &DodgeTimesListenerBuff::OnDodgeTimeEvent);
    }
    if (rule != DodgeTimesRule::Upper) return;
    if (hero) Judge(hero->GetDodgeChargeMaxTimes());
    Listen(&DodgeTimesListenerBuff::OnDodgeMaxTimesMsg);
  }

  void OnDodgeMaxTimesMsg(const DodgeMaxTimesChangeMsg& message) {
    if (message.entity == owner_) Judge(message.maxTimes);
  }
  void OnDodgeTimeEvent(Avatar&, int times, int, int, int, bool) {
    if (times != lastTimes_) Judge(times);
    lastTimes_ = times;
  }

  void Judge(int times) {
    const auto& call = Call();
    grants_.TakeBack();
    if (!Compares(times, call.behaviourDodgeTimesListener_NumberType(), call.behaviourDodgeTimesListener_Number()))
      return;
    for (IEntity* target : FindTargets()) {
      Start(call.effects(), *target);
      grants_.Give(*target, owner_, logic_, call.buffs());
    }
  }

  int lastTimes_ = 0;
  Grants grants_;
};
}  // namespace

BUFF_KIND(MoveListenerBuff)
BUFF_KIND(RoomStateListenerBuff)
BUFF_KIND(DodgeListenerBuff)
BUFF_KIND(IntervalListenerBuff)
BUFF_KIND(DodgeTimesListenerBuff)
