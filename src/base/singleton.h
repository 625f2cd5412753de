#pragma once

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
