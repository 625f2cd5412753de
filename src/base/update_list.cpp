/*
 * Keeps callbacks in lists and runs them once per pass, while those callbacks may change the
 * lists. Add appends, Remove only marks and Clear only blanks; Run drops the marked and blank
 * entries when its pass is over, so positions hold until then. UpdateMgr passes each call from the
 * engine on to its lists, and a pause holds back all but noPause_.
 */
#include "base/update_list.h"

#include <algorithm>

#include "base/guard.h"

UpdateList::Entry* UpdateList::Find(const UpdateAction& action) {
  const auto entry = std::ranges::find(entries_, action, &Entry::action);
  return entry == entries_.end() ? nullptr : &*entry;
}

bool UpdateList::Add(const UpdateAction& action) {
  // An empty action counts as done, so the Register methods don't warn about it.
  if (!action) return true;
  if (Find(action)) return false;
  entries_.push_back({action});
  return true;
}

void UpdateList::Remove(const UpdateAction& action) {
  if (!action) return;
  if (Entry* entry = Find(action)) entry->removed = true;
}

void UpdateList::Clear() {
  // Emptied, not erased: a pass may be under way.
  for (Entry& entry : entries_) entry = {};
}

void UpdateList::Run() {
  const std::size_t count = entries_.size();
  for (std::size_t i = 0; i < count; ++i) {
    const UpdateAction& action = entries_[i].action;
    Guard(action.Name(), [&] { action(); });
  }
  std::erase_if(entries_, [](const Entry& entry) { return entry.removed || !entry.action; });
}

void UpdateMgr::Update() {
  noPause_.Run();
  // Checked after noPause_ has run, so an action there that sets pauseState holds back the other
  // two lists in the same frame.
  if (pauseState) return;
  normal_.Run();
  timeScaled_.Run();
}

void UpdateMgr::FixedUpdate() {
  if (pauseState) return;
  fixed_.Run();
  // Counted after the pass, so actions see 0 in the first step after a reset. A pause stops the
  // count as well.
  ++fixedFrameCount;
}

void UpdateMgr::LateUpdate() {
  if (!pauseState) late_.Run();
}

void UpdateMgr::RegisterUpdateAction(const UpdateAction& action, bool isTimeScale) {
  if (!(isTimeScale ? timeScaled_ : normal_).Add(action)) {
    Log::Warning("UpdateAction:{0} is pushed in list", action.Name());
  }
}

void UpdateMgr::RegisterNoPauseUpdateAction(const UpdateAction& action) {
  if (!noPause_.Add(action)) Log::Warning("UpdateAction:{0} is pushed in list", action.Name());
}

void UpdateMgr::RegisterFixedUpdateAction(const UpdateAction& action) {
  if (!fixed_.Add(action)) Log::Warning("FixedUpdateAction:{0} is pushed in list", action.Name());
}

void UpdateMgr::RegisterLateUpdateAction(const UpdateAction& action) {
  if (!late_.Add(action)) Log::Warning("UpdateAction:{0} is pushed in list", action.Name());
}

void UpdateMgr::RemoveUpdateAction(const UpdateAction& action) {
  // Add looks for duplicates in one list only, so the same action may stand in both.
  normal_.Remove(action);
  timeScaled_.Remove(action);
}

void UpdateMgr::RemoveNoPauseUpdateAction(const UpdateAction& action) { noPause_.Remove(action); }
void UpdateMgr::RemoveFixedUpdateAction(const UpdateAction& action) { fixed_.Remove(action); }
void UpdateMgr::RemoveLateUpdateAction(const UpdateAction& action) { late_.Remove(action); }

void UpdateMgr::ClearUpdateAction() { normal_.Clear(); }
void UpdateMgr::ClearFixedUpdateAction() { fixed_.Clear(); }
void UpdateMgr::ClearLateUpdateAction() { late_.Clear(); }
