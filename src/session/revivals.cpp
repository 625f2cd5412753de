#include "session/revivals.h"

#include <algorithm>
#include <array>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/themeracetimeline.h"
#include "net/commands/race.h"
#include "net/commands/rogue.h"
#include "net/commands/trial.h"
#include "net/messages/race.pb.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/trial.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/models/race_season.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"

namespace {
constexpr int kByItem = 1, kByAdvert = 2;

// The first price that the player can pay; the last one where there is none.
ItemCount RevivalCost(std::string_view prices) {
  ItemCount cost;
  for (const ItemCount& price : ItemList(prices)) {
    const bool canPay = User().items.Has(price);
    if (price.item > 0 || !canPay) cost = price;
    if (canPay) break;
  }
  return cost;
}

// A race allows so many of each kind in a grade, by item and by advert, whatever battle they are used in.
std::array<int, 2> RaceRevivalsLeft(int grade) {
  const ThemeRaceInfo& race = OwnThemeRace();
  const auto week = GetConfigDic<ThemeracetimelineData>().Find(race.timeLineTplId);
  std::array<int, 2> left = week ? PairList(week->stageReTimes)[grade] : std::array<int, 2>{};
  for (const ThemeRaceInfo::Revives& used : race.reviveTimes) {
    if (used.type == kByItem || used.type == kByAdvert) left[used.type - 1] -= used.count;
  }
  return {std::max(left[0], 0), std::max(left[1], 0)};
}
}  // namespace

void Revivals::Offer(int byItem, int byAdvert) {
  if (battles_.IsReplay()) return;  // the answer is on record
  const BattleType type = battles_.battleType();
  if (type == BattleType::BT_THEME_RACE) {
    const auto left = RaceRevivalsLeft(battles_.battle()->data.trialGradeId);
    byItem = left[0];
    byAdvert = left[1];
    way_ = kByItem;
    if (byItem + byAdvert == 0) return Answer(false);
  }
  isOffered_ = true;
  const bool isLong = type == BattleType::BT_ROGUE_PVE || type == BattleType::BT_THEME_RACE;
  const ItemCount cost = RevivalCost(isLong ? Arg(MainRogueArg::kRebirthCost) : Arg(GameArg::kRebirthCost));
  Tell(
      BattleViewMsg::RogueRebirth{.item = cost.item, .count = int(cost.count), .byItem = byItem, .byAdvert = byAdvert});
}

void Revivals::OnAnswer(const BattleMsg::RogueRebirthCall& answer) {
  if (!isOffered_ || !battles_.battle() || battles_.battle()->IsOver()) return;
  isOffered_ = false;
  way_ = answer.way;
  if (!answer.isAccepted) return Answer(false);
  if (!battles_.HasServer()) return Answer(true);
  const BattleData& battle = battles_.battle()->data;
  switch (battle.battleType) {
    case BattleType::BT_ROGUE_PVE:
      return Ask<RogueRevive>({});
    case BattleType::BT_SURVIVE_ROGUE:
      return Ask<SurviveRogueRevive>({});
    case BattleType::BT_THEME_RACE:
      return Ask<ThemeRaceRevive>({});
    default:
      MainTrialReviveRequest request;
      request.set_type(std::uint32_t(battle.trialType));
      return Ask<MainTrialRevive>(std::move(request));
  }
}

template <class Command>
void Revivals::Ask(typename Command::Request request) {
  if constexpr (requires { request.set_isbyad(true); }) {
    request.set_isbyad(way_ == kByAdvert);
  } else {
    request.set_type(std::uint32_t(way_));
  }
  SendHearingRefusals<Command>(std::move(request), &Revivals::OnRevived<typename Command::Response>);
}

template <class Reply>
void Revivals::OnRevived(const Reply& reply) {
  const bool isGranted = ProtocolManager::Instance().ProcessResultCode(reply.result());
  if (!isGranted) {
    // The battle asks again, as after an advert that the player didn't watch; but not where none is left.
    way_ = reply.result() == ERR_THEME_RACE_RE_COUNT ? kByItem : kByAdvert;
  } else if constexpr (std::is_same_v<Reply, Messages::ThemeRaceReviveResponse>) {
    auto& revives = OwnThemeRace().reviveTimes;
    const auto used = std::ranges::find(revives, way_, &ThemeRaceInfo::Revives::type);
    used == revives.end() ? revives.push_back({way_, 1}) : void(++used->count);
  }
  Answer(isGranted);
}

void Revivals::Answer(bool isGranted) { battles_.Input({.kind = InputKind::kRevive, .id = way_, .flag = isGranted}); }
