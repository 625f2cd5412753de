#include "session/battle_requests.h"

#include "battle/flow/battle_logic.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/trial.pb.h"
#include "net/protocol/protocol_manager.h"
#include "player/user_info_manager.h"
#include "player/rules/rewards.h"
#include "session/battle_manager.h"

namespace {
constexpr int kByAdvert = 2;

// The first price that the player can pay; the last one where there is none.
ItemCount RevivalCost() {
  ItemCount cost;
  for (const ItemCount& price : ItemList(Arg(GameArg::kRebirthCost))) {
    const bool canPay = UserInfoManager::Instance().items.Has(price);
    if (price.item > 0 || !canPay) cost = price;
    if (canPay) break;
  }
  return cost;
}
}  // namespace

bool BattleRequests::HasServer() const {
  const BattleData& battle = battles_.battle()->data;
  return !battles_.IsReplay() && !battle.inSimilator && battle.trialType > 0;
}

// ----- Revival -----

void BattleRequests::OfferRevival(int left) {
  if (battles_.IsReplay()) return;  // the answer is on record
  isOffered_ = true;
  const ItemCount cost = RevivalCost();
  // The last two: revivals left by item and by advert.
  MessageManager::Instance().Dispatch(MsgType::BattleViewMsg::kRogueRebirthMsg, cost.item, int(cost.count), left, left);
}

void BattleRequests::OnRogueRebirthMsg(const Args& args) {
  if (args.empty() || !isOffered_ || !battles_.battle() || battles_.battle()->IsOver()) return;
  isOffered_ = false;
  way_ = args[1].As<int>();
  if (!args[0].As<bool>()) return AnswerRevival(false);
  if (!HasServer()) return AnswerRevival(true);
  if (battles_.battle()->data.battleType == BattleType::BT_SURVIVE_ROGUE) return AskRevival<SurviveRogueRevive>({});
  MainTrialReviveRequest request;
  request.set_type(std::uint32_t(battles_.battle()->data.trialType));
  AskRevival<MainTrialRevive>(std::move(request));
}

template <class Command>
void BattleRequests::AskRevival(typename Command::Request request) {
  request.set_isbyad(way_ == kByAdvert);
  SendHearingRefusals<Command>(std::move(request), &BattleRequests::OnRevived<typename Command::Response>);
}

template <class Reply>
void BattleRequests::OnRevived(const Reply& reply) {
  const bool isGranted = ProtocolManager::Instance().ProcessResultCode(reply.result());
  if (!isGranted) way_ = kByAdvert;  // the battle asks again, as after an advert that the player didn't watch
  AnswerRevival(isGranted);
}

void BattleRequests::AnswerRevival(bool isGranted) {
  battles_.Input({.kind = InputKind::kRevive, .id = way_, .flag = isGranted});
}

// ----- Result -----

void BattleRequests::ReportResult() {
  if (report_ == ReportState::kSent || report_ == ReportState::kDone) return;
  if (!HasServer()) {
    report_ = ReportState::kDone;
    return ShowEndButton();
  }
  report_ = ReportState::kSent;
  const Battle& battle = *battles_.battle();
  if (battle.data.battleType == BattleType::BT_SURVIVE_ROGUE) {
    ReportSurvival(battle);
  } else {
    ReportTrial(battle);
  }
}

void BattleRequests::ReportTrial(const Battle& battle) {
  const BattleWinResultData& result = battle.result;
  MainTrialFightCompleteRequest request;
  if (result.hasWin) {
    request.set_energy(std::uint32_t(result.hitScore));
    request.set_score(std::uint32_t(result.curScore));
  }
  request.set_iswin(result.hasWin);
  request.set_type(std::uint32_t(battle.data.trialType));
  request.set_subtype(std::uint32_t(battle.data.trialTplId));
  Report<MainTrialFightComplete>(std::move(request));
}

void BattleRequests::ReportSurvival(const Battle& battle) {
  SurviveRogueFightCompleteRequest request;
  request.set_keeptime(std::uint32_t(battle.battleLogic->GetBattleLiveTime()));
  Report<SurviveRogueFightComplete>(std::move(request));
}

template <class Command>
void BattleRequests::Report(typename Command::Request request) {
  SendHearingRefusals<Command>(std::move(request), &BattleRequests::OnReported<typename Command::Response>);
}

template <class Reply>
void BattleRequests::OnReported(const Reply& reply) {
  const bool isTaken = ProtocolManager::Instance().ProcessResultCode(reply.result());
  report_ = isTaken ? ReportState::kDone : ReportState::kRefused;
  if (isTaken) Take(reply);
  ShowEndButton();
}

void BattleRequests::Take(const Messages::MainTrialFightCompleteResponse& reply) {
  winBuffIds.assign(reply.winbufflist().begin(), reply.winbufflist().end());
  winItems = GetAllTypeItems(reply.reward()).items;
}

void BattleRequests::Take(const Messages::SurviveRogueFightCompleteResponse& reply) {
  for (const Messages::Item& item : reply.itemlist()) winItems.emplace_back(item);
  SurviveInfo& info = UserInfoManager::Instance().surviveInfo;
  info.normal = {int(reply.gachalimitnomalcur()), int(reply.gachalimitnomalmax())};
  info.timed = {int(reply.gachalimittimelcur()), int(reply.gachalimittimelmax())};
}

void BattleRequests::ShowEndButton() const {
  const BattleWinResultData& result = battles_.battle()->result;
  MessageManager::Instance().Dispatch(MsgType::BattleViewMsg::kShowEndBtnMsg, result.hasWin, result.endText);
}
