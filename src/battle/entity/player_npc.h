#pragma once
#include "battle/entity/avatar.h"

// A fighter on the players' side that nobody controls, built from a monster row.
class PlayerNpc final : public Avatar {
 public:
  explicit PlayerNpc(Battle& battle);
  ~PlayerNpc() override;

  bool NeedCheckWalkable() const override { return needCheckWalkable_; }
  PathFinderMgr* GetPathFinder() override { return pathFinder_.get(); }

 protected:
  void InitComponents() override;

 private:
  bool needCheckWalkable_ = false;
  Owned<PathFinderMgr> pathFinder_;
};
