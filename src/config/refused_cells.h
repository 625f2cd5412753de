#pragma once
#include <string>
#include <vector>

#include "config/registry.h"

// The cells of a table's text that don't fit their columns, a line for each: `102 speed: a whole number is needed, not
// "fast"`. The client reads the rest of their rows, and says the same in its log. Throws, saying why, where the text is
// no table; it only gets room behind its end.
std::vector<std::string> RefusedCells(const ConfigInfo& info, std::string& text);
