#include "engine/draw/font.h"

#include <gtest/gtest.h>

namespace {

class FontTest : public testing::Test {
 protected:
  Renderer renderer{{.screen = Screen::None}};
  Fonts fonts{renderer};

  // The text as its lines stand, with "|" between them.
  static std::string Lines(const TextLayout& layout) {
    std::string text;
    float y = layout.letters.empty() ? 0 : layout.letters[0].place.y;
    for (const Letter& letter : layout.letters) {
      if (letter.place.y != y) text += '|';
      y = letter.place.y;
      text += letter.character == '\n' ? "/" : letter.character < 128 ? std::string(1, char(letter.character)) : "*";
    }
    return text;
  }
};

TEST_F(FontTest, BreaksLinesWhereAReaderExpectsIt) {
  struct {
    const char* text;
    float width;
    const char* lines;
  } cases[] = {
      {"one two three", 0, "one two three"},
      {"one two three", 130, "one two |three"},
      {"a\nb\n", 0, "a/|b/"},
      {"unbreakable", 60, "unb|reak|able"},
      {"你好世界", 60, "**|**"},
      {"你好，世界", 60, "*|**|**"},  // no line starts with a comma
      {"한국어 텍스트", 100, "*** |***"},
      {"a <b", 0, "a <b"},
  };
  for (auto& c : cases) EXPECT_EQ(Lines(fonts.Layout(c.text, {.size = 28}, {0, 0, c.width, 0})), c.lines) << c.text;
}

TEST_F(FontTest, AMeasuredTextFitsWhatItMeasured) {
  for (const char* text : {"Confirm", "确定 OK", "a longer text, with blanks", "₩500"}) {
    float width = fonts.Measure(text, {}).x;
    EXPECT_GT(width, 10);
    EXPECT_EQ(fonts.Layout(text, {}, {0, 0, width, 0}).lines, 1) << text;
  }
}

TEST_F(FontTest, AlignsInTheArea) {
  Rect area{100, 200, 300, 100};
  TextStyle style{.size = 20, .across = TextStyle::Across::Right, .down = TextStyle::Down::Bottom};
  TextLayout text = fonts.Layout("ab \ncd", style, area);
  const Letter &b = text.letters[1], &d = text.letters[5];
  EXPECT_NEAR(b.place.x + b.advance, 400, 0.01f);  // the blank hangs over
  EXPECT_NEAR(d.place.x + d.advance, 400, 0.01f);
  EXPECT_GT(d.place.y, 200);
  EXPECT_LT(d.place.y, 210);
  EXPECT_NEAR(text.size.y, 48, 0.01f);
  style.across = TextStyle::Across::Center;
  style.down = TextStyle::Down::Middle;
  text = fonts.Layout("x", style, area);
  EXPECT_NEAR(text.letters[0].place.x + text.letters[0].advance / 2, 250, 0.01f);
  EXPECT_NEAR(text.letters[0].place.y, 243, 3);
}

TEST_F(FontTest, ShrinksToFit) {
  TextStyle style{.size = 40, .fitDownTo = 10};
  TextLayout text = fonts.Layout("Strengthen", style, {0, 0, 100, 50});
  EXPECT_EQ(text.lines, 1);
  EXPECT_LE(text.size.x, 100.01f);
  EXPECT_GT(text.letters[0].size, 14);
  EXPECT_EQ(fonts.Layout("Strengthen", style, {0, 0, 4, 4}).letters[0].size, 10);
}

TEST_F(FontTest, ReadsTags) {
  TextLayout text = fonts.Layout(
      "<color=#FF0000>3</color>/5 <size=50>%</size><color=none>x <b>y</b><link=\"12\">a<color=red>b</color></link>", {},
      {});
  EXPECT_EQ(Lines(text), "3/5 %<color=none>x yab");
  EXPECT_EQ(text.letters[0].colors[0], Color::Hex(0xff0000));
  EXPECT_EQ(text.letters[1].colors[0], Color());
  EXPECT_EQ(text.letters[4].size, 50);
  EXPECT_TRUE(text.letters[19].bold);
  ASSERT_EQ(text.links.size(), 1u);
  EXPECT_EQ(text.links[0].id, "12");
  EXPECT_EQ(text.links[0].text, "ab");
  const Letter& b = text.letters.back();
  EXPECT_EQ(text.LinkAt(b.place + Vec2f{1, 1}), &text.links[0]);
  EXPECT_FALSE(text.LinkAt(text.letters[2].place));
  EXPECT_EQ(fonts.Layout("<b>x</b>", {.rich = false}, {}).letters.size(), 8u);
}

TEST_F(FontTest, ALinkOverTwoLinesHasTwoAreas) {
  TextLayout text = fonts.Layout("<link=1>one two</link>", {}, {0, 0, 60, 0});
  ASSERT_EQ(text.links[0].areas.size(), 2u);
  EXPECT_GT(text.links[0].areas[0].y, text.links[0].areas[1].y);
}

TEST_F(FontTest, BrokenTextDoesNotStopIt) {
  EXPECT_EQ(fonts.Layout("a\xff\xe4\xbd", {}, {}).letters.size(), 4u);
  EXPECT_TRUE(fonts.Layout("", {}, {}).letters.empty());
}

TEST(FontPixels, LettersAreCrispWithTheirOutlineBelow) {
  Renderer renderer({.screen = Screen::Offscreen, .width = 100, .height = 60});
  Fonts fonts(renderer);
  auto draw = [&](float outline) {
    TextStyle style{
        .size = 40, .across = TextStyle::Across::Center, .outline = outline, .outlineColor = Color::Hex(0xff0000)};
    TextLayout text = fonts.Layout("I", style, {0, 0, 100, 50});
    renderer.Begin({.clear = Color::Hex(0)});
    fonts.Draw(text, Placement::At({0.3f, 0.4f}));
    renderer.End();
    return renderer.Screenshot();
  };
  auto count = [](const Image& image, auto condition) {
    int pixels = 0;
    for (size_t i = 0; i < image.pixels.size(); i += 4) pixels += condition(&image.pixels[i]);
    return pixels;
  };
  auto white = [](const uint8_t* p) { return p[0] == 255 && p[1] == 255; };
  auto red = [](const uint8_t* p) { return p[0] > 200 && p[1] < 50; };
  Image plain = draw(0), outlined = draw(3);
  EXPECT_GT(count(plain, white), 60);
  EXPECT_EQ(count(plain, red), 0);
  EXPECT_EQ(count(outlined, white), count(plain, white));
  EXPECT_GT(count(outlined, red), 100);
}

}  // namespace
