#pragma once
#include <string>

// The keys of a desk. They count by their place, so that W A S D lies under the same fingers whatever the keyboard's
// language has printed there.

int KeyAt(int scancode);  // as in Input, by the place that the window names; other keys have numbers of their own
std::string PrintedOn(int key);  // of a letter or digit: "W", or "Z" in France
