#pragma once
#include <cstdint>

// How often this thread took memory from the system.
std::int64_t Allocations();
