#pragma once
#include <cstdint>

#include "battle/memory.h"
#include "battle/signal.h"

class Avatar;

// Mana, which skills cost.
class MagicValueMgr : public Recycled {
 public:
  explicit MagicValueMgr(Avatar& owner);

  void Reset();
  void UpdateMagicValue(std::int64_t change);  // 0 only tells it again
  void SetupCurMagicValue(std::int64_t value);
  void ResetInitMagicValue();
  std::int64_t GetCurMagicValue() const { return cur_; }
  std::int64_t maxMagicValue() const { return max_; }
  bool lockMagic = false;

  Signal<std::int64_t, std::int64_t, std::int64_t> magicChangeEvent;  // per mille, now, maximum

 private:
  std::int64_t StartValue() const;
  void UpdateRate();
  void Tell(std::int64_t maximum) const;

  Avatar& owner_;
  std::int64_t cur_ = 0, max_ = 0;
  std::int64_t rate_ = 100000;  // of 100000
};
