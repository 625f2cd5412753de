#pragma once
#include <string>
#include <string_view>

#include "servers/game/caller.h"

// What is sold for money. The command by which a player buys opens an order, whose text the client hands to whoever
// takes the money, and its feature says what a paid order brings. It is asked for it once, whatever the line does:
//
//   on.Command<BuyGroupShop>([](Caller& caller, const auto& request, BuyGroupShopResponse& reply) {
//     const auto bag = ConfigUtility::GetGroupshopbagData(request.tplid());
//     reply.set_param(OpenOrder<BuyGroupShop>(caller, bag->id, Int(bag->costArg)));
//     return SUCCESSED;
//   });
//   on.Paid<BuyGroupShop>([](Caller& caller, int bag, NotifyRechargeResponse& reply) {
//     GiveAndTell(caller, ConfigUtility::GetGroupshopbagData(bag)->reward, *reply.mutable_additem());
//   });
//
// `row` is what is bought, `goods` its row of the table rechargeGoods, which has the price.
std::string OpenOrder(Caller& caller, std::string_view command, int row, int goods);
template <class C>
std::string OpenOrder(Caller& caller, int row, int goods) {
  return OpenOrder(caller, C::kInfo.name, row, goods);
}

// Gives the items of a cell, bought or won, and tells the client of them in one of the reply's lists.
void GiveAndTell(Caller& caller, std::string_view items, google::protobuf::RepeatedPtrField<Messages::Item>& told);
