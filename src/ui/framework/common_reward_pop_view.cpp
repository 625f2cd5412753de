#include "ui/framework/props_item.h"
#include "player/rules/rewards.h"

// What the player has just got. Arguments: the RewardItems and, instead of "Rewards", a title.
class CommonRewardPopView final : public View<ViewType::CommonRewardPopView> {
 public:
  Text title{*this, "title", Lang::Mail(14)};
  GridList<PropsItem> items{*this, "items"};
  Text hint{*this, "hint", Lang::Mail(15)};
  Button back{*this, "back", &CommonRewardPopView::HideView};

  void OnCreate() override {
    ViewBase::OnCreate();
    Find("Info/Cover")->Add<ClickListener>().onClick = [this](const PointerEvent&) { HideView(); };
  }
  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    if (args.empty()) return;
    rewards_ = *args[0].As<const RewardItems*>();
    title.Set(args.size() > 1 ? args[1].As<std::string>() : std::string(Lang::Mail(14)));
    items.centred = true;
    items.Show(static_cast<int>(rewards_.items.size()), [this](PropsItem& cell, int i) {
      cell.SetData({.item = &rewards_.items[static_cast<std::size_t>(i)]});
    });
    LoadViewEnd();
  }

 private:
  RewardItems rewards_;
};
REGISTER_VIEW(CommonRewardPopView);
