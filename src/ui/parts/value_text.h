#pragma once
#include <cstdint>
#include <string>

#include "engine/ui/widgets.h"

// A number that counts to its new value. What was gained rises from it in green, what was lost falls in red.
class ValueText : public Text {
 public:
  using Text::Text;

  std::string unit;   // behind the number
  std::string limit;  // behind that, as "/60"

  void SetValue(std::int64_t value);  // at once
  void CountTo(std::int64_t value);

 private:
  void ShowNumber(std::int64_t value) { Set(std::to_string(value) + unit + limit); }

  std::int64_t value_ = 0;
  Weak<Tween> counting_;
};
