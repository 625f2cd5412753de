#include <algorithm>
#include <string>
#include <vector>

#include "base/messages/trialviewmsg.h"
#include "config/tables/blessbuff.h"
#include "config/tables/map.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/spell.h"
#include "config/tables/trialmapscoregroup.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "core/common/screens/mapbuffpopview.h"
#include "core/common/screens/mapbuffshoppopview.h"
#include "core/common/screens/maprewardpopview.h"
#include "core/common/screens/trialendpopview.h"
#include "core/common/screens/trialmapscorepopview.h"
#include "core/common/screens/trialview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/models/trial_info.h"
#include "ui/chapter/trial_logic.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/map_info.h"
#include "ui/rewards/rewards.h"

// What opens above the map of a trial: its blessings, a shop for them, the rewards for its score, and its end.

namespace {
void RefreshTrial() { Tell(TrialViewMsg::RefreshTrialView()); }

MainTrialGetScoreRankRewardRequest ClaimOf(const TrialscorerankData& rank, const TrialViewLogic& logic) {
  auto request = logic.Ask<MainTrialGetScoreRankRewardRequest>();
  request.set_rank(std::uint32_t(rank.scoreRank));
  return request;
}

Ref<const SpellData> SpellOf(int blessing) {
  const auto row = GetConfigDic<BlessbuffData>().Find(blessing);
  return row ? ConfigUtility::GetSpellData(row->spellId) : nullptr;
}
}  // namespace

// ----- How a map brings its score -----

class TrialMapScorePopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::ScoreRulesTitle};
  Text hint{*this, "hint", Lang::Chapter::ScoreRulesHint};
  Button close{*this, "close", &TrialMapScorePopView::HideView};
  RowList<MapInfoRow> rows{*this, "rows", MapInfoRow::kHeight};

  void BeginShow(const Args& args) override {
    const Screens::TrialMapScorePopView opened = args;  // the map's id
    if (opened.map == 0) return;
    const auto map = GetConfigDic<MapData>().Find(opened.map);
    std::vector<const TrialmapscoregroupData*> goals;
    for (const TrialmapscoregroupData& row : GetConfigDic<TrialmapscoregroupData>()) {
      if (map && row.groupId == map->trialMapScore) goals.push_back(&row);
    }
    rows.Show(int(goals.size()), [goals](MapInfoRow& row, int i) {
      const TrialmapscoregroupData& goal = *goals[i];
      row.Show(goal.scoreIcon, goal.scoreText, {});
      row.info.Set(Format("+{0}", goal.score));
    });
  }
};
REGISTER_VIEW(TrialMapScorePopView);

// ----- Blessings -----

// Those that the player has. Arguments: their ids, and whether they are those of a run; without any, the main trial's.
class MapBuffPopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::OwnedBlessings};
  Button close{*this, "close", &MapBuffPopView::HideView};
  RowList<MapInfoRow> rows{*this, "rows", MapInfoRow::kHeight};

  void BeginShow(const Args& args) override {
    const TrialStruct* trial = OwnTrials().GetTrialStruct(TrialType::Main);
    const Screens::MapBuffPopView opened = args;
    const std::vector<std::int32_t> ids = opened.buffs ? *opened.buffs
                                          : trial      ? trial->buffIds
                                                       : std::vector<std::int32_t>();
    const bool isOfRun = opened.isOfRun;
    rows.Show(int(ids.size()), [ids, isOfRun](MapInfoRow& row, int i) {
      const int id = ids[i];
      if (const auto buff = isOfRun ? GetConfigDic<RandombuffbasicData>().Find(id) : nullptr) {
        row.Show(buff->icon, buff->name, buff->info);
      } else if (const auto spell = isOfRun ? nullptr : SpellOf(id)) {
        row.Show(spell->iconPath, spell->nameTextPath, spell->infoTextPath);
        row.ShowFrame(GetConfigDic<BlessbuffData>().Find(id)->midBg);
      }
    });
  }
};
REGISTER_VIEW(MapBuffPopView);

