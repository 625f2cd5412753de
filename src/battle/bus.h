#pragma once
#include <deque>
#include <map>
#include <string>
#include <string_view>

#include "battle/messages.h"
#include "battle/signal.h"

// The bus of one battle, heard only by its simulation. The newest listener is told first, each at most once a message,
// and at once. Every listener of a message hears all of it: handlers test whether it concerns them.
//
//   subscriptions_.push_back(battle.bus.Listen(this, &HitListenerBuff::OnHitMsg));
//   battle.bus.Send(WeaponShotMsg{avatar, this});
class BattleBus {
 public:
  template <class Message, class Object>
  [[nodiscard]] Subscription Listen(Object* object, void (Object::*method)(const Message&)) {
    static_assert(Message::kId < MessageId::kFirstRoomFlow);
    return Add(
        Message::kId, object, method, +[](const Listeners::Entry& entry, const void* message, IEntity*) {
          const auto handler = Listeners::MethodOf<void (Object::*)(const Message&)>(entry);
          (static_cast<Object*>(entry.object)->*handler)(*static_cast<const Message*>(message));
        });
  }

  template <class Object>
  [[nodiscard]] Subscription Listen(MessageId id, Object* object, void (Object::*method)(const RoomFlowMsg&)) {
    return Add(
        id, object, method, +[](const Listeners::Entry& entry, const void* message, IEntity*) {
          const auto handler = Listeners::MethodOf<void (Object::*)(const RoomFlowMsg&)>(entry);
          (static_cast<Object*>(entry.object)->*handler)(*static_cast<const RoomFlowMsg*>(message));
        });
  }

  // For a message that a document or graph names: tells only whom it is about, null when it is about no entity.
  template <class Object>
  [[nodiscard]] Subscription ListenByName(std::string_view name, Object* object, void (Object::*method)(IEntity*)) {
    return Add(
        FindId(name), object, method, +[](const Listeners::Entry& entry, const void*, IEntity* about) {
          (static_cast<Object*>(entry.object)->*Listeners::MethodOf<void (Object::*)(IEntity*)>(entry))(about);
        });
  }

  template <class Message>
  void Send(const Message& message) {
    if constexpr (requires { message.entity; }) {
      IEntity* about = message.entity;  // whoever sends a message about an avatar includes its header
      Tell(Message::kId, &message, about);
    } else {
      Tell(Message::kId, &message, nullptr);
    }
  }
  void Send(const RoomFlowMsg& message) { Tell(message.id, &message, nullptr); }

  // The id of a name from data; unknown names get one of their own.
  MessageId FindId(std::string_view name);
  std::string_view NameOf(MessageId id) const;

 private:
  using Call = void (*)(const Listeners::Entry&, const void* message, IEntity* about);

  template <class Object, class Method>
  Subscription Add(MessageId id, Object* object, Method method, Call call) {
    Listeners& listeners = ListenersOf(id);
    return {&listeners, listeners.Add(object, method, reinterpret_cast<void (*)()>(call))};
  }
  void Tell(MessageId id, const void* message, IEntity* about);
  Listeners& ListenersOf(MessageId id);

  List<Counted<Listeners>> listeners_;  // by id
  std::deque<std::string> unknownNames_;
};
