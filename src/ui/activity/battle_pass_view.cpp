#include <algorithm>
#include <string>
#include <vector>

#include "base/messages/battlepassviewmsg.h"
#include "base/messages/globalmsg.h"
#include "config/tables/heroskin.h"
#include "config/text_reference.h"
#include "config/texts/battlepass.h"
#include "config/texts/picture.h"
#include "config/texts/recharge.h"
#include "core/common/screens/battlepassbuyview.h"
#include "core/common/screens/battlepassrewardview.h"
#include "core/common/screens/battlepasstaskview.h"
#include "core/common/screens/battlepassuplevelview.h"
#include "core/common/screens/helppopview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "player/battle_player.h"
#include "player/models/battle_pass.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/parts/help_view.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"
#include "ui/parts/red_point.h"
#include "ui/parts/time_left.h"
#include "ui/rewards/rewards.h"

namespace {
bool HasReward(const std::vector<std::uint32_t>& levels, int level) {
  return std::ranges::find(levels, static_cast<std::uint32_t>(level)) != levels.end();
}

constexpr TimeLeftRow kSeasonEnds[] = {{TimeSpan::Of(99, 0, 0, 1), Lang::BattlePass::SeasonLong},
                                       {kDay, Lang::BattlePass::SeasonDaysHours},
                                       {kHour, Lang::BattlePass::SeasonHoursMinutes},
                                       {kMinute, Lang::BattlePass::SeasonMinutesSeconds},
                                       {kSecond, Lang::BattlePass::SeasonSeconds}};
}  // namespace

// A level of the pass: above what everybody gets there, below what the purchase adds.
class BattlePassLvItem final : public UiPart {
 public:
  static constexpr float kWidth = 188;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|glass"};
  Picture current{*this, "current", "Ui|glassChosen"};
  Picture line{*this, "line", "Ui|barBack"};
  Picture reached{*this, "reached", "Ui|bar"};
  Picture badge{*this, "badge", "Ui|buttonRound"};
  Text level{*this, "level"};
  Node freeRewards{*this, "free"};
  Node paidRewards{*this, "paid"};
  Picture payLock{*this, "payLock", "Ui|lock"};

  void OnCreate() override {
    UiPart::OnCreate();
    level->style.across = TextStyle::Across::Center;
  }

  void Show(const BattlepasslevelData& row) {
    const int own = static_cast<int>(OwnBattlePass().passLv);
    const bool isReached = row.lv <= own;
    GetObject().name = "level" + std::to_string(row.lv);
    level.Set(std::to_string(row.lv));
    level->color = isReached ? Kit::kBright : Kit::kQuiet;
    current.Show(row.lv == own);
    reached.Show(isReached);
    badge.Set(GetApp().assets.LoadSprite(isReached ? "Ui|buttonRoundGold" : "Ui|buttonRound"));
    payLock.Show(!OwnBattlePass().payPlayer);
    items_.clear();
    for (const ItemCount& reward : ItemList(row.freeRewardShow)) Add(reward);
    const std::size_t free = items_.size();
    for (const ItemCount& reward : ItemList(row.paidRewardShow)) Add(reward);
    const bool canClaimFree = isReached && HasReward(OwnBattlePass().levelFreeList, row.lv);
    const bool canClaimPaid = isReached && OwnBattlePass().payPlayer && HasReward(OwnBattlePass().levelPayList, row.lv);
    ShowRewards(freeRewards.GetObject(), 0, free, isReached, canClaimFree);
    ShowRewards(paidRewards.GetObject(), free, items_.size(), isReached && OwnBattlePass().payPlayer, canClaimPaid);
  }

 private:
  void Add(const ItemCount& reward) { items_.emplace_back(reward.item, static_cast<std::uint64_t>(reward.count)); }

  // No list: a finger that moves over them shall move the levels.
  void ShowRewards(Object& parent, std::size_t from, std::size_t until, bool isReached, bool canClaim) {
    constexpr float kSize = 128, kStep = 138;
    for (std::size_t i = from; i < std::max(until, from + parent.Children().size()); ++i) {
      const std::size_t place = i - from;
      if (place == parent.Children().size()) AddPropsItem(parent);
      Object& cell = *parent.Children()[place];
      cell.SetActive(i < until);
      if (i >= until) continue;
      cell.area = Area::At({0.5f, 1}, {0, -kStep * static_cast<float>(place)}, {kSize, kSize});
      cell.Get<PropsItem>()->SetData(
          {.item = &items_[i], .showCheckSign = isReached && !canClaim, .showRedSign = canClaim});
      cell.GetOrAdd<CanvasGroup>().alpha = isReached ? 1 : 0.62f;
    }
  }

