#include "session/run_events.h"

#include <algorithm>

#include "base/messages/mainroguepvemsg.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/mode/run/rogue_pve_battle_logic.h"
#include "battle/mode/run/theme_race_battle_logic.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "config/arguments.h"
#include "config/tables/item.h"
#include "config/tables/roguestage.h"
#include "config/tables/smallshop.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "core/common/open_screen.h"
#include "core/common/screens/roguebuffselectpopview.h"
#include "core/common/screens/rogueextrabuffpopview.h"
#include "core/common/screens/rogueloadingview.h"
#include "core/common/screens/rogueselectsupplypopview.h"
#include "core/common/screens/rogueturnableview.h"
#include "core/common/screens/themeracebuffpveview.h"
#include "core/screen_manager.h"
#include "net/commands/race.h"
#include "net/commands/rogue.h"
#include "net/messages/race.pb.h"
#include "net/messages/rogue.pb.h"
#include "net/protocol/protocol_manager.h"
#include "player/rogue_run.h"
#include "player/rules/rewards.h"
#include "session/battle_manager.h"
#include "session/battle_tracks.h"

namespace {
std::uint32_t PerMille(std::int64_t now, std::int64_t whole) {
  return std::uint32_t(whole > 0 ? std::clamp<std::int64_t>(now * 1000 / whole, 1, 1000) : 1);
}

template <class Request>
void FillHealth(const Hero* hero, Request& request) {
  if (!hero) return;
  request.set_hp(PerMille(hero->healthMgr->curAvatarHp(), hero->healthMgr->curMaxHp()));
  request.set_mp(PerMille(hero->magicMgr->GetCurMagicValue(), hero->magicMgr->maxMagicValue()));
}

// Null where the server says nothing new about the run.
template <class Reply>
const Messages::RogueInfo* InfoOf(const Reply& reply) {
  return reply.has_rogueinfo() ? &reply.rogueinfo() : nullptr;
}

bool HasSold(const BattleRogueRoomData& room) {
  ShopEventData shop;
  return ReadJson(room.eventParams, shop) && shop.HasSold();
}

void Tip(const std::string& text) { ScreenManager::Instance().ShowTip(text); }
}  // namespace

const BattleData& RunEvents::Data() const { return battles_.battle()->data; }

const BattleRogueRoomData* RunEvents::Room() const {
  return GetRoomDataById(Data(), battles_.battle()->map->curRoomId, Data().run.stageIndex);
}

// ----- What the battle asks -----

void RunEvents::OnAction(const BattleMsg::ActionRogueEvent& message) {
  if (battles_.IsReplay() || !offers_.empty()) return;  // a second touch came before the battle stood still
  switch (message.action) {
    case RogueActionType::RAT_EVENT_ACTION:
      return ActOnRoom();
    case RogueActionType::RAT_SELL_SHOP:
      return Offer(RunOffers::Stand(Data()));
    case RogueActionType::RAT_SMALL_SHOP:
      return OfferIfAny(RunOffers::SmallShop(Data()));
    case RogueActionType::RAT_ORDEAL_BUFF:
      return OfferIfAny(RunOffers::Ordeal(Data()));
    case RogueActionType::RAT_THEME_RACE:
      return OpenScreen(Screens::ThemeRaceBuffPveView());
    case RogueActionType::RAT_ENTER_SUBROOM_ACTION:
      return ScreenManager::Instance().ShowDialog(Lang::BattlePve::EnterSideRoom.Get(),
                                                  [this] { Answer({.step = Step::kSecondRoom}); });
    default:
      return;
  }
}

void RunEvents::OnSurvivalChoice() {
  const auto* run = SurviveRunOf(*battles_.battle());
  const SurviveChoice* choice = run ? run->events().choice() : nullptr;
  if (!choice || battles_.IsReplay()) return;
  RunOffer offer{.screen = Screens::RogueBuffSelectPopView::kType, .kind = choice->kind, .bigType = choice->weaponId};
  for (const int buff : choice->buffIds) offer.cards.push_back({.id = buff});
  Offer(std::move(offer));
}

// A series is announced when a blessing completes it, not each time when the weapon changes.
void RunEvents::OnSeries(const BattleViewMsg::ShowRogueExtraBuff& message) {
  const int series = message.series;
  if (series < 1 || std::ranges::count(series_, series)) return;
  series_.push_back(series);
  if (event_.chosen < 1 || battles_.IsReplay()) return;
  OpenScreen(Screens::RogueExtraBuffPopView{.series = series});
}

