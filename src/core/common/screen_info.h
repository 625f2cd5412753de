#pragma once
#include <string_view>

#include "config/enums/viewshowtype.h"

// A screen, by its number. Each has a header that tells it, core/common/screens/<name>.h; view_type.h has all of them.
enum class ViewType;
inline constexpr ViewType kNoScreen{};

// A line of core/common/screens.txt.
struct ScreenInfo {
  ViewType type;
  std::string_view name;
  std::string_view templatePath;  // empty: there is nothing to show
  ViewShowType layer;
  std::string_view view;  // the class; empty for templates that are no screens
};
