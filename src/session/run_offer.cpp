/*
 * Builds the RunOffer for each kind of choice in a run, out of the battle data and, for some
 * kinds, the event data. The functions share no state and change nothing in the data they read.
 * Each picks a screen and a kind or shop type, fills the cards in the order of its source list,
 * and sets the resets where an advert may change the cards. Entries that can't be looked up are
 * mostly dropped, so an offer may come back with fewer cards than its source had, or with none.
 */
#include "session/run_offer.h"

#include <algorithm>

#include "battle/data/build/build_rules.h"
#include "config/arguments.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/randombuffspell.h"
#include "config/tables/smallshop.h"
#include "core/common/screens/roguebuffselectpopview.h"
#include "core/common/screens/roguebuffshoppopview.h"
#include "core/common/screens/rogueselectsupplypopview.h"
#include "core/common/screens/rogueturnableview.h"

namespace {
using RogueBuff = BattleRogueInfoData::RogueBuffData;

// Null when the run has no info yet or the player lacks the blessing, so callers must check. The
// pointer leads into the run's own list and holds only while that list is unchanged.
const RogueBuff* FindBuff(const BattleData& data, int id) {
  if (!data.run.info) return nullptr;
  const auto& buffs = data.run.info->battleBuffDatas;
  const auto found = std::ranges::find(buffs, id, &RogueBuff::buffId);
  return found == buffs.end() ? nullptr : &*found;
}

// With 3 resets allowed and 1 used, 2 are left. Nothing stops the result at zero, so a count above
// the allowance gives a negative number.
int ResetsLeft(MainRogueArg allowed, int used) { return Int(Arg(allowed)) - used; }

// The small shop and the ordeal belong to the stage, not to a room.
const BattleRogueLayerData* StageOf(const BattleData& data) {
  // Stages are matched by their stageIndex field, not by their place in the list. Null if none
  // matches, which the callers turn into an offer without cards.
  const auto& stages = data.run.stages;
  const auto found = std::ranges::find(stages, data.run.stageIndex, &BattleRogueLayerData::stageIndex);
  return found == stages.end() ? nullptr : &*found;
}
}  // namespace

// The run's info must be there unless the blessing was bought, since the reset count is read from
// it.
RunOffer RunOffers::Blessings(const BattleData& data, const RoomEventData& event, bool isBought) {
  RunOffer offer{.screen = Screens::RogueBuffSelectPopView::kType, .kind = BuffSelectType::BST_RogueBuff};
  offer.bigType = event.big_type_id;
  if (!isBought) offer.resetsLeft = ResetsLeft(MainRogueArg::kAdvertChoiceResets, data.run.info->buffResetCount);
  if (event.is_level_up) {
    // A level-up names only ids, so level and quality come from what the player holds: a blessing
    // at level 2 is shown as level 3. An id he doesn't hold is skipped.
    for (const int id : event.buff_level_up) {
      if (const RogueBuff* buff = FindBuff(data, id)) {
        offer.cards.push_back({id, buff->buffLevel + 1, buff->buffQuality});
      }
    }
  } else {
    // New blessings arrive with their level and quality, and are taken as they are.
    for (const auto& buff : event.buff_choose) offer.cards.push_back({buff.buff_id, buff.level, buff.quality});
  }
  return offer;
}

RunOffer RunOffers::Levels(const BattleData& data, const RoomEventData& event) {
  RunOffer offer{.screen = Screens::RogueBuffSelectPopView::kType, .kind = BuffSelectType::BST_RogueBuffLvUp};
  for (const int id : event.buff) {
    const RogueBuff* buff = FindBuff(data, id);
    // A blessing without a spell row for its next level, at its present quality, can't be raised
    // and is left out. This may empty the offer.
    if (!buff || !BuildRules::GetRogueRandomBuffSpell(id, buff->buffQuality, buff->buffLevel + 1)) continue;
    offer.cards.push_back({id, buff->buffLevel + event.add, buff->buffQuality});
  }
  return offer;
}

RunOffer RunOffers::Upgrade(const BattleData& data, const RoomEventData::WeaponBuffData& weapon, bool canReset) {
  RunOffer offer{.screen = Screens::RogueBuffSelectPopView::kType, .kind = BuffSelectType::BST_RogueWeaponHammer};
  // Here bigType carries the weapon's id, not a series. The cards have only an id, so their level
  // and quality stay at the default 1.
  offer.bigType = weapon.weapon_id;
  // Weapon upgrades share the allowance of the other choices but have a count of their own.
  // Without canReset the field stays 0.
  if (canReset) offer.resetsLeft = ResetsLeft(MainRogueArg::kAdvertChoiceResets, data.run.info->weaponBuffResetCount);
  for (const int id : weapon.buff_list) offer.cards.push_back({.id = id});
  return offer;
}

