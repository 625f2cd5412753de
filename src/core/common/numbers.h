#pragma once
#include <cstdint>
#include <string>

namespace Utility {

// Large numbers as players read them: 9999, 10K, 9999K, 10M, 12B.
std::string DigitalConversion(std::int64_t value);

// What something costs, beside what the player has: short only where nothing is lost, 12K but 12900.
std::string PriceConversion(std::int64_t value);

}  // namespace Utility
