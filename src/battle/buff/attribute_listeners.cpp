/*
 * Buffs that answer to the health, mana or an attribute of their owner. The shared base class
 * listens to the manager that holds the watched thing, then has it report once at the start, so
 * that the first judgement takes the same path as later ones. From a report each kind works out a
 * verdict, such as a threshold met, a size or a gain, and starts effects or gives buffs by it.
 * Where a Grants is kept as a field, it remembers what was given, so that a later report can take
 * it back.
 */
#include <cstdlib>

#include "base/integer.h"
#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"

namespace {
// Follows the health, mana or an attribute of its owner, and judges it once at its start. What it does may change the
// very same thing again; that is not judged anew.
class AttributeListener : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 protected:
  virtual AttrType Watched() const = 0;
  // The rate is in per mille of the maximum: 300 of 1200 HP is 250.
  virtual void OnPoolChange(std::int64_t rate, std::int64_t current, std::int64_t maximum) = 0;  // health or mana
  virtual void OnAttrChange(std::int64_t /*addedValue*/, std::int64_t /*addedRate*/) {}

  // Needs data_ for Watched(), which InitWithData fills beforehand. An owner that is no avatar, or
  // has no magicMgr where mana is watched, leaves nothing to listen to.
  void SetupParams() override {
    Avatar* avatar = OwnerAvatar();
    if (!avatar) return;
    if (Watched() == AttrType::AT_HP) {
      Listen(avatar->healthMgr->hpChangeEvent, &AttributeListener::OnPoolEvent);
    } else if (Watched() != AttrType::AT_MAGIC) {
      Listen(avatar->attrMgr->attrChangedEvent, &AttributeListener::OnAttrEvent);
    } else if (avatar->magicMgr) {
      Listen(avatar->magicMgr->magicChangeEvent, &AttributeListener::OnPoolEvent);
    }
  }
  void Begin() final {
    TellValue();
    OnValueTold();
  }
  virtual void OnValueTold() {}  // what the owner has at the start

 private:
  // Passes a change of zero to the manager, so the first report comes by the same event as later
  // ones. A dead owner is left alone.
  void TellValue() {
    Avatar* avatar = OwnerAvatar();
    if (!avatar || avatar->IsDead()) return;
    if (Watched() == AttrType::AT_HP) {
      avatar->healthMgr->UpdateHp(0, true);
    } else if (Watched() != AttrType::AT_MAGIC) {
      avatar->attrMgr->SetupTmpAttrData(Watched(), 0, 0);
    } else if (avatar->magicMgr) {
      avatar->magicMgr->UpdateMagicValue(0);
    }
  }
  void OnPoolEvent(std::int64_t rate, std::int64_t current, std::int64_t maximum) {
    Answer([&] { OnPoolChange(rate, current, maximum); });
  }
  void OnAttrEvent(AttrType type, std::int64_t value, std::int64_t rate) {
    if (type == Watched()) Answer([&] { OnAttrChange(value, rate); });
  }
};

// "behaviourStandardListener": keeps effects and buffs on others while something of its owner is above or below a
// threshold. They begin anew with each change, and stay when this buff ends.
class AttrStandardListenerBuff final : public AttributeListener {
 public:
  using AttributeListener::AttributeListener;

 private:
  const BehaviourStandardListenerData::Reader& Call() const { return *data_->behaviourStandardListener_Call(); }
  AttrType Watched() const override { return AttrType(Call().behaviourStandardListener_Attr()); }

  void OnPoolChange(std::int64_t rate, std::int64_t current, std::int64_t maximum) override {
    Judge(Call().behaviourStandardListener_Immediate() != 0 ? current : maximum, rate);
  }
  // The arguments tell one change, but a threshold needs the whole, so that is read from attrMgr.
  // OwnerAvatar() can't be null here: without an avatar SetupParams() listens to nothing.
  void OnAttrChange(std::int64_t, std::int64_t) override {
    const AttrMgr& attrs = *OwnerAvatar()->attrMgr;
    Judge(attrs.GetAttrInValue(Watched()), attrs.GetAttrRate(Watched()));
  }

