#pragma once
#include "base/random.h"

// The skill for an entry of a piece of equipment, drawn from those that a group of affixes can give; 0: none.
int DrawAffix(Random& random, int randomGroup, int tier);
