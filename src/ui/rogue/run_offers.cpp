#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "engine/app.h"
#include "session/battle_manager.h"
#include "ui/framework/view.h"
#include "ui/rogue/run_offer.h"

// Opens what a survive run asks its player. It also stands in for the events of rooms: a rogue run begins with a
// blessing.
class RunOffers final : public Component {
 public:
  void OnCreate() override {
    begun_ = {MessageManager::Instance(), MsgType::LoadingMsg::loadingSceneDisable, Bind<&RunOffers::Begin>(this)};
    asked_ = {MessageManager::Instance(), MsgType::SurviveRogueViewMsg::kTriggerEventMsg,
              Bind<&RunOffers::OfferSurvival>(this)};
  }

 private:
  void Begin(const Args&) {
    const Battle* battle = BattleManager::Instance().battle();
    if (battle && battle->data.trialType == static_cast<int>(TrialType::Rogue)) StartRoutine(Offer());
  }
  Routine Offer() {
    co_await Seconds(0.6f);
    offer_ = {.kind = BuffSelectType::BST_RogueBuff, .cards = {{1, 1, 2}, {3, 1, 5}, {4, 2, 3}}};
    Open();
  }
  void OfferSurvival(const Args&) {
    const Battle* battle = BattleManager::Instance().battle();
    const auto* run = battle ? dynamic_cast<const SurviveRogueBattleLogic*>(battle->battleLogic.get()) : nullptr;
    const SurviveChoice* choice = run ? run->events().choice() : nullptr;
    if (!choice || BattleManager::Instance().IsReplay()) return;
    offer_ = {.kind = choice->kind, .cards = {}};
    for (const int buff : choice->buffIds) offer_.cards.push_back({.id = buff});
    Open();
  }
  void Open() const {
    MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::RogueBuffSelectPopView, nullptr, &offer_);
  }

  RunOffer offer_;
  MessageManager::Subscription begun_, asked_;
};
REGISTER_COMPONENT(RunOffers);
