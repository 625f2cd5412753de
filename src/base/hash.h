#pragma once
#include <string>
#include <string_view>

// Digests as bytes; Hex(Md5(file)) is what server lists give.
std::string Md5(std::string_view bytes);
std::string Md5OfFile(const std::string& path);  // of what can be read of it; needs no memory for it
std::string HmacSha1(std::string_view key, std::string_view bytes);

std::string Hex(std::string_view bytes);  // lower case, two digits a byte

std::string ToBase64(std::string_view bytes);
