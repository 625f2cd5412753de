#pragma once
#include "player/chat_manager.h"
#include "player/models/activity_model.h"
#include "player/models/battle_pass.h"
#include "player/models/building_model.h"
#include "player/models/entry_popups.h"
#include "player/models/guide_data.h"
#include "player/models/guild_model.h"
#include "player/models/lottery_pools.h"
#include "player/models/mails.h"
#include "player/models/month_cards.h"
#include "player/models/race_season.h"
#include "player/models/survive_info.h"
#include "player/models/task_model.h"
#include "player/models/trial_info.h"
#include "player/models/warrior_record.h"
#include "player/models/wild_boss.h"

// What the UserInfoManager holds of the features, and fills. All others include the header of the model that they read,
// so that a change in one model concerns only its own readers.
//
// A login replaces the models, but for what it says nothing about: tasks, lottery pools.
struct PlayerModels {
  PlayerModels(Preferences& preferences, const PlayerInfo& player)
      : chats(player), lotteryPools(preferences), entryPopups(preferences) {}

  std::uint64_t owner = 0;  // the player whose models they are; the next one's id is known earlier
  ChatManager chats;
  MailList mails;
  TrialInfo trials;
  WildBossModel wildBoss;
  HeroRecordInfo heroRecord;
  TaskModel tasks;
  ActivityModel activities;
  BattlePassInfo battlePass;
  MonthCardModule monthCards;
  LotteryPools lotteryPools;
  EntryPopups entryPopups;
  GuildModel guild;
  BuildingModel buildings;
  ThemeRaceInfo themeRace;
  FightRaceInfo arena;
  SurviveInfo survive;
  GuideDataManager guides;
};
