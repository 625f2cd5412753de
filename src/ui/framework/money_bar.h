#pragma once
#include <vector>

#include "ui/framework/view.h"

// What the player has of some currencies, in a line that ends at the right edge of its object. Those that one can get
// more of have a button for that.
class MoneyBar final : public Component {
 public:
  void Show(const MoneyTopInfo& info);
  void Refresh();

 private:
  struct Counter {
    MonenyTopType type;
    Weak<TextWidget> amount;
  };
  void Add(MonenyTopType type, bool hasMore, float right);

  std::vector<Counter> counters_;
};
