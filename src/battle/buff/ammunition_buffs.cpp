/*
 * Lets buffs answer to bullets being spent, reloaded or sent out, and change what a bullet or a
 * magazine holds. Most of them subscribe in SetupParams, to events of the owner's weapons or to
 * messages of the battle, and do their work in the handler. Those with an interval ask IsTime
 * before they act and call Stamp to begin the interval anew, so the place of these calls decides
 * how often they fire. Parameters are read from the buff's data whenever they are needed, not
 * copied.
 */
#include "base/text.h"
#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"

namespace {
// "behaviourBulletShotNumberListener": the owner has spent so many bullets.
class BulletNumberBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourBulletShotNumberListener_Call(); }

  void SetupParams() override {
    const auto& call = Call();
    if (call.behaviourBulletShotNumberListener_FirstInterval() == 1) {
      Stamp(call.behaviourBulletShotNumberListener_FirstIntervalValue());
    }
    if (WeaponMgr* weapons = OwnerWeapons()) Listen(weapons->bulletChangeEvent, &BulletNumberBuff::OnBulletChange);
  }

  // How the interval is kept: bullets within it don't count, or count and wait.
  enum { kIgnoresBullets, kWaits };

  // Adds up bullets until ShotNum is reached, then starts the effects and counts from 0 again.
  // With a ShotNum of 10 and 3 bullets a time, the sum goes 3, 6, 9, 12: the fourth time starts
  // them, and the 2 in excess are dropped.
  void OnBulletChange(int, int, int spent) {
    const auto& call = Call();
    const int keeping = call.behaviourBulletShotNumberListener_TriggerCount();
    const bool isTime = IsTime(call.behaviourBulletShotNumberListener_TriggerInterval());
    if (spent < 1 || (keeping == kIgnoresBullets && !isTime)) return;
    spent_ += spent;
    // When bullets wait, the sum may pass ShotNum within the interval; the effects then start with
    // the first bullets spent after it, not at the moment it ends.
    if (spent_ < call.behaviourBulletShotNumberListener_ShotNum() || (keeping == kWaits && !isTime)) return;
    const int rate = call.behaviourBulletShotNumberListener_Rate();
    // A rate of 1000 draws no number, which matters because each draw shifts all later ones. After
    // a failed draw spent_ stays and no Stamp is made, so the next bullets spent draw again.
    if (rate != 1000 && battle_.random.Range(0, 1000) > rate) return;
    spent_ = 0;
    // Counts the bullets of this one event, not the whole sum: a shot that spends 3 starts the
    // effects three times.
    const int times = call.behaviourBulletShotNumberListener_MultipleTrigger() == 1 ? spent : 1;
    const EffectOtherParam blow;  // that shows its sparks, and pushes nobody
    Repeat(times, [&] { Start(call.effects(), Carrier(call.behaviourEffectListener_Carrier_Subject()), &blow); });
    Stamp();
  }

  int spent_ = 0;
};

// "behaviourReloadListener": the owner begins to reload.
class ReloadBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  void SetupParams() override {
    if (WeaponMgr* weapons = OwnerWeapons()) Listen(weapons->reloadEvent, &ReloadBuff::OnReload);
  }

  void OnReload(bool wasEmpty) {
    const auto& call = *data_->behaviourReloadListener_Call();
    // With RunOut set, only a reload from an empty magazine counts. A reload refused here or by
    // the interval doesn't reach Stamp, and so doesn't prolong the interval.
    if (!wasEmpty && call.behaviourReloadListener_Type_RunOut()) return;
    if (!IsTime(call.behaviourReloadListener_TriggerInterval())) return;
    Start(call.effects(), Carrier(call.behaviourReloadListener_Carrier_Subject()));
    Stamp();
  }
};

// "behaviourBulletDamage": raises the damage of the bullet that it sits on. A bullet that goes before keeps it, since
// its damage is worked out two frames later.
class BulletDamageBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  const auto& Call() const { return *data_->behaviourBulletDamage_Call(); }

  void Begin() override { Raise(stackTimes()); }
  void OnStackChange() override { Raise(stackTimes()); }
  void End() override { Raise(0); }
  bool IsBuffEnd() const override { return HasLasted(Call().behaviourBulletDamage_Time()); }

  // Brings the bonus to the given number of stacks by adding only the difference to what the
  // bullet already has. At a rate of 100 per stack, going from 1 to 3 stacks adds 200, and
  // Raise(0) takes off all 300. Other sources can change the same two fields, so they must not be
  // overwritten.
  void Raise(int times) {
    auto* bullet = dynamic_cast<BaseBullet*>(owner_);
    if (!bullet) return;
    const int rate = Call().behaviourBulletDamage_Rate() * times, value = Call().behaviourBulletDamage_Value() * times;
    bullet->fixedDmgRate += rate - std::exchange(rate_, rate);
    bullet->fixedDmgValue += value - std::exchange(value_, value);
  }

  int rate_ = 0, value_ = 0;  // as the bullet has them
};

