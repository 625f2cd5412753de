#pragma once
#include <array>
#include <cstring>
#include <stdexcept>
#include <type_traits>

#include "base/guard.h"
#include "battle/memory.h"

// Who wants to hear of something, and how that ends: whoever listens keeps a Subscription, and is heard from no longer
// when it goes. Both sides may go first, and a listener may add and remove others while it is being told.

class Listeners final : public CountedObject {
 public:
  struct Entry {
    void* object = nullptr;  // null once it was removed
    std::array<std::byte, 2 * sizeof(void*)> method{};
    void (*call)() = nullptr;
    int id = 0;
  };

  template <class Object, class Method>
  int Add(Object* object, Method method, void (*call)()) {
    static_assert(sizeof(method) <= sizeof(Entry::method));
    Entry entry{.object = object, .call = call, .id = ++lastId_};
    std::memcpy(entry.method.data(), &method, sizeof(method));
    entries_.push_back(entry);
    return entry.id;
  }
  void Remove(int id);

  // Tells each listener once, of those that were there when it began. What listeners do may be told in turn; documents
  // whose buffs call each other for ever are stopped some levels down.
  template <class Tell>
  void ForEach(bool newestFirst, Tell tell) {
    if (telling_ == kDeepest) throw std::runtime_error("documents answer each other without end");
    ++telling_;
    const int count = int(entries_.size());
    for (int i = 0; i < count; ++i) {
      const Entry entry = entries_[newestFirst ? count - 1 - i : i];  // a copy: the list may grow meanwhile
      if (entry.object) Guard("a listener", [&] { tell(entry); });
    }
    if (--telling_ == 0) Tidy();
  }

  template <class Method>
  static Method MethodOf(const Entry& entry) {
    Method method;
    std::memcpy(&method, entry.method.data(), sizeof(method));
    return method;
  }

 private:
  static constexpr int kDeepest = 10;

  void Tidy();

  List<Entry> entries_;
  int lastId_ = 0;
  int telling_ = 0;
};

class Subscription {
 public:
  Subscription() = default;
  Subscription(Listeners* listeners, int id) : listeners_(listeners), id_(id) {}
  Subscription(Subscription&& other) noexcept : listeners_(std::move(other.listeners_)), id_(other.id_) {}
  Subscription& operator=(Subscription&& other) noexcept {
    End();
    listeners_ = std::move(other.listeners_);
    id_ = other.id_;
    return *this;
  }
  ~Subscription() { End(); }

  void End() {
    if (listeners_) listeners_->Remove(id_);
    listeners_ = nullptr;
  }

 private:
  Counted<Listeners> listeners_;
  int id_ = 0;
};

// Subscriptions that end together, a member of whoever listens.
using Subscriptions = List<Subscription>;

// What a component tells those who follow it, the first to come first: health, attributes, ammunition...
template <class... Args>
class Signal {
 public:
  template <class Object>
  [[nodiscard]] Subscription Listen(Object* object, void (Object::*method)(Args...)) {
    if (!listeners_) listeners_ = new Listeners;
    const auto call = +[](const Listeners::Entry& entry, Args... args) {
      (static_cast<Object*>(entry.object)->*Listeners::MethodOf<void (Object::*)(Args...)>(entry))(args...);
    };
    return {listeners_, listeners_->Add(object, method, reinterpret_cast<void (*)()>(call))};
  }

  void operator()(Args... args) const {
    if (!listeners_) return;
    const Counted<Listeners> kept = listeners_;
    kept->ForEach(false, [&](const Listeners::Entry& entry) {
      reinterpret_cast<void (*)(const Listeners::Entry&, Args...)>(entry.call)(entry, args...);
    });
  }

 private:
  Counted<Listeners> listeners_;
};
