#pragma once
#include <string>

// The line that asked something of base/ or config/ and so led here, as "src/ui/weapon/rune_page.cpp:42". Empty where
// the program has no line numbers. Only for errors: the first call reads the program's file.
std::string CallingLine();
