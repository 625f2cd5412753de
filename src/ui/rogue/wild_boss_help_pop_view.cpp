#include <algorithm>
#include <cmath>
#include <vector>

#include "base/messages/mainroguepvemsg.h"
#include "config/enums/guidelevelp.h"
#include "config/tables/item.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/commontips.h"
#include "core/common/screens/wildbosshelppopview.h"
#include "core/common/screens/wildbossselectpopview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/pointer.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "player/models/trial_info.h"
#include "player/models/wild_boss.h"
#include "player/rules/functions.h"
#include "player/rules/main_rogue.h"
#include "player/rules/sort_orders.h"
#include "player/user_info_manager.h"
#include "ui/framework/back_button.h"
#include "ui/framework/navigation.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/free_by_advert.h"
#include "ui/parts/help_view.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/rewards/rewards.h"
#include "ui/rogue/sweep.h"
#include "ui/rogue/wild_boss.h"

// A grade that can be searched, by its number and name.
class WildBossHelpPopTabCell final : public UiPart {
 public:
  static constexpr float kHeight = 92;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture chosen{*this, "chosen", "Ui|glassChosen"};
  Text number{*this, "number"};
  Text name{*this, "name"};
  Picture lock{*this, "lock", "Ui|lock"};

  std::function<void()> onClick;

  void OnCreate() override {
    UiPart::OnCreate();
    GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { onClick(); };
  }
  void Show(const MainrogueData& grade, bool isChosen) {
    const bool isLocked = !MainRogue::CanSweep(grade);
    chosen.Show(isChosen);
    lock.Show(isLocked);
    number.Set(std::to_string(grade.id));
    name.Set(Utility::GetLangValueByLine(grade.rogueNameText));
    number->color = isChosen ? Kit::kAccent : Kit::kQuiet;
    name->color = isLocked ? Kit::kQuiet : Kit::kBright;
  }
};
REGISTER_COMPONENT(WildBossHelpPopTabCell);

// The search for wild bosses: sweeps of the grades that the player has passed. Argument: whether he comes from bosses
// that he found already.
class WildBossHelpPopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::ExploreTitle};
  HelpButton help{*this, "help", Lang::Chapter::ExploreHelp, Lang::Chapter::ExploreHelpTitle};
  Text gradesLabel{*this, "gradesLabel", Lang::Chapter::ChooseChapter};
  RowList<WildBossHelpPopTabCell> grades{*this, "grades", WildBossHelpPopTabCell::kHeight};
  Text left{*this, "left"};  // until a boss is found
  Picture bar{*this, "bar", "Ui|barBack"};
  Picture fill{*this, "bar/fill", "Ui|bar"};
  Text progress{*this, "bar/text"};
  Text gain{*this, "gain"};
  Text rewardsLabel{*this, "rewardsLabel", Lang::Chapter::RewardPreview};
  ItemCells rewards{*this, "rewards"};
  Button sweep{*this, "sweep", Lang::Chapter::ExploreSweep, &WildBossHelpPopView::Sweep};
  Picture pricePlate{*this, "sweep/plate", "Ui|pill"};
  Picture energyIcon{*this, "sweep/energyIcon", "Ui|energy"};
  Text energy{*this, "sweep/energy"};
  Picture ticketIcon{*this, "sweep/ticketIcon"};
  Text ticket{*this, "sweep/ticket"};
  FreeByAdvert adSweep{*this, "adSweep", Lang::Chapter::AdSweep, &WildBossHelpPopView::SweepFree};
  Text adSweepsLeft{*this, "adSweepsLeft"};
  Button close{*this, "close", &WildBossHelpPopView::HideView};
  Node waiting{*this, "waiting"};  // while the search goes on
  Picture veil{*this, "waiting/veil", "Ui|white"};
  Picture lens{*this, "waiting/lens", "Ui|search"};
  Text searching{*this, "waiting/text", Lang::Chapter::Exploring};

  WildBossHelpPopView() { moneyTopInfo_ = {{MoneyType::Action, MoneyType::ExploreCard}, {true, false}}; }
  void BeginShow(const Args& args) override;
  void Renew() override;
  void OnFrame() override;

 private:
  static const WildBossModel& Found() { return OwnWildBoss(); }
  static int SweepsLeft() { return OwnTrials().AdSweepsLeft(User().playerInfo.vipLevel); }

  void ShowGrades();
  void ShowSearch();
  bool WillFindBoss() const { return grade_->apCost >= Found().maxProgress() - Found().progress; }
  bool IsClosed() const;  // then it says why
  bool IsFreeSweepWorthIt() const;
  void Sweep();
  void SweepPaid() { SendSweep(false); }
  void SweepFree() { SendSweep(true); }
  void SendSweep(bool isByAdvert);
  void OnSwept(const RogueSweepResponse& reply, const RogueSweepRequest& request);
  Routine Search();
  void ShowFinds();
  void GoOn();

  const MainrogueData* grade_ = nullptr;
  std::vector<const MainrogueData*> rows_;  // those that can be swept, and a few that come next
  bool comesFromBosses_ = false, wasToFind_ = false, isAnswered_ = false;
  std::optional<RewardItems> finds_;
};
REGISTER_VIEW(WildBossHelpPopView);

