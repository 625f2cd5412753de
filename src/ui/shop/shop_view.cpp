#include <algorithm>
#include <vector>

#include "config/cells.h"
#include "config/tables/diamondshop.h"
#include "config/tables/rechargegoods.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/framework/lists.h"
#include "ui/framework/rewards.h"
#include "ui/framework/view.h"
#include "ui/login/pay.h"
#include "ui/login/sdk_interface.h"

namespace {
constexpr int kChannelWithCancellations = 2;

struct RechargeShopData {
  const DiamondshopData* row = nullptr;
  std::uint32_t bought = 0;  // times so far
};

int CountIn(std::string_view item) {
  const auto [id, count] = CellFields<int, 2>(item);
  return count;
}
}  // namespace

// A pack of diamonds. The first purchases of each bring some more.
class RechargeItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Picture gem{*this, "gem", "Ui|gem"};
  Text diamonds{*this, "diamonds"};
  Picture bonusSign{*this, "bonusSign", "Ui|badge"};
  Text bonus{*this, "bonus"};
  Text left{*this, "left"};
  Button buy{*this, "buy", &RechargeItem::OnBuy};

  void InitItem(const RechargeShopData& pack, std::function<void()> onBuy);

 private:
  void OnBuy() { onBuy_(); }

  std::function<void()> onBuy_;
};

void RechargeItem::InitItem(const RechargeShopData& pack, std::function<void()> onBuy) {
  const DiamondshopData& row = *pack.row;
  onBuy_ = std::move(onBuy);
  icon.Set(GetApp().assets.LoadSprite(row.icon));
  name.Set(Utility::GetLangValueByLine(row.infoText));
  diamonds.Set(std::to_string(CountIn(row.basicDiamond)));
  buy.SetText(Utility::GetLangValueByLine(ConfigUtility::GetRechargegoodsData(row.goodsId)->moneyText));
  const int bonusLeft = row.extraTimes - static_cast<int>(pack.bought);
  for (Widget* part : std::initializer_list<Widget*>{&bonusSign, &bonus, &left}) part->Show(bonusLeft > 0);
  if (bonusLeft <= 0) return;
  bonus.Set(Format("+{0}", CountIn(row.extraDiamond)));
  left.Set(Format("{0}  {1}", Lang::Shopinfo(10).Get(), Format(Lang::Shopinfo(11).Get(), bonusLeft)));
}
REGISTER_COMPONENT(RechargeItem);

template <>
RechargeItem& AddCell<RechargeItem>(Object& row, Vec2f size) {
  Object& card = Kit::AddImage(row, "Cell", "card");
  card.area.size = size;
  return card.Add<RechargeItem>();
}

// What is sold for money: packs of diamonds.
class ShopView final : public View<ViewType::ShopView> {
 public:
  Text title{*this, "title", Lang::Shopinfo(8)};
  Button back{*this, "back", &ShopView::HideView};
  GridList<RechargeItem> packs{*this, "packs", {396, 372}, 20};
  Text cancellation{*this, "cancellation", Lang::Recharge(15)};
  Button cancellationNotice{*this, "cancellationNotice", Lang::Recharge(16), &ShopView::OnClickUnsubBtn};

  ShopView() {
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MonenyTopType::Diamond}, {false}};
  }
  void BeginShow(const Args& args) override;

 private:
  void OnShopInfo(const Messages::GetShopInfoResponse& reply);
  void ShowPacks();
  void Buy(int pack);
  void OnBought(int pack);
  void OnClickUnsubBtn() {
    MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::HelpPopView, nullptr,
                                        Lang::Recharge(17).Get(), Lang::Recharge(16).Get());
  }

  std::vector<RechargeShopData> packs_;
};

void ShopView::BeginShow(const Args& args) {
  ViewBase::BeginShow(args);
  const bool canCancel = SdkInterface::Instance().channelId() == kChannelWithCancellations;
  cancellation.Show(canCancel);
  cancellationNotice.Show(canCancel);
  OpenWith<GetShopInfo>({}, &ShopView::OnShopInfo);
}

void ShopView::OnShopInfo(const Messages::GetShopInfoResponse& reply) {
  packs_.clear();
  for (const auto& record : reply.rechargecountlist()) {
    const auto row = GetConfigDic<DiamondshopData>().Find(record.tplid());
    if (row) packs_.push_back({row.get(), record.count()});
  }
  std::ranges::stable_sort(packs_, {}, [](const RechargeShopData& pack) { return pack.row->sort; });
  ShowPacks();
}

void ShopView::ShowPacks() {
  packs.Show(static_cast<int>(packs_.size()), [this](RechargeItem& item, int i) {
    const RechargeShopData& pack = packs_[static_cast<std::size_t>(i)];
    item.InitItem(pack, [this, id = pack.row->id] { Buy(id); });
  });
}

void ShopView::Buy(int pack) {
  Pay::Instance().StartPay(pack, [self = Weak(this), pack](const Purchased& purchased) {
    if (self) self->OnBought(pack);
    ShowRewardList(ItemsOf(purchased));
  });
}

void ShopView::OnBought(int pack) {
  for (RechargeShopData& each : packs_) each.bought += each.row->id == pack;
  packs.Refresh(static_cast<int>(packs_.size()));
}
REGISTER_VIEW(ShopView);
