#include "battle/keywords.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/text.h"

struct Keywords::Known {
  const std::string* text;      // there is but one of each
  std::vector<Keywords> words;  // empty for a single one
};

Keywords::Keywords(std::string_view text, char separator) {
  // Several battles may load their data at once. What was read stays: data names the same things again and again.
  static std::recursive_mutex mutex;
  static auto& texts = *new std::set<std::string, std::less<>>;
  static auto& known = *new std::map<std::pair<const std::string*, char>, Known>;
  if (text.empty()) return;
  const std::scoped_lock lock(mutex);
  auto place = texts.find(text);
  if (place == texts.end()) place = texts.emplace(text).first;
  const auto [entry, isNew] = known.try_emplace({&*place, separator}, Known{&*place, {}});
  known_ = &entry->second;
  if (!isNew || text.find(separator) == text.npos) return;
  for (const std::string_view word : Split(*place, separator)) {
    if (!word.empty()) entry->second.words.emplace_back(word, separator);
  }
}

std::string_view Keywords::Text() const { return known_ ? std::string_view(*known_->text) : std::string_view(); }

std::span<const Keywords> Keywords::Each() const& {
  if (!known_) return {};
  return known_->words.empty() ? std::span(this, 1) : std::span<const Keywords>(known_->words);
}

bool Keywords::operator==(const Keywords& other) const {
  return known_ == other.known_ || (known_ && other.known_ && known_->text == other.known_->text);
}

bool Keywords::Has(const Keywords& word) const {
  const auto words = Each();
  return std::find(words.begin(), words.end(), word) != words.end();
}

bool Keywords::Shares(const Keywords& others) const {
  const auto words = Each();
  return std::any_of(words.begin(), words.end(), [&](const Keywords& word) { return others.Has(word); });
}
