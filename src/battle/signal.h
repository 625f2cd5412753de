#pragma once
#include <array>
#include <cstring>
#include <type_traits>

#include "base/guard.h"
#include "battle/memory.h"

// Who wants to hear of something, and how that ends: whoever listens keeps a Subscription, and is heard from no longer
// when it goes. Both sides may go first, and a listener may add and remove others while it is being told.

// Work that may cause itself again: does it so many levels deep, and no deeper.
class Reentry {
 public:
  template <class Work>
  bool Enter(int deepest, Work work) {
    if (depth_ == deepest) return false;
    struct Level {
      int& depth;
      ~Level() { --depth; }  // also when the work fails
    } level{++depth_};
    work();
    return true;
  }
  int depth() const { return depth_; }

 private:
  int depth_ = 0;
};

// All that is told because of one message. Documents whose buffs call each other for ever are stopped by how deep and
// how long it gets: with several that answer, the depth alone would let it grow like a power.
class AnswerChain {
 public:
  AnswerChain() {
    if (depth_++ > 0) return;
    answers_ = 0;
    hasComplained_ = false;
  }
  ~AnswerChain() { --depth_; }
  AnswerChain(const AnswerChain&) = delete;

  // Whether something may be told to those who are already being told it, so many levels deep.
  bool TakesAnswer(int depth) const { return depth == 0 || ++answers_ <= kLongest; }
  void Complain() const;  // in the log, once

 private:
  static constexpr int kLongest = 1000;

  static thread_local int depth_, answers_;  // a battle stays on one thread
  static thread_local bool hasComplained_;
};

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

  // Tells each listener once, of those that were there when it began. What listeners do may be told in turn.
  template <class Tell>
  void ForEach(bool newestFirst, Tell tell) {
    const AnswerChain chain;
    const bool isTold = chain.TakesAnswer(telling_.depth()) && telling_.Enter(kDeepest, [&] {
      const int count = int(entries_.size());
      for (int i = 0; i < count; ++i) {
        const Entry entry = entries_[newestFirst ? count - 1 - i : i];  // a copy: the list may grow meanwhile
        if (entry.object) Guard("a listener", [&] { tell(entry); });
      }
    });
    if (!isTold) chain.Complain();
    if (telling_.depth() == 0) Tidy();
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
  Reentry telling_;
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
