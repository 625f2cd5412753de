#pragma once
#include "engine/ui/widgets.h"

// A text of any length, with links: what doesn't fit is scrolled to.
class TextPage : public Scroll {
 public:
  using Scroll::Scroll;

  void Set(std::string_view text);  // and shows its beginning

  void Bind(Object& object) override;

 private:
  Weak<TextWidget> text_;
};
