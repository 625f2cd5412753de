#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Both kinds of descriptions, of pictures and of sounds, are lines of words and numbers.

// What is wrong, with the file and the line.
struct ArtError {
  std::string message;
};

struct ArtLine {
  std::string place;  // "icons.art:12"
  std::vector<std::string> words;
  bool indented = false;  // belongs to what stands above it
};

[[noreturn]] void Fail(const ArtLine& line, const std::string& what);

// Without blank lines and comments, which start with "# ".
std::vector<ArtLine> ReadLines(const std::string& file, std::string_view text);

std::optional<float> ReadNumber(const std::string& word);

// Walks through the words of a line.
class Reader {
 public:
  explicit Reader(const ArtLine& line, size_t at = 1) : line_(line), at_(at) {}

  bool Done() const { return at_ >= line_.words.size(); }
  bool HasNumber() const { return !Done() && ReadNumber(line_.words[at_]); }
  std::string Word();
  float Next();
  float NextOr(float otherwise) { return HasNumber() ? Next() : otherwise; }
  std::vector<float> Numbers();

 private:
  const ArtLine& line_;
  size_t at_;
};
