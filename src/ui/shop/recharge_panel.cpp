#include <algorithm>

#include "base/messages/shopviewmsg.h"
#include "config/cells.h"
#include "config/tables/rechargegoods.h"
#include "config/text_reference.h"
#include "config/texts/shopinfo.h"
#include "engine/app.h"
#include "net/commands/shop.h"
#include "ui/login/pay.h"
#include "ui/rewards/rewards.h"
#include "ui/shop/shop_panels.h"

void RechargeItem::InitItem(const DiamondPack& pack, std::function<void()> onBuy) {
  const DiamondshopData& row = *pack.row;
  onBuy_ = std::move(onBuy);
  icon.Set(GetApp().assets.LoadSprite(row.icon));
  name.Set(Utility::GetLangValueByLine(row.infoText));
  diamonds.Set(std::to_string(SingleItem(row.basicDiamond).count));
  buy.SetText(Utility::GetLangValueByLine(ConfigUtility::GetRechargegoodsData(row.goodsId)->moneyText));
  const std::int64_t bonusLeft = std::int64_t{row.extraTimes} - pack.bought;
  for (Widget* part : std::initializer_list<Widget*>{&bonusSign, &bonus, &left}) part->Show(bonusLeft > 0);
  if (bonusLeft <= 0) return;
  bonus.Set(Format("+{0}", SingleItem(row.extraDiamond).count));
  left.Set(Format("{0}  {1}", Lang::ShopInfo::Bonus.Get(), Format(Lang::ShopInfo::CountLeft.Get(), bonusLeft)));
}
REGISTER_COMPONENT(RechargeItem);

void RechargePanel::ShowPacks(const GetShopInfoResponse& reply) {
  packs_.clear();
  for (const auto& record : reply.rechargecountlist()) {
    const auto row = GetConfigDic<DiamondshopData>().Find(record.tplid());
    if (row) packs_.push_back({row, record.count()});
  }
  std::ranges::stable_sort(packs_, {}, [](const DiamondPack& pack) { return pack.row->sort; });
  packs.Renew(static_cast<int>(packs_.size()), [this](RechargeItem& item, int i) {
    const DiamondPack& pack = packs_[i];
    item.InitItem(pack, [this, id = pack.row->id] { Buy(id); });
  });
}

void RechargePanel::Buy(int pack) {
  Pay::Instance().StartPay(pack, [](const Purchased& purchased) {
    Tell(ShopViewMsg::UpdateShopInfo());  // a bonus less is left
    ShowRewardList(ItemsOf(purchased));
  });
}
REGISTER_COMPONENT(RechargePanel);
