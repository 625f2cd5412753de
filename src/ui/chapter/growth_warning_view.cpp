#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/messages/viewmsg.h"
#include "config/cells.h"
#include "config/enums/herotabtype.h"
#include "config/tables/growthability.h"
#include "config/tables/guidelevel.h"
#include "config/texts/growthability.h"
#include "core/common/screens/chapterdailyview.h"
#include "core/common/screens/growthabilitywarningview.h"
#include "core/common/screens/heroview.h"
#include "core/common/screens/wildbosshelppopview.h"
#include "core/common/screens/wildbossselectpopview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/models/trial_info.h"
#include "player/models/wild_boss.h"
#include "player/rules/abilities.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/chapter/growth_row.h"
#include "ui/framework/ui_config.h"
#include "ui/framework/view.h"

namespace {
// How far the player's growth meets what the area asks for.
struct Growth {
  Ref<const GrowthabilityData> row;
  std::int64_t own = 0, needed = 0;

  float Share() const { return needed > 0 ? std::min(1.f, float(own) / float(needed)) : 1; }
};

// Abilities that grow together.
struct Group {
  Growth sum;
  std::vector<Growth> abilities;
};

std::vector<Group> GroupsOf(std::string_view abilityParam) {
  const IntList counts(abilityParam);
  std::map<int, Group> groups;
  for (const AbilityInfo& ability : User().abilityInfos) {
    const auto row = GetConfigDic<GrowthabilityData>().Find(ability.tplId);
    const int count = row ? counts[row->id - 1] : 0;
    if (!row || (!ability.score && count <= 0)) continue;
    groups[row->uiGroup].abilities.push_back({row, ability.score, std::int64_t{count} * row->abilityScore});
  }
  std::vector<Group> shown;
  for (auto& [id, group] : groups) {
    std::ranges::stable_sort(group.abilities, std::less(), [](const Growth& ability) { return ability.row->sort; });
    group.sum.row = group.abilities.front().row;
    for (const Growth& ability : group.abilities) {
      group.sum.own += ability.own;
      group.sum.needed += ability.needed;
    }
    shown.push_back(std::move(group));
  }
  return shown;
}

// What helps most at the moment with what is too low: its text, its screen, and the page there.
struct Suggestion {
  LangText text;
  const char* icon;
  ViewType view;
  int page = 0;
};
Suggestion WayToGrow(const std::vector<Group>& groups) {
  constexpr int kGear = 1;
  constexpr int kDailyTrial = 1, kDailyTrials = 8;  // the trial, and the function that opens all of them
  const bool lacksGear = std::ranges::any_of(
      groups, [](const Group& group) { return group.sum.row->id == kGear && group.sum.Share() < 1; });
  if (lacksGear && (Upgrades::AnySlot() || Upgrades::BetterGear())) {
    return {Lang::GrowthAbility::SuggestEquip, "Ui|hammer", Screens::HeroView::kType,
            static_cast<int>(HeroTabType::Equip)};
  }
  const auto trials = GetConfigDic<GuidelevelData>().Find(kDailyTrials);
  const bool hasTrials = !trials || (trials->textType != 1 && trials->textType != 2);
  if (hasTrials && OwnTrials().GetDailyTrialTime(kDailyTrial) > 0)
    return {Lang::GrowthAbility::SuggestDailyTrial, "Ui|sword", Screens::ChapterDailyView::kType};
  if (!OwnWildBoss().bossIdList.empty())
    return {Lang::GrowthAbility::SuggestWildBoss, "Ui|skull", Screens::WildBossSelectPopView::kType};
  return {Lang::GrowthAbility::SuggestExplore, "Ui|search", Screens::WildBossHelpPopView::kType};
}
}  // namespace

// With how far it meets what the area asks for.
struct GrowthGroupRow final : GrowthRow {
  static constexpr float kHeight = 108;

  Picture bar{*this, "bar", "Ui|barBack"};
  Picture fill{*this, "bar/fill", "Ui|bar"};
  Text recommended{*this, "recommended", Lang::GrowthAbility::Recommend};

