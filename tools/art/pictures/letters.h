#pragma once
#include <string_view>
#include <vector>

#include "engine/geometry.h"

// The outlines of a line of text, centred on `middle`, with capitals of about 0.73 times the size.
std::vector<std::vector<Vec2f>> LetterOutlines(std::string_view text, Vec2f middle, float size);
