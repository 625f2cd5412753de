#pragma once

// For screens that ask the server again when something has run out: not while an answer may still come. Refusals aren't
// heard, so after ten seconds the question may be put once more.
class Patience {
 public:
  bool MayAsk() {
    if (left_ > 0) return false;
    left_ = 10;
    return true;
  }
  void Second() { left_ -= left_ > 0; }
  void Answered() { left_ = 0; }

 private:
  int left_ = 0;
};