void RunEvents::OnPassage() {
  isPassageAsked_ = false;
  offers_.clear();
  OpenScreen(Screens::RogueLoadingView());
}

// An event that waits for the player has only opened the way on. The server knows that the room was won when it is
// done.
void RunEvents::OnEventEnd(const BattleMsg::RogueEventEnd& message) {
  const BattleRogueRoomData* room = Room();
  if (message.isForced || !room || KindOf(room->rogueEventType).waitsForPlayer) return;
  BattleTracks::RoomDone(battles_);
  ThrowWorth(*room);
}

// What the room is worth falls around the hero. The server pays it later: items with the event, the rest at the portal
// or at the run's end.
void RunEvents::ThrowWorth(const BattleRogueRoomData& room) const {
  std::vector<LootItem> loot;
  if (room.rogueEventType == RogueEventType::RET_ItemReward) {
    RoomEventData event;
    ReadJson(room.eventParams, event);
    loot.push_back({event.item.id, event.item.num});
  }
  const auto rows = GetConfigDic<RoguestageData>();
  const auto stage = std::ranges::find_if(rows, [this](const RoguestageData& row) {
    return row.grade == Data().trialGradeId && row.sort == Data().run.stageIndex;
  });
  if (stage != rows.end() && !room.isTwiceEvent) {
    const int bonus = GetRogueCtrlParam(Data(), RogueCtrlType::RCT_STAGE_COIN);
    for (const auto& [item, count] : ItemList((*stage).basicReward)) {
      loot.push_back({item, item == kCoinId ? ChangedBy(bonus, count) : int(count)});
    }
  }
  battles_.ThrowLoot(loot);
}

void RunEvents::ActOnRoom() {
  const BattleRogueRoomData* room = Room();
  if (!room) return;
  event_ = {.type = room->rogueEventType};
  if (event_.type == RogueEventType::RET_Shop) return Offer(RunOffers::Shop(Data(), room->eventParams));
  ReadJson(room->eventParams, event_.data);
  Act();
}

void RunEvents::Act() {
  event_.picks.clear();
  event_.chosen = 0;
  switch (event_.type) {
    case RogueEventType::RET_SingleBuff:
      return OfferOrTakeNone(RunOffers::Blessings(Data(), event_.data, event_.goods != 0));
    case RogueEventType::RET_BuffUp:
      return OfferOrTakeNone(RunOffers::Levels(Data(), event_.data));
    case RogueEventType::RET_WeaponUp:
      return OfferUpgrade();
    case RogueEventType::RET_EffectChange:
      return Offer(RunOffers::Wheel(event_.data));
    case RogueEventType::RET_ResNpc: {
      const auto& run = static_cast<const RoguePveBattleLogic&>(*battles_.battle()->battleLogic);
      return Offer(RunOffers::Supplies(Data(), event_.data, run.IsHealTaken()));
    }
    default:
      return SendAction("{}");
  }
}

// ----- What the player is offered -----

void RunEvents::Offer(RunOffer offer) {
  const ViewType screen = offer.screen;
  offers_.push_back(std::move(offer));
  OpenScreen(screen);
}

void RunEvents::OfferIfAny(RunOffer offer) {
  if (!offer.cards.empty()) Offer(std::move(offer));
}

// A room without a choice pays in coupons. Nobody buys one.
void RunEvents::OfferOrTakeNone(RunOffer offer) {
  if (!offer.cards.empty()) return Offer(std::move(offer));
  if (event_.goods) return Tip(Lang::BattlePve::NothingToChoose);
  SendAction(WriteJson(ChooseSendData()));
}

// One choice for each weapon, in the order of their slots; all go out together.
void RunEvents::OfferUpgrade() {
  auto& weapons = event_.data.weapon_buff;
  std::ranges::stable_sort(weapons, {}, [](const RoomEventData::WeaponBuffData& weapon) {
    const auto item = GetConfigDic<ItemData>().Find(weapon.weapon_id);
    return item ? item->equipPosType : 0;
  });
  std::erase_if(weapons, [](const auto& weapon) { return weapon.buff_list.empty(); });
  if (weapons.empty() && event_.goods) return Tip(Lang::BattlePve::NothingToChoose);
  const std::size_t next = event_.picks.size();
  if (next >= weapons.size()) return SendAction(WriteJson(event_.picks));
  Offer(RunOffers::Upgrade(Data(), weapons[next], next == 0 && event_.goods == 0));
}

