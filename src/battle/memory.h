#pragma once
#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

#include "base/owner.h"

// Memory and life time of what a battle makes by the thousand.
//
// What has one owner is a member, a value or a std::unique_ptr. What others still read after it ended (entities,
// weapons, skills, muzzles) is held through Counted<T>: "ended" is a state of the object, its memory returns when
// nobody holds it. Whoever only asks "does it still live?" keeps its id.

// Blocks that were given back are handed out again, so a battle in full swing takes nothing from the system. Battles
// may run on several threads; each thread keeps its own free blocks.
void* TakeBlock(std::size_t size);
void ReturnBlock(void* block, std::size_t size);

// Base of objects that come and go in battle.
struct Recycled {
  static void* operator new(std::size_t size) { return TakeBlock(size); }
  static void operator delete(void* block, std::size_t size) { ReturnBlock(block, size); }
};

// An effect or buff: it may end the very thing that is stepping it, so it is taken off its list at once but deleted
// when the frame is over, see Battle::Bury.
struct Transient : Recycled {
  Transient() = default;
  Transient(const Transient&) = delete;
  virtual ~Transient() = default;
};

template <class T>
struct RecycledAllocator {
  using value_type = T;
  RecycledAllocator() = default;
  template <class U>
  RecycledAllocator(const RecycledAllocator<U>&) {}
  T* allocate(std::size_t count) { return static_cast<T*>(TakeBlock(count * sizeof(T))); }
  void deallocate(T* block, std::size_t count) { ReturnBlock(block, count * sizeof(T)); }
  bool operator==(const RecycledAllocator&) const { return true; }
};

template <class T>
using List = std::vector<T, RecycledAllocator<T>>;

// An object with a count of those who hold it. A battle stays on one thread, so the count is a plain number.
class CountedObject : public Recycled {
 public:
  CountedObject() = default;
  CountedObject(const CountedObject&) = delete;
  virtual ~CountedObject() = default;

  static void Retain(CountedObject* object) { ++object->holders_; }
  static void Release(CountedObject* object) {
    if (--object->holders_ == 0) delete object;
  }

 private:
  int holders_ = 0;
};

template <class T>
class Counted {
 public:
  Counted() = default;
  Counted(std::nullptr_t) {}
  Counted(T* object) : object_(object) {
    if (object_) T::Retain(object_);
  }
  Counted(const Counted& other) : Counted(other.object_) {}
  Counted(Counted&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  ~Counted() {
    if (object_) T::Release(object_);
  }
  Counted& operator=(Counted other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  operator T*() const { return object_; }

 private:
  T* object_ = nullptr;
};

// A part of an object that has a file of its own: constant where its owner is.
template <class T>
class Owned {
 public:
  Owned() = default;
  Owned(std::unique_ptr<T> part) : part_(std::move(part)) {}

  explicit operator bool() const { return bool(part_); }
  T* get() { return part_.get(); }
  const T* get() const { return part_.get(); }
  T* operator->() { return part_.get(); }
  const T* operator->() const { return part_.get(); }
  T& operator*() { return *part_; }
  const T& operator*() const { return *part_; }

 private:
  std::unique_ptr<T> part_;
};

class BattleObjects;

// A counted object that belongs to one battle. References between such objects run in circles (an avatar's buff knows
// who sent it, often the avatar itself), so the battle's end deletes all that are left, whoever holds them. Hence a
// destructor only frees memory and asks no other battle object; what an end does to the battle stands in Dispose().
class BattleObject : public CountedObject, public Owner {
 public:
  ~BattleObject() override;

  static void Release(CountedObject* object) {
    if (!ending_) CountedObject::Release(object);
  }

 private:
  friend BattleObjects;
  static thread_local bool ending_;  // a battle of this thread is deleting its objects, in any order

  BattleObject* previous_ = nullptr;
  BattleObject* next_ = nullptr;
};

// All counted objects of one battle.
class BattleObjects {
 public:
  BattleObjects();
  ~BattleObjects();

  // From here on references are no longer counted: the battle takes itself apart, this list last.
  void BeginEnd();

  template <class T>
  T* Add(T* object) {
    Link(object);
    return object;
  }

 private:
  struct End final : BattleObject {};
  void Link(BattleObject* object);

  End end_;
};
