#pragma once
#include <vector>

#include "base/callback.h"
#include "base/singleton.h"

// The lists through which the client's own code is called every frame. Managers take no callbacks from the engine:
// they register an action here, and remove it when they end.

using UpdateAction = Callback<>;

// Actions in the order in which they were registered, each at most once.
//
// A pass calls those that stood in the list when it began. One that is registered meanwhile runs from the next pass
// on. A removal takes effect at the end of a pass: an action that was removed before its turn, or between two passes,
// runs once more, unless its object is gone. An action that fails is logged, and the others run all the same.
class UpdateList {
 public:
  bool Add(const UpdateAction& action);  // false: it is there already, even if its removal was asked for
  void Remove(const UpdateAction& action);
  void Clear();  // at once
  void Run();

 private:
  struct Entry {
    UpdateAction action;
    bool removed = false;
  };

  Entry* Find(const UpdateAction& action);

  std::vector<Entry> entries_;
};

class UpdateMgr : public Singleton<UpdateMgr> {
 public:
  // What the root object passes on from the engine: once a rendered frame, once a fixed step, and once a frame after
  // all updates. A pause stops all lists but the one that is named for it.
  void Update();
  void FixedUpdate();
  void LateUpdate();

  // The time-scaled list runs right after the normal one.
  void RegisterUpdateAction(const UpdateAction& action, bool isTimeScale = false);
  void RegisterNoPauseUpdateAction(const UpdateAction& action);
  void RegisterFixedUpdateAction(const UpdateAction& action);
  void RegisterLateUpdateAction(const UpdateAction& action);

  void RemoveUpdateAction(const UpdateAction& action);  // from the normal and the time-scaled list
  void RemoveNoPauseUpdateAction(const UpdateAction& action);
  void RemoveFixedUpdateAction(const UpdateAction& action);
  void RemoveLateUpdateAction(const UpdateAction& action);

  void ClearUpdateAction();
  void ClearFixedUpdateAction();
  void ClearLateUpdateAction();

  bool pauseState = false;
  int fixedFrameCount = 0;  // fixed steps since a battle last set it to 0

 private:
  UpdateList noPause_;
  UpdateList normal_;
  UpdateList timeScaled_;
  UpdateList fixed_;
  UpdateList late_;
};
