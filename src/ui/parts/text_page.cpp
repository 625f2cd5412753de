#include "ui/parts/text_page.h"

#include "engine/ui/kit.h"
#include "engine/ui/layout.h"
#include "ui/framework/text_effects.h"

void TextPage::Bind(Object& object) {
  Scroll::Bind(object);
  Object& content = *(*this)->content;
  if (Weak<Object> known = content.Find("Text")) {
    text_ = known->Get<TextWidget>();
    return;
  }
  LineLayout& layout = content.GetOrAdd<LineLayout>();
  layout.vertical = true;
  layout.padding = {28, 22, 28, 22};
  content.GetOrAdd<FitContent>();
  text_ = Kit::AddText(content, "Text", {}, Kit::kText).Get<TextWidget>();
  text_->style.across = TextStyle::Across::Left;
  text_->style.down = TextStyle::Down::Top;
  text_->style.fitDownTo = 0;
  text_->style.lineSpacing = 1.15f;
  FollowLinks(*text_);
}

void TextPage::Set(std::string_view text) {
  text_->text = text;
  (*this)->SetOffset({});
}
