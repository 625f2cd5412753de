#pragma once
#include <algorithm>

#include "battle/buff/base_behaviour.h"
#include "battle/effect/effect_starter.h"
#include "battle/effect/search.h"

class WeaponMgr;

// What most buffs are made of: they hear or notice something, test whether it counts, and start effects or give buffs.
//
//   void OnWeaponShotMsg(const WeaponShotMsg& message) {
//     const auto& call = *data_->behaviourShotListener_Call();
//     if (message.entity != owner_ || !IsTime(call.behaviourShotListener_TriggerInterval())) return;
//     Start(call.effects(), *owner_);
//     Stamp();
//   }

// Buffs given to others and effects started on them, to be taken back. What isn't taken back stays: the end of this
// object alone takes back nothing.
class Grants {
 public:
  void Give(IEntity& target, IEntity* sender, ILogicBase* logic, const Named<BehaviourData>& buffs);
  void Start(IEntity& target, IEntity* sender, ILogicBase* logic, const Named<EffectUnitData>& effects);

  void TakeBack(int stacks = 0);  // so many of each buff; 0: all

  // The buffs that still live.
  template <class Visit>
  void ForEachBuff(Visit visit) const {
    for (std::size_t i = 0; i < given_.size(); ++i) {
      if (BaseBehaviour* buff = FindBuff(given_[i])) visit(*buff);
    }
  }

 private:
  struct Given {
    Counted<IEntity> target;
    int uid;
    bool isEffect;
    bool operator==(const Given&) const = default;
  };
  void Keep(Given given);
  static BaseBehaviour* FindBuff(const Given& given);
  static bool IsOver(const Given& given);

  List<Given> given_;
};

// What a buff does again and again, or once when the interval is below 1. Intervals may change meanwhile.
class Pulse {
 public:
  void Start(int now, int interval, bool atOnce) {
    time_ = atOnce ? now - interval : now;
    hasBeaten_ = false;
  }
  bool Beats(int now, int interval) {
    if (interval < 1 ? hasBeaten_ : now - time_ < interval) return false;
    time_ = now;
    return hasBeaten_ = true;
  }

 private:
  int time_ = 0;
  bool hasBeaten_ = false;
};

class BaseListenerBuff : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 protected:
  // Whether so many frames have passed since the last Stamp(); at first, any number has.
  bool IsTime(int interval) const { return Now() - stampTime_ >= interval; }
  void Stamp(int ago = 0) { stampTime_ = Now() - ago; }

  // Does what may cause the very thing that the buff answers to: within it, Answer() does nothing.
  template <class Work>
  void Answer(Work work) {
    answering_.Enter(1, work);
  }

  // Does it so many times, within reason: what documents reckon out of an attribute knows no bounds.
  template <class Work>
  static void Repeat(std::int64_t times, Work work) {
    constexpr std::int64_t kMost = 1000;
    for (std::int64_t i = 0; i < std::min(times, kMost); ++i) work();
  }

  // Whom its effects are for: read once, then asked each time. Only the living are found.
  TargetSearch MakeSearch(const EffectUnitData* record) const { return {record, {*owner_, owner_, logic_}}; }
  void SetupSearch(const EffectUnitData* record) { search_ = MakeSearch(record); }
  void SetupSearch(const EffectUnitData* record, IEntity* sender) {
    search_ = TargetSearch(record, {*owner_, sender, logic_});
  }
  static List<Counted<IEntity>> FindTargets(const TargetSearch& search);
  List<Counted<IEntity>> FindTargets() const { return FindTargets(search_); }
  IEntity& Carrier(bool isSender) const { return isSender && sender_ ? *sender_ : *owner_; }
  WeaponMgr* OwnerWeapons() const;  // null for those who are not armed

  // Starts effects with the owner as sender. Adds their uids for whoever will end them.
  void Start(const Named<EffectUnitData>& effects, IEntity& target, const EffectOtherParam* params = nullptr,
             List<int>* uids = nullptr) const {
    EffectStarter{owner_, logic_, params, uids}.Start(target, effects);
  }

  // Gives buffs to the owner when a condition begins to hold, and takes them back when it no longer does, or at the
  // end.
  void HoldBuffs(bool holds, const Named<BehaviourData>& buffs);
  void TakeBack() override { held_.TakeBack(); }

  TargetSearch search_;

 private:
  int stampTime_ = -1'000'000'000;
  Reentry answering_;
  bool areBuffsHeld_ = false;
  Grants held_;
};

// Kinds of buffs as documents list them, and whether an entity carries one.
List<BehaviourKind> ReadBuffTypes(std::string_view names, char separator);
bool HasBuffOf(const List<BehaviourKind>& types, const IEntity& entity);
bool HasBuffWith(const Keywords& keywords, const IEntity& entity);

// More and less hold for the number itself, too.
bool Compares(int number, NumberRule rule, int with);
