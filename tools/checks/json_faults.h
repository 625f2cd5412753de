#pragma once
#include <string>
#include <string_view>

// Where a text breaks the rules of JSON, and what should stand there: `14: "," or "]" is needed, not "walls"`. A name
// that an object has twice is a fault, too, as only one of them would be read, and so is another encoding than UTF-8.
// Empty where nothing is wrong.
std::string FindJsonFault(std::string_view text);

// The first line that holds those words, from 1 on; 0 where none does.
int LineOf(std::string_view text, std::string_view words);
