#include "servers/game/accounts.h"

#include <algorithm>

#include "config/arguments.h"
#include "config/marks/bindaccount.h"
#include "config/tables/loginlogic.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/purchases.h"

namespace {
constexpr std::uint64_t kUntilDeleted = 7 * 86400;

bool HasReward(Caller& caller) {
  return !caller.player.cangetbindaccountreward() && caller.own.Of<AccountRecord>().kinds.size() > 1;
}
}  // namespace

// Players change only the account with which they are logged in.
static const Feature accounts([](Behaviours& on) {
  on.Command<BindAccount>([](Caller& caller, const BindAccountRequest& request, BindAccountResponse&) {
    const auto& offered = GetConfigDic<LoginlogicData>();
    const auto isMeant = [&](const LoginlogicData& kind) { return std::uint32_t(kind.logicId) == request.logicid(); };
    if (request.accountid() != caller.id || std::ranges::none_of(offered, isMeant)) return ERR_PARAMS;
    auto& kinds = caller.own.Of<AccountRecord>().kinds;
    if (std::ranges::find(kinds, request.logicid()) != kinds.end()) return ERR_ACCOUNT_BIND_REPEATED;
    kinds.push_back(request.logicid());
    return SUCCESSED;
  });

  on.Command<UnBindAccount>([](Caller& caller, const UnBindAccountRequest& request, UnBindAccountResponse&) {
    auto& kinds = caller.own.Of<AccountRecord>().kinds;
    const auto kind = std::ranges::find(kinds, request.logicid());
    if (request.accountid() != caller.id || kinds.size() < 2) return ERR_PARAMS;
    if (kind == kinds.end()) return ERR_ACCOUNT_NOT_BIND;
    kinds.erase(kind);
    return SUCCESSED;
  });

  on.Command<DeleteAccount>([](Caller& caller, const DeleteAccountRequest& request, DeleteAccountResponse& reply) {
    if (request.accountid() != caller.id) return ERR_PARAMS;
    std::uint64_t& time = caller.own.Of<AccountRecord>().deleteTime;
    if (time == 0) time = caller.now + kUntilDeleted;
    reply.set_deletetime(static_cast<std::uint32_t>(time));
    return SUCCESSED;
  });

  on.Command<CancelDeleteAccount>([](Caller& caller, const CancelDeleteAccountRequest&, CancelDeleteAccountResponse&) {
    caller.own.Of<AccountRecord>().deleteTime = 0;
    return SUCCESSED;
  });

  // The field tells whether the player has it already, whatever its name says.
  on.Command<GetBindAccountReward>(
      [](Caller& caller, const GetBindAccountRewardRequest&, GetBindAccountRewardResponse& reply) {
        if (caller.player.cangetbindaccountreward()) return ERR_ACCOUNT_BIND_REWARD_REPEATED;
        if (!HasReward(caller)) return ERR_ACCOUNT_NOT_BIND;
        GiveAndTell(caller, Arg(GameArg::kBindAccountReward), *reply.mutable_itemlist());
        caller.player.set_cangetbindaccountreward(true);
        return SUCCESSED;
      });
  on.Always([](Caller& caller) { SetTip(caller.player, Marks::BindAccount, HasReward(caller)); });
});
