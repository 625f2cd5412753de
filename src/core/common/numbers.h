#pragma once
#include <cstdint>
#include <string>

namespace Utility {

// Large numbers as players read them: 9999, 10K, 9999K, 10M, 12B.
std::string DigitalConversion(std::int64_t value);

}  // namespace Utility
