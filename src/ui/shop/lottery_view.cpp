#include "ui/shop/lottery_view.h"

#include <algorithm>
#include <span>
#include <utility>

#include "config/arguments.h"
#include "config/tables/equiptiergacha.h"
#include "config/text_reference.h"
#include "config/texts/gachainfo.h"
#include "config/texts/gachaname.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/helppopview.h"
#include "core/common/screens/webshowpopview.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/shop.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/parts/time_left.h"
#include "ui/shop/price.h"

namespace {
constexpr int kChannelWithWebPage = 2;

TimeSpan LeftUntil(std::uint64_t seconds) {
  const TimeManager& time = TimeManager::Instance();
  return time.GetLeftTimeSpan(time.GetTime(static_cast<std::int64_t>(seconds)));
}
std::string HoursText(TimeSpan left) { return TimeManager::GetTimeStrWithDay(std::max(left, TimeSpan())); }

bool HasFreeDraw(const LotteryPartInfo& pool) {
  return pool.tplData->oneFree >= 1 && pool.closeType != CloseType::Count && LeftUntil(pool.freeTime) <= TimeSpan();
}
bool IsOver(const LotteryPartInfo& pool) {
  return pool.closeType == CloseType::Time && LeftUntil(pool.closeCondition) <= TimeSpan();
}

std::string ClosingText(const LotteryPartInfo& pool) {
  static const TimeLeftRow kRows[] = {{TimeSpan::Of(100, 0, 0, 0), Lang::GachaInfo::TabLong},
                                      {kDay, Lang::GachaInfo::TabDaysHours},
                                      {kHour, Lang::GachaInfo::TabHoursMinutes},
                                      {kMinute, Lang::GachaInfo::TabMinutesSeconds},
                                      {kSecond, Lang::GachaInfo::TabSeconds}};
  if (pool.closeType == CloseType::Count) return Format(Lang::GachaInfo::DrawsLeft.Get(), pool.closeCondition);
  return pool.closeType == CloseType::Time ? TimeLeftText(LeftUntil(pool.closeCondition), kRows) : std::string();
}
}  // namespace

void LotteryTab::InitTab(const LotteryPartInfo& pool, bool isChosen) {
  GetObject().name = std::to_string(pool.tplId);
  frame.Set(GetApp().assets.LoadSprite(isChosen ? "Ui|glassChosen" : "Ui|glass"));
  name.Set(Utility::GetLangValueByLine(pool.tplData->nameText));
  name->color = isChosen ? Kit::kAccent : Kit::kBright;
  pool_ = pool.tplId;
  ShowState();
}

void LotteryTab::ShowState() {
  const auto pool = std::ranges::find(OwnLotteryPools().pools, pool_, &LotteryPartInfo::tplId);
  if (pool == OwnLotteryPools().pools.end()) return;
  const std::string until = ClosingText(*pool);
  closing.Set(until);
  name.GetObject().area.position.y = until.empty() ? 0 : 20;
  mark.Show(HasFreeDraw(*pool));
}
REGISTER_COMPONENT(LotteryTab);

LotteryView::LotteryView() {
  backdrop = Backdrop::World;
  showMode = ViewShowMode::WaitNetwork;
  moneyTopInfo_ = {{MoneyType::Ticket, MoneyType::Diamond, MoneyType::Lottery, MoneyType::LotteryResA},
                   {true, true, true, true}};
  free.isWorthIt = [this] { return !HasReachedLimit(1); };
}

void LotteryView::BeginShow(const Args&) {
  onStage_ = 0;
  OpenWith<GetLotteryInfo>({}, &LotteryView::OnPools);
}

void LotteryView::OnPools(const GetLotteryInfoResponse& reply) {
  OnRenewed(reply);
  groups->InitTabGroup({Lang::GachaName::GroupCommon, Lang::GachaName::GroupDirected}, 0);
}

void LotteryView::OnRenewed(const GetLotteryInfoResponse& reply) {
  patience_.Answered();
  OwnLotteryPools().Setup(reply);
}

void LotteryView::AskAgain() {
  if (GetObject().Active() && patience_.MayAsk()) Send<GetLotteryInfo>({}, &LotteryView::OnRenewed, false);
}

void LotteryView::OnGroup(int) {
  tabs->ShowStart();
  Choose(0);
}

void LotteryView::Choose(int pool) {
  chosenPool_ = pool;
  RenewSoon();
}

LotteryPartInfo* LotteryView::Chosen() {
  const auto pool = std::ranges::find(OwnLotteryPools().pools, chosenPool_, &LotteryPartInfo::tplId);
  return pool == OwnLotteryPools().pools.end() ? nullptr : &*pool;
}

void LotteryView::Renew() {
  const std::vector<int> before = std::exchange(shown_, {});
  for (const LotteryPartInfo& pool : OwnLotteryPools().pools) {
    if (pool.tplData->gachaGroup == groups->Selected() + 1) shown_.push_back(pool.tplId);
  }
  chosenPool_ = ChosenOrNeighbour(chosenPool_, before, shown_);
  tabs.Renew(static_cast<int>(shown_.size()), [this](LotteryTab& tab, int i) {
    const int id = shown_[i];
    tab.InitTab(*std::ranges::find(OwnLotteryPools().pools, id, &LotteryPartInfo::tplId), id == chosenPool_);
    tab.GetObject().GetOrAdd<ClickListener>().onClick = [this, id](const PointerEvent&) { Choose(id); };
  });

  const LotteryPartInfo* pool = Chosen();
  for (Widget* part : std::initializer_list<Widget*>{&title, &content, &featured, &rates, &skip, &ten})
    part->Show(pool);
  stage.GetObject().SetActive(pool);
  if (pool) {
    const GachaData& row = *pool->tplData;
    title.Set(GetApp().assets.LoadSprite(Utility::GetLangValueByLine(row.PicTextTitle)));
    content.Set(Utility::GetLangValueByLine(row.infoText));
    skip->SetOnQuietly(OwnLotteryPools().SkipsAnime(chosenPool_));
    if (std::exchange(onStage_, chosenPool_) != chosenPool_) stage->Show(row);
  }
  ShowState();
}