  void ShowShare(float share, bool isRecommended) {
    fill.GetObject().area = {{0, 0}, {share, 1}, {0.5f, 0.5f}, {}, {-6, -6}};
    fill->color = share < 1 ? UiConfig::kLoss : UiConfig::kGain;
    recommended.Show(isRecommended);
  }
};
REGISTER_COMPONENT(GrowthGroupRow);

// Warns before a fight that asks for more than the player's abilities. Arguments: what the area asks for, as its table
// says it, and the fight.
class GrowthAbilityWarningView final : public View {
 public:
  Text title{*this, "title", Lang::GrowthAbility::WarningTitle};
  Text hint{*this, "hint", Lang::GrowthAbility::WarningHint};
  Text ownLabel{*this, "ownLabel", Lang::GrowthAbility::OwnAbility};
  Text own{*this, "own"};
  Text areaLabel{*this, "areaLabel", Lang::GrowthAbility::AreaAbility};
  Text area{*this, "area"};
  RowList<GrowthGroupRow> groups{*this, "groups", GrowthGroupRow::kHeight};
  Button fight{*this, "fight", Lang::GrowthAbility::FightAnyway, &GrowthAbilityWarningView::Fight};
  Button cancel{*this, "cancel", Lang::GrowthAbility::Cancel, &GrowthAbilityWarningView::HideView};
  Text growLabel{*this, "growLabel", Lang::GrowthAbility::SuggestionLabel};
  Button grow{*this, "grow", &GrowthAbilityWarningView::Grow};
  Picture growIcon{*this, "grow/icon"};

  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  void Fill(GrowthGroupRow& row, int group, const Growth* ability);
  void Fight();
  void Grow();

  std::string needed_;
  NoticeAction fight_;
  std::vector<Group> groups_;
  std::vector<std::pair<int, const Growth*>> lines_;  // without an ability: of the group itself
  std::set<int> folded_;
};

void GrowthAbilityWarningView::BeginShow(const Args& args) {
  const Screens::GrowthAbilityWarningView opened = args;
  needed_ = opened.needed;
  fight_ = *opened.fight;
  folded_.clear();
  Kit::SetLook(*grow, Kit::Look::Accent);
  Kit::SetLook(*fight, Kit::Look::Normal);
}

void GrowthAbilityWarningView::Renew() {
  groups_ = GroupsOf(needed_);
  const Suggestion way = WayToGrow(groups_);
  const std::int64_t needed = NeededAbility(needed_);
  own.Set(std::to_string(needed - MissingAbility(needed_)));  // what counts of it here
  area.Set(std::to_string(needed));
  grow.SetText(way.text.Get());
  growIcon.Set(GetApp().assets.LoadSprite(way.icon));
  lines_.clear();
  for (int i = 0; i < int(groups_.size()); ++i) {
    lines_.emplace_back(i, nullptr);
    if (folded_.contains(i)) continue;
    for (const Growth& ability : groups_[i].abilities) lines_.emplace_back(i, &ability);
  }
  groups.Renew(int(lines_.size()),
               [this](GrowthGroupRow& row, int i) { Fill(row, lines_[i].first, lines_[i].second); });
}

void GrowthAbilityWarningView::Fill(GrowthGroupRow& row, int place, const Growth* ability) {
  if (ability) {
    row.ShowShare(ability->Share(), false);
    return row.ShowAbility(*ability->row, ability->own);
  }
  const Group& group = groups_[place];
  const auto isWeak = [](const Group& other) { return other.sum.Share() < 1; };
  const bool isLast = std::none_of(groups_.begin() + place + 1, groups_.end(), isWeak);
  row.ShowShare(group.sum.Share(), isWeak(group) && isLast);
  row.ShowGroup(*group.sum.row, group.abilities.size(), group.sum.own, !folded_.contains(place));
  row.onClick = [this, place] {
    if (folded_.erase(place) == 0) folded_.insert(place);
    RenewSoon();
  };
}

void GrowthAbilityWarningView::Grow() {
  const Suggestion way = WayToGrow(groups_);
  Tell(ViewMsg::HideAllViews());
  if (way.page) return OpenScreen(way.view, way.page);
  OpenScreen(way.view);
}

void GrowthAbilityWarningView::Fight() {
  HideView();
  fight_();
}
REGISTER_VIEW(GrowthAbilityWarningView);
