#include "servers/game/gift_codes.h"

#include <map>

#include "config/cells.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "servers/game/behaviours.h"

namespace {
constexpr std::string_view kCode = "WELCOME", kGifts = "200000001,100|306010101,2";

struct Redeemed {
  std::map<std::string, bool> players;  // by number: whether the gifts were handed out
};
JSON_FIELDS(Redeemed, players)
}  // namespace

std::string RedeemCode(GameRecords& world, std::uint64_t player, const std::string& code) {
  JsonValue answer{JsonValue::Object()}, gifts{JsonValue::List()};
  ErrorCodeEnum result = SUCCESSED;
  if (player == 0 || code != kCode) {
    result = ERR_CDKEY_NOT_EXIST;
  } else if (!world.Of<Redeemed>().players.emplace(std::to_string(player), false).second) {
    result = ERR_CDKEY_IS_USED;
  } else {
    for (const auto& [item, count] : ItemList(kGifts)) gifts.Add(JsonValue::List{item, count});
  }
  answer.Set("result", static_cast<int>(result));
  answer.Set("reward", std::move(gifts));
  answer.Set("equip", JsonValue::List());
  return WriteJson(answer);
}

static const Feature giftCodes([](Behaviours& on) {
  on.Command<HeartBeat>([](Caller& caller, const HeartBeatRequest&, HeartBeatResponse&) {
    auto& players = caller.world.Of<Redeemed>().players;
    const auto waiting = players.find(std::to_string(caller.id));
    if (waiting == players.end() || waiting->second) return SUCCESSED;
    waiting->second = true;
    GiveReward(caller.player, kGifts);
    return SUCCESSED;
  });
});
