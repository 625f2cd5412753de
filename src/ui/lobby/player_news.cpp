#include "ui/lobby/player_news.h"

#include "core/common/open_screen.h"
#include "core/common/screens/chatview.h"
#include "core/common/screens/growthabilitytipview.h"
#include "core/common/screens/growthattackscoretipview.h"
#include "core/common/screens/guardianexppopview.h"
#include "core/common/screens/guildhallview.h"
#include "core/common/screens/protectorlevelupview.h"
#include "core/common/screens/teaminvitepromptview.h"
#include "core/scene_load_manager.h"
#include "player/rules/rewards.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"

namespace {
bool IsInLobby() { return SceneLoadManager::Instance().GetCurSceneName() == kLobbyScene; }
}  // namespace

PlayerNews::PlayerNews() {
  MessageManager& bus = MessageManager::Instance();
  subscriptions_.emplace_back(bus, Bind<&PlayerNews::OnAttackScore>(this));
  subscriptions_.emplace_back(bus, Bind<&PlayerNews::OnAbilityScore>(this));
  subscriptions_.emplace_back(bus, Bind<&PlayerNews::OnGuardianExp>(this));
  subscriptions_.emplace_back(bus, Bind<&PlayerNews::OnRise>(this));
  subscriptions_.emplace_back(bus, Bind<&PlayerNews::OnInvited>(this));
  subscriptions_.emplace_back(bus, Bind<&PlayerNews::OnGuildRefused>(this));
}

void PlayerNews::ShowRise() {
  const auto rise = User().TakeRise();
  if (!rise) return;
  const RewardItems won{rise->won};
  OpenScreen(Screens::ProtectorLevelUpView{.before = rise->before, .won = &won});
}

void PlayerNews::OnAttackScore(const GlobalMsg::AttackScoreChange& message) {
  OpenScreen(Screens::GrowthAttackScoreTipView{.hasRisen = message.hasRisen});
}

void PlayerNews::OnAbilityScore(const GlobalMsg::AbilityScoreChange& message) {
  OpenScreen(Screens::GrowthAbilityTipView{.hasRisen = message.hasRisen});
}

void PlayerNews::OnGuardianExp(const LobbyViewMsg::GuardianExpGained& message) {
  OpenScreen(Screens::GuardianExpPopView{.before = message.before});
}

// After a battle the result comes first; the lobby then shows the rise.
void PlayerNews::OnRise(const LobbyViewMsg::PlayerLevelUp&) {
  if (IsInLobby()) ShowRise();
  TrackMgr::LevelUp(User().guardianData.guardianLevel);
}

void PlayerNews::OnInvited(const ChatMsg::TeamInvited& message) {
  if (IsInLobby()) OpenScreen(Screens::TeamInvitePromptView{.invitation = message.invitation});
}

void PlayerNews::OnGuildRefused(const ChatMsg::GuildRefused&) {
  CloseScreen(Screens::ChatView());
  CloseScreen(Screens::GuildHallView());
}
