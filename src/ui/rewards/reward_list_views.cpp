#include "config/texts/commontips.h"
#include "config/texts/mail.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/rewards.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"
#include "ui/rewards/rewards.h"

// What the player has just got: the cells pop in one after another, upon rays. Arguments: the RewardItems and, instead
// of "Rewards", a title.
class CommonRewardPopView final : public View<ViewType::CommonRewardPopView> {
 public:
  Text title{*this, "title", Lang::Mail::RewardTitle};
  ItemCells items{*this, "items", {150, 150}, 20};
  TouchToClose hint{*this, "hint", Lang::Mail::TapToClose};

  CommonRewardPopView() { openSound = "Common/Music/Ui/Reward"; }
  void OnCreate() override {
    ViewBase::OnCreate();
    light_ = &RewardLight::Add(*Find("Info"), 2300, Kit::kAccent);
    light_->GetObject().SetSiblingIndex(1);  // upon the cover, behind the card
  }
  void BeginShow(const Args& args) override {
    if (args.empty()) return;
    title.Set(args.size() > 1 ? args[1].As<std::string>() : std::string(Lang::Mail::RewardTitle));
    items.ShowItems(Together(args[0].As<const RewardItems*>()->items));
    items.PopInAll(0.15f);
    light_->Flare();
  }
  void UpdateView(const Args& args) override {  // more came while it is open
    std::vector<Item> all = items.Items();
    std::ranges::copy(args[0].As<const RewardItems*>()->items, std::back_inserter(all));
    items.ShowItems(Together(all));
    light_->Flare();
  }

 private:
  Weak<RewardLight> light_;
};
REGISTER_VIEW(CommonRewardPopView);

// What there is to get. Arguments: the RewardItems and, where they are given, a title and what follows when the player
// closes it.
class CommonLookPopView final : public View<ViewType::CommonLookPopView> {
 public:
  Text title{*this, "title"};
  ItemCells items{*this, "items", {150, 150}, 20};
  TouchToClose hint{*this, "hint", Lang::CommonTips::TapOutside};

  void BeginShow(const Args& args) override {
    if (args.empty()) return;
    title.Set(args.size() > 1 ? args[1].As<std::string>() : std::string(Lang::CommonTips::Rewards));
    onClose_ = args.size() > 2 ? *args[2].As<const std::function<void()>*>() : std::function<void()>();
    items.ShowItems(args[0].As<const RewardItems*>()->items);
  }
  void HideView() override {
    if (const auto onClose = std::exchange(onClose_, nullptr)) onClose();
    ViewBase::HideView();
  }

 private:
  std::function<void()> onClose_;
};
REGISTER_VIEW(CommonLookPopView);
