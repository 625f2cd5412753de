#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/json.h"
#include "config/arguments.h"
#include "config/enums/guildpost.h"
#include "servers/game/caller.h"

// The guilds, which all players share. Whoever plays alone finds three of them, led by people who live here.

struct GuildMember {
  std::uint64_t id = 0;
  GuildPost post = GuildPost::Member;
  std::uint32_t contribution = 0;
  std::uint32_t points = 0;  // of the action that runs
};
JSON_FIELDS(GuildMember, id, post, contribution, points)

struct GuildApplicant {
  std::uint64_t id = 0, since = 0;
};
JSON_FIELDS(GuildApplicant, id, since)

struct GuildEvent {
  std::uint32_t type = 0;
  std::uint64_t time = 0;
  std::vector<std::string> names;
};
JSON_FIELDS(GuildEvent, type, time, names)

struct Guild {
  std::uint32_t id = 0;
  std::string name, notice;
  std::uint32_t flag = 1, level = 1, experience = 0, funds = 0;
  std::uint32_t neededLevel = 1;  // of the guardian
  bool isOpen = true;             // takes everybody who comes
  std::uint64_t disbandTime = 0, nextMail = 0, nextTransfer = 0;
  std::vector<GuildMember> members;
  std::vector<GuildApplicant> applicants = {};
  std::vector<GuildEvent> events = {};

  // The action of this week.
  std::uint64_t actionWeek = 0;
  std::map<int, std::uint32_t> stages = {};  // what is left of each, by its row of the table guildStage
  std::vector<int> buffs = {};               // rows of the table guildActionBuff
  std::uint32_t actionPoints = 0;
};
JSON_FIELDS(Guild, id, name, notice, flag, level, experience, funds, neededLevel, isOpen, disbandTime, nextMail,
            nextTransfer, members, applicants, events, actionWeek, stages, buffs, actionPoints)

Guild* GuildOf(Caller& caller);  // the caller's, or null
GuildMember& MemberOf(Guild& guild, std::uint64_t id);
bool MayAct(const Guild& guild, std::uint64_t id, GuildArg posts);  // a row of the table guildArg that lists posts

// What members earn for all of them.
void Strengthen(Guild& guild, std::uint32_t experience, std::uint32_t funds);
