#pragma once
#include <array>
#include <tuple>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/boxed.h"
#include "base/callback.h"
#include "base/msg_id.h"
#include "base/owner.h"
#include "base/singleton.h"

// The message bus: a sender publishes a message without knowing who hears it, and every listener of that message is
// called at once, in the sender's call. The bus of the whole client is MessageManager::Instance().
//
//   Tell(GlobalMsg::AdOver{.advert = id, .seen = true});
//
// The structs of the messages stand in base/messages/, a header for each group, and are generated from
// bus_messages.txt. They own nothing: what they point to lasts as long as the delivery. Scripts, guides and data name a
// message by its id and give its fields in order; a listener takes the struct or such Args.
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

 private:
  struct Listeners {
    void Tidy();

    std::vector<Listener> list;  // in the order of registration, with gaps for those who left
    int deliveries = 0;          // under way; while there is one, nobody changes place
  };

  std::unordered_map<std::uint64_t, Listeners> listeners_;  // by the number of the message; they stay in place
  MsgId curDispatchMsg_;
};

// Sends a message to all of the client.
template <HasFields Message>
void Tell(const Message& message) {
  std::apply([](const auto&... fields) { MessageManager::Instance().Dispatch(Message::kId, fields...); },
             Message::FieldsOf(message));
}

// The message that a method hears, by the struct that it takes.
template <class Method>
struct HeardBy;
template <class Object, HasFields Message>
struct HeardBy<void (Object::*)(const Message&)> {
  static constexpr MsgId kId = Message::kId;
};

class MessageManager::Subscription {
 public:
  Subscription() = default;
  Subscription(MessageManager& bus, MsgId id, const Listener& listener) : bus_(&bus), id_(id), listener_(listener) {
    bus.RegisterActionByMsgType(id, listener);
  }
  template <auto kMethod, class Object>
  Subscription(MessageManager& bus, const Bound<kMethod, Object>& method)
      : Subscription(bus, HeardBy<decltype(kMethod)>::kId, method) {}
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
