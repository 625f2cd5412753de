#include "battle/signal.h"

#include <algorithm>

void Listeners::Remove(int id) {
  for (Entry& entry : entries_) {
    if (entry.id == id) entry.object = nullptr;
  }
  if (telling_ == 0) Tidy();
}

void Listeners::Tidy() {
  std::erase_if(entries_, [](const Entry& entry) { return !entry.object; });
}
