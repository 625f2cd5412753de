#include "player/player_models.h"

#include "player/user_info_manager.h"

namespace {
PlayerModels& Own() { return *User().models; }
}  // namespace

ActivityModel& OwnActivities() { return Own().activities; }
ActivityRankModel& LastRanking() { return Own().activities.activityRankModel; }
FightRaceInfo& OwnArena() { return Own().arena; }
BattlePassInfo& OwnBattlePass() { return Own().battlePass; }
BuildingModel& OwnBuildings() { return Own().buildings; }
ChatManager& OwnChats() { return Own().chats; }
EntryPopups& OwnEntryPopups() { return Own().entryPopups; }
GuideDataManager& OwnGuides() { return Own().guides; }
GuildModel& OwnGuild() { return Own().guild; }
HeroRecordInfo& OwnHeroRecord() { return Own().heroRecord; }
LotteryPools& OwnLotteryPools() { return Own().lotteryPools; }
MailList& OwnMails() { return Own().mails; }
MonthCardModule& OwnMonthCards() { return Own().monthCards; }
SurviveInfo& OwnSurvive() { return Own().survive; }
TaskModel& OwnTasks() { return Own().tasks; }
ThemeRaceInfo& OwnThemeRace() { return Own().themeRace; }
TrialInfo& OwnTrials() { return Own().trials; }
WildBossModel& OwnWildBoss() { return Own().wildBoss; }
