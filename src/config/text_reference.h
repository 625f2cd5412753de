#pragma once
#include <string_view>

#include "config/cells.h"
#include "config/language_row.h"

struct HttpResponse;

// Texts that data names: "Loginlang|LogIn" is the row with the key "LogIn" of the language table "loginlang".
namespace Utility {

// The text in the language of the moment, or none where the reference leads nowhere.
std::string_view GetLangValueByLine(std::string_view reference);
std::string_view GetLangValue(std::string_view table, std::string_view key);

// What the player reads about a result code of the game server.
std::string_view GetTextByErrorCode(int code);

// The same about an answer that is of no use: the line failed, or what came can't be read.
LangText WhyUseless(const HttpResponse& response);

}  // namespace Utility
