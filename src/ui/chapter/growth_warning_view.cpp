#include <algorithm>
#include <map>
#include <vector>

#include "config/cells.h"
#include "config/tables/growthability.h"
#include "config/tables/guidelevel.h"
#include "config/text_reference.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "player/rules/abilities.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"
#include "ui/framework/view.h"

namespace {
// Abilities that grow together, against what the area asks of them.
struct Group {
  Ref<const GrowthabilityData> first;
  int count = 0;
  std::int64_t own = 0, needed = 0;

  float Share() const { return needed > 0 ? std::min(1.f, float(own) / float(needed)) : 1; }
};

std::vector<Group> GroupsOf(std::string_view abilityParam) {
  const IntList counts(abilityParam);
  std::map<int, std::vector<std::pair<Ref<const GrowthabilityData>, std::int64_t>>> abilities;  // by group
  for (const AbilityInfo& ability : UserInfoManager::Instance().abilityInfos) {
    const auto row = GetConfigDic<GrowthabilityData>().Find(ability.tplId);
    if (row && (ability.score || counts[row->id - 1] > 0)) abilities[row->uiGroup].emplace_back(row, ability.score);
  }
  std::vector<Group> groups;
  for (auto& [id, members] : abilities) {
    std::ranges::stable_sort(members, std::less(), [](const auto& member) { return member.first->sort; });
    Group& group = groups.emplace_back(Group{members.front().first, static_cast<int>(members.size())});
    for (const auto& [row, score] : members) {
      group.own += score;
      group.needed += std::int64_t{counts[row->id - 1]} * row->abilityScore;
    }
  }
  return groups;
}

// What helps most at the moment: its text, its screen, and the page there.
struct Suggestion {
  int text;
  ViewType view;
  int page = 0;
};
Suggestion WayToGrow() {
  constexpr int kDailyTrial = 1, kDailyTrials = 8;  // the trial, and the function that opens all of them
  const UserInfoManager& player = UserInfoManager::Instance();
  if (Upgrades::AnySlot() || Upgrades::BetterGear()) {
    return {12, ViewType::HeroView, static_cast<int>(HeroTabType::Equip)};
  }
  const auto trials = GetConfigDic<GuidelevelData>().Find(kDailyTrials);
  const bool hasTrials = !trials || (trials->textType != 1 && trials->textType != 2);
  if (hasTrials && player.trialInfo.GetDailyTrialTime(kDailyTrial) > 0) return {13, ViewType::ChapterDailyView};
  if (!player.wildBossModel.bossIdList.empty()) return {14, ViewType::WildBossSelectPopView};
  return {15, ViewType::WildBossHelpPopView};
}
}  // namespace

class GrowthGroupRow final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text score{*this, "score"};
  Picture bar{*this, "bar", "Ui|barBack"};
  Picture fill{*this, "bar/fill", "Ui|bar"};
  Text recommended{*this, "recommended", Lang::Growthability(7)};

  void Show(const Group& group, bool isRecommended) {
    icon.Set(GetApp().assets.LoadSprite(group.first->iconPath));
    name.Set(Format(Lang::Growthability(10).Get(), Utility::GetLangValueByLine(group.first->groupName), group.count));
    score.Set(std::to_string(group.own));
    fill.GetObject().area = {{0, 0}, {group.Share(), 1}, {0.5f, 0.5f}, {}, {-6, -6}};
    fill->color = group.Share() < 1 ? UiConfig::kLoss : UiConfig::kGain;
    recommended.Show(isRecommended);
  }
};
REGISTER_COMPONENT(GrowthGroupRow);

// Warns before a fight that asks for more than the player's abilities. Arguments: what the area asks for, as its table
// says it, and the fight.
class GrowthAbilityWarningView final : public View<ViewType::GrowthAbilityWarningView> {
 public:
  Text title{*this, "title", Lang::Growthability(3)};
  Text hint{*this, "hint", Lang::Growthability(4)};
  Text ownLabel{*this, "ownLabel", Lang::Growthability(5)};
  Text own{*this, "own"};
  Text areaLabel{*this, "areaLabel", Lang::Growthability(6)};
  Text area{*this, "area"};
  RowList<GrowthGroupRow> groups{*this, "groups", 124};
  Button fight{*this, "fight", Lang::Growthability(8), &GrowthAbilityWarningView::Fight};
  Button cancel{*this, "cancel", Lang::Growthability(9), &GrowthAbilityWarningView::HideView};
  Button grow{*this, "grow", &GrowthAbilityWarningView::Grow};

  void BeginShow(const Args& args) override;

 private:
  void Fight();
  void Grow();

  NoticeAction fight_;
};

void GrowthAbilityWarningView::BeginShow(const Args& args) {
  ViewBase::BeginShow(args);
  if (args.size() < 2) return;
  const auto needed = args[0].As<std::string_view>();
  fight_ = *args[1].As<const NoticeAction*>();
  own.Set(std::to_string(OwnAbility()));
  area.Set(std::to_string(NeededAbility(needed)));
  const std::vector<Group> shown = GroupsOf(needed);
  const auto weak = std::find_if(shown.rbegin(), shown.rend(), [](const Group& group) { return group.Share() < 1; });
  const int recommended = static_cast<int>(shown.rend() - weak) - 1;
  groups.Show(static_cast<int>(shown.size()), [shown, recommended](GrowthGroupRow& row, int i) {
    row.Show(shown[static_cast<std::size_t>(i)], i == recommended);
  });
  grow.SetText(Lang::Growthability(WayToGrow().text).Get());
  LoadViewEnd();
}

void GrowthAbilityWarningView::Grow() {
  const Suggestion way = WayToGrow();
  MessageManager& bus = MessageManager::Instance();
  bus.Dispatch(MsgType::ViewMsg::hideAllViews);
  if (way.page) return bus.Dispatch(MsgType::ViewMsg::show, way.view, nullptr, way.page);
  bus.Dispatch(MsgType::ViewMsg::show, way.view);
}

void GrowthAbilityWarningView::Fight() {
  HideView();
  fight_();
}
REGISTER_VIEW(GrowthAbilityWarningView);
