#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "config/tables/growthability.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "player/rules/abilities.h"
#include "player/user_info_manager.h"
#include "ui/framework/help_view.h"
#include "ui/framework/view.h"

// A group of abilities, or one of them.
class GrowthAbilityRow final : public UiPart {
 public:
  static constexpr float kHeight = 100;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text score{*this, "score"};
  Picture arrow{*this, "arrow"};

  std::function<void()> onClick;

  void OnCreate() override {
    UiPart::OnCreate();
    GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
      if (onClick) onClick();
    };
  }
};
REGISTER_COMPONENT(GrowthAbilityRow);

// What all that has grown is worth, by groups that unfold.
class GrowthAbilityView final : public View<ViewType::GrowthAbilityView> {
 public:
  Text title{*this, "title", Lang::Growthability(0)};
  Button back{*this, "back", &GrowthAbilityView::HideView};
  Text total{*this, "total"};
  HelpButton rule{*this, "rule", Lang::Growthability(2), Lang::Growthability(1)};
  RowList<GrowthAbilityRow> rows{*this, "rows", GrowthAbilityRow::kHeight};

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    open_.clear();
    total.Set(std::to_string(OwnAbility()));
    InitView();
    LoadViewEnd();
  }

 private:
  struct Line {
    Ref<const GrowthabilityData> row;
    std::uint64_t score = 0;
    int count = 0;  // of the group's abilities; 0: it is one of them
  };

  std::vector<Line> Lines() const {
    std::map<int, std::vector<Line>> groups;
    for (const AbilityInfo& ability : UserInfoManager::Instance().abilityInfos) {
      const auto row = GetConfigDic<GrowthabilityData>().Find(ability.tplId);
      if (row && ability.score) groups[row->uiGroup].push_back({row, std::uint64_t(ability.score)});
    }
    std::vector<Line> lines;
    for (auto& [id, members] : groups) {
      std::ranges::stable_sort(members, std::less(), [](const Line& line) { return line.row->sort; });
      Line group{members.front().row, 0, int(members.size())};
      for (const Line& member : members) group.score += member.score;
      lines.push_back(group);
      if (open_.contains(id)) lines.insert(lines.end(), members.begin(), members.end());
    }
    return lines;
  }

  void InitView() {
    const std::vector<Line> lines = Lines();
    rows.Show(int(lines.size()), [this, lines](GrowthAbilityRow& row, int i) { Fill(row, lines[std::size_t(i)]); });
  }

  void Fill(GrowthAbilityRow& row, const Line& line) {
    const bool isGroup = line.count > 0, isOpen = open_.contains(line.row->uiGroup);
    const float light = isGroup ? 1 : 0.5f;
    row.card->color = {light, light, light, 1};
    row.icon.Show(isGroup);
    row.icon.Set(GetApp().assets.LoadSprite(line.row->iconPath));
    row.name.Set(isGroup ? Format(Lang::Growthability(10).Get(), Utility::GetLangValueByLine(line.row->groupName),
                                  line.count)
                         : std::string(Utility::GetLangValueByLine(line.row->name)));
    row.score.Set(std::to_string(line.score));
    row.arrow.Show(isGroup);
    row.arrow.Set(GetApp().assets.LoadSprite(isOpen ? "Ui|up" : "Ui|down"));
    row.onClick = nullptr;
    if (!isGroup) return;
    row.onClick = [this, group = line.row->uiGroup] {
      if (open_.erase(group) == 0) open_.insert(group);
      InitView();
    };
  }

  std::set<int> open_;
};
REGISTER_VIEW(GrowthAbilityView);
