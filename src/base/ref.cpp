#include "base/ref.h"

#include "base/calling_line.h"
#include "base/text.h"

namespace {
std::string Describe(std::string_view type) {
  if (type.starts_with("const ")) type.remove_prefix(6);
  const std::string line = CallingLine();
  return Format(line.empty() ? "a missing {0} was used" : "a missing {0} was used in {1}", type, line);
}
}  // namespace

MissingReference::MissingReference(std::string_view type) : std::runtime_error(Describe(type)) {}
