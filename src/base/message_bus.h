#pragma once
#include <array>
#include <utility>
#include <vector>

#include "base/boxed.h"
#include "base/callback.h"
#include "base/msg_id.h"
#include "base/msg_type.h"
#include "base/owner.h"
#include "base/singleton.h"

// The message bus: a sender publishes a message without knowing who hears it, and every listener of that message is
// called at once, in the sender's call. The bus of the whole client is MessageManager::Instance().
//
//   MessageManager::Instance().Dispatch(MsgType::GlobalMsg::enterLobby, heroId, "lobby");
//
// The listener registered last is called first. Listeners may register, remove and dispatch while a message is
// delivered: each is called at most once for it, one that was removed no more, and a new one from the next message on.
// A listener that fails is logged, and the others are called all the same. Delivering allocates nothing.
class MessageManager : public Singleton<MessageManager>, public Owner {
 public:
  using Listener = Callback<const Args&>;

  // Listens for as long as it lives: a member of the class whose method it calls.
  class Subscription;

  void RegisterActionByMsgType(MsgId id, const Listener& listener);
  void RemoveActionByMsgType(MsgId id, const Listener& listener);

  template <class... Values>
  void Dispatch(MsgId id, const Values&... values) {
    const std::array<Boxed, sizeof...(Values)> boxed{Boxed(values)...};
    DispatchMsgByType(id, Args(boxed));
  }
  void DispatchMsgByType(MsgId id, const Args& args);

  // The message sent last: tells a listener of several messages which one it hears, as long as it sends none itself.
  MsgId CurDispatchMsg() const { return curDispatchMsg_; }

  std::size_t Count() const;  // of all listeners
  void ClearAllAction();

 private:
  struct Listeners {
    void Tidy();

    std::vector<Listener> list;  // in the order of registration, with gaps for those who left
    int deliveries = 0;          // under way; while there is one, nobody changes place
  };

  std::vector<Listeners> listeners_;  // by the number of the message
  MsgId curDispatchMsg_;
};

class MessageManager::Subscription {
 public:
  Subscription() = default;
  Subscription(MessageManager& bus, MsgId id, const Listener& listener) : bus_(&bus), id_(id), listener_(listener) {
    bus.RegisterActionByMsgType(id, listener);
  }
  Subscription(Subscription&& other) noexcept { *this = std::move(other); }
  Subscription& operator=(Subscription&& other) noexcept {
    std::swap(bus_, other.bus_);
    std::swap(id_, other.id_);
    std::swap(listener_, other.listener_);
    return *this;
  }
  ~Subscription() { End(); }

  void End() {
    if (bus_ && listener_) bus_->RemoveActionByMsgType(id_, listener_);
    bus_ = {};
  }

 private:
  Weak<MessageManager> bus_;
  MsgId id_;
  Listener listener_;
};
