#include "config/texts/commontips.h"
#include "config/texts/mail.h"
#include "core/common/screens/commonlookpopview.h"
#include "core/common/screens/commonrewardpopview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/rewards.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"
#include "ui/rewards/rewards.h"

// What the player has just got: the cells pop in one after another, upon rays. Arguments: the RewardItems and, instead
// of "Rewards", a title.
class CommonRewardPopView final : public View {
 public:
  Text title{*this, "title", Lang::Mail::RewardTitle};
  ItemCells items{*this, "items", {150, 150}, 20};
  TouchToClose hint{*this, "hint", Lang::Mail::TapToClose};

  CommonRewardPopView() { openSound = "Common/Music/Ui/Reward"; }
  void OnCreate() override {
    View::OnCreate();
    light_ = &RewardLight::Add(*Find("Info"), 2300, Kit::kAccent);
    light_->GetObject().SetSiblingIndex(1);  // upon the cover, behind the card
  }
  void BeginShow(const Args& args) override {
    const Screens::CommonRewardPopView opened = args;
    title.Set(opened.title.empty() ? Lang::Mail::RewardTitle.Get() : opened.title);
    items.ShowItems(Together(opened.rewards->items));
    items.PopInAll(0.15f);
    light_->Flare();
  }
  void UpdateView(const Args& args) override {  // more came while it is open
    const Screens::CommonRewardPopView opened = args;
    std::vector<Item> all = items.Items();
    std::ranges::copy(opened.rewards->items, std::back_inserter(all));
    items.ShowItems(Together(all));
    light_->Flare();
  }

 private:
  Weak<RewardLight> light_;
};
REGISTER_VIEW(CommonRewardPopView);

// What there is to get. Arguments: the RewardItems and, where they are given, a title and what follows when the player
// closes it.
class CommonLookPopView final : public View {
 public:
  Text title{*this, "title"};
  ItemCells items{*this, "items", {150, 150}, 20};
  TouchToClose hint{*this, "hint", Lang::CommonTips::TapOutside};

  void BeginShow(const Args& args) override {
    const Screens::CommonLookPopView opened = args;
    title.Set(opened.title.empty() ? Lang::CommonTips::Rewards.Get() : opened.title);
    onClose_ = opened.onClose ? *opened.onClose : std::function<void()>();
    items.ShowItems(opened.rewards->items);
  }
  void HideView() override {
    if (const auto onClose = std::exchange(onClose_, nullptr)) onClose();
    View::HideView();
  }

 private:
  std::function<void()> onClose_;
};
REGISTER_VIEW(CommonLookPopView);
