#include "battle/signal.h"

#include <algorithm>

#include "base/log.h"

thread_local int AnswerChain::depth_ = 0;
thread_local int AnswerChain::answers_ = 0;
thread_local bool AnswerChain::hasComplained_ = false;

void AnswerChain::Complain() const {
  if (!std::exchange(hasComplained_, true)) Log::Error("documents answer each other without end");
}

void Listeners::Remove(int id) {
  for (Entry& entry : entries_) {
    if (entry.id == id) entry.object = nullptr;
  }
  if (telling_.depth() == 0) Tidy();
}

void Listeners::Tidy() {
  std::erase_if(entries_, [](const Entry& entry) { return !entry.object; });
}