void WildBossHelpPopView::BeginShow(const Args& args) {
  const Screens::WildBossHelpPopView opened = args;
  constexpr int kNext = 3;
  comesFromBosses_ = opened.comesFromBosses;
  grade_ = MainRogue::LastSwept();
  if (!grade_) return HideView();
  adSweep.isWorthIt = [this] { return IsFreeSweepWorthIt(); };
  waiting.Hide();
  waiting.GetObject().GetOrAdd<UiBackButtonNode>().canBeClose = false;  // what was found is still to be shown
  rows_.clear();
  for (const MainrogueData& row : GetConfigDic<MainrogueData>()) {
    if (row.id <= grade_->id + kNext) rows_.push_back(&row);
  }
  ShowGrades();
  grades->JumpTo(int(std::ranges::find(rows_, grade_) - rows_.begin()), {.listOffset = 0.5f, .rowOffset = 0.5f});
}

void WildBossHelpPopView::Renew() {
  ShowGrades();
  rewards.ShowItems(grade_->rewardShow);
  ShowSearch();
}

void WildBossHelpPopView::ShowGrades() {
  grades.Renew(int(rows_.size()), [this](WildBossHelpPopTabCell& row, int i) {
    const MainrogueData& grade = *rows_[i];
    row.Show(grade, &grade == grade_);
    row.onClick = [this, &grade] {
      if (!MainRogue::CanSweep(grade)) return;
      grade_ = &grade;
      RenewSoon();
    };
  });
}

void WildBossHelpPopView::ShowSearch() {
  const int done = Found().progress, whole = Found().maxProgress();
  left.Set(Format(Lang::Chapter::ExploreLeft.Get(), std::max(whole - done, 0)));
  ShowShare(fill, done, whole);
  progress.Set(Format("{0} / {1}", done, whole));
  gain.Set(Format(Lang::Chapter::ExploreGain.Get(), grade_->apCost));

  const auto show = [](Text& text, int count, bool isEnough) {
    text.Set(Format(Lang::Chapter::EnergyCost.Get(), count));
    text->color = isEnough ? Kit::kBright : UiConfig::kLoss;
  };
  show(energy, grade_->apCost, std::int64_t(User().power()) >= grade_->apCost);
  const ItemCount price = SweepTicketOf(*grade_);
  show(ticket, int(price.count), User().items.Has(price));
  if (const auto item = GetConfigDic<ItemData>().Find(price.item)) {
    ticketIcon.Set(GetApp().assets.LoadSprite(std::string(item->iconPath)));
  }
  adSweep.Show();
  adSweepsLeft.Show(FreeByAdvert::HasAdverts());
  adSweepsLeft.Set(Format(Lang::Chapter::AdSweepsLeft.Get(), std::max(SweepsLeft(), 0)));
}

// ----- A sweep -----

bool WildBossHelpPopView::IsClosed() const {
  return Refuses({{!MainRogue::CanSweep(*grade_), Lang::Chapter::SweepLockedTip}}) ||
         RefuseClosedFunction(GuideLevelP::fastFight);
}

void WildBossHelpPopView::Sweep() {
  if (IsClosed()) return;
  AskForSweep(*grade_, Bind<&WildBossHelpPopView::SweepPaid>(this), WillFindBoss());
}

bool WildBossHelpPopView::IsFreeSweepWorthIt() const {
  const bool isPoor = std::int64_t(User().power()) < grade_->apCost;
  return !IsClosed() &&
         !Refuses({{SweepsLeft() < 1, Lang::Chapter::AdSweepUsedTip}, {isPoor, Lang::Chapter::AdSweepEnergyShortTip}});
}

void WildBossHelpPopView::SendSweep(bool isByAdvert) {
  wasToFind_ = WillFindBoss();
  isAnswered_ = false;
  finds_.reset();
  RogueSweepRequest request;
  request.set_grade(std::uint32_t(grade_->id));
  request.set_isbyad(isByAdvert);
  SendTelling<RogueSweep>(
      std::move(request), &WildBossHelpPopView::OnSwept, [this](bool) { isAnswered_ = true; }, false);
  StartRoutine(Search());
}

void WildBossHelpPopView::OnSwept(const RogueSweepResponse& reply, const RogueSweepRequest& request) {
  if (request.isbyad()) --OwnTrials().mainRogueAdSweepCount;
  RenewSoon();
  finds_ = GetAllTypeItems(reply.reward());
  TellOfSweep(*grade_);
}

// It takes a moment, however quick the server is.
Routine WildBossHelpPopView::Search() {
  waiting.Show();
  co_await Seconds(1);
  co_await Until([this] { return isAnswered_; });
  co_await NextFrame();  // the answer is heard before its finds
  waiting.Hide();
  if (finds_) ShowFinds();
}

void WildBossHelpPopView::OnFrame() {
  if (!waiting.Shown()) return;
  const float time = float(GetApp().clock.time) * 4;
  lens.GetObject().area.position = Vec2f{std::cos(time), std::sin(time)} * 46.f + Vec2f{0, 40};
}

void WildBossHelpPopView::ShowFinds() {
  std::ranges::stable_sort(finds_->items, kRunLootOrder);
  ShowPreviewList(*finds_, Lang::CommonTips::Rewards.Get(), [view = Weak(this)] {
    if (view) view->GoOn();
  });
  Tell(MainRoguePveMsg::UpdateShowDefaultGroup());
  Tell(MainRoguePveMsg::UpdateShowWildBoss{.isShown = true});
}

// To the bosses, where this search found one.
void WildBossHelpPopView::GoOn() {
  if (Found().bossIdList.empty() || (comesFromBosses_ && !wasToFind_)) return;
  OpenScreen(Screens::WildBossSelectPopView());
  HideViewSelf();
}
