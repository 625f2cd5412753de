#pragma once
#include <cstdint>
#include <map>
#include <vector>

#include "base/messages/moneytopmsg.h"
#include "ui/framework/view.h"

// What the player has of some currencies, at the upper right above all screens. Which ones is up to the screen in front
// (View::moneyTopInfo_); those that one can get more of have a button for that. What changes counts to its new
// value.
class MoneyBar final : public UiPart {
 public:
  On shown{*this, &MoneyBar::ShowMoneyTop};
  On hidden{*this, MoneyTopMsg::HideMoneyNodes::kId, &MoneyBar::HideMoneyTop};

  static MoneyBar& Add(Object& parent);
  void Renew() override;

 private:
  struct Counter {
    int item;
    Weak<TextWidget> amount;
    Weak<Object> icon, mark;
    std::int64_t shown;
    Weak<Tween> counting;
  };
  void ShowMoneyTop(const MoneyTopMsg::ShowMoneyNodes& message);
  void HideMoneyTop();
  void AddCounter(int item, bool hasMore, float right);
  void CountTo(std::size_t counter, std::int64_t amount);

  std::vector<Counter> counters_;
  std::map<int, std::int64_t> known_;  // what the player last saw: rewards of other screens are counted, too
};