class BlessingOffer final : public UiPart {
 public:
  static constexpr float kHeight = 148;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Picture frame{*this, "frame"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  Button buy{*this, "buy", " ", &BlessingOffer::Buy};
  Text sold{*this, "sold", Lang::Chapter::SoldOut};

  std::function<void()> onBuy;

  void Show(int blessing, bool isSold, bool canPay) {
    const auto row = GetConfigDic<BlessbuffData>().Find(blessing);
    if (const auto spell = SpellOf(blessing)) {
      icon.Set(GetApp().assets.LoadSprite(spell->iconPath));
      frame.Set(GetApp().assets.LoadSprite(row->smallBg));
      name.Set(Utility::GetLangValueByLine(spell->nameTextPath));
      info.Set(Utility::GetLangValueByLine(spell->infoTextPath));
    }
    buy.SetText(Format(Lang::Chapter::SupplyBuy.Get(), row ? row->supplyCost : 0));
    Kit::SetLook(*buy, canPay ? Kit::Look::Accent : Kit::Look::Normal);
    buy.Show(!isSold);
    sold.Show(isSold);
  }

 private:
  void Buy() { onBuy(); }
};
REGISTER_COMPONENT(BlessingOffer);

// A supply station sells blessings for the trial's own energy. Arguments: the trial, and the ids on offer.
class MapBuffShopPopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::SupplyTitle};
  Text energy{*this, "energy"};
  RowList<BlessingOffer> rows{*this, "rows", BlessingOffer::kHeight};
  Button leave{*this, "leave", Lang::Chapter::SupplyLeave, &MapBuffShopPopView::Leave};

  void BeginShow(const Args& args) override {
    const Screens::MapBuffShopPopView opened = args;
    logic_ = opened.logic;
    offers_.clear();
    for (const int id : *opened.offer) {
      if (GetConfigDic<BlessbuffData>().Find(id)) offers_.push_back({id});
    }
    bought_.clear();
    UiBackButtonNode& key = GetObject().GetOrAdd<UiBackButtonNode>();  // what was chosen is bought on the way out
    key.backTargetObj = &leave.GetObject();
  }
  void Renew() override {
    rows.Renew(int(offers_.size()), [this](BlessingOffer& row, int i) {
      Offer& offer = offers_[i];
      row.Show(offer.id, offer.isSold, CanPay(offer));
      row.onBuy = [this, &offer] { Buy(offer); };
    });
    energy.Set(Format("{0} {1}", Lang::Chapter::SupplyEnergyLeft.Get(), Energy()));
    const bool isTempting =
        std::ranges::any_of(offers_, [this](const Offer& offer) { return !offer.isSold && CanPay(offer); });
    Kit::SetLook(*leave, isTempting ? Kit::Look::Normal : Kit::Look::Accent);
  }

 private:
  struct Offer {
    int id;
    bool isSold = false;
  };

  int Energy() const { return logic_ && logic_->Record() ? logic_->Record()->energy : 0; }
  static int PriceOf(const Offer& offer) { return GetConfigDic<BlessbuffData>().Find(offer.id)->supplyCost; }
  bool CanPay(const Offer& offer) const { return Energy() >= PriceOf(offer); }

  void Buy(Offer& offer) {
    if (!CanPay(offer)) return ScreenManager::Instance().ShowTip(Lang::Chapter::SupplyEnergyShortTip.Get());
    if (TrialStruct* record = logic_->Record()) record->energy -= PriceOf(offer);
    offer.isSold = true;
    bought_.push_back(offer.id);
    RenewSoon();
  }

  void Leave() {
    if (!logic_) return HideView();
    auto request = logic_->Ask<MainTrialBuyBuffRequest>();
    request.mutable_buffidlist()->Assign(bought_.begin(), bought_.end());
    Send<MainTrialBuyBuff>(std::move(request), &MapBuffShopPopView::OnBought);
  }
  void OnBought() {
    if (TrialStruct* record = logic_ ? logic_->Record() : nullptr) {
      record->buffIds.insert(record->buffIds.end(), bought_.begin(), bought_.end());
    }
    RefreshTrial();
    HideView();
  }

  Weak<TrialViewLogic> logic_;
  std::vector<Offer> offers_;
  std::vector<std::int32_t> bought_;
};
REGISTER_VIEW(MapBuffShopPopView);

