#pragma once
#include "base/ref.h"

// An object that others refer to and that may die before them derives from Owner. What refers to it, a Weak pointer or
// a Callback, reads as empty from the moment its Owner part ends. Nothing is counted or allocated: the owner and all
// that refer to it are links of one ring. They must live on one thread.

class WeakLink {
 public:
  WeakLink() = default;
  WeakLink(const WeakLink&) = delete;
  WeakLink& operator=(const WeakLink&) = delete;

 protected:
  ~WeakLink() { Leave(); }

  void Join(const WeakLink& ring) noexcept {
    previous_ = const_cast<WeakLink*>(&ring);
    next_ = ring.next_;
    previous_->next_ = next_->previous_ = this;
  }
  void Leave() noexcept {
    previous_->next_ = next_;
    next_->previous_ = previous_;
    previous_ = next_ = this;
  }

  WeakLink* previous_ = this;
  WeakLink* next_ = this;
};

// Points to anything, until the Owner given with it ends.
class WeakPointer : WeakLink {
 public:
  WeakPointer() = default;
  WeakPointer(const WeakLink& life, void* target) noexcept : target_(target) { Join(life); }
  WeakPointer(const WeakPointer& other) noexcept : WeakLink(), target_(other.target_) { Join(other); }
  WeakPointer& operator=(const WeakPointer& other) noexcept {
    if (this == &other) return *this;
    Leave();
    target_ = other.target_;
    Join(other);
    return *this;
  }

  void* get() const { return target_; }

 private:
  friend class Owner;
  void* target_ = nullptr;
};

class Owner : WeakLink {
 public:
  Owner() = default;
  Owner(const Owner&) noexcept : WeakLink() {}  // a copy is another object, to which nothing refers yet
  Owner& operator=(const Owner&) noexcept { return *this; }
  ~Owner() { Forget(); }

  // Empties all that refers to this object, as its end does: for objects that go back to a pool.
  void Forget() noexcept {
    while (next_ != this) {
      auto* pointer = static_cast<WeakPointer*>(next_);
      pointer->target_ = nullptr;
      pointer->Leave();
    }
  }

  const WeakLink& Life() const { return *this; }
};

// A pointer to an Owner that reads as null once the object is gone. Using it then throws, as Ref does.
template <class T>
class Weak {
 public:
  Weak() = default;
  Weak(T* object) {
    if (object) pointer_ = WeakPointer(object->Life(), object);
  }
  Weak(Ref<T> object) : Weak(object.get()) {}

  T* get() const { return static_cast<T*>(pointer_.get()); }
  T& operator*() const { return *Ref<T>(get()); }
  T* operator->() const { return &**this; }
  explicit operator bool() const { return get(); }
  bool operator==(const Weak& other) const { return get() == other.get(); }

 private:
  WeakPointer pointer_;
};
