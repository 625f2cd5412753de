#include <cmath>

#include "config/arguments.h"
#include "config/texts/rebate.h"
#include "player/user_info_manager.h"
#include "ui/framework/view.h"

// What the player's account has paid in an earlier test of the game, and the diamonds that it returns.
class RebateView final : public View {
 public:
  Text titleText{*this, "title", Lang::Rebate::Title};
  Button close{*this, "close", &RebateView::HideView};
  Text textLang1{*this, "textLang1", Lang::Rebate::TotalTopUp};
  Text chargeValue{*this, "chargeValue"};
  Text textLang2{*this, "textLang2", Lang::Rebate::DiamondsReturned};
  Picture diamond{*this, "diamond", "ItemIcon|diamond"};
  Text diamondValue{*this, "diamondValue"};
  Text textLang3{*this, "textLang3", Lang::Rebate::SentByMail};

  void Renew() override {
    const float paid = User().openIdRecharge;
    chargeValue.Set(Format(Lang::Rebate::Amount.Get(), Plain(paid)));
    diamondValue.Set(Plain(paid * static_cast<float>(Int(Arg(GameArg::kRebateDiamonds)))));
  }

 private:
  static std::string Plain(float value) {
    return value == std::round(value) ? std::to_string(std::llround(value)) : Format("{0:F2}", value);
  }
};
REGISTER_VIEW(RebateView);