// ----- Rewards for the score -----

class MapRewardPopItem final : public UiPart {
 public:
  static constexpr float kHeight = 168;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Text scoreLabel{*this, "scoreLabel", Lang::Chapter::ScoreNeeded};
  Text score{*this, "score"};
  ItemCells items{*this, "items", {116, 116}, 12};
  Button receive{*this, "receive", Lang::Chapter::ScoreRewardClaim, &MapRewardPopItem::Receive};
  Text received{*this, "received", Lang::Chapter::ScoreRewardClaimed};

  void InitItem(const TrialscorerankData& rank, TrialViewLogic& logic) {
    rank_ = &rank;
    logic_ = &logic;
    score.Set(std::to_string(rank.scoreRank));
    items.ShowItems(rank.rewardShow);
    receive.Show(logic.CanClaim(rank));
    received.Show(logic.IsClaimed(rank));
  }

 private:
  void Receive() {
    if (logic_) Send<MainTrialGetScoreRankReward>(ClaimOf(*rank_, *logic_), &MapRewardPopItem::OnReceived);
  }
  void OnReceived(const MainTrialGetScoreRankRewardResponse& reply, const MainTrialGetScoreRankRewardRequest& request) {
    TrialStruct* record = logic_ ? logic_->Record() : nullptr;
    if (!record) return;
    record->hasRewardScore.push_back(int(request.rank()));
    ShowRewardTips(GetAllTypeItems(reply.reward()));
    RefreshTrial();
  }

  const TrialscorerankData* rank_ = nullptr;
  Weak<TrialViewLogic> logic_;
};
REGISTER_COMPONENT(MapRewardPopItem);

using RankRows = RowList<MapRewardPopItem>;

namespace {
void ShowRanks(RankRows& rows, TrialViewLogic& logic) {
  const auto ranks = logic.Ranks();
  rows.Renew(int(ranks.size()), [ranks, &logic](MapRewardPopItem& row, int i) { row.InitItem(*ranks[i], logic); });
}
// When it opens: the first that wasn't claimed yet comes into view.
void GoToNextRank(RankRows& rows, TrialViewLogic& logic) {
  ShowRanks(rows, logic);
  const auto ranks = logic.Ranks();
  const auto next = std::ranges::find_if(ranks, [&](const auto* rank) { return !logic.IsClaimed(*rank); });
  if (!ranks.empty()) rows->JumpTo(std::min(int(next - ranks.begin()), int(ranks.size()) - 1));
}
}  // namespace

class MapRewardPopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::ScoreRewardTitle};
  Button close{*this, "close", &MapRewardPopView::HideView};
  Text score{*this, "score"};
  RankRows rows{*this, "rows", MapRewardPopItem::kHeight};

  void BeginShow(const Args& args) override {
    const Screens::MapRewardPopView opened = args;
    logic_ = opened.logic;
    GoToNextRank(rows, *logic_);
  }
  void Renew() override {
    if (!logic_) return;
    score.Set(Format("{0} {1}", Lang::Chapter::TotalScore.Get(), logic_->GetTotalScore()));
    ShowRanks(rows, *logic_);
  }

 private:
  Weak<TrialViewLogic> logic_;
};
REGISTER_VIEW(MapRewardPopView);

// ----- The end -----

