#include <utility>

#include "base/message_bus.h"
#include "config/arguments.h"
#include "config/enums/chaptershowtype.h"
#include "config/enums/herotabtype.h"
#include "core/common/screens/chapterdailyview.h"
#include "core/common/screens/chapterview.h"
#include "core/common/screens/heroview.h"
#include "core/common/time_manager.h"
#include "core/common/view_type.h"
#include "engine/app.h"
#include "net/commands/session.h"
#include "net/commands/task.h"
#include "net/messages/session.pb.h"
#include "net/messages/task.pb.h"
#include "player/models/activity_model.h"
#include "player/models/guild_model.h"
#include "player/models/trial_info.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/sdk_interface.h"
#include "ui/chapter/trial_logic.h"
#include "ui/framework/navigation.h"
#include "ui/lobby/lobby_new_view.h"

namespace {
using enum ViewType;

constexpr const char* kReviewTimes = "AppReviewTimes";

void ShowChapter(ChapterShowType page) { OpenScreen(Screens::ChapterView{.page = page}); }

// Of a trial that was fought from its map.
void ShowPageOf(TrialType trial) {
  switch (trial) {
    case TrialType::Daily:
      return ShowChapter(ChapterShowType::DailyTrial);
    case TrialType::Prop:
      return ShowChapter(ChapterShowType::PropTrial);
    case TrialType::SpaceTower:
      return ShowChapter(ChapterShowType::SpaceTower);
    case TrialType::WildBoss:
      return ShowChapter(ChapterShowType::Challenge);
    case TrialType::Beacon:
      return ShowChapter(ChapterShowType::Beacon);
    default:
      return;
  }
}
}  // namespace

// After a battle the player finds the screen again from which it began, or the one that leads there.
void LobbyNewView::ReturnFromBattle() {
  BattleManager& battles = BattleManager::Instance();
  const BattleData& fought = battles.battleRecord().setup.data;
  isFromBattle_ = std::exchange(battles.hasJustLeft, false);
  if (isFromBattle_) {  // an answer with room for changes tells what the fight has cost
    HeartBeatRequest request;
    request.set_isfrontdesk(true);
    Send<HeartBeat>(std::move(request), false);
  }
  const ViewType next = std::exchange(battles.returnView, None);
  switch (next) {
    case TrialMapView:
      if (TrialType(fought.trialType) == TrialType::Activity) return AskForActivityTrial();
      return ShowPageOf(TrialType(fought.trialType));
    case DailyInfoView:
      return OpenScreen(Screens::ChapterDailyView{.trial = fought.trialTplId});
    case BeaconInfoView:
      return ShowChapter(ChapterShowType::Beacon);
    case PropTrialInfoView:
      return ShowChapter(ChapterShowType::PropTrial);
    case SurviveInfoView:
      return ShowChapter(ChapterShowType::SurviveTrial);
    case ThemeRaceView:
      return ShowChapter(ChapterShowType::ThemeRace);
    case FightRaceView:
      return ShowChapter(ChapterShowType::FightRace);
    case FestivalActivityView:
      return OpenScreen(FestivalActivityView);
    case RogueInfoView:
      return AskForReview();
    case MainRoguePveView:
      return OpenScreen(MainRoguePveView);
    case GuildActionLevelView:
      return OwnGuild().RequestGuildInfo(Bind<&LobbyNewView::OpenGuildAction>(this));
    case HeroView:  // "Gear", of the ways to get stronger
      return OpenScreen(Screens::HeroView{.tab = HeroTabType::Equip});
    default:  // the others
      return LinkToView(int(next));
  }
}

// Its record, with the new score, comes with the activity. That may have ended meanwhile.
void LobbyNewView::AskForActivityTrial() {
  GetActivityInfoRequest request;
  request.set_id(1);
  Send<GetActivityInfo>(std::move(request), &LobbyNewView::OnActivities);
}

void LobbyNewView::OnActivities(const GetActivityInfoResponse& reply) {
  OwnActivities().RefreshActivityInfo(reply.activitylist());
  const int activity = OwnTrials().nowBattleTrialActivityId;
  if (const ActivitySource* source = OwnActivities().Find(activity)) {
    ShowActivityTrial(activity, source->Json<TrialActivityJson>());
  }
}

// Players who have just come far are asked to review the client, unless they did.
void LobbyNewView::AskForReview() {
  constexpr const char* kAskedAt = "AppReviewRogueIndex";
  Preferences& preferences = GetApp().preferences;
  if (preferences.GetInt(kReviewTimes) > 0) return;
  int index = 0;
  for (const std::string_view stage : Split(Arg(GameArg::kReviewPositions), '|')) {
    const bool isHere = MainLinePosition(stage) == User().bestRun;
    if (isHere && preferences.GetInt(kAskedAt, -1) != index) {
      preferences.SetInt(kAskedAt, index);
      return SdkInterface::Instance().AppCommit();
    }
    ++index;
  }
}

void LobbyNewView::OnReviewed() {
  Preferences& preferences = GetApp().preferences;
  preferences.SetInt(kReviewTimes, preferences.GetInt(kReviewTimes) + 1);
  preferences.SetInt("AppReviewRecordTime", static_cast<int>(TimeManager::Instance().GetCurrentTime()));
}

void LobbyNewView::OpenGuildAction() {
  OpenScreen(GuildHallView);
  OpenScreen(GuildActionView);
}
