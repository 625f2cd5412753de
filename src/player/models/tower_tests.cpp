#include "player/models/tower_tests.h"

#include <algorithm>
#include <tuple>

#include "config/cells.h"

TowerTests::TowerTests(const SpacetowerstageData& stage) {
  constexpr int kWithTests = 2;
  if (stage.type != kWithTests || stage.typeArg.empty()) return;
  const auto [needed, group] = CellFields<int, 2>(stage.typeArg);
  needDifferent = needed;
  for (const SpacetowertestgroupData& row : GetConfigDic<SpacetowertestgroupData>()) {
    if (row.groupId == group) tests.push_back({&row, row.isMust == 1});
  }
}

// Tests that build on each other in a circle are walked once.
void TowerTests::SetSelect(int test, bool selected) {
  for (std::size_t steps = 0; test >= 0 && steps < tests.size(); ++steps) {
    Test& entry = tests[test];
    if (!selected && entry.row->isMust == 1) return;  // no tap would bring it back
    entry.selected = selected;
    test = selected ? PreTest(test) : PostTest(test);
  }
}

int TowerTests::Find(int row) const {
  const auto found = std::ranges::find(tests, row, [](const Test& test) { return test.row->id; });
  return found == tests.end() ? -1 : int(found - tests.begin());
}

int TowerTests::PreTest(int test) const {
  const int pre = tests[test].row->preTest;
  return pre > 0 ? Find(pre) : -1;
}

int TowerTests::PostTest(int test) const {
  const int id = tests[test].row->id;
  const auto found = std::ranges::find(tests, id, [](const Test& other) { return other.row->preTest; });
  return found == tests.end() ? -1 : int(found - tests.begin());
}

int TowerTests::TotalDifferentNum() const {
  int total = 0;
  for (const Test& test : tests) total += test.selected ? test.row->testLv : 0;
  return total;
}

std::vector<const SpacetowertestgroupData*> TowerTests::Selected() const {
  std::vector<const SpacetowertestgroupData*> rows;
  for (const Test& test : tests) {
    if (test.selected) rows.push_back(test.row);
  }
  std::ranges::stable_sort(rows, std::greater(), [](const SpacetowertestgroupData* row) {
    return std::tuple(row->isMust, row->testLv, row->uiSort);
  });
  return rows;
}