// Ends a trial, so that another may begin. What its score has earned is claimed on the way out.
class TrialEndPopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::SettleTitle};
  Button close{*this, "close", &TrialEndPopView::HideView};
  Text score{*this, "score"};
  Text fights{*this, "fights"};
  Picture bar{*this, "bar", "Ui|barBack"};
  Picture fill{*this, "bar/fill", "Ui|bar"};
  Text tip{*this, "tip"};
  RankRows rows{*this, "rows", MapRewardPopItem::kHeight};
  Button settle{*this, "settle", Lang::Chapter::SettleButton, &TrialEndPopView::OnClickSettleBtn};
  Picture fullMark{*this, "fullMark", "Ui|crown"};  // all of the score

  void BeginShow(const Args& args) override {
    const Screens::TrialEndPopView opened = args;
    logic_ = opened.logic;
    isRefused_ = false;
    if (!logic_->Record()) return HideView();
    GoToNextRank(rows, *logic_);
  }
  void Renew() override {
    const TrialStruct* record = logic_ ? logic_->Record() : nullptr;
    const auto trial = logic_ ? logic_->Row() : nullptr;
    if (!record || !trial) return;
    ShowRanks(rows, *logic_);
    int most = 0;
    for (const auto* rank : logic_->Ranks()) most = std::max(most, rank->scoreRank);
    const int total = logic_->GetTotalScore(), left = trial->totalBattleTimes - record->repeatFightNum;
    score.Set(Format("{0} {1} / {2}", Lang::Chapter::SettleScore.Get(), total, most));
    fights.Set(Format("{0} {1}", Lang::Chapter::SettleFightsLeft.Get(),
                      trial->totalBattleTimes < 0 ? "∞" : std::to_string(left)));
    const float share = most > 0 ? std::min(1.f, float(total) / float(most)) : 0;
    fill.GetObject().area = {{0, 0}, {share, 1}, {0.5f, 0.5f}, {}, {-6, -6}};
    tip.Set((logic_->CanClaimAny() ? Lang::Chapter::SettleClaimHint
             : total >= most       ? Lang::Chapter::SettleFullHint
             : left > 0            ? Lang::Chapter::SettleMoreHint
                                   : Lang::Chapter::SettleNoFightsHint)
                .Get());
    fullMark.Show(most > 0 && total >= most);
    settle.Show(trial->exitType == 0);
  }

 private:
  void OnClickSettleBtn() {
    if (!logic_ || !logic_->Record()) return;
    const bool isMoreToEarn = std::ranges::any_of(
        logic_->Ranks(), [this](const auto* rank) { return !logic_->IsClaimed(*rank) && !logic_->CanClaim(*rank); });
    if (!isMoreToEarn && !isRefused_) return Settle();
    ScreenManager::Instance().ShowDialog(Lang::Chapter::SettleConfirm.Get(), Bind<&TrialEndPopView::Settle>(this));
  }
  void Settle() {
    if (!logic_) return;
    const auto ranks = logic_->Ranks();
    const auto earned = std::ranges::find_if(ranks, [this](const auto* rank) { return logic_->CanClaim(*rank); });
    if (earned == ranks.end()) return End();
    SendTelling<MainTrialGetScoreRankReward>(ClaimOf(**earned, *logic_), &TrialEndPopView::OnClaimed,
                                             [this](bool isGranted) {
                                               const bool wasRefused = std::exchange(isRefused_, !isGranted);
                                               if (wasRefused && !isGranted) End();
                                             });
  }
  void End() { Send<MainTrialSettle>(logic_->Ask<MainTrialSettleRequest>(), &TrialEndPopView::OnSettled); }
  void OnClaimed(const MainTrialGetScoreRankRewardResponse& reply, const MainTrialGetScoreRankRewardRequest& request) {
    ShowRewardList(reply.reward());
    if (TrialStruct* record = logic_ ? logic_->Record() : nullptr) {
      record->hasRewardScore.push_back(int(request.rank()));
      Settle();
    }
  }
  void OnSettled() {  // nothing is left here to press
    logic_->SettleTrial();
    HideView();
    CloseScreen(Screens::TrialView());
    Tell(TrialViewMsg::RefreshChapterView());
  }

  Weak<TrialViewLogic> logic_;
  bool isRefused_ = false;  // what was earned wasn't paid; after a second time the trial ends all the same
};
REGISTER_VIEW(TrialEndPopView);
