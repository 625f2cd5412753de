#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "config/tables/growthability.h"
#include "config/texts/growthability.h"
#include "player/rules/abilities.h"
#include "player/user_info_manager.h"
#include "ui/chapter/growth_row.h"
#include "ui/framework/view.h"
#include "ui/parts/help_view.h"

struct GrowthAbilityRow final : GrowthRow {
  static constexpr float kHeight = 100;
};
REGISTER_COMPONENT(GrowthAbilityRow);

// What all that has grown is worth, by groups that unfold.
class GrowthAbilityView final : public View {
 public:
  Text title{*this, "title", Lang::GrowthAbility::AbilityTitle};
  Button back{*this, "back", &GrowthAbilityView::HideView};
  Text total{*this, "total"};
  HelpButton rule{*this, "rule", Lang::GrowthAbility::HelpContent, Lang::GrowthAbility::HelpTitle};
  RowList<GrowthAbilityRow> rows{*this, "rows", GrowthAbilityRow::kHeight};

  void BeginShow(const Args&) override { open_.clear(); }
  void Renew() override {
    total.Set(std::to_string(OwnAbility()));
    lines_ = Lines();
    rows.Renew(int(lines_.size()), [this](GrowthAbilityRow& row, int i) { Fill(row, lines_[i]); });
  }

 private:
  struct Line {
    Ref<const GrowthabilityData> row;
    std::int64_t score = 0;
    std::size_t count = 0;  // of the group's abilities; 0: it is one of them
  };

  std::vector<Line> Lines() const {
    std::map<int, std::vector<Line>> groups;
    for (const AbilityInfo& ability : User().abilityInfos) {
      const auto row = GetConfigDic<GrowthabilityData>().Find(ability.tplId);
      if (row && ability.score) groups[row->uiGroup].push_back({row, ability.score});
    }
    std::vector<Line> lines;
    for (auto& [id, members] : groups) {
      std::ranges::stable_sort(members, std::less(), [](const Line& line) { return line.row->sort; });
      Line group{members.front().row, 0, members.size()};
      for (const Line& member : members) group.score += member.score;
      lines.push_back(group);
      if (open_.contains(id)) lines.insert(lines.end(), members.begin(), members.end());
    }
    return lines;
  }

  void Fill(GrowthAbilityRow& row, const Line& line) {
    if (line.count == 0) return row.ShowAbility(*line.row, line.score);
    row.ShowGroup(*line.row, line.count, line.score, open_.contains(line.row->uiGroup));
    row.onClick = [this, group = line.row->uiGroup] {
      if (open_.erase(group) == 0) open_.insert(group);
      RenewSoon();
    };
  }

  std::set<int> open_;  // groups
  std::vector<Line> lines_;
};
REGISTER_VIEW(GrowthAbilityView);
