#pragma once
#include <string_view>

class Object;

// A small card beside something on the display that tells what it is: below it, or above where other buttons are below.
// It goes by itself, or with that thing, and there is only one.
void ShowHudTip(Object& beside, std::string_view title, std::string_view text);
void HideHudTip(Object& screen);
void HideHudTipBeside(const Object& thing);  // not that of anything else
