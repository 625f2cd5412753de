#pragma once
#include <span>

#include "base/fixed.h"
#include "battle/memory.h"

class Avatar;
class IEntity;

// Whom an avatar has in view: the enemies within its warning range, nearest first.
class WarningMgr : public Recycled {
 public:
  WarningMgr(Avatar& owner, Fixed warningRange);  // inclusive

  void Update();
  List<Counted<Avatar>> GetTargets() const;               // alive, nearest first; a summon has its owner's
  Avatar* GetFocusTarget() const;                         // the first of them that can be focused
  bool HasNoTargets() const { return targets_.empty(); }  // of its own
  void ChangeWarningRange(Fixed range) { range_ = range; }

  void SetupLockTarget(Avatar& target);
  bool lockWarning = false;

  // While avatars taunt, only they are targets. A taunt that can't be covered keeps others away; one that was covered
  // or kept away has nothing to clean. Its id is that of its buff.
  void SetupTauntTargets(int tauntId, std::span<const Counted<IEntity>> taunting, bool canCover);
  void CleanTauntTargets(int tauntId);

 private:
  const List<Counted<Avatar>>& Source() const;
  bool TakeTaunts();
  Fixed Distance2(const Avatar& avatar) const;  // squared
  bool IsNearer(const Avatar& a, const Avatar& b) const;

  Avatar& owner_;
  Fixed range_;
  List<Counted<Avatar>> targets_;
  int lockTargetId_ = 0;  // monster that is a target when nothing else is
  List<Counted<IEntity>> taunting_;
  bool canCover_ = true;
  int tauntId_ = -1;
};
