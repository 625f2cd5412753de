#pragma once
#include <span>

#include "base/fixed.h"
#include "battle/memory.h"

class Avatar;
class IEntity;

// Whom an avatar has in view: the enemies within its warning range, nearest first.
class WarningMgr : public Recycled {
 public:
  WarningMgr(Avatar& owner, Fixed warningRange);

  void Update();
  const List<Counted<Avatar>>& GetTargets();  // a summon without targets has its owner's
  bool HasNoTargets() const { return targets_.empty(); }
  void ChangeWarningRange(Fixed range) { range_ = range; }
  int GetSuitableFocusTargetValue(const Avatar& target) const;

  void SetupLockTarget(Avatar& target);
  bool lockWarning = false;

  // While avatars taunt, only they are targets. A taunt that can't be covered keeps others away.
  void SetupTauntTargets(std::span<IEntity* const> taunting, bool canCover);
  void CleanTauntTargets();

 private:
  Avatar& owner_;
  Fixed range_;
  List<Counted<Avatar>> targets_;
  int lockTargetId_ = 0;  // monster that is a target when nothing else is
  List<Counted<IEntity>> taunting_;
  bool canCover_ = true;
};