  std::vector<Item> items_;
};
REGISTER_COMPONENT(BattlePassLvItem);

// The season's pass: tasks raise its level, and each level brings something, with the purchase more.
class BattlePassView final : public View {
 public:
  PanelOf<PageStage> stage{*this, "stage"};
  Button back{*this, "back", &BattlePassView::HideView};
  Text heading{*this, "heading", Lang::BattlePass::PassTitle};
  HelpButton help{*this, "help", Lang::BattlePass::HelpContent, Lang::BattlePass::HelpTitle};
  Text season{*this, "season"};
  Text time{*this, "time"};

  Text payName{*this, "payName"};
  Picture payLock{*this, "payLock", "Ui|lock"};
  Picture payOpen{*this, "payOpen"};
  Button preview{*this, "preview", " ", [](BattlePassView&) { OpenScreen(Screens::BattlePassRewardView()); }};
  Picture previewIcon{*this, "preview/icon", "Ui|search"};
  Text buyHint{*this, "buyHint", Lang::BattlePass::BuyPassHint};
  Button claimPay{*this, "claimPay", Lang::BattlePass::PaidRewardClaim, &BattlePassView::ClaimPay};
  Button buyPass{*this, "buyPass", Lang::BattlePass::BuyPassButton,
                 [](BattlePassView&) { OpenScreen(Screens::BattlePassBuyView()); }};

  Picture badge{*this, "badge", "Ui|buttonRoundGold"};
  Text level{*this, "level"};
  Text levelLabel{*this, "levelLabel", Lang::BattlePass::LevelLabel};
  ProgressBar experience{*this, "experience"};
  Text experienceText{*this, "experienceText"};
  Button buyLevels{*this, "buyLevels", Lang::BattlePass::BuyLevelsButton, &BattlePassView::BuyLevels};
  Button tasks{*this, "tasks", Lang::BattlePass::TasksButton,
               [](BattlePassView&) { OpenScreen(Screens::BattlePassTaskView()); }};
  RedPoint taskMark{*this, "tasks/mark", [] { return OwnBattlePass().taskRedPoint; }};

  Text freeLabel{*this, "freeLabel", Lang::BattlePass::FreeTrack};
  RowList<BattlePassLvItem> levels{*this, "levels", BattlePassLvItem::kWidth};
  Text keyHint{*this, "keyHint", Lang::BattlePass::NextGreatReward};
  PanelOf<BattlePassLvItem> keyLevel{*this, "keyLevel"};
  Text paidLabel{*this, "paidLabel", Lang::BattlePass::PaidTrack};

  ItemCell daily{*this, "daily"};
  Text dailyHint{*this, "dailyHint", Lang::BattlePass::DailyReward};
  Text unsubscribeText{*this, "unsubscribeText", Lang::Recharge::UnsubscribeHint};
  Button unsubscribe{*this, "unsubscribe", Lang::Recharge::UnsubscribeTitle, &BattlePassView::ExplainEnd};
  Button claimAll{*this, "claimAll", Lang::BattlePass::ClaimAllButton, &BattlePassView::ClaimAll};
  RedPoint claimMark{*this, "claimAll/mark", [] { return OwnBattlePass().HasLevelReward(); }};

  On changed{*this, BattlePassViewMsg::RefreshViewAndData::kId, &BattlePassView::AskAgain};
  On raised{*this, BattlePassViewMsg::RefreshPassView::kId, &BattlePassView::FollowLevel};
  On newDay{*this, GlobalMsg::DailyRefresh::kId, &BattlePassView::OnNewDay};
  Every second{*this, 1, &BattlePassView::OnSecond};

