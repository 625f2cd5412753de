// How well texts stand out, measured in the picture that the player sees: with all texts, and without them.

#include <gtest/gtest.h>

#include "core/common/view_type.h"
#include "engine/painter.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "hall_world.h"

namespace {
// As the guidelines for accessible contents measure it: from 1, for equal colours, to 21.
float Luminance(const Color& color) {
  const auto linear = [](float c) { return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f); };
  return 0.2126f * linear(color.r) + 0.7152f * linear(color.g) + 0.0722f * linear(color.b);
}
float Contrast(const Color& one, const Color& other) {
  const auto [low, high] = std::minmax({Luminance(one), Luminance(other)});
  return (high + 0.05f) / (low + 0.05f);
}

class ContrastTest : public testing::Test, protected HallWorld {
 protected:
  struct Shown {
    TextWidget* text;
    Painter::Item item;
    float alpha;
  };

  ContrastTest() : HallWorld(Screen::Offscreen) { app.drawsFrames = false; }  // but for those that are measured

  // Those of a screen that say something now. What is switched off or fades is meant to be pale, and what another one
  // covers isn't read.
  std::vector<Shown> TextsOf(const View& view) {
    std::vector<Shown> texts;
    for (const Painter::Item& item : Painter(app).Interface()) {
      auto* text = dynamic_cast<TextWidget*>(item.visual);
      if (!text || text->text.empty() || !text->GetObject().IsBelow(view.GetObject())) continue;
      const Weak<Control> control = text->GetObject().GetInParents<Control>();
      const bool isOpen = !control || (control->Interactable() && app.interface.CanTouch(control->GetObject()));
      const float alpha = item.alpha * text->color.a;
      const bool isTool = text->GetObject().Path().find("/sandbox/") != std::string::npos;
      if (alpha > 0.9f && !isTool && isOpen) texts.push_back({text, item, alpha});
    }
    return texts;
  }

  Image PictureWithout(const std::vector<Shown>& texts) {
    for (const Shown& each : texts) each.text->color.a = 0;
    app.Draw();
    for (const Shown& each : texts) each.text->color.a = each.alpha / each.item.alpha;
    return app.renderer.Screenshot();
  }

  // Of the letter in the middle, when all are put in order; 21 where none can be seen.
  static float ContrastOf(const Shown& shown, const Image& behind) {
    std::vector<float> contrasts;
    for (const Letter& letter : shown.text->Layout().letters) {
      if (letter.character <= ' ') continue;
      const Vec2f middle = shown.item.place * (letter.place + Vec2f{letter.advance / 2, letter.size * 0.5f});
      const int x = int(middle.x), y = behind.height - 1 - int(middle.y);
      const bool isClipped = shown.item.clip && !shown.item.clip->Contains(middle);
      if (isClipped || x < 0 || y < 0 || x >= behind.width || y >= behind.height) continue;
      const std::uint8_t* pixel = behind.At(x, y);
      const Color ground{float(pixel[0]) / 255, float(pixel[1]) / 255, float(pixel[2]) / 255, 1};
      const auto onGround = [&](const Color& colour) {
        return Mix(ground, colour.WithAlpha(1), colour.a * shown.alpha);
      };
      const TextStyle& style = shown.text->style;
      const Color around = style.outline > 0 ? onGround(style.outlineColor) : ground;
      contrasts.push_back(Contrast(onGround(letter.colors[0] * shown.text->color.WithAlpha(1)), around));
    }
    if (contrasts.empty()) return 21;
    const auto middle = contrasts.begin() + std::ssize(contrasts) / 2;
    std::ranges::nth_element(contrasts, middle);
    return *middle;
  }

  static float Wanted(const TextWidget& text) {
    const bool isLarge = text.style.size >= Kit::kTitleText || (text.style.bold && text.style.size >= Kit::kText);
    return isLarge ? 3 : 4.5f;
  }
};

TEST_F(ContrastTest, TextsStandOutOnEveryScreen) {
  for (const ScreenInfo& screen : kScreens) {
    if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
    LeadGuild();
    Open(screen.type);
    for (int i = 0; i < 20; ++i) Frame();
    if (const View* view = app.scenes.FindComponent<ViewManager>()->GetView(screen.type)) {
      const std::vector<Shown> texts = TextsOf(*view);
      const Image behind = PictureWithout(texts);
      for (const Shown& each : texts) {
        const float contrast = ContrastOf(each, behind);
        EXPECT_GE(contrast, Wanted(*each.text))
            << screen.name << ", " << each.text->GetObject().Path() << ": " << each.text->text;
      }
    }
    CloseAll();
    ForgetScreens();
  }
}
}  // namespace
