#include "base/boxed.h"

#include <charconv>

#include "base/text.h"

std::int64_t Boxed::Whole() const {
  if (const bool* truth = std::get_if<bool>(&value_)) return *truth;
  const auto* text = std::get_if<std::string_view>(&value_);
  if (!text) return Get<std::int64_t>();
  std::int64_t value = 0;
  const auto [end, error] = std::from_chars(text->data(), text->data() + text->size(), value);
  if (error != std::errc() || end != text->data() + text->size()) Refuse();
  return value;
}

void Args::Refuse(std::string_view owner, std::size_t place) {
  throw std::invalid_argument(Format("argument {0} of {1} is of another kind", place + 1, owner));
}
