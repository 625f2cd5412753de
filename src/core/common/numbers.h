#pragma once
#include <cstdint>
#include <string>

namespace Utility {

// The value times a rate in which 1000 is the whole, rounded towards 0.
constexpr std::int32_t DivValue(std::int32_t value, std::int32_t rate) { return value * rate / 1000; }

// Large numbers as players read them: 9999, 10K, 9999K, 10M, 12B.
std::string DigitalConversion(std::int64_t value);

}  // namespace Utility
