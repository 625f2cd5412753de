#pragma once
#include <string_view>

class Object;

// A small card below something on the display that tells what it is. It goes by itself, and there is only one.
void ShowHudTip(Object& beside, std::string_view title, std::string_view text);
