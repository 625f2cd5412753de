#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums.h"
#include "net/messages/trial.pb.h"
#include "servers/game/behaviours.h"

// What a battle asks for: to revive the hero, and to take note of the result. The server believes the client.

namespace {
constexpr int kCoinsWon = 100, kCoinsForEnergy = 20;

bool IsTrial(std::uint32_t type) {
  return type >= std::uint32_t(TrialType::Main) && type <= std::uint32_t(TrialType::Arena);
}
}  // namespace

static const Feature trials([](Behaviours& on) {
  on.Command<MainTrialRevive>([](Player& player, const MainTrialReviveRequest& request, MainTrialReviveResponse&) {
    if (!IsTrial(request.type())) return ERR_PARAMS;
    return request.isbyad() || PayRevival(player) ? SUCCESSED : ERR_ITEM_INSUFFICIENT;
  });

  on.Command<MainTrialFightComplete>(
      [](Player& player, const MainTrialFightCompleteRequest& request, MainTrialFightCompleteResponse& reply) {
        if (!IsTrial(request.type())) return ERR_PARAMS;
        if (!request.iswin()) return SUCCESSED;
        const std::uint32_t coins = kCoinsWon + request.energy() * kCoinsForEnergy;
        Give(player, kCoin, coins);
        Messages::Item& item = *reply.mutable_reward()->add_itemlist();
        item.set_tplid(kCoin);
        item.set_count(coins);
        return SUCCESSED;
      });
});
