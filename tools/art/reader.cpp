/*
 * Splits descriptions into lines of words and reads words and numbers from them in order.
 * ReadLines makes the ArtLines, a Reader steps through one of them, and its failures go through
 * Fail, which adds the place.
 */
#include "reader.h"

#include <algorithm>
#include <charconv>

namespace {

std::vector<std::string> Words(std::string_view line) {
  std::vector<std::string> words;
  for (size_t at = 0; at < line.size();) {
    size_t start = line.find_first_not_of(" \t,\r", at);
    if (start == line.npos) break;
    bool quoted = line[start] == '"';
    // A quoted word runs to the next quote and may hold blanks and commas. Where the closing quote
    // is missing, it takes the rest of the line.
    size_t end = quoted ? line.find('"', start + 1) : line.find_first_of(" \t,\r", start);
    end = std::min(end, line.size());
    if (line.substr(start, end - start) == "#") break;  // a comment, where "C#" is none
    words.push_back(std::string(line.substr(start + quoted, end - start - quoted)));
    // Steps over the closing quote, which would otherwise open another word.
    at = end + quoted;
  }
  return words;
}

}  // namespace

void Fail(const ArtLine& line, const std::string& what) { throw ArtError{line.place + ": " + what}; }

std::vector<ArtLine> ReadLines(const std::string& file, std::string_view text) {
  std::vector<ArtLine> lines;
  for (int number = 1; !text.empty(); number++) {
    size_t end = std::min(text.find('\n'), text.size());
    std::string_view row = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    // The number also counts lines that are dropped below, so places match the file.
    ArtLine line{file + ":" + std::to_string(number), Words(row)};
    if (line.words.empty()) continue;
    line.indented = row[0] == ' ' || row[0] == '\t';
    lines.push_back(std::move(line));
  }
  return lines;
}

std::optional<float> ReadNumber(const std::string& word) {
  float number = 0;
  auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
  // The whole word must be used up: "12px" is no number.
  if (error != std::errc() || end != word.data() + word.size()) return {};
  return number;
}

std::string Reader::Word() {
  if (Done()) Fail(line_, "something is missing at the end");
  return line_.words[at_++];
}

float Reader::Next() {
  if (Done()) Fail(line_, "a number is missing at the end");
  if (!HasNumber()) Fail(line_, "a number is missing before \"" + line_.words[at_] + "\"");
  return *ReadNumber(line_.words[at_++]);
}

std::vector<float> Reader::Numbers() {
  std::vector<float> numbers;
  while (HasNumber()) numbers.push_back(Next());
  return numbers;
}
