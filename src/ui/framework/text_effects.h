#pragma once
#include <functional>
#include <string>

#include "base/message_bus.h"
#include "engine/draw/font.h"
#include "engine/ui/graphics.h"
#include "engine/ui/pointer.h"

// Small parts that templates put beside texts and pictures.

// A number that counts up when it appears.
class IncrementText final : public Component {
 public:
  enum class ShowType : std::int8_t { Float, Integer };
  float minNum = 0, maxNum = 100, time = 2;  // seconds
  ShowType showType = ShowType::Float;

  void OnStart() override;
  void Describe(Fields& fields) override;
};

// More room between the letters of a line.
class UiTextSpace final : public TextEffect {
 public:
  float textSpacing = 1;

  void Modify(TextLayout& text) override;
  void Describe(Fields& fields) override;
};

// Colours that wander through a text from left to right, two seconds for each pair.
class FontGradient final : public TextEffect {
 public:
  Color leftColor{0, 1, 0}, middleColor{1, 0.92f, 0.016f}, rightColor{1, 0, 1};

  void OnFrame() override;
  void Modify(TextLayout& text) override;
  void Describe(Fields& fields) override;

 private:
  float rate_ = 1;  // 1: all of the text has the right colour, -1: the left one
  int sweep_ = 0;
};

// Follows the links of the text beside it: a number explains the word by that row of the table of quotes, a web address
// leads to its page, and other links to the target that somebody has for them. A screen can do something else with all.
class TextLinkClickListener final : public PointerListener {
 public:
  // Where links with that id lead, for as long as the client runs.
  struct Target {
    Target(std::string_view link, void (*open)());
  };

  std::function<void(const TextLink& link)> onLink;

  bool Takes(PointerEvent::Kind kind) const override { return kind == PointerEvent::Click; }
  void OnPointer(const PointerEvent& event) override;
};
void FollowLinks(TextWidget& text);  // from now on

// A picture with words in it, in the language of the moment.
class PicLangController final : public Component {
 public:
  int picLangId = 0;

  void OnStart() override;
  void Describe(Fields& fields) override;

 private:
  void Load();

  MessageManager::Subscription changeLanguage_;
};

class PlayButtonSound final : public PointerListener {
 public:
  std::string soundPath;

  bool Takes(PointerEvent::Kind kind) const override { return kind == PointerEvent::Click; }
  void OnPointer(const PointerEvent&) override;
  void Describe(Fields& fields) override;
};

// Hides its object some seconds after it was shown.
class DisableObj final : public Component {
 public:
  float seconds = 5;

  void OnEnable() override;
  void OnDisable() override { CancelCalls(); }
  void Hide() { GetObject().SetActive(false); }
  void Describe(Fields& fields) override;
};
