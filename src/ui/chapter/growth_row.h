#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "config/tables/growthability.h"
#include "ui/framework/view.h"

// A group of abilities, which unfolds, or one of them.
struct GrowthRow : UiPart {
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text score{*this, "score"};
  Picture arrow{*this, "arrow"};

  std::function<void()> onClick;

  void OnCreate() override;
  void ShowAbility(const GrowthabilityData& row, std::int64_t own);
  void ShowGroup(const GrowthabilityData& first, std::size_t count, std::int64_t own, bool isOpen);

 private:
  void Show(const GrowthabilityData& row, const std::string& title, std::int64_t own, bool isGroup);
};