// ----- What the player says -----

void RunEvents::Close() {
  if (!offers_.empty()) offers_.pop_back();
}

// No business of the server, and the supplies can still be had.
void RunEvents::TakeHeal() {
  Close();
  Answer({.step = Step::kHeal});
}

void RunEvents::Choose(int place) {
  if (offers_.empty() || !battles_.battle()) return;
  const RunOffer offer = offers_.back();
  const bool isSurvival =
      offer.kind == BuffSelectType::BST_SRogueBuff || offer.kind == BuffSelectType::BST_SRogueWeaponHammer;
  const RunCard* card = place >= 0 && place < int(offer.cards.size()) ? &offer.cards[place] : nullptr;
  if (offer.shop != RogueShopType::INVALID) return card ? ChooseInShop(offer, *card) : void();
  Close();
  if (isSurvival) return battles_.Input({.kind = InputKind::kChoice, .id = card ? card->id : 0});
  if (offer.screen == Screens::RogueTurnableView::kType) return SendAction("{}");
  if (!card) return;
  if (offer.kind == BuffSelectType::BST_OrdealBuff) {
    RogueChooseOrdealBuffRequest request;
    request.set_buffid(std::uint32_t(card->id));
    return Send<RogueChooseOrdealBuff>(std::move(request), &RunEvents::OnOrdealChosen);
  }
  if (offer.kind == BuffSelectType::BST_RogueWeaponHammer) {
    event_.picks.push_back({offer.bigType, card->id});
    return OfferUpgrade();
  }
  event_.chosen = card->id;
  if (offer.screen != Screens::RogueSelectSupplyPopView::kType) return SendAction(WriteJson(ChooseSendData{card->id}));
  SendAction(WriteJson(ShopSendData{card->id, ""}));
}

void RunEvents::ChooseInShop(const RunOffer& shop, const RunCard& card) {
  if (card.isSold) return;
  if (shop.shop != RogueShopType::SELL_SHOP && int(Data().run.info->coupon) < card.price) {
    return Tip(Lang::BattlePve::CouponsShortTip);
  }
  if (shop.shop == RogueShopType::SELL_SHOP) {
    RogueSellBuffRequest request;
    request.set_buffid(std::uint32_t(card.id));
    Send<RogueSellBuff>(std::move(request), &RunEvents::OnSold);
  } else if (shop.shop == RogueShopType::SMALL_SHOP) {
    RogueSmallShopBuyRequest request;
    request.set_shopitemid(std::uint32_t(card.id));
    Send<RogueSmallShopBuy>(std::move(request), &RunEvents::OnSmallShopBought);
  } else {
    event_ = {.type = RogueEventType(card.event.type), .goods = card.goods};
    ReadJson(card.event.data, event_.data);
    Act();
  }
}

void RunEvents::Reset() {
  if (offers_.empty()) return;
  if (offers_.back().screen == Screens::RogueTurnableView::kType) {
    return Send<RogueNpcWheelReset>({}, &RunEvents::OnWheelReset);
  }
  Send<RogueEventReset>({}, &RunEvents::OnEventReset);
}

// ----- What the server is asked -----

void RunEvents::SendAction(const std::string& action) {
  const BattleRogueRoomData* room = Room();
  if (!room) return;
  const std::string text = event_.goods ? WriteJson(ShopSendData{event_.goods, action}) : action;
  room->isTwiceEvent ? Do<RogueDoSubEvent>(text) : Do<RogueDoEvent>(text);
}

template <class Command>
void RunEvents::Do(const std::string& action) {
  typename Command::Request request;
  request.set_action(action);
  FillHealth(battles_.GetPlayer(), request);
  SendHearingRefusals<Command>(std::move(request), &RunEvents::OnEventDone<typename Command::Response>);
}

