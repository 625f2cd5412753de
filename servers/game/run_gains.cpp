#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/rules/buildings.h"
#include "config/tables/npcreward.h"
#include "config/tables/npcwheel.h"
#include "config/tables/roguecontrol.h"
#include "servers/game/runs.h"

namespace {
using namespace Runs;
using enum RogueEventType;

bool Holds(const std::vector<int>& list, int id) { return std::ranges::find(list, id) != list.end(); }

void RaiseBuff(Info& info, int id, int levels) {
  auto* buff = FindIn(*info.mutable_bufflist(), &Messages::RogueBuff::buffid, std::uint32_t(id));
  if (buff) buff->set_level(buff->level() + std::uint32_t(levels));
}

void PayForNone(Info& info) { info.set_coupon(info.coupon() + std::uint32_t(Int(Arg(MainRogueArg::kNoBuffCoupons)))); }

ErrorCodeEnum TakeBlessing(Info& info, const RoomEventData& offer, int chosen) {
  if (chosen == 0) {
    PayForNone(info);
    return SUCCESSED;
  }
  if (offer.is_level_up) {
    if (!Holds(offer.buff_level_up, chosen)) return ERR_ROUGE_CHOOSE_BUFF;
    RaiseBuff(info, chosen, 1);
    return SUCCESSED;
  }
  const auto one = std::ranges::find(offer.buff_choose, chosen, &RoomEventData::BuffChooseData::buff_id);
  if (one == offer.buff_choose.end()) return ERR_ROUGE_CHOOSE_BUFF;
  Messages::RogueBuff& buff = *info.add_bufflist();
  buff.set_buffid(std::uint32_t(chosen));
  buff.set_level(std::uint32_t(one->level));
  buff.set_quality(std::uint32_t(one->quality));
  return SUCCESSED;
}

ErrorCodeEnum RaiseBlessing(Info& info, const RoomEventData& offer, int chosen) {
  if (chosen == 0) {
    PayForNone(info);
    return SUCCESSED;
  }
  if (!Holds(offer.buff, chosen)) return ERR_ROUGE_CHOOSE_BUFF;
  RaiseBuff(info, chosen, offer.add);
  return SUCCESSED;
}

// One for each weapon.
ErrorCodeEnum TakeUpgrades(Info& info, const RoomEventData& offer, const std::string& text) {
  auto offered = offer.weapon_buff;
  std::vector<WeaponEvolveSendSubData> picks;
  ReadJson(text, picks);
  for (const WeaponEvolveSendSubData& pick : picks) {
    const auto weapon = std::ranges::find(offered, pick.weapon_id, &RoomEventData::WeaponBuffData::weapon_id);
    if (weapon == offered.end() || !Holds(weapon->buff_list, pick.buff_id)) return ERR_ROUGE_CHOOSE_BUFF;
    const auto id = std::uint32_t(pick.weapon_id);
    auto* owned = FindIn(*info.mutable_weaponbufflist(), &Messages::RogueWeaponBuff::weaponid, id);
    if (!owned) owned = info.add_weaponbufflist();
    owned->set_weaponid(id);
    owned->add_bufflist(std::uint32_t(pick.buff_id));
    offered.erase(weapon);
  }
  return SUCCESSED;
}

// A purchase is paid with coupons, and then done like the event of a room.
ErrorCodeEnum BuyGoods(Caller& caller, RogueRoomData& event, const std::string& text, Messages::AllReward& reward) {
  Info& info = *caller.player.mutable_rogueinfo()->mutable_rogueinfo();
  ShopEventData shop;
  ShopSendData action;
  ReadJson(event.data, shop);
  ReadJson(text, action);
  ShopEventData::GoodsInfoData* goods = shop.Find(action.choose);
  if (!goods || goods->is_complete) return ERR_ROUGE_CHOOSE_SHOP_ITEM;
  const auto price = std::uint32_t(goods->Price(BonusOf(caller.player, RogueCtrlType::RCT_BIG_SHOP_OFF)));
  if (info.coupon() < price) return ERR_ITEM_INSUFFICIENT;
  RogueRoomData bought;
  ReadJson(goods->data, bought);
  const ErrorCodeEnum result = DoEvent(caller, bought, action.player_action, reward);
  if (result != SUCCESSED) return result;
  info.set_coupon(info.coupon() - price);
  goods->is_complete = true;
  event.data = PartOf(shop);
  return SUCCESSED;
}
}  // namespace

Random Runs::Draw(Caller& caller) { return LuckOf(caller, 1000, ++caller.own.Of<RogueLedger>().draws); }

