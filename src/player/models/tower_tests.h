#pragma once
#include <vector>

#include "config/tables/spacetowerstage.h"
#include "config/tables/spacetowertestgroup.h"

// Tests make a stage of a space tower harder. Each is worth its level, and some stages ask for so many points before
// the fight. A test can build on another one, and some are part of the stage, whatever the player chooses.
class TowerTests {
 public:
  struct Test {
    const SpacetowertestgroupData* row = nullptr;
    bool selected = false;
  };

  TowerTests() = default;
  explicit TowerTests(const SpacetowerstageData& stage);

  // Brings along all that it builds on; what is dropped takes along what was built on it.
  void SetSelect(int test, bool selected);
  int PreTest(int test) const;  // -1: it builds on none

  int TotalDifferentNum() const;
  bool IsEnough() const { return TotalDifferentNum() >= needDifferent; }
  std::vector<const SpacetowertestgroupData*> Selected() const;  // the weightiest first

  int needDifferent = 0;
  std::vector<Test> tests;

 private:
  int PostTest(int test) const;
  int Find(int row) const;
};
