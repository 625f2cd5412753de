#pragma once
#include <string>
#include <vector>

#include "base/message_bus.h"
#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "base/messages/surviverogueviewmsg.h"
#include "battle/mode/run/room_events.h"
#include "net/protocol/requester.h"
#include "player/item.h"
#include "session/run_offer.h"

namespace Messages {
class RogueChooseOrdealBuffRequest;
class RogueChooseOrdealBuffResponse;
class RogueEventResetResponse;
class RogueNextStageRequest;
class RogueNextStageResponse;
class RogueNpcWheelResetResponse;
class RogueSellBuffRequest;
class RogueSellBuffResponse;
class RogueSmallShopBuyRequest;
class RogueSmallShopBuyResponse;
class ThemeStageDumpLayerResponse;
}  // namespace Messages

class BattleManager;

// The talk between a run, its player and the game server. It hears what the battle offers, opens the screen for it, and
// keeps the open offer; it asks the server where it must be asked, and hands the answer in as an input. Nobody talks
// during a replay, whose record has the answers.
class RunEvents final : public Requester, public Owner {
 public:
  explicit RunEvents(BattleManager& battles) : battles_(battles) {}

  const RunOffer* Open() const { return offers_.empty() ? nullptr : &offers_.back(); }  // null: none
  void Choose(int card);  // its place in the offer; -1: none of them
  void Close();           // the screen is left, and the offer may come again
  void TakeHeal();        // the free one beside supplies
  void Reset();           // other cards, after an advert

  // While the player is between two rooms and the next one is built: asks for his passage, once.
  void GoOn();

  const std::vector<Item>& Loot() const { return loot_; }  // of this run so far
  std::function<void(const Item&)> onLoot;                 // something new has come

 private:
  using Step = RunAnswer::Step;

  // An event that is acted on: the room's, or goods of its shop.
  struct Event {
    RogueEventType type{};
    RoomEventData data;
    int goods = 0;
    int chosen = 0;
    std::vector<WeaponEvolveSendSubData> picks;
  };

  const BattleData& Data() const;
  const BattleRogueRoomData* Room() const;

  // What the battle asks.
  void OnAction(const BattleMsg::ActionRogueEvent& message);
  void OnSurvivalChoice();
  void OnSeries(const BattleViewMsg::ShowRogueExtraBuff& message);
  void OnPassage();
  void OnEventEnd(const BattleMsg::RogueEventEnd& message);
  void ActOnRoom();
  void Act();

  // What the player is offered.
  void Offer(RunOffer offer);
  void OfferIfAny(RunOffer offer);
  void OfferOrTakeNone(RunOffer offer);
  void OfferUpgrade();
  void ChooseInShop(const RunOffer& shop, const RunCard& card);

  // What the server is asked.
  void SendAction(const std::string& action);
  template <class Command>
  void Do(const std::string& action);
  template <class Reply>
  void OnEventDone(const Reply& reply);
  void OnEventReset(const Messages::RogueEventResetResponse& reply);
  void OnWheelReset(const Messages::RogueNpcWheelResetResponse& reply);
  void OnOrdealChosen(const Messages::RogueChooseOrdealBuffResponse& reply,
                      const Messages::RogueChooseOrdealBuffRequest& request);
  void OnSmallShopBought(const Messages::RogueSmallShopBuyResponse& reply,
                         const Messages::RogueSmallShopBuyRequest& request);
  void OnSold(const Messages::RogueSellBuffResponse& reply, const Messages::RogueSellBuffRequest& request);
  void AskForPassage();
  void AskForLayer();
  void OnLayerDumped(const Messages::ThemeStageDumpLayerResponse& reply);
  void OnPassed(const Messages::RogueNextStageResponse& reply, const Messages::RogueNextStageRequest& request);

  // What the battle gets.
  void Answer(RunAnswer answer);
  void Answer(RunAnswer answer, const BattleData& run);
  void TellGain() const;
  void Take(const std::vector<Item>& items, bool isTold = true);
  void Throw(const std::vector<Item>& items) const;  // around the hero; each is told when he has it
  void ThrowWorth(const BattleRogueRoomData& room) const;

  BattleManager& battles_;
  std::vector<RunOffer> offers_;  // the open one last; goods of a shop may bring their own
  Event event_;
  bool isPassageAsked_ = false;
  std::vector<int> series_;  // that were announced
  std::vector<Item> loot_;

  template <auto kMethod>
  MessageManager::Subscription Hear(MsgId message) {
    return {MessageManager::Instance(), message, Bind<kMethod>(this)};
  }
  MessageManager::Subscription subscriptions_[5] = {
      Hear<&RunEvents::OnAction>(BattleMsg::ActionRogueEvent::kId),
      Hear<&RunEvents::OnPassage>(BattleMsg::EnterNextRoom::kId),
      Hear<&RunEvents::OnEventEnd>(BattleMsg::RogueEventEnd::kId),
      Hear<&RunEvents::OnSeries>(BattleViewMsg::ShowRogueExtraBuff::kId),
      Hear<&RunEvents::OnSurvivalChoice>(SurviveRogueViewMsg::TriggerEvent::kId)};
};