// An event that acts by itself has to be done before the way on opens, so it is tried again. Others wait in their
// place.
template <class Reply>
void RunEvents::OnEventDone(const Reply& reply) {
  if (!ProtocolManager::Instance().ProcessResultCode(reply.result())) {
    if (event_.goods || KindOf(event_.type).waitsForPlayer) return;
    return ScreenManager::Instance().ShowRetry(Lang::BattlePve::ResultNotReady.Get(), Bind<&RunEvents::Act>(this));
  }
  BattleData data = Data();
  RogueRun::UpdateRogueInfo(data, InfoOf(reply), reply.nextstageinfo());
  const std::vector<Item> reward = GetAllTypeItems(reply.reward()).items;
  using enum RogueEventType;
  const BattleRogueRoomData* room = Room();
  if (room && KindOf(room->rogueEventType).waitsForPlayer && !HasSold(*room)) ThrowWorth(*room);
  const bool isThrown = event_.type == RET_DropReward || event_.type == RET_EffectChange;
  Take(reward, !isThrown && (event_.type != RET_ItemReward || event_.goods));
  if (isThrown) Throw(reward);
  if (event_.goods && !offers_.empty()) {
    RunOffer& shop = offers_.back();
    const auto sold = std::ranges::find(shop.cards, event_.goods, &RunCard::goods);
    if (sold != shop.cards.end()) sold->isSold = true;
    shop.resetsLeft = 0;
  }
  TellGain();
  Answer({.step = event_.goods ? Step::kGoods : Step::kEvent,
          .id = event_.chosen,
          .goods = event_.goods,
          .weapons = event_.picks},
         data);
}

void RunEvents::OnEventReset(const Messages::RogueEventResetResponse& reply) {
  const BattleRogueRoomData* room = Room();
  if (!room || offers_.empty()) return;
  BattleData data = Data();
  RogueRun::SetRoomEvent(data, room->roomId, reply.event());
  BattleRogueInfoData& info = *data.run.info;
  switch (room->rogueEventType) {  // event_ is what was bought there last
    case RogueEventType::RET_WeaponUp:
      ++info.weaponBuffResetCount;
      break;
    case RogueEventType::RET_ResNpc:
      ++info.supplyResetCount;
      break;
    case RogueEventType::RET_Shop:
      ++info.shopResetCount;
      break;
    default:
      ++info.buffResetCount;
  }
  Answer({.step = Step::kNewOffer}, data);
  CloseScreen(offers_.back().screen);
  Close();
}

void RunEvents::OnWheelReset(const Messages::RogueNpcWheelResetResponse& reply) {
  const BattleRogueRoomData* room = Room();
  if (!room || offers_.empty()) return;
  event_.data.choose = offers_.back().choose = int(reply.choose());
  event_.data.is_refres = true;
  offers_.back().resetsLeft = 0;
  BattleData data = Data();
  RogueRun::SetRoomEvent(data, room->roomId, WriteJson(RogueRoomData{int(event_.type), WriteJson(event_.data), false}));
  Answer({.step = Step::kNewPrize}, data);
  Tell(MainRoguePveMsg::WheelRefresh{.prize = event_.data.choose});
}

void RunEvents::OnOrdealChosen(const Messages::RogueChooseOrdealBuffResponse& reply,
                               const Messages::RogueChooseOrdealBuffRequest& request) {
  BattleData data = Data();
  RogueRun::UpdateRogueInfo(data, InfoOf(reply), {});
  Answer({.step = Step::kOrdeal, .id = int(request.buffid())}, data);
}

void RunEvents::OnSmallShopBought(const Messages::RogueSmallShopBuyResponse& reply,
                                  const Messages::RogueSmallShopBuyRequest& request) {
  constexpr int kItems = 1;
  const int id = int(request.shopitemid());
  BattleData data = Data();
  RogueRun::UpdateRogueInfo(data, InfoOf(reply), {});
  for (BattleRogueLayerData& stage : data.run.stages) {
    if (stage.stageIndex != data.run.stageIndex) continue;
    for (RogueSmallShopData& goods : stage.smallShopData) goods.isBuy |= goods.shopItemId == id;
  }
  const auto row = GetConfigDic<SmallshopData>().Find(id);
  if (row && row->type == kItems) Take(GetRewardItems(row->param));
  if (!offers_.empty()) {
    for (RunCard& card : offers_.back().cards) card.isSold |= card.id == id;
  }
  Answer({.step = Step::kSmallShop, .id = id}, data);
}

void RunEvents::OnSold(const Messages::RogueSellBuffResponse& reply, const Messages::RogueSellBuffRequest& request) {
  const int id = int(request.buffid());
  BattleData data = Data();
  RogueRun::UpdateRogueInfo(data, InfoOf(reply), {});
  if (!offers_.empty()) std::erase_if(offers_.back().cards, [id](const RunCard& card) { return card.id == id; });
  Answer({.step = Step::kSale, .id = id}, data);
}

// ----- Into the next room -----

