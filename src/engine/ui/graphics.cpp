#include "engine/ui/graphics.h"

#include <tuple>

#include "engine/app.h"

REGISTER_COMPONENT(ImageWidget);
REGISTER_COMPONENT(TextWidget);

void Graphic::Describe(Fields& fields) {
  Visual::Describe(fields);
  fields("touchable", touchable);
}

Renderer::Look Graphic::Look(float alpha) const {
  Renderer::Look look = LookWith(alpha);
  look.color = Color{light, light, light, 1} * look.color;
  return look;
}

void ImageWidget::Draw(const Placement& place, float alpha) {
  Renderer::Look look = Look(alpha);
  if (look.color.a <= 0) return;
  Rect area = GetObject().Rectangle();
  Renderer& renderer = GetApp().renderer;
  if (!sprite) return renderer.DrawRect(place, area, look.color, look.material);
  if (keepShape || coversAll) {
    const Vec2f own = sprite.Size();
    const auto [least, most] = std::minmax({area.width / own.x, area.height / own.y});
    const Vec2f size = own * (coversAll ? most : least);
    area = {area.Center().x - size.x / 2, area.Center().y - size.y / 2, size.x, size.y};
  }
  look.fill = fill;
  renderer.Draw(sprite, place, area, look);
}

void ImageWidget::Describe(Fields& fields) {
  Graphic::Describe(fields);
  fields("sprite", sprite)("fill", fill)("keepShape", keepShape)("coversAll", coversAll);
}

// ---------------------------------------------------------------------------------------------------------------------

void DescribeFields(Fields& fields, TextStyle& style) {
  fields("size", style.size)("bold", style.bold)("across", style.across)("down", style.down)("wrap", style.wrap);
  fields("fitDownTo", style.fitDownTo)("lineSpacing", style.lineSpacing)("outline", style.outline);
  fields("outlineColor", style.outlineColor)("rich", style.rich);
}

bool TextWidget::Source::operator==(const Source& o) const {
  const auto all = [](const Source& s) {
    const TextStyle& t = s.style;
    return std::tuple(s.area.x, s.area.y, s.area.width, s.area.height, t.size, t.bold, t.across, t.down, t.wrap,
                      t.fitDownTo, t.lineSpacing, t.outline, t.outlineColor.r, t.outlineColor.g, t.outlineColor.b,
                      t.outlineColor.a, t.rich);
  };
  return text == o.text && all(*this) == all(o);
}

const TextLayout& TextWidget::Layout() const {
  const Rect area = GetObject().Rectangle();
  Source source{text, style, area};
  if (known_ != source) {
    layout_ = GetApp().fonts.Layout(text, style, area);
    known_ = std::move(source);
    for (TextEffect* effect : GetObject().GetAll<TextEffect>()) {
      if (effect->Running()) effect->Modify(layout_);
    }
  }
  return layout_;
}

const TextLink* TextWidget::LinkAt(Vec2f screen) const {
  return Layout().LinkAt(Interface::ScreenToLocal(GetObject(), screen));
}

Vec2f TextWidget::PreferredSize(float width) const {
  Source source{text, style, {0, 0, style.wrap ? width : 0, 0}};
  if (!measured_ || measured_->first != source) {
    const Vec2f size = GetApp().fonts.Measure(text, style, source.area.width);
    measured_ = {std::move(source), size};
  }
  return measured_->second;
}

void TextWidget::Draw(const Placement& place, float alpha) {
  const Renderer::Look look = Look(alpha);
  if (look.color.a <= 0 || text.empty()) return;
  const TextLayout& all = Layout();
  if (shownLetters < 0 || shownLetters >= int(all.letters.size())) {
    return GetApp().fonts.Draw(all, place, look.color, look.material);
  }
  TextLayout part = all;
  part.letters.resize(size_t(shownLetters));
  GetApp().fonts.Draw(part, place, look.color, look.material);
}

Tween TypeText(TextWidget& widget, std::string text, float seconds) {
  widget.text = std::move(text);
  widget.shownLetters = 0;
  const auto show = [&widget](float share) {
    widget.shownLetters = share < 1 ? int(share * float(widget.Layout().letters.size())) : -1;
  };
  return Tween(
             widget, [] { return 0.0f; }, show, 1, seconds)
      .SetEase(Ease::Linear);
}

void TextWidget::Describe(Fields& fields) {
  Graphic::Describe(fields);
  fields("text", text)("style", style);
}
