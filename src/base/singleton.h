#pragma once
#include "base/ref.h"

// The one instance of a manager that serves the whole client: `class TimeManager : public Singleton<TimeManager>`.
// It is made on first use and never destroyed, so that whatever ends last can still reach it.
template <class T>
class Singleton {
 public:
  static T& Instance() {
    static T& instance = *new T;
    return instance;
  }
};

// A manager that has an owner, as a member of the root object, and is used from everywhere all the same:
// `class AudioMgr : public OwnedSingleton<AudioMgr>`. The one made last answers until it ends, so a test makes its own.
template <class T>
class OwnedSingleton {
 public:
  static T& Instance() { return *Ref<T>(static_cast<T*>(current_)); }
  static bool Exists() { return current_; }

  OwnedSingleton(const OwnedSingleton&) = delete;

 protected:
  OwnedSingleton() : previous_(current_) { current_ = this; }
  ~OwnedSingleton() { current_ = previous_; }

 private:
  static inline OwnedSingleton* current_ = nullptr;
  OwnedSingleton* previous_;
};
