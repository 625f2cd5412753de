#include "core/common/numbers.h"

std::string Utility::DigitalConversion(std::int64_t value) {
  if (value < 10'000) return std::to_string(value);
  if (value < 10'000'000) return std::to_string(value / 1000) + "K";
  if (value < 10'000'000'000) return std::to_string(value / 1'000'000) + "M";
  return std::to_string(value / 1'000'000'000) + "B";
}

std::string Utility::PriceConversion(std::int64_t value) {
  const std::int64_t unit = value < 10'000'000 ? 1000 : value < 10'000'000'000 ? 1'000'000 : 1'000'000'000;
  return value % unit == 0 ? DigitalConversion(value) : std::to_string(value);
}
