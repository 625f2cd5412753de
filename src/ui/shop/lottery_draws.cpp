#include <algorithm>
#include <cmath>

#include "base/messages/lobbyviewmsg.h"
#include "config/arguments.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/text_reference.h"
#include "config/texts/gachainfo.h"
#include "config/texts/shopinfo.h"
#include "core/common/screens/shopview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/shop.h"
#include "player/models/lottery_pools.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/rewards/rewards.h"
#include "ui/shop/lottery_view.h"
#include "ui/shop/price.h"

// What the draw buttons do. Who lacks summon points buys them with diamonds on the way, and the draw follows by itself.

namespace {
constexpr int kChannelThatAsks = 2;  // before summon points are spent
constexpr int kNewPlayersPool = 8;
constexpr int kRare = 5;

// The diamonds for the points that a price still lacks.
std::int64_t DiamondsFor(const ItemCount& price) {
  const auto held = static_cast<std::int64_t>(User().items.GetItemNum(price.item));
  const double missing = static_cast<double>(std::max<std::int64_t>(price.count - held, 0));
  return static_cast<std::int64_t>(std::ceil(missing / Number(Arg(GachaArg::kPointsPerDiamond))));
}

template <class Records>
LotteryRewardInfo RewardOf(const Records& records, LotteryType type) {
  LotteryRewardInfo info;
  info.type = type;
  for (const Messages::Lottery& record : records) {
    info.posType.push_back(record.isservant());
    if (record.isservant()) {
      ServantData servant;
      servant.tplId = static_cast<int>(record.tplid());
      servant.level = 1;
      info.servantDatas.push_back({.servant = servant, .isConvert = record.isconvert()});
    }
    AddKnown(info.equipDatas, record.equips());
    AddKnown(info.equipDatas, record.items());
    AddKnown(info.extrItemDatas, record.extraitems());
    AddKnown(info.extrItemDatas, record.servanttoitems());
  }
  return info;
}

bool HasSomethingRare(const LotteryRewardInfo& reward) {
  return std::ranges::any_of(reward.servantDatas,
                             [](const auto& result) {
                               return ConfigUtility::GetHeroicsoulData(result.servant.tplId)->rarity >= kRare;
                             }) ||
         std::ranges::any_of(reward.equipDatas, [](const Item& item) { return item.tplConfig->quality >= kRare; });
}

// Players who have come some way are asked for a review after a lucky draw: three times at most, with a wait between.
bool IsTimeForReview(const Preferences& preferences, const ClientSettings& settings) {
  const int times = preferences.GetInt("AppReviewTimes"), last = preferences.GetInt("AppReviewRecordTime");
  const CellList<MainLine> positions(Arg(GameArg::kReviewPositions));
  if (times > 2 || positions.empty() || User().bestRun < positions[0]) return false;
  if (times < 1 || last < 1) return true;
  const auto& waits = settings.reviewWaits;
  if (static_cast<std::size_t>(times) >= waits.size()) return false;
  return TimeManager::Instance().GetCurrentTime() - last >= std::int64_t{60} * waits[times];
}
}  // namespace

bool LotteryView::HasReachedLimit(int draws) const {
  if (Int(Arg(GameArg::kLotteryDrawLimitSwitch)) != 1) return false;
  if (int(User().playerInfo.lotteryNum) + draws <= Int(Arg(GameArg::kLotteryDrawLimit))) return false;
  ScreenManager::Instance().ShowTip(Lang::GachaInfo::DailyLimitTip.Get());
  return true;
}

std::string_view LotteryView::PricesOf(const LotteryPartInfo& pool, int draws) {
  const GachaData& row = *pool.tplData;
  return draws == 1 ? row.oneCost : pool.haveDiscount ? row.tenCostDiscount : row.tenCost;
}

void LotteryView::DrawFree() {
  if (!Chosen()) return;
  drawCount_ = 1;
  SendDrawBy<FreeLottery>();
}

LotteryPartInfo* LotteryView::Called() { return poolToDraw_ == chosenPool_ ? Chosen() : nullptr; }

void LotteryView::Draw(int draws, bool isTapped) {
  if (isTapped) poolToDraw_ = chosenPool_;
  const LotteryPartInfo* pool = Called();
  if (!pool || HasReachedLimit(draws)) return;
  drawCount_ = draws;
  const ItemCount price = PriceToPay(PricesOf(*pool, draws));
  const bool isPoints = price.item == kLotteryPointId, canPay = User().items.Has(price);
  if (!canPay && !isPoints) {
    const std::string name(Utility::GetLangValueByLine(ConfigUtility::GetItemData(price.item)->nameTextPath));
    return ScreenManager::Instance().ShowTip(Format(Lang::GachaInfo::ItemShortTip.Get(), name));
  }
  const auto goOn = canPay ? &LotteryView::SendDraw : &LotteryView::OfferPoints;
  const bool asks = isTapped && isPoints && SdkInterface::Instance().channelId() == kChannelThatAsks;
  if (!asks) return (this->*goOn)();
  ScreenManager::Instance().ShowDialog(Format(Lang::GachaInfo::SpendPointsConfirm.Get(), price.count),
                                       [self = Weak(this), goOn] {
                                         if (self) (*self.*goOn)();
                                       });
}

