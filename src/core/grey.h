#pragma once
#include <span>
#include <string_view>

#include "engine/object.h"

namespace Utility {

// Drains all graphics of an interface below the object of their colour, but for those of the objects named:
// for a screen that shows a whole panel as closed.
void SetGrayChilds(Object& object, std::span<const std::string_view> exclude = {});

}  // namespace Utility