  BattlePassView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Diamond}, {true}};
  }
  void OnCreate() override;
  void BeginShow(const Args&) override {
    followed_ = 0;
    OpenWith<BattlePassGetInfo>({}, &BattlePassView::OnInfo);
  }
  void Renew() override;

 private:
  void OnInfo(const BattlePassGetInfoResponse& reply);
  void AskAgain();
  void OnNewDay() {
    if (GetObject().Active()) AskAgain();  // the gift of the day is there again
  }

  void ShowLevel();
  void ShowPaid();
  void ShowModel(std::string_view look);
  void ShowDaily();
  bool ShowTime();  // whether the season goes on
  void OnSecond() {
    if (!ShowTime()) AskAgain();
  }
  void FollowLevel();  // the line of levels moves to the one that was reached
  Routine JumpToLevel();

  void BuyLevels() {
    OwnBattlePass().LevelsLeft() > 0 ? OpenScreen(Screens::BattlePassUpLevelView())
                                     : ScreenManager::Instance().ShowTip(Lang::BattlePass::MaxLevelTip.Get());
  }
  void ClaimAll() {
    if (OwnBattlePass().HasLevelReward()) Send<BattlePassGetLevelReward>({}, &BattlePassView::OnLevelsClaimed);
  }
  void OnLevelsClaimed(const BattlePassGetLevelRewardResponse& reply);
  void ClaimPay() {
    if (!OwnBattlePass().payGain) Send<BattlePassGetPayReward>({}, &BattlePassView::OnPayClaimed);
  }
  void OnPayClaimed();
  void ClaimDaily();
  void OnDailyClaimed();
  void ExplainEnd() {
    OpenScreen(Screens::HelpPopView{.text = Lang::Recharge::UnsubscribeContent.Get(),
                                    .title = Lang::Recharge::UnsubscribeTitle.Get()});
  }

  std::vector<const BattlepasslevelData*> rows_;
  std::vector<Item> daily_;
  Weak<HeroModel> model_;
  AvatarData look_;
  std::string figure_;  // that stands there
  int followed_ = 0;    // the level to which the line moved
  bool isAsking_ = false;
};
REGISTER_VIEW(BattlePassView);

void BattlePassView::OnCreate() {
  View::OnCreate();
  levels->horizontal = true;
  levels->vertical = false;
  levels->spacing = 10;
  for (Weak<Object>* shade : {&levels->moreBefore, &levels->moreAfter}) {  // they lie above and below
    if (*shade) (*shade)->SetActive(false);
    *shade = nullptr;
  }
  payOpen.Set(GetApp().assets.LoadSprite(Lang::Picture::DailyScore.Get()));
}

void BattlePassView::OnInfo(const BattlePassGetInfoResponse& reply) {
  if (!reply.isopen()) return HideView();
  OwnBattlePass() = BattlePassInfo(reply);
  FollowLevel();
  RenewSoon();
}

// The season may end while nobody answers: one question at a time.
void BattlePassView::AskAgain() {
  if (std::exchange(isAsking_, true)) return;
  SendTelling<BattlePassGetInfo>({}, &BattlePassView::OnInfo, [this](bool) { isAsking_ = false; });
}

void BattlePassView::Renew() {
  if (!OwnBattlePass().Season()) return;
  ShowLevel();
  ShowPaid();
  ShowDaily();
  ShowTime();
  const bool canEnd = SdkInterface::Instance().channelId() == 2;
  unsubscribe.Show(canEnd);
  unsubscribeText.Show(canEnd);
  Kit::SetLook(*claimAll, OwnBattlePass().HasLevelReward() ? Kit::Look::Accent : Kit::Look::Normal);
}

void BattlePassView::ShowLevel() {
  const auto row = OwnBattlePass().Season();
  season.Set(Utility::GetLangValueByLine(row->seasonName));
  level.Set(std::to_string(OwnBattlePass().passLv));
  const BattlepasslevelData* current = OwnBattlePass().Level(static_cast<int>(OwnBattlePass().passLv));
  const int needed = current ? current->needExp : 0;
  experienceText.Set(Format("{0}/{1}", OwnBattlePass().passExp, needed));
  experience->SetValueQuietly(needed > 0 ? static_cast<float>(OwnBattlePass().passExp) / static_cast<float>(needed)
                                         : 1);

  rows_ = OwnBattlePass().Levels();
  levels.Renew(static_cast<int>(rows_.size()), [this](BattlePassLvItem& item, int i) { item.Show(*rows_[i]); });
  const BattlepasslevelData* key = OwnBattlePass().Level(OwnBattlePass().KeyLevel());
  keyLevel.Show(key);
  keyHint.Show(key);
  if (key) keyLevel->Show(*key);
}

