#pragma once
#include <string_view>
#include <vector>

#include "engine/draw/font.h"

// The characters of a text with what its tags say about each; not placed yet. Tags that nobody knows stay as text.
std::vector<Letter> ReadRichText(std::string_view text, const TextStyle& style, std::vector<TextLink>& links);
