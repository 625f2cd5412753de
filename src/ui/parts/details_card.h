#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "ui/framework/view.h"

// What a page says of the thing that was chosen: a piece of equipment, a servant, a rune.
struct Details {
  struct Line {
    std::string name, value;
    float change = 0;  // against what it would replace
  };
  std::string name{}, kind{}, text{};
  int quality = 1;
  Sprite picture{};
  std::string changeName{};  // of the one number that says whether it is worth it
  std::int64_t change = 0;   // 0: not shown
  std::vector<Line> lines{};
  std::string action{}, other{};  // the words of its buttons; none: no button
};

class DetailsLine final : public UiPart {
 public:
  Text name{*this, "name"};
  Text value{*this, "value"};
  Picture arrow{*this, "arrow"};
  Text change{*this, "change"};

  void Show(const Details::Line& line);
};

class DetailsCard final : public UiPart {
 public:
  Picture glow{*this, "glow", "Ui|glow"};
  Picture picture{*this, "picture"};
  Text name{*this, "name"};
  Text kind{*this, "kind"};
  Text changeName{*this, "changeName"};
  Picture arrow{*this, "arrow"};
  Text change{*this, "change"};
  RowList<DetailsLine> lines{*this, "lines", 54};
  Text text{*this, "text"};
  Button action{*this, "action", &DetailsCard::PressAction};
  Button other{*this, "other", &DetailsCard::PressOther};

  std::function<void()> onAction, onOther;

  void Show(const Details& details);

 private:
  void PressAction() {
    if (onAction) onAction();
  }
  void PressOther() {
    if (onOther) onOther();
  }
};