void BattlePassView::FollowLevel() {
  const int own = static_cast<int>(OwnBattlePass().passLv);
  if (std::exchange(followed_, own) != own) GetApp().routines.Start(*this, JumpToLevel());
}

Routine BattlePassView::JumpToLevel() {
  co_await Seconds(0.5f);
  levels->JumpTo(static_cast<int>(OwnBattlePass().passLv) - 1, {.seconds = 0.5f});
}

void BattlePassView::ShowPaid() {
  const BattlePassInfo& pass = OwnBattlePass();
  const auto row = pass.Season();
  payName.Set(Utility::GetLangValueByLine(row->payRewardName));
  payLock.Show(!pass.payPlayer);
  payOpen.Show(pass.payPlayer && pass.payGain);
  claimPay.Show(pass.payPlayer && !pass.payGain);
  buyHint.Show(!pass.payPlayer);
  buyPass.SetText((pass.payPlayer ? Lang::BattlePass::PassOwned : Lang::BattlePass::BuyPassButton).Get());
  Kit::SetLook(*buyPass, pass.payPlayer ? Kit::Look::Normal : Kit::Look::Accent);
  const bool isPicture = row->payRewardShowType == 1;
  if (std::exchange(figure_, row->payRewardShow) == row->payRewardShow) return;
  isPicture ? stage->SetFigure(row->payRewardShow, {420, 420}) : ShowModel(row->payRewardShow);
  for (Object* figure : stage->Figure().Children()) figure->SetActive((figure->name == "Hero") != isPicture);
}

// A hero and the dresses that he gets: "1|313010002,313020001".
void BattlePassView::ShowModel(std::string_view look) {
  if (!model_) model_ = &stage->Figure().NewChild("Hero").Add<HeroModel>();
  look_ = {};
  look_.skinId = Int(NextPart(look, '|'));
  for (const int dress : IntList(look)) look_.avatarSkins.push_back(dress);
  model_->Show(look_);

  const AvatarData* hero = User().playerInfo.selectAvatar();
  std::vector<BattleServantData> servants = OwnBattlePlayer().servantDatas;
  std::erase_if(servants, [&](const BattleServantData& servant) {
    return std::ranges::find(hero->equipDatas, static_cast<std::uint32_t>(servant.equipPos), &EquipInfoData::curPos) ==
           hero->equipDatas.end();
  });
  model_->ShowSeries(servants);
}

void BattlePassView::ShowDaily() {
  daily_ = GetRewardItems(OwnBattlePass().Season()->payDailyReward);
  daily.Show(!daily_.empty());
  if (daily_.empty()) return;
  const bool canClaim = OwnBattlePass().payPlayer && !OwnBattlePass().payDayGain;
  daily->SetData({.item = &daily_.front(), .showCheckSign = OwnBattlePass().payDayGain, .showRedSign = canClaim});
  daily->onClickItem = [this](Item&) { ClaimDaily(); };
}

bool BattlePassView::ShowTime() {
  const TimeManager& clock = TimeManager::Instance();
  if (!OwnBattlePass().Season()) return true;
  const TimeSpan left = clock.GetLeftTimeSpan(clock.GetTime(static_cast<std::int64_t>(OwnBattlePass().seasonEndTime)));
  const bool goesOn = left >= TimeSpan();
  if (!goesOn) time.Set("");
  if (left >= kSecond) time.Set(TimeLeftText(left, kSeasonEnds));
  return goesOn;
}

void BattlePassView::OnLevelsClaimed(const BattlePassGetLevelRewardResponse& reply) {
  OwnBattlePass().levelFreeList.clear();
  OwnBattlePass().levelPayList.clear();
  ShowRewardList(reply.dropdata());
}

void BattlePassView::OnPayClaimed() {
  ShowRewardList({GetRewardItems(OwnBattlePass().Season()->payReward)});
  OwnBattlePass().payGain = true;
}

void BattlePassView::ClaimDaily() {
  if (!OwnBattlePass().payPlayer) return ScreenManager::Instance().ShowTip(Lang::BattlePass::NeedPassTip.Get());
  if (!OwnBattlePass().payDayGain) Send<BattlePassGetDailyReward>({}, &BattlePassView::OnDailyClaimed);
}
void BattlePassView::OnDailyClaimed() {
  ShowRewardList({GetRewardItems(OwnBattlePass().Season()->payDailyReward)});
  OwnBattlePass().payDayGain = true;
}
