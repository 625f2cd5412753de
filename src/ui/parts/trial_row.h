#pragma once
#include <functional>
#include <string>

#include "ui/framework/view.h"

// A place to choose, with its picture: a trial, a world, a boss that was found. Below the name it says how far the
// player is with it or what it waits for.
class TrialRow final : public UiPart {
 public:
  static constexpr float kHeight = 216;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture chosen{*this, "chosen", "Ui|glassChosen"};
  Picture picture{*this, "picture"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text name{*this, "name"};
  Text remark{*this, "remark"};
  Picture mark{*this, "mark", "Ui|dot"};  // there is something to do

  std::function<void()> onClick;

  void Show(std::string_view sprite, std::string_view title, const std::string& state, bool isLocked, bool isChosen);
  void OnCreate() override;
};