  // One limit met is enough, and a limit below 1 is left out; with both left out nothing is given.
  // With type 0 and a value limit of 500, 499 passes and 500 doesn't; with another type it is the
  // reverse.
  void Judge(std::int64_t value, std::int64_t rate) {
    const int valueLimit = Call().behaviourStandardListener_Value(),
              rateLimit = Call().behaviourStandardListener_Rate();
    const bool isBelow = Call().behaviourStandardListener_Type() == 0;
    // Stands before the test, so that earlier grants also go when the threshold is no longer met,
    // and aren't doubled when it still is.
    grants_.TakeBack();
    if ((valueLimit <= 0 || (value < valueLimit) != isBelow) && (rateLimit < 1 || (rate < rateLimit) != isBelow))
      return;
    StartEffects();
    GiveBuffs();
  }
  void StartEffects() {
    const auto& call = Call();
    const TargetSearch search = MakeSearch(call.behaviourStandardListener_EffectTarget());
    if (!search || !IsTime(call.behaviourStandardListener_EffectInterval())) return;
    for (IEntity* target : FindTargets(search)) {
      grants_.Start(*target, owner_, logic_, call.effects());
    }
    Stamp();
  }
  void GiveBuffs() {
    const auto& call = Call();
    for (IEntity* target : FindTargets(MakeSearch(call.behaviourStandardListener_BuffTarget()))) {
      grants_.Give(*target, owner_, logic_, call.buffs());
    }
  }

  Grants grants_;
};

// "behaviourAttr": its owner has buffs by the size of something, one for each so many points.
class OnAttrListenerBuff final : public AttributeListener {
 public:
  using AttributeListener::AttributeListener;

 private:
  const BehaviourAttrData::Reader& Call() const { return *data_->behaviourAttr_Call(); }
  AttrType Watched() const override { return AttrType(Call().behaviourAttr_Attr()); }

  // Lose turns both numbers round: at 300 of 1000 HP the value is 700 and the rate 1000 - 300 =
  // 700. Max passes no rate, so CountRate adds nothing.
  void OnPoolChange(std::int64_t rate, std::int64_t current, std::int64_t maximum) override {
    const AttributeShare share = Call().behaviourAttr_Type();
    if (share == AttributeShare::Max) return GiveBy(maximum, 0);
    if (share == AttributeShare::Lose) return GiveBy(maximum - current, 1000 - rate);
    GiveBy(current, rate);
  }
  void OnAttrChange(std::int64_t, std::int64_t) override { GiveBy(OwnerAvatar()->attrMgr->GetAttrValue(Watched()), 0); }
  void TakeBack() override { grants_.TakeBack(); }

  // Both counts are rounded down and added up; a unit below 1 counts nothing. A value of 700 at
  // 200 a buff gives 3, a rate of 700 at 250 gives 2 more, so the buffs are given 5 times. The
  // count is the whole and not a difference, hence the earlier ones are taken back first.
  void GiveBy(std::int64_t value, std::int64_t rate) {
    const auto& call = Call();
    const auto count = [](std::int64_t amount, int unit) { return unit >= 1 ? amount / unit : 0; };
    grants_.TakeBack();
    const std::int64_t times =
        count(value, call.behaviourAttr_CountValue()) + count(rate, call.behaviourAttr_CountRate());
    Repeat(times, [&] { grants_.Give(*owner_, owner_, logic_, call.buffs()); });
  }

  Grants grants_;
};

// "behaviourAttrChange": starts effects and gives buffs for each so many points that something of its owner gained, or
// lost.
class AttrChangeBuff final : public AttributeListener {
 public:
  using AttributeListener::AttributeListener;

 private:
  const BehaviourAttrChangeData::Reader& Call() const { return *data_->behaviourAttrChange_Call(); }
  AttrType Watched() const override { return AttrType(Call().behaviourAttrChange_Attr()); }

  // What it gives for all that its owner has at first is no change.
  void OnValueTold() override {
    const Avatar* avatar = OwnerAvatar();
    if (!avatar) return;
    if (Watched() == AttrType::AT_HP) {
      // Overwrites what the first report left, since the buffs given by it may have moved the
      // value.
      lastValue_ = avatar->healthMgr->curAvatarHp();
      lastRate_ = Div(lastValue_ * 1000, avatar->attrMgr->GetAttrValue(AttrType::AT_HP));
    } else if (Watched() == AttrType::AT_MAGIC && avatar->magicMgr) {
      lastValue_ = avatar->magicMgr->GetCurMagicValue();
      lastRate_ = Div(lastValue_ * 1000, avatar->magicMgr->maxMagicValue());
    }
  }

  // Changes within the interval are seen together with the next.
  void OnPoolChange(std::int64_t rate, std::int64_t current, std::int64_t) override {
    // Returns before lastValue_ is touched, so the next change is measured from the last one that
    // counted: 1000 to 900 within the interval, then 850 after it, is a loss of 150. A loss healed
    // in between cancels out.
    if (changeTime_ && Now() - *changeTime_ < Call().behaviourAttrChange_TriggerInterval()) return;
    changeTime_ = Now();
    const std::int64_t change = current - std::exchange(lastValue_, current);
    Fire(CountFirings(change, rate - std::exchange(lastRate_, rate)));
  }
  void OnAttrChange(std::int64_t value, std::int64_t rate) override { Fire(CountFirings(value, rate)); }

