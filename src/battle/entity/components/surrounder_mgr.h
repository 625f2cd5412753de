#pragma once
#include <string_view>

#include "battle/memory.h"

class Avatar;
class BaseSurrounder;

// The surrounders that circle an avatar. Those of one keyword share a ring, evenly spaced.
class SurrounderMgr : public Recycled {
 public:
  explicit SurrounderMgr(Avatar& owner);
  ~SurrounderMgr();

  void AddSurrounder(Counted<BaseSurrounder> surrounder);
  int GetSurrounderCount(const Keywords& keyword) const;
  const List<Counted<BaseSurrounder>>& curSurrounders() const { return surrounders_; }

  void Update();
  void Dispose();

 private:
  void ResetSurroundAngle(const Keywords& keyword);
  void Release(BaseSurrounder& surrounder);

  Avatar& owner_;
  List<Counted<BaseSurrounder>> surrounders_;
};
