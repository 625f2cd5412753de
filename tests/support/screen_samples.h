#pragma once
#include <vector>

#include "base/boxed.h"

enum class ViewType;

// What a screen is opened with, for tests that open all of them. Nothing for one that needs nothing.
using Sample = std::vector<Boxed>;
Sample SampleFor(ViewType screen);
