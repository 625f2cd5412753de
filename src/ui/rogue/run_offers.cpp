#include "engine/app.h"
#include "session/battle_manager.h"
#include "ui/framework/view.h"
#include "ui/rogue/run_offer.h"

// Stands in for the events of rooms: a run begins with a blessing.
class RunOffers final : public Component {
 public:
  void OnCreate() override {
    begun_ = {MessageManager::Instance(), MsgType::LoadingMsg::loadingSceneDisable, Bind<&RunOffers::Begin>(this)};
  }

 private:
  void Begin(const Args&) {
    const Battle* battle = BattleManager::Instance().battle();
    if (battle && battle->data.trialType == static_cast<int>(TrialType::Rogue)) StartRoutine(Offer());
  }
  Routine Offer() {
    co_await Seconds(0.6f);
    offer_ = {.kind = BuffSelectType::BST_RogueBuff, .cards = {{1, 1, 2}, {3, 1, 5}, {4, 2, 3}}};
    MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::RogueBuffSelectPopView, nullptr,
                                        &std::as_const(offer_));
  }

  RunOffer offer_;
  MessageManager::Subscription begun_;
};
REGISTER_COMPONENT(RunOffers);