int Runs::BonusOf(const Player& player, RogueCtrlType type) {
  const auto* control = FindIn(player.roguecontrollist(), &Messages::RogueControl::tplid, std::uint32_t(type));
  const auto row = GetConfigDic<RoguecontrolData>().Find(int(type));
  if (!control || !row) return 0;
  const auto* level = LevelOf(*row, int(control->level()));
  return level ? level->typeArg : 0;
}

std::uint32_t Runs::WithBonus(const Caller& caller, RogueCtrlType type, std::int64_t amount) {
  return std::uint32_t(ChangedBy(BonusOf(caller.player, type), amount));
}

void Runs::GiveItem(Caller& caller, int id, std::uint32_t count, Shown& shown) {
  Give(caller.player, id, count);
  RogueLedger& ledger = caller.own.Of<RogueLedger>();
  ledger.items.push_back(id);
  ledger.counts.push_back(int(count));
  Messages::Item& item = *shown.Add();
  item.set_tplid(id);
  item.set_count(count);
}

void Runs::GiveItems(Caller& caller, std::string_view cell, Shown& shown) {
  for (const auto& [id, count] : ItemList(cell)) GiveItem(caller, id, std::uint32_t(count), shown);
}

// The hero is healed in the fight. A run that goes on another day begins with what is written here.
void Runs::Heal(Info& info, std::uint32_t perMille) { info.set_hp(std::min(info.hp() + perMille, kFull)); }

void Runs::GiveTimeBuffs(Run& run, std::string_view ids) {
  for (const int id : IntList(ids)) {
    Messages::RogueTimeBuff& buff = *run.mutable_rogueinfo()->add_timebufflist();
    buff.set_startstage(run.stage() - 1);  // the client has given it at once; a run that goes on begins with it
    buff.set_keepstage(kWholeRun);
    buff.set_buffid(std::uint32_t(id));
  }
}

ErrorCodeEnum Runs::DoEvent(Caller& caller, RogueRoomData& event, const std::string& text,
                            Messages::AllReward& reward) {
  Run& run = *caller.player.mutable_rogueinfo();
  Info& info = *run.mutable_rogueinfo();
  if (RogueEventType(event.type) == RET_Shop) return BuyGoods(caller, event, text, reward);
  RoomEventData data;
  ReadJson(event.data, data);
  auto& items = *reward.mutable_itemlist();
  ChooseSendData action;
  ReadJson(text, action);
  const int chosen = action.choose;
  ErrorCodeEnum result = SUCCESSED;
  switch (RogueEventType(event.type)) {
    case RET_Coupon:
      info.set_coupon(info.coupon() + std::uint32_t(data.add));
      break;
    case RET_LifeBall:
      info.set_hpparam(info.hpparam() + WithBonus(caller, RogueCtrlType::RCT_LIFE_BALL, data.add));
      break;
    case RET_SingleBuff:
      result = TakeBlessing(info, data, chosen);
      break;
    case RET_BuffUp:
      result = RaiseBlessing(info, data, chosen);
      break;
    case RET_WeaponUp:
      result = TakeUpgrades(info, data, text);
      break;
    case RET_DoubleBuff:
      GiveItems(caller, "200000002,300", items);
      break;
    case RET_ItemReward:
      GiveItems(caller, Format("{0},{1}", data.item.id, data.item.num), items);
      break;
    case RET_DropReward:
      GiveItems(caller, "200000002,600|301010001,3", items);
      break;
    case RET_EffectChange: {
      constexpr int kItems = 1, kDrops = 2, kHealth = 3, kBuffs = 4;
      const auto row = GetConfigDic<NpcwheelData>().Find(data.choose);
      if (row && (row->type == kItems || row->type == kDrops)) GiveItems(caller, row->param, items);
      if (row && row->type == kHealth) Heal(info, WithBonus(caller, RogueCtrlType::RCT_REST_HP, Int(row->param) * 10));
      if (row && row->type == kBuffs) GiveTimeBuffs(run, row->param);
      break;
    }
    case RET_ResNpc: {
      constexpr int kBuffs = 1, kHealth = 2;
      const auto row = Holds(data.all, chosen) ? GetConfigDic<NpcrewardData>().Find(chosen) : nullptr;
      if (!row) return ERR_PARAMS;
      if (row->type == kHealth) Heal(info, WithBonus(caller, RogueCtrlType::RCT_REST_HP, Int(row->param) * 10));
      if (row->type == kBuffs) GiveTimeBuffs(run, row->param);
      break;
    }
    case RET_Turntable:
      GiveItems(caller, "200000001,5", items);
      break;
    case RET_RewardBox:
      GiveItems(caller, "200000002,400|200000001,5", items);
      break;
    default:
      break;
  }
  if (result == SUCCESSED) event.is_complete = true;
  return result;
}