void LotteryView::OfferPoints() {
  const LotteryPartInfo* pool = Called();
  if (!pool) return;
  const std::int64_t diamonds = DiamondsFor(PriceToPay(PricesOf(*pool, drawCount_)));
  const std::int64_t points = diamonds * static_cast<std::int64_t>(Number(Arg(GachaArg::kPointsPerDiamond)));
  ScreenManager::Instance().ShowDialog({.content = Format(Lang::GachaInfo::BuyPointsContent.Get(), diamonds, points),
                                        .yesText = Lang::GachaInfo::BuyPointsConfirm,
                                        .titleText = Lang::GachaInfo::BuyPointsTitle},
                                       [self = Weak(this), diamonds] {
                                         if (self) self->BuyPoints(diamonds);
                                       });
}

void LotteryView::BuyPoints(std::int64_t diamonds) {
  if (!Called()) return;
  if (static_cast<std::int64_t>(User().diamond()) < diamonds) {
    return ScreenManager::Instance().ShowDialog(
        {.content = Lang::ShopInfo::BuyDiamonds, .yesText = Lang::ShopInfo::Go, .noText = Lang::ShopInfo::Cancel},
        [] { OpenScreen(Screens::ShopView()); });
  }
  BuyLotteryPointRequest request;
  request.set_money(static_cast<std::uint32_t>(diamonds));
  Send<BuyLotteryPoint>(std::move(request), &LotteryView::OnPointsBought);
}

void LotteryView::SendDraw() {
  if (!Called()) return;
  drawCount_ == 1 ? SendDrawBy<SingleLottery>() : SendDrawBy<TenLottery>();
}

template <class Command>
void LotteryView::SendDrawBy() {
  poolToDraw_ = chosenPool_;
  stage->Flare();
  typename Command::Request request;
  request.set_tplid(static_cast<std::uint32_t>(poolToDraw_));
  Send<Command>(std::move(request), &LotteryView::OnDrawn<typename Command::Response>);
}

template <class Reply>
void LotteryView::OnDrawn(const Reply& reply) {
  constexpr bool kIsFree = requires { reply.freenexttime(); };
  User().playerInfo.lotteryNum += static_cast<std::uint32_t>(drawCount_);
  std::vector<LotteryPartInfo>& pools = OwnLotteryPools().pools;
  const auto pool = std::ranges::find(pools, poolToDraw_, &LotteryPartInfo::tplId);  // the list may have changed
  bool hasChanged = pool == pools.end();
  if (!hasChanged) {
    pool->newActiveMinimum = reply.isnewactiveminimum();
    pool->newActiveMinimumLeftNum = reply.newactiveminimumleftcount();
    pool->shareRarityMinimum = reply.issharerarityminimum();
    pool->isIndependentRarityMinimum = reply.isindependentrarityminimum();
    pool->independentRarityMinimumCount = reply.independentrarityminimumcount();
    for (LotteryPartInfo& each : pools) {
      if (each.shareRarityMinimum && reply.issharerarityminimum()) {
        each.shareRarityMinimumCount = reply.sharerarityminimumcount();
      }
    }
    if constexpr (kIsFree) pool->freeTime = reply.freenexttime();
    if (pool->closeType == CloseType::Count) {
      pool->closeCondition -= std::min<std::uint64_t>(pool->closeCondition, static_cast<std::uint64_t>(drawCount_));
      hasChanged = pool->closeCondition == 0;
    }
    hasChanged |= drawCount_ > 1 && pool->haveDiscount;
  }
  if (hasChanged) AskAgain();

  const LotteryRewardInfo reward =
      RewardOf(reply.lottyerlist(), drawCount_ == 1 ? LotteryType::Single : LotteryType::Ten);
  if (HasSomethingRare(reward) && IsTimeForReview(GetApp().preferences, SdkInterface::Instance().settings())) {
    Tell(LobbyViewMsg::ShowAppReview());
  }
  RevealRewards(reward, !OwnLotteryPools().SkipsAnime(poolToDraw_));
  if (!kIsFree && poolToDraw_ == kNewPlayersPool) {
    TrackMgr::SendGameTrackWithParam("NewBie_gacha", {{"track_type", "NewBie_gacha"}});
  }
}
