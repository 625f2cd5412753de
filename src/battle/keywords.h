#pragma once
#include <span>
#include <string_view>

// What data calls things by, as a field joins it: the keywords of an effect, the types of weapon that a bonus is for. A
// text is taken apart once, when it is read; from then on fights compare no texts.
class Keywords {
 public:
  Keywords() = default;                                            // none
  explicit Keywords(std::string_view text, char separator = ',');  // keeps the text; for when data is loaded

  bool empty() const { return !known_; }
  std::string_view Text() const;
  std::span<const Keywords> Each() const&;  // a single one is its own list
  std::span<const Keywords> Each() const&& = delete;
  bool operator==(const Keywords& other) const;  // the same text
  bool Has(const Keywords& word) const;          // the whole text of the other is one of these
  bool Shares(const Keywords& others) const;     // one of these is one of the others

 private:
  struct Known;
  const Known* known_ = nullptr;
};
