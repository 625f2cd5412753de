#include "checks/json_faults.h"

#include <simdjson.h>

#include <algorithm>
#include <vector>

#include "base/text.h"

namespace {
constexpr std::string_view kSpace = " \t\r\n";
constexpr int kDeepest = 200;  // as deep as the client reads

// Walks through the text as a reader would, and throws the first fault.
class JsonWalk {
 public:
  struct Fault {
    std::size_t at;
    std::string what;
  };

  explicit JsonWalk(std::string_view text) : text_(text) {}

  void Run() {
    Value(0);
    if (!Next().empty()) Need("the end");
  }

 private:
  // The word or sign that follows.
  std::string_view Next() {
    at_ = std::min(text_.find_first_not_of(kSpace, at_), text_.size());
    const std::string_view rest = text_.substr(at_);
    if (rest.empty()) return rest;
    if (rest[0] == '"') {
      std::size_t end = 1;
      while (end < rest.size() && rest[end] != '"' && rest[end] != '\n') end += rest[end] == '\\' ? 2 : 1;
      return rest.substr(0, end + 1);
    }
    constexpr std::string_view kSigns = "{}[],:";
    if (kSigns.find(rest[0]) != kSigns.npos) return rest.substr(0, 1);
    return rest.substr(0, rest.find_first_of(" \t\r\n{}[],:\""));
  }

  [[noreturn]] void Need(std::string_view what) {
    std::string_view found = Next();
    found = found.substr(0, found.find('\n'));
    if (found.starts_with('"') && !IsText(found)) {
      throw Fault{at_, Format("the text {0} has to end on its line; a new line in it is written \\n", found)};
    }
    throw Fault{
        at_, found.empty() ? Format("{0} is needed at the end", what) : Format("{0} is needed, not {1}", what, found)};
  }

  bool Take(std::string_view sign) {
    const bool isThere = Next() == sign;
    if (isThere) at_ += sign.size();
    return isThere;
  }

  void Value(int depth) {
    if (depth > kDeepest) throw Fault{at_, "it is nested too deeply"};
    const std::string_view word = Next();
    const std::size_t start = at_;
    if (Take("{")) return Members(start, depth);
    if (Take("[")) return Items(start, depth);
    if (!IsText(word) && !IsNumber(word) && word != "true" && word != "false" && word != "null") Need("a value");
    at_ += word.size();
  }

  void Members(std::size_t start, int depth) {
    if (Take("}")) return;
    std::vector<std::string_view> names;
    do {
      if (Next().empty()) Close("}", start);
      const std::string_view name = Next();
      if (!IsText(name)) Need("a name in quotes");
      if (std::ranges::find(names, name) != names.end()) throw Fault{at_, Format("{0} stands there twice", name)};
      names.push_back(name);
      at_ += name.size();
      if (!Take(":")) Need("\":\"");
      Value(depth + 1);
    } while (Take(","));
    Close("}", start);
  }

  void Items(std::size_t start, int depth) {
    if (Take("]")) return;
    do {
      if (Next().empty()) Close("]", start);
      Value(depth + 1);
    } while (Take(","));
    Close("]", start);
  }

  // Where the text ends too early, the line of the opening bracket tells more than the last one.
  void Close(std::string_view bracket, std::size_t start) {
    if (Take(bracket)) return;
    if (Next().empty())
      throw Fault{start, Format("the bracket {0} that begins here is never closed", text_.substr(start, 1))};
    Need(Format("\",\" or \"{0}\"", bracket));
  }

  static bool IsText(std::string_view word) { return word.size() > 1 && word.front() == '"' && word.back() == '"'; }

  static bool IsNumber(std::string_view word) {
    if (word.starts_with('-')) word.remove_prefix(1);
    const auto digits = [&word] {
      const std::size_t count = std::min(word.find_first_not_of("0123456789"), word.size());
      word.remove_prefix(count);
      return count > 0;
    };
    const bool isZero = word.starts_with('0');
    const std::size_t before = word.size();
    if (!digits() || (isZero && before - word.size() > 1)) return false;
    if (word.starts_with('.')) {
      word.remove_prefix(1);
      if (!digits()) return false;
    }
    if (word.starts_with('e') || word.starts_with('E')) {
      word.remove_prefix(1);
      if (word.starts_with('+') || word.starts_with('-')) word.remove_prefix(1);
      if (!digits()) return false;
    }
    return word.empty();
  }

  std::string_view text_;
  std::size_t at_ = 0;
};

int LineAt(std::string_view text, std::size_t place) {
  return 1 + static_cast<int>(std::ranges::count(text.substr(0, place), '\n'));
}

bool IsUtf8(std::string_view text) { return simdjson::validate_utf8(text.data(), text.size()); }

std::string FindEncodingFault(std::string_view text) {
  if (text.starts_with("\xef\xbb\xbf")) return "1: a byte order mark stands before the text; save the file without it";
  if (IsUtf8(text)) return {};
  const std::vector<std::string_view> lines = Split(text, '\n').List();
  const auto wrong = std::ranges::find_if_not(lines, IsUtf8);
  return Format("{0}: this isn't UTF-8, as which the file has to be saved", wrong - lines.begin() + 1);
}
}  // namespace

std::string FindJsonFault(std::string_view text) {
  if (std::string fault = FindEncodingFault(text); !fault.empty()) return fault;
  try {
    JsonWalk(text).Run();
    return {};
  } catch (const JsonWalk::Fault& fault) {
    return Format("{0}: {1}", LineAt(text, fault.at), fault.what);
  }
}

int LineOf(std::string_view text, std::string_view words) {
  const std::size_t place = words.empty() ? text.npos : text.find(words);
  return place == text.npos ? 0 : LineAt(text, place);
}
