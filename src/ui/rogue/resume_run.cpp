#include "config/languages.h"
#include "core/screen_manager.h"
#include "net/messages/rogue.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/protocol/requester.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/start_run.h"

// A run that was left in the middle waits in the lobby: the player goes on with it, or gives it up.
class ResumeRunQuestion final : public Component, public Requester {
 public:
  void OnCreate() override {
    for (const MsgId when : {MsgType::LoadingMsg::loadingSceneDisable, MsgType::LobbyViewMsg::kCheckRogueEnterData}) {
      subscriptions_.emplace_back(MessageManager::Instance(), when, Bind<&ResumeRunQuestion::CheckRogueEnterData>(this));
    }
  }

 private:
  void CheckRogueEnterData(const Args&) {
    const auto& run = UserInfoManager::Instance().trialInfo.rogueEnterData;
    if (!run || !run->isstartrogue()) return;
    ScreenManager::Instance().ShowDialog({.content = std::string(Lang::Battlepve(72).Get()),
                                          .yesText = std::string(Lang::Battlepve(73).Get()),
                                          .noText = std::string(Lang::Battlepve(74).Get())},
                                         Bind<&ResumeRunQuestion::GoOn>(this), Bind<&ResumeRunQuestion::GiveUp>(this));
  }

  void GoOn() {
    const Messages::RogueEnterPlace run = *UserInfoManager::Instance().trialInfo.rogueEnterData;
    ResumeRun(run);
  }

  void GiveUp() { Send<RogueClean>({}, &ResumeRunQuestion::OnGivenUp); }

  void OnGivenUp(const RogueCleanResponse& reply) {
    BattleManager& battles = BattleManager::Instance();
    (void)battles;
    (void)reply;
    UserInfoManager::Instance().trialInfo.rogueEnterData.reset();
  }

  std::vector<MessageManager::Subscription> subscriptions_;
};
REGISTER_COMPONENT(ResumeRunQuestion);
