#pragma once
#include "battle/buff/base_behaviour.h"
#include "battle/effect/search.h"

// What most buffs are made of: they hear or notice something, test whether it counts, and start effects or give buffs.

// Whether it counts: an interval between two times, a number of uses, a chance. Rolls differ between kinds, see each.
class Gate {
 public:
  void Reset(int interval, bool isOpenFirst = true, int uses = 0);  // frames; uses 0: unlimited
  bool Open(int frame) const;
  void Stamp(int frame);  // it counted

 private:
  int interval_ = 0, last_ = 0, usesLeft_ = 0;
  bool wasStamped_ = false, isOpenFirst_ = true, isLimited_ = false;
};

// Buffs given to others, each taken back once.
class Grants {
 public:
  void Give(IEntity& target, IEntity* sender, ILogicBase* logic, const BehaviourData* record,
            Records<BehaviourData> records, std::string_view paths, char separator);
  void TakeBack();
  bool empty() const { return given_.empty(); }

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
  // Starts effects on an entity, with the owner as sender: the record, the list, then the paths, joined by ",".
  void SetupEffects(const EffectUnitData* record, Records<EffectUnitData> records, std::string_view paths,
                    IEntity& target);
  SearchContext Context() const { return {*owner_, sender_, logic_}; }

  List<int> effectUids_;  // of what it started
};
