#pragma once

// A state that several sources can hold at once; it lasts while one of them does.
class StateCount {
 public:
  explicit operator bool() const { return holders_ > 0; }
  void Set(bool hold) {
    if (hold) {
      ++holders_;
    } else if (holders_ > 0) {
      --holders_;
    }
  }

 private:
  int holders_ = 0;
};
