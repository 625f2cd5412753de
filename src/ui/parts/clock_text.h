#pragma once
#include <string>

// "03:05": minutes and seconds of a fight.
inline std::string ClockText(int seconds) {
  const auto digits = [](int number) { return (number < 10 ? "0" : "") + std::to_string(number); };
  return digits(seconds / 60) + ":" + digits(seconds % 60);
}