void LotteryView::ShowState() {
  const LotteryPartInfo* pool = Chosen();
  for (Widget* part : std::initializer_list<Widget*>{&condition, &guarantee, &one, &free, &freeIn}) part->Hide();
  for (LotteryTab* tab : tabs.GetObject().GetInChildren<LotteryTab>()) tab->ShowState();
  if (pool) {
    condition.Show(pool->closeType == CloseType::Time || pool->closeType == CloseType::Count);
    condition.Set(pool->closeType == CloseType::Count
                      ? Format(Lang::GachaInfo::DrawsLeft.Get(), pool->closeCondition)
                      : Format(Lang::GachaInfo::ClosesIn.Get(), HoursText(LeftUntil(pool->closeCondition))));
    ShowGuarantee(*pool);
    ShowPrices(*pool);
  }
  const int limit = Int(Arg(GameArg::kLotteryDrawLimit));
  leftToday.Show(Int(Arg(GameArg::kLotteryDrawLimitSwitch)) == 1);
  leftToday.Set(Format(Lang::GachaInfo::DailyDrawsLeft.Get(),
                       std::max(0, limit - static_cast<int>(User().playerInfo.lotteryNum))));

  const int reached = User().bestRun.Value();
  const EquiptiergachaData* best = nullptr;
  for (const EquiptiergachaData& row : GetConfigDic<EquiptiergachaData>()) {
    if (row.mainRogue <= reached && (!best || row.mainRogue > best->mainRogue)) best = &row;
  }
  tier.Show(best);
  if (best) tier.SetText(Format(Lang::GachaInfo::GearTier.Get(), best->tierShowGacha));
}

// The one that the player waits for most: that of a new pool before its own, and that before the one shared by pools.
void LotteryView::ShowGuarantee(const LotteryPartInfo& pool) {
  const GachaData& row = *pool.tplData;
  const auto show = [this](LangText text, std::int64_t draws) {
    guarantee.Show();
    guarantee.Set(Format(text.Get(), std::max<std::int64_t>(draws, 0)));
  };
  if (pool.newActiveMinimum && row.newActivateText >= 1 && row.newActivateText <= 3) {
    constexpr LangText kTexts[] = {Lang::GachaInfo::NewSureServant, Lang::GachaInfo::NewSureGear,
                                   Lang::GachaInfo::NewSureFeatured};
    return show(kTexts[row.newActivateText - 1], pool.newActiveMinimumLeftNum);
  }
  if ((!pool.shareRarityMinimum && !pool.isIndependentRarityMinimum) || row.limitGachaText < 1 ||
      row.limitGachaText > 2) {
    return;
  }
  const std::int64_t since =
      pool.isIndependentRarityMinimum ? pool.independentRarityMinimumCount : pool.shareRarityMinimumCount;
  show(row.limitGachaText == 1 ? Lang::GachaInfo::SureServant : Lang::GachaInfo::SureGear,
       Int(Arg(GachaArg::kGuaranteedDraws)) - since);
}

void LotteryView::ShowPrices(const LotteryPartInfo& pool) {
  const bool isFree = HasFreeDraw(pool);
  free.Show(isFree);
  const auto priceOfTen = PriceToPay(PricesOf(pool, 10));
  // What is free comes first, and nobody is called to what he can't pay.
  Kit::SetLook(*ten, isFree || !CanPay(std::span(&priceOfTen, 1)) ? Kit::Look::Normal : Kit::Look::Accent);
  one.Show(!isFree && pool.closeType != CloseType::Count);
  freeIn.Show(one.Shown() && pool.tplData->oneFree >= 1);
  freeIn.Set(Format(Lang::GachaInfo::FreeIn.Get(), HoursText(LeftUntil(pool.freeTime))));
  ShowPrice(PriceToPay(PricesOf(pool, 1)), oneIcon, onePrice);
  ShowPrice(priceOfTen, tenIcon, tenPrice);
  saleSign.Show(pool.haveDiscount);
  sale.Show(pool.haveDiscount);
}

void LotteryView::UpdateLotteryTime() {
  patience_.Second();
  if (shown_.empty()) return;
  ShowState();
  if (std::ranges::any_of(OwnLotteryPools().pools, IsOver)) AskAgain();
}

void LotteryView::OnClickDetailBtn() {
  const LotteryPartInfo* pool = Chosen();
  const SdkInterface& sdk = SdkInterface::Instance();
  if (!pool) return;
  if (sdk.channelId() == kChannelWithWebPage)
    return OpenScreen(Screens::WebShowPopView{.address = sdk.settings().lotteryRates});
  OpenScreen(Screens::HelpPopView{.text = std::string(Utility::GetLangValueByLine(pool->tplData->prText)),
                                  .title = Lang::GachaInfo::ProbabilityTitle.Get()});
}

void LotteryView::OnClickTierNoticeBtn() {
  OpenScreen(
      Screens::HelpPopView{.text = Lang::GachaInfo::GearTierHelp.Get(), .title = Lang::HeroInfo::HelpTitle.Get()});
}

void LotteryView::OnSkipAnimeChange(bool skips) {
  if (chosenPool_) OwnLotteryPools().SetSkipAnime(chosenPool_, skips);
}
REGISTER_VIEW(LotteryView);
