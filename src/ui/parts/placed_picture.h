#pragma once
#include <optional>
#include <string_view>

#include "ui/framework/view.h"

// A picture whose subjects differ in shape: a column says for each how far it is moved from where the layout has it,
// and how much larger it is.
class PlacedPicture final : public Picture {
 public:
  using Picture::Picture;
  void Set(std::string_view sprite, std::string_view place);

 private:
  std::optional<Vec2f> home_;
};
