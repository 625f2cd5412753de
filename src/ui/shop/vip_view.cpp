#include <algorithm>
#include <string_view>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/shoptype.h"
#include "config/tables/vip.h"
#include "config/text_reference.h"
#include "config/texts/vip.h"
#include "core/common/screens/shopview.h"
#include "engine/app.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "player/user_info_manager.h"
#include "ui/parts/free_by_advert.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/rewards.h"

namespace {
int OwnLevel() { return static_cast<int>(User().playerInfo.vipLevel); }
bool IsTaken(int level) { return std::ranges::find(User().vipGoalLvs, level) != User().vipGoalLvs.end(); }

// The lowest level that has a reward of a kind.
int FirstWith(std::int32_t VipData::*unlock) {
  for (const VipData& row : GetConfigDic<VipData>()) {
    if (row.*unlock >= 1) return row.id;
  }
  return 0;
}
}  // namespace

// One of the rewards of a level.
class VipReward final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|inset"};
  Text label{*this, "label"};
  Text lockedUntil{*this, "lockedUntil"};
  ItemCells items{*this, "items", {110, 110}};
  Button claim{*this, "claim", Lang::Vip::Claim, [](VipReward& reward) { reward.onClaim(); }};

  std::function<void()> onClaim;

  enum class State { Locked, Open, Taken, Elsewhere };  // it belongs to the level that the player has
  void Show(LangText name, std::string_view cell, State state, int unlockLevel) {
    label.Set(name.Get());
    items.ShowItems(cell);
    lockedUntil.Set(state == State::Locked ? Format(Lang::Vip::UnlockLevel.Get(), unlockLevel) : std::string());
    claim.Show(state != State::Elsewhere);
    claim->interactable = state == State::Open;
    claim.SetText((state == State::Open    ? Lang::Vip::Claim
                   : state == State::Taken ? Lang::Vip::Claimed
                                           : Lang::Vip::Locked)
                      .Get());
  }
};
REGISTER_COMPONENT(VipReward);

// What each VIP level brings: rights, a reward for reaching it, and one every day and week.
class VipView final : public View {
 public:
  Text title{*this, "title", Lang::Vip::Title};
  Button back{*this, "back", &VipView::HideView};
  Picture badge{*this, "badge"};
  ProgressBar progress{*this, "progress"};
  Text experience{*this, "experience"};
  Text toNext{*this, "toNext"};
  Button pay{*this, "pay", Lang::Vip::Recharge, &VipView::OpenShop};
  Button lower{*this, "lower", " ", [](VipView& view) { view.Look(view.level_ - 1); }};
  Picture lowerSign{*this, "lower/sign", "Ui|left"};
  Picture lowerMark{*this, "lowerMark", "Ui|dot"};
  Text level{*this, "level"};
  Button higher{*this, "higher", " ", [](VipView& view) { view.Look(view.level_ + 1); }};
  Picture higherSign{*this, "higher/sign", "Ui|right"};
  Picture higherMark{*this, "higherMark", "Ui|dot"};
  Text rights{*this, "rights"};
  PanelOf<VipReward> daily{*this, "daily"};
  PanelOf<VipReward> weekly{*this, "weekly"};
  PanelOf<VipReward> goal{*this, "goal"};

  void OnCreate() override {
    View::OnCreate();
    daily->onClaim = [this] { Send<VipGetDailyReward>({}, &VipView::OnDaily); };
    weekly->onClaim = [this] { Send<VipGetWeeklyReward>({}, &VipView::OnWeekly); };
    goal->onClaim = [this] {
      VipGetLevelRewardRequest request;
      request.set_level(level_);
      claimed_ = level_;
      Send<VipGetLevelReward>(std::move(request), &VipView::OnGoal);
    };
  }

  void BeginShow(const Args&) override { level_ = std::max(OwnLevel(), 1); }
  void Renew() override {
    const auto row = ConfigUtility::GetVipData(OwnLevel());
    badge.Show(!row->icon.empty());  // the first level has none
    if (badge.Shown()) badge.Set(GetApp().assets.LoadSprite(row->icon));
    const ItemCount needed = SingleItem(row->exp);
    const auto held = static_cast<std::int64_t>(User().items.GetItemNum(needed.item));
    const bool isHighest = OwnLevel() >= Highest();
    experience.Set(isHighest ? std::string() : Format("{0}/{1}", held, needed.count));
    toNext.Set(isHighest ? std::string(Lang::Vip::TopLevel)
                         : Format(Lang::Vip::ExpToNextLevel.Get(), std::max<std::int64_t>(needed.count - held, 0),
                                  OwnLevel() + 1));
    progress->SetValueQuietly(
        isHighest || needed.count <= 0 ? 1 : static_cast<float>(held) / static_cast<float>(needed.count));
    ShowLevel();
  }

 private:
  static int Highest() { return Int(Arg(GameArg::kMaxVipLv)); }

  void Look(int shown) {
    level_ = std::clamp(shown, 1, Highest());
    RenewSoon();
  }

  void ShowLevel() {
    lower.Show(level_ > 1);
    higher.Show(level_ < Highest());
    lowerMark.Show(HasUntaken(1, level_ - 1));
    higherMark.Show(HasUntaken(level_ + 1, Highest()));
    const auto row = ConfigUtility::GetVipData(level_);
    level.Set(Format(Lang::Vip::LevelRights.Get(), level_));
    std::string text(Utility::GetLangValueByLine(row->infoText));
    if (row->rushTimes > 0 && FreeByAdvert::HasAdverts()) {
      text += '\n' + Format(Lang::Vip::AdvertSweeps.Get(), row->rushTimes);
    }
    rights.Set(text);

    using enum VipReward::State;
    const auto own = ConfigUtility::GetVipData(OwnLevel());
    const auto periodic = [&](bool isUnlocked, bool isTaken) {
      return !isUnlocked ? Locked : level_ != OwnLevel() ? Elsewhere : isTaken ? Taken : Open;
    };
    daily->Show(Lang::Vip::DailyReward, row->dailyReward, periodic(own->dailyRewardUnlock > 0, User().vipDailySign),
                FirstWith(&VipData::dailyRewardUnlock));
    weekly->Show(Lang::Vip::WeeklyReward, row->weeklyReward, periodic(own->weeklyRewardUnlock > 0, User().vipWeekSign),
                 FirstWith(&VipData::weeklyRewardUnlock));
    goal->Show(Lang::Vip::LevelReward, row->levelReward,
               OwnLevel() < level_ ? Locked
               : IsTaken(level_)   ? Taken
                                   : Open,
               level_);
  }

  static bool HasUntaken(int from, int to) {
    for (int i = from; i <= std::min(to, OwnLevel()); ++i) {
      if (!IsTaken(i)) return true;
    }
    return false;
  }

  void OnDaily() { Finish(ConfigUtility::GetVipData(OwnLevel())->dailyReward); }
  void OnWeekly() { Finish(ConfigUtility::GetVipData(OwnLevel())->weeklyReward); }
  void OnGoal() {
    User().vipGoalLvs.push_back(claimed_);
    Finish(ConfigUtility::GetVipData(claimed_)->levelReward);
  }
  void Finish(std::string_view reward) { ShowRewardList(RewardItems{GetRewardItems(reward)}); }
  void OpenShop() { OpenScreen(Screens::ShopView{.page = static_cast<int>(ShopType::Recharge)}); }

  int level_ = 1, claimed_ = 0;
};
REGISTER_VIEW(VipView);
