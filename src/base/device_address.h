#pragma once
#include <cstdint>
#include <string>

enum class ADDRESSFAM : std::uint8_t { IPv4, IPv6 };

namespace IPManager {

// An address of this device: the first one of the last network interface that has any. Empty where there is none.
std::string GetIP(ADDRESSFAM family);

}  // namespace IPManager
