#pragma once
#include <google/protobuf/message.h>

#include <functional>
#include <map>
#include <string_view>
#include <type_traits>
#include <vector>

#include "net/command.h"
#include "net/result_codes.h"
#include "servers/game/caller.h"
#include "servers/game/player.h"

namespace Messages {
class NotifyRechargeResponse;
}  // namespace Messages

// What commands do. A command that nobody gives a behaviour succeeds and changes nothing. A feature is one file of its
// own in this folder; no list names it:
//
//   // servers/game/shop.cpp
//   #include "servers/game/behaviours.h"
//
//   static const Feature shop([](Behaviours& on) {
//     on.Command<BuyShopItem>([](Caller& caller, const BuyShopItemRequest& request, BuyShopItemResponse& reply) {
//       auto& shop = caller.own.Of<GetShopInfoResponse>();  // what the player's state has no room for; see records.h
//       if (!Pay(caller.player, price)) return ERR_ITEM_INSUFFICIENT;
//       ...
//       Count(caller, TaskCondition::Purchases);             // tasks ask for it; see counters.h
//       return SUCCESSED;
//     });
//     on.NewDay([](Caller& caller) { caller.own.Of<GetShopInfoResponse>().Clear(); });
//   });
//
// The server does the rest: it tells the client what changed in caller.player since it was last told, also when that
// has to wait for the next reply with room for it, and keeps everything. With any other result than SUCCESSED, or an
// error, all stays as before. A behaviour that needs just the player can take a Player& in place of the Caller&.
class Behaviours {
 public:
  Behaviours();  // of all features

  template <class C, class Function>
  void Command(Function function) {
    using Request = typename C::Request;
    using Reply = typename C::Response;
    Add(C::kInfo.name, [function](Caller& caller, const Message& request, Message& reply) -> ErrorCodeEnum {
      if constexpr (std::is_invocable_v<Function, Caller&, const Request&, Reply&>) {
        return function(caller, static_cast<const Request&>(request), static_cast<Reply&>(reply));
      } else {
        return function(caller.player, static_cast<const Request&>(request), static_cast<Reply&>(reply));
      }
    });
  }

  // What an order brings that the command has opened, once its money is there; see purchases.h.
  using Grant = std::function<void(Caller&, int row, Messages::NotifyRechargeResponse& reply)>;
  template <class C>
  void Paid(Grant grant) {
    paid_.emplace(C::kInfo.name, std::move(grant));
  }
  void GrantPaid(std::string_view command, Caller& caller, int row, Messages::NotifyRechargeResponse& reply) const;

  // At the first command of a game day, which begins at 05:00, and of a week, which begins on Monday; so also at the
  // very first command of a new player.
  using Change = std::function<void(Caller&)>;
  void NewDay(Change change) { newDay_.push_back(std::move(change)); }
  void NewWeek(Change change) { newWeek_.push_back(std::move(change)); }

  // Before each command and behind it: what follows from something else, as the red point of a mail that somebody sent,
  // or the guild that the player was expelled from. In no certain order.
  void Always(Change change) { always_.push_back(std::move(change)); }

  // When the caller's account is deleted: takes the player out of what all share.
  void Deleted(Change change) { deleted_.push_back(std::move(change)); }
  void Delete(Caller& caller) const;

  // The caller's command, with all that goes with it.
  ErrorCodeEnum Run(std::string_view command, Caller& caller, const google::protobuf::Message& request,
                    google::protobuf::Message& reply) const;

 private:
  using Message = google::protobuf::Message;
  using Behaviour = std::function<ErrorCodeEnum(Caller&, const Message&, Message&)>;
  void Add(std::string_view command, Behaviour behaviour);

  std::map<std::string_view, Behaviour> list_;
  std::map<std::string_view, Grant> paid_;
  std::vector<Change> newDay_, newWeek_, always_, deleted_;
};

// Enters itself when the program starts.
class Feature {
 public:
  explicit Feature(void (*add)(Behaviours& on)) : add_(add), next_(first_) { first_ = this; }

 private:
  friend class Behaviours;
  void (*add_)(Behaviours& on);
  const Feature* next_;
  inline static const Feature* first_ = nullptr;
};
