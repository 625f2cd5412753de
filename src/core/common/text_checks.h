#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// What players type and others will see goes through these before it is sent. Widths count letters beyond ASCII twice,
// as base/text.h says.
namespace Utility {

// Masks every forbidden word, in any letter case. True where there was one.
bool MaskForbiddenWords(std::string& text, std::string_view mask = "*");  // of chat lines, notices, mails
bool MaskForbiddenNames(std::string& text, std::string_view mask = "*");  // of names

// Cuts the text to the width. True where it was too long.
bool CutInput(std::string& text, int maxWidth);

// Names on the Korean channel hold nothing but Hangul syllables, Latin letters and digits; elsewhere all will do.
bool KoreaCheckStr(std::string_view text, int channel);

bool IsNumeric(std::string_view text);  // one or more digits, of any script, and nothing else

}  // namespace Utility
