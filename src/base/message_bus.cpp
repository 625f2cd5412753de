#include "base/message_bus.h"

#include <algorithm>
#include <string>

#include "base/guard.h"

namespace {
bool Check(MsgId id, const MessageManager::Listener& listener) {
  if (!id) Log::Info("the msgType is empty");
  if (!listener) Log::Info("the action can not null");
  return id && listener;
}

}  // namespace

void MessageManager::RegisterActionByMsgType(MsgId id, const Listener& listener) {
  if (!Check(id, listener)) return;
  Listeners& listeners = listeners_[id.Number()];
  if (std::ranges::find(listeners.list, listener) != listeners.list.end()) {
    Log::Info("msg:{0} is exsit, repeat register", id.Text());
    return;
  }
  listeners.Tidy();
  listeners.list.push_back(listener);
}

void MessageManager::RemoveActionByMsgType(MsgId id, const Listener& listener) {
  if (!Check(id, listener)) return;
  Listeners& listeners = listeners_[id.Number()];
  const auto found = std::ranges::find(listeners.list, listener);
  if (found == listeners.list.end()) return;
  *found = {};
  listeners.Tidy();
}

void MessageManager::DispatchMsgByType(MsgId id, const Args& args) {
  if (!id) {
    Log::Info("the msgType is empty");
    return;
  }
  curDispatchMsg_ = id;
  const auto found = listeners_.find(id.Number());
  if (found == listeners_.end()) return;
  Listeners& listeners = found->second;
  ++listeners.deliveries;
  for (std::size_t i = listeners.list.size(); i-- > 0;) {
    const Listener& listener = listeners.list[i];
    if (listener) Guard(listener.Name(), [&] { listener(args); });
  }
  --listeners.deliveries;
  listeners.Tidy();
}

void MessageManager::Listeners::Tidy() {
  if (deliveries == 0) std::erase_if(list, [](const Listener& listener) { return !listener; });
}

std::size_t MessageManager::Count() const {
  std::size_t count = 0;
  for (const auto& [number, listeners] : listeners_) {
    count +=
        std::size_t(std::ranges::count_if(listeners.list, [](const Listener& listener) { return bool(listener); }));
  }
  return count;
}
