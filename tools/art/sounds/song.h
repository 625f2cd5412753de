#pragma once
#include <vector>

#include "reader.h"

// Plays the lines of a song, from its tempo on: a loop without a gap, left and right in turn. data/art/README.md tells
// how songs are written.
std::vector<float> PlaySong(const std::vector<ArtLine>& lines);
