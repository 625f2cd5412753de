#include "base/ref.h"

#include "base/text.h"

MissingReference::MissingReference(std::string_view type)
    : std::runtime_error(Format("a missing {0} was used", type.substr(type.starts_with("const ") ? 6 : 0))) {}