// "behaviourMagazineBulletNumberListener": gives buffs to the owner while its magazine is in a certain range. Only
// spending bullets is judged.
class MagazineNumBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourMagazineBulletNumberListener_Call(); }

  void SetupParams() override {
    if (WeaponMgr* weapons = OwnerWeapons()) Listen(weapons->bulletChangeEvent, &MagazineNumBuff::OnBulletChange);
  }

  void OnBulletChange(int bullets, int capacity, int spent) {
    const auto& call = Call();
    // What is held stays as it is after a refill, until the next bullet is spent.
    if (spent == 0) return;
    HoldBuffs(IsInRange(bullets, capacity), call.buffs());
  }

  // Type 0 compares the share left in thousandths, without the low bound but with the high one:
  // for 0 to 0.5 and a capacity of 30, 15 bullets give 500 and are in, 16 give 533 and are out,
  // and so is an empty magazine. Other types compare a number of bullets, left or gone by
  // Sequence, which must be below BulletNum.
  bool IsInRange(int bullets, int capacity) const {
    const auto& call = Call();
    if (call.behaviourMagazineBulletNumberListener_Type() != 0) {
      const bool countsLeft = call.behaviourMagazineBulletNumberListener_Sequence() != 0;
      return (countsLeft ? bullets : capacity - bullets) < call.behaviourMagazineBulletNumberListener_BulletNum();
    }
    const auto [low, high] = CellFields<double, 2>(call.behaviourMagazineBulletNumberListener_Range());
    const int rate = Div(bullets * 1000, capacity);
    return rate > ToInt32(float(low) * 1000.0f) && rate <= ToInt32(float(high) * 1000.0f);
  }
};

// "behaviourBulletExtraAttr": the bullets of the owner's weapons carry more attributes and buffs.
class BulletAtrModifyBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  void SetupParams() override { Listen(&BulletAtrModifyBuff::OnSendBullets); }

  void OnSendBullets(const SendBulletEntityMsg& message) {
    const auto& call = *data_->behaviourBulletExtraAttr_Call();
    if (message.ownerId != owner_->entityId || !message.logic || !message.logic->IsWeaponType()) return;
    List<AttrData> attrs;
    for (const AttrEntry& entry : AttrList(call.behaviourBulletExtraAttr_Attr())) {
      // Multiplied by the stacks held at the moment of sending; bullets already in flight are not
      // touched when the stacks change later.
      attrs.push_back({entry.type, std::int64_t(entry.value) * stackTimes(), std::int64_t(entry.rate) * stackTimes()});
    }
    const Keywords keywords = call.behaviourBulletExtraAttr_Keyword();
    for (BaseBullet* bullet : message.bullets) {
      // Without keywords in the data, every bullet of the message is meant.
      if (!keywords.empty() && !keywords.Has(bullet->curData().bulletKeyword())) continue;
      bullet->SetupExtraAttributes(attrs);
      Grants().Give(*bullet, owner_, logic_, call.buffs());
    }
  }
};

// "behaviourAutoReload": the weapon that the owner last put away fills up again.
class AutoReloadBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  void SetupParams() override { Listen(&AutoReloadBuff::OnUpdateWeaponMsg); }

  void OnUpdateWeaponMsg(const UpdateWeaponMsg& message) {
    if (message.entity != owner_) return;
    // Each change of weapon replaces the one remembered: going from A to B fills A, going back
    // fills B. The Stamp makes the first refill wait for a full interval.
    putAway_ = message.previous;
    Stamp();
  }

  void Frame() override {
    const auto& call = *data_->behaviourAutoReload_Call();
    // A full magazine makes no Stamp, so the interval runs on from the last refill or change of
    // weapon.
    if (!putAway_ || putAway_->magazine().IsFull() || !IsTime(call.behaviourAutoReload_Interval())) return;
    Stamp();
    putAway_->AddBullets(
        {.share = call.behaviourAutoReload_BulletRate(), .least = 1, .isPaid = call.behaviourAutoReload_Consume() == 1},
        false);
  }

  Counted<Weapon> putAway_;
};
}  // namespace

BUFF_KIND(BulletNumberBuff)
BUFF_KIND(ReloadBuff)
BUFF_KIND(BulletDamageBuff)
BUFF_KIND(MagazineNumBuff)
BUFF_KIND(BulletAtrModifyBuff)
BUFF_KIND(AutoReloadBuff)