  // Type 0 counts losses, another type gains, by the sign of the value alone. Value and rate both
  // count the same change: a first loss of 250 of 1000 HP, at 100 points and 100 per mille, gives
  // 2 + 2 = 4 firings, and 50 stays in each total for later.
  std::int64_t CountFirings(std::int64_t value, std::int64_t rate) {
    const int perValue = Call().behaviourAttrChange_Value(), perRate = Call().behaviourAttrChange_Rate();
    if (Call().behaviourAttrChange_Type() != 0 ? value <= 0 : value >= 0) return 0;
    total_ += std::abs(value);
    totalRate_ += std::abs(rate);
    std::int64_t times = 0;
    if (perValue >= 1 && total_ > perValue) {
      times = total_ / perValue;
      total_ %= perValue;
    }
    if (perRate < 1 || (times == 0 && totalRate_ <= perRate)) return times;
    times += totalRate_ / perRate;
    totalRate_ %= perRate;
    return times;
  }

  void Fire(std::int64_t times) {
    if (times < 1) return;
    StartEffects(times);
    GiveBuffs(times);
  }
  // Firings within the interval aren't made up for later, as CountFirings() has already taken
  // their points from the totals.
  void StartEffects(std::int64_t times) {
    const auto& call = Call();
    const TargetSearch search = MakeSearch(call.behaviourAttrChange_Effect_Target());
    if (!search || !IsTime(call.behaviourAttrChange_EffectInterval())) return;
    for (IEntity* target : FindTargets(search)) {
      Repeat(times, [&] { Start(call.effects(), *target); });
    }
    Stamp();
  }
  void GiveBuffs(std::int64_t times) {
    const auto& call = Call();
    const TargetSearch search = MakeSearch(call.behaviourAttrChange_Buff_Target());
    if (!search) return;
    for (IEntity* target : FindTargets(search)) {
      // A Grants of the moment, not a field: this buff keeps no record by which to take the buffs
      // back.
      Repeat(times, [&] { Grants().Give(*target, owner_, logic_, call.buffs()); });
    }
    Stamp();
  }

  std::optional<int> changeTime_;                // frame of the last change that counted
  std::int64_t lastValue_ = -1, lastRate_ = -1;  // so that all it has at first counts as gained
  std::int64_t total_ = 0, totalRate_ = 0;       // changes that haven't made it fire yet
};

// "behaviourHpListener": its owner's health comes above or below a share.
class HpPercentBuff final : public AttributeListener {
 public:
  using AttributeListener::AttributeListener;

 private:
  const BehaviourHpListenerData::Reader& Call() const { return *data_->behaviourHpListener_Call(); }
  AttrType Watched() const override { return AttrType::AT_HP; }

  // The limit itself is low: at HpRate 300 and type 0, a rate of 300 is in range and 301 isn't.
  void OnPoolChange(std::int64_t rate, std::int64_t, std::int64_t) override {
    const auto& call = Call();
    const int most = call.behaviourHpListener_TriggerTimes();
    // Leaves before isInRange_ is touched, so a crossing within the interval is noticed at the
    // first change after it. TriggerTimes of 0 sets no limit; once a limit is reached, the range
    // isn't followed any more.
    if (!IsTime(call.behaviourHpListener_Interval()) || (most > 0 && firings_ >= most)) return;
    const bool isLow = rate <= call.behaviourHpListener_HpRate();
    const bool wasInRange = std::exchange(isInRange_, isLow == (call.behaviourHpListener_Type() == 0));
    if (!isInRange_) {
      if (call.behaviourHpListener_Clear() == 1) grants_.TakeBack();
    } else if (!wasInRange || call.behaviourHpListener_MultiTrigger() != 0) {
      Fire();
    }
  }
  void Fire() {
    const auto& call = Call();
    Start(call.effects(), *owner_);
    for (IEntity* target : FindTargets(MakeSearch(call.behaviourHpListener_Buff_Target()))) {
      grants_.Give(*target, owner_, logic_, call.buffs());
    }
    Stamp();
    ++firings_;
  }

  bool isInRange_ = false;
  int firings_ = 0;
  Grants grants_;  // that leave with the range, not with this buff
};
}  // namespace

// Outside the unnamed namespace, as the table in buff_kinds.cpp must reach the Make functions,
// while the classes stay private to this file.
BUFF_KIND(OnAttrListenerBuff)
BUFF_KIND(AttrStandardListenerBuff)
BUFF_KIND(AttrChangeBuff)
BUFF_KIND(HpPercentBuff)
