#pragma once
#include <string_view>
#include <vector>

// The name that the writer of a wrong one may have meant: the known one that differs from it in the fewest letters.
// Empty where none is near.
std::string_view Nearest(std::string_view name, const std::vector<std::string_view>& known);
