#pragma once
#include <cstdint>
#include <vector>

namespace Messages {
class SurviveRogueGetInfoResponse;
}

// The survival runs: how many coins they may still yield, and how far the player came in their tasks.
struct SurviveInfo {
  // Coins of the ordinary groups or of those open for a time.
  struct Coins {
    std::int32_t current = 0;
    std::int32_t cap = 0;
  };
  struct GroupProgress {
    std::int32_t groupId = 0;
    std::int32_t current = 0, total = 0;
  };

  SurviveInfo() = default;
  explicit SurviveInfo(const Messages::SurviveRogueGetInfoResponse& reply);

  static constexpr int kOrdinary = 1;  // kind of groups that are always open

  Coins& CoinsOf(int kind) { return kind == kOrdinary ? normal : timed; }

  Coins normal, timed;
  std::uint64_t endTime = 0;  // of the timed groups, in server seconds
  std::vector<std::int32_t> groupIdList, timeGroupIdList;
  std::vector<GroupProgress> groupTaskProgressList;
  std::vector<std::int32_t> recordFightIdList;  // stages that can be swept: rows of surviveRogueSub
};

SurviveInfo& OwnSurvive();