void RunEvents::GoOn() {
  const auto* passage = battles_.battle() ? PassageOf(*battles_.battle()) : nullptr;
  if (!passage || !passage->isBuilt || battles_.IsReplay()) return;
  if (std::exchange(isPassageAsked_, true)) return;
  AskForPassage();
}

void RunEvents::AskForPassage() {
  const auto* passage = PassageOf(*battles_.battle());
  if (!passage) return;
  if (Data().battleType == BattleType::BT_THEME_RACE) return AskForLayer();
  const BattleRogueRoomData* room = GetRoomDataById(Data(), passage->roomId, Data().run.stageIndex + 1);
  if (!room) return Answer({.step = Step::kNextRoom});  // of the same stage, and nobody's business
  RogueNextStageRequest request;
  request.set_roomid(std::uint32_t(room->serverRoomId));
  FillHealth(battles_.GetPlayer(), request);
  SendHearingRefusals<RogueNextStage>(std::move(request), &RunEvents::OnPassed);
}

// In a race the server keeps how the hero left the layer, and offers supplies for the next one.
void RunEvents::AskForLayer() {
  ThemeStageDumpLayerRequest request;
  request.set_layer(std::uint32_t(Data().race.layerIndex + 1));
  request.set_costtime(std::uint32_t(battles_.battle()->battleLogic->GetBattleLiveTime()));
  request.set_fightparam(HeroRemains(battles_.GetPlayer()));
  SendHearingRefusals<ThemeStageDumpLayer>(std::move(request), &RunEvents::OnLayerDumped);
}

void RunEvents::OnLayerDumped(const Messages::ThemeStageDumpLayerResponse& reply) {
  if (!ProtocolManager::Instance().ProcessResultCode(reply.result())) {
    return battles_.OfferToAskAgain(Bind<&RunEvents::AskForPassage>(this));
  }
  RaceAnswer answer{.step = RaceAnswer::Step::kNextLayer, .items = {}, .supplies = {}};
  answer.supplies.assign(reply.suplist().begin(), reply.suplist().end());
  battles_.Input({.kind = InputKind::kChoice, .text = WriteJson(answer)});
}

void RunEvents::OnPassed(const Messages::RogueNextStageResponse& reply,
                         const Messages::RogueNextStageRequest& request) {
  if (!ProtocolManager::Instance().ProcessResultCode(reply.result())) {
    return battles_.OfferToAskAgain(Bind<&RunEvents::AskForPassage>(this));
  }
  std::vector<Item> won;
  AddKnown(won, reply.itemlist());
  Take(won, false);
  BattleData data = Data();
  RogueRun::UpdateRogueInfo(data, InfoOf(reply), {});
  RogueRun::UpdateNextStageInfo(data, int(request.roomid()), reply.curevent(), reply.subevent(), reply.nextstageinfo());
  Answer({.step = Step::kNextRoom}, data);
}

// ----- What the battle gets -----

void RunEvents::Answer(RunAnswer answer) { battles_.Input({.kind = InputKind::kChoice, .text = WriteJson(answer)}); }

void RunEvents::Answer(RunAnswer answer, const BattleData& data) {
  answer.run = RunState{data.run.stageIndex, data.run.roomIndex, data.run.info, data.run.stages};
  Answer(std::move(answer));
}

void RunEvents::TellGain() const {
  const bool isBlessing = event_.type == RogueEventType::RET_SingleBuff || event_.type == RogueEventType::RET_BuffUp;
  if (event_.type == RogueEventType::RET_Coupon) Tip(Format(Lang::BattlePve::CouponsGained.Get(), event_.data.add));
  if (isBlessing && event_.chosen < 1)
    Tip(Format(Lang::BattlePve::NoBlessingChosen.Get(), Arg(MainRogueArg::kNoBuffCoupons)));
}

void RunEvents::Throw(const std::vector<Item>& items) const {
  std::vector<LootItem> loot;
  for (const Item& item : items) loot.push_back({item.tplId(), int(item.num())});
  battles_.ThrowLoot(loot);
}

// Stacks of the same thing become one. What the server only counts has no id, so the template has to agree, too.
void RunEvents::Take(const std::vector<Item>& items, bool isTold) {
  for (const Item& item : items) {
    const auto same = std::ranges::find_if(
        loot_, [&](const Item& other) { return other.tplId() == item.tplId() && other.dataId == item.dataId; });
    if (same == loot_.end()) {
      loot_.push_back(item);
    } else {
      same->UpdateItem(same->num() + item.num());
    }
    if (isTold && onLoot) onLoot(item);
  }
}