RunOffer RunOffers::Wheel(const RoomEventData& event) {
  // The wheel allows a single reset, told by a flag and not by a count: 1 before it is used, 0
  // after. The prize is already settled in choose.
  RunOffer offer{
      .screen = Screens::RogueTurnableView::kType, .choose = event.choose, .resetsLeft = event.is_refres ? 0 : 1};
  for (const int id : event.all) offer.cards.push_back({.id = id});
  return offer;
}

RunOffer RunOffers::Supplies(const BattleData& data, const RoomEventData& event, bool isHealTaken) {
  RunOffer offer{.screen = Screens::RogueSelectSupplyPopView::kType, .isHealTaken = isHealTaken};
  offer.resetsLeft = ResetsLeft(MainRogueArg::kAdvertChoiceResets, data.run.info->supplyResetCount);
  for (const int id : event.all) offer.cards.push_back({.id = id});
  return offer;
}

// The goods come as JSON in params, and each of them carries its own event as JSON inside that,
// which is read into the card for use when it is bought.
RunOffer RunOffers::Shop(const BattleData& data, const std::string& params) {
  ShopEventData shop;
  ReadJson(params, shop);
  RunOffer offer{.screen = Screens::RogueBuffShopPopView::kType, .shop = RogueShopType::NORMAL_SHOP};
  const int discount = GetRogueCtrlParam(data, RogueCtrlType::RCT_BIG_SHOP_OFF);
  for (const ShopEventData::GoodsInfoData& goods : shop.goods_info) {
    RunCard card{
        .id = goods.tpl_id, .price = goods.Price(discount), .goods = goods.item_id, .isSold = goods.is_complete};
    ReadJson(goods.data, card.event);
    offer.cards.push_back(std::move(card));
  }
  // Once something is sold, resetsLeft stays 0 and the goods can't be exchanged any more.
  if (!shop.HasSold()) offer.resetsLeft = ResetsLeft(MainRogueArg::kAdvertShopRefreshes, data.run.info->shopResetCount);
  return offer;
}

RunOffer RunOffers::Stand(const BattleData& data) {
  RunOffer offer{.screen = Screens::RogueBuffShopPopView::kType, .shop = RogueShopType::SELL_SHOP};
  const int bonus = GetRogueCtrlParam(data, RogueCtrlType::RCT_SELL_BUFF_ADD);
  for (const RogueBuff& buff : data.run.info->battleBuffDatas) {
    const auto row = ConfigUtility::GetRandombuffbasicData(buff.buffId);
    // A blessing without a config row is still listed, at price 0, so the cards match the player's
    // blessings one to one.
    const int price = row ? ChangedBy(bonus, row->ticketValue) : 0;
    offer.cards.push_back({.id = buff.buffId, .level = buff.buffLevel, .quality = buff.buffQuality, .price = price});
  }
  return offer;
}

RunOffer RunOffers::SmallShop(const BattleData& data) {
  RunOffer offer{.screen = Screens::RogueBuffShopPopView::kType, .shop = RogueShopType::SMALL_SHOP};
  const BattleRogueLayerData* stage = StageOf(data);
  if (!stage) return offer;
  const int discount = GetRogueCtrlParam(data, RogueCtrlType::RCT_SMALL_SHOP_OFF);
  for (const RogueSmallShopData& goods : stage->smallShopData) {
    const auto row = GetConfigDic<SmallshopData>().Find(goods.shopItemId);
    // Unlike at the stand, goods without a config row are dropped here, as there is no price to
    // show. Goods already bought stay, marked as sold.
    if (!row) continue;
    // The discount goes in negated because ChangedBy takes a change, where the stand passes its
    // bonus as it is.
    offer.cards.push_back({.id = row->id, .price = ChangedBy(-discount, row->ticketCost), .isSold = goods.isBuy});
  }
  return offer;
}

RunOffer RunOffers::Ordeal(const BattleData& data) {
  RunOffer offer{.screen = Screens::RogueBuffSelectPopView::kType, .kind = BuffSelectType::BST_OrdealBuff};
  const BattleRogueLayerData* stage = StageOf(data);
  if (!stage) return offer;
  // The cast is needed: the ids are unsigned, and braces don't allow narrowing to the card's int.
  for (const std::uint32_t id : stage->ordealBuffIds) offer.cards.push_back({.id = int(id)});
  return offer;
}
