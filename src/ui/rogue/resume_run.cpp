#include "ui/rogue/resume_run.h"

#include "base/messages/loadingmsg.h"
#include "base/messages/lobbyviewmsg.h"
#include "config/arguments.h"
#include "config/texts/battlepve.h"
#include "config/texts/chapter.h"
#include "core/common/screens/battleroguepveendview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "net/room/room_client.h"
#include "player/models/trial_info.h"
#include "player/rules/rewards.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/start_run.h"

REGISTER_COMPONENT(ResumeRunQuestion);

void ResumeRunQuestion::OnCreate() {
  for (const MsgId when : {LoadingMsg::LoadingSceneDisable::kId, LobbyViewMsg::CheckRogueEnterData::kId}) {
    subscriptions_.emplace_back(MessageManager::Instance(), when, Bind<&ResumeRunQuestion::CheckRogueEnterData>(this));
  }
}

// Whoever has asked to delete the account is asked about that first.
void ResumeRunQuestion::CheckRogueEnterData(const Args&) {
  const UserInfoManager& user = User();
  const bool isArrival = MessageManager::Instance().CurDispatchMsg() == LoadingMsg::LoadingSceneDisable::kId;
  if (!OwnTrials().rogueEnterData || (isArrival && user.accountDeleteTime != 0)) return;
  ScreenManager::Instance().ShowDialog({.content = Lang::BattlePve::ResumeRunQuestion,
                                        .yesText = Lang::BattlePve::ResumeRun,
                                        .noText = Lang::BattlePve::GiveUpRun,
                                        .backIsYes = true},  // nobody gives a run up by mistake
                                       Bind<&ResumeRunQuestion::GoOn>(this), Bind<&ResumeRunQuestion::GiveUp>(this));
}

void ResumeRunQuestion::GoOn() {
  const bool isInTeam = RoomClient::Exists() && RoomClient::Instance().InRoom();
  if (isInTeam && Int(Arg(GameArg::kMainRogueTeamSwitch)) == 0)
    return ScreenManager::Instance().ShowTip(Lang::Chapter::NotInTeam.Get());
  const Messages::RogueEnterPlace run = *OwnTrials().rogueEnterData;
  ResumeRun(run, GetApp().preferences);
}

void ResumeRunQuestion::GiveUp() { Send<RogueClean>({}, &ResumeRunQuestion::OnGivenUp); }

// The result tells how far it came, and what it brought.
void ResumeRunQuestion::OnGivenUp(const Messages::RogueCleanResponse& reply) {
  UserInfoManager& user = User();
  BattleResult& result = BattleManager::Instance().result;
  result = {};
  const auto addOwn = [&](const auto& ids) {
    for (const std::uint64_t id : ids) {
      if (const Item* item = user.items.GetItemByDataId(id)) result.winItems.emplace_back(item->tplId(), item->num());
    }
  };
  addOwn(reply.equipidlist());
  AddKnown(result.winItems, reply.itemlist());
  addOwn(reply.skillidlist());
  for (Item& item : GetAllTypeItems(reply.reward()).items) result.winItems.push_back(std::move(item));
  const auto run = std::exchange(OwnTrials().rogueEnterData, nullptr);
  const int share = run && run->stageinfolist_size() > 0 ? int(run->stage()) * 100 / run->stageinfolist_size() : 0;
  OpenScreen(Screens::BattleRoguePveEndView{.hasWon = false, .progress = share});
}
