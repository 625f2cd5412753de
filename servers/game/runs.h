#pragma once
#include <string_view>
#include <utility>
#include <vector>

#include "base/random.h"
#include "config/enums/roguectrltype.h"
#include "config/enums/rogueeventtype.h"
#include "config/rules/room_events.h"
#include "config/tables/mainrogue.h"
#include "config/tables/roguestage.h"
#include "net/messages/rogue.pb.h"
#include "servers/game/behaviours.h"

// Beside the player's state: what the run brought so far, and how often something was drawn, so that no two runs are
// alike.
struct RogueLedger {
  std::uint32_t draws = 0;
  std::vector<int> items, counts;
};
JSON_FIELDS(RogueLedger, draws, items, counts)

// A rogue run: a row of stages, each with one or two rooms to choose from, and an event in each room. The run under way
// is part of the player's state, so it goes on after a restart.
namespace Runs {
using Run = Messages::RogueEnterPlace;
using Info = Messages::RogueInfo;
using Shown = google::protobuf::RepeatedPtrField<Messages::Item>;

constexpr std::uint32_t kWholeRun = 99;  // stages
constexpr std::uint32_t kFull = 1000;    // health and energy in per mille

Random Draw(Caller& caller);

int BonusOf(const Player& player, RogueCtrlType type);  // per cent, by the level of the adventure hall
std::uint32_t WithBonus(const Caller& caller, RogueCtrlType type, std::int64_t amount);

// ----- Stages: run_stages.cpp -----

std::vector<const RoguestageData*> StagesOf(std::uint32_t grade);

void MakeStages(Caller& caller, const MainrogueData& grade);  // of a new run, with their rooms

inline Messages::RogueStageInfo& StageOf(Run& run) { return *run.mutable_stageinfolist(int(run.stage()) - 1); }
inline bool IsLast(const Run& run) { return int(run.stage()) >= run.stageinfolist_size(); }

// The events behind the doors, which change with what the player has.
void PrepareNext(Caller& caller);

// ----- What an event holds: run_events.cpp -----

RogueRoomData MakeEvent(Caller& caller, RogueEventType type, std::string_view param = {});
int DrawPrize(Random& random, int before = 0);  // of the wheel; another than before
bool HasSold(const RogueRoomData& event);

// A record as part of another one.
JsonValue PartOf(const auto& record) {
  JsonValue value;
  ReadJson(WriteJson(record), value);
  return value;
}

// ----- What it gives: run_gains.cpp -----

// The player gets it, and it is kept in mind for the run's end.
void GiveItem(Caller& caller, int id, std::uint32_t count, Shown& shown);
void GiveItems(Caller& caller, std::string_view cell, Shown& shown);
void GiveTimeBuffs(Run& run, std::string_view ids);
void Heal(Info& info, std::uint32_t perMille);

// `text` is what the player chose.
ErrorCodeEnum DoEvent(Caller& caller, RogueRoomData& event, const std::string& text, Messages::AllReward& reward);
}  // namespace Runs
