#pragma once
#include "battle/buff/base_behaviour.h"
#include "battle/effect/search.h"

class WeaponMgr;

// What most buffs are made of: they hear or notice something, test whether it counts, and start effects or give buffs.
//
//   void OnWeaponShotMsg(const WeaponShotMsg& message) {
//     const auto& call = *data_->behaviourShotListener_Call();
//     if (message.entity != owner_ || !IsTime(call.behaviourShotListener_TriggerInterval())) return;
//     SetupEffects(call.behaviourShotListener_Effect(), ..., *owner_);
//     Stamp();
//   }

// Buffs given to others, to be taken back. What isn't taken back stays: its end alone takes back nothing.
class Grants {
 public:
  void Give(IEntity& target, IEntity* sender, ILogicBase* logic, const BehaviourData* record,
            Records<BehaviourData> records, std::string_view paths, char separator);
  void TakeBack(int stacks = 0);  // so many of each buff; 0: all

 private:
  struct Given {
    Counted<IEntity> target;
    int uid;
  };
  List<Given> given_;
};

class BaseListenerBuff : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 protected:
  // Whether so many frames have passed since the last Stamp(); at first, any number has.
  bool IsTime(int interval) const { return Now() - stampTime_ >= interval; }
  void Stamp(int ago = 0) { stampTime_ = Now() - ago; }

  // Whom its effects are for: read once, then asked each time. Only the living are found.
  void SetupSearch(const EffectUnitData* record) { search_ = TargetSearch(record, {*owner_, owner_, logic_}); }
  List<IEntity*> FindTargets() const;
  IEntity& Carrier(std::string_view name) const;  // the sender where a document says so, else the owner
  WeaponMgr* OwnerWeapons() const;                // null for those who are not armed

  // Starts effects with the owner as sender: the record, the list, then the paths. Adds their uids for whoever will end
  // them.
  void SetupEffects(const EffectUnitData* record, Records<EffectUnitData> records, std::string_view paths,
                    IEntity& target, char separator = ',', const EffectOtherParam* params = nullptr,
                    List<int>* uids = nullptr);

  // Gives buffs to the owner when a condition begins to hold, and takes them back when it no longer does, or at the
  // end.
  void HoldBuffs(bool holds, const BehaviourData* record, Records<BehaviourData> records, std::string_view paths);
  void TakeBack() override { held_.TakeBack(); }

  TargetSearch search_;

 private:
  int stampTime_ = -1'000'000'000;
  bool areBuffsHeld_ = false;
  Grants held_;
};

// Kinds of buffs as documents list them, and whether an entity carries one.
List<BehaviourKind> ReadBuffTypes(std::string_view names, char separator);
bool HasBuffOf(const List<BehaviourKind>& types, const IEntity& entity);
bool HasBuffWith(std::string_view keywords, char separator, const IEntity& entity);

// "..._NumberType_More", "_Less" and "_Equal"; the first two hold for the number itself too.
bool Compares(int number, std::string_view comparison, int with);
