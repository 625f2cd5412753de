#include <algorithm>
#include <utility>

#include "config/cells.h"
#include "config/tables/levelspellrecommend.h"
#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/equipskillpopview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/battle_player.h"
#include "player/rules/skill_entries.h"
#include "player/user_info_manager.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/ui_config.h"

namespace {
Color ColorOf(int group) {
  const auto row = ConfigUtility::GetSpellgrouplistData(group);
  return row ? UiConfig::SkillGroupColor(row->quality) : Kit::kBright;
}

std::vector<const SpellData*> LevelsOf(int group) {
  std::vector<const SpellData*> levels;
  for (const SpellData& row : GetConfigDic<SpellData>()) {
    if (row.groupId == group && group > 0) levels.push_back(&row);
  }
  return levels;
}
}  // namespace

// A skill that the hero has, and how many of its levels come from what.
class HeroSkillEntryInfoItem final : public UiPart {
 public:
  Picture chosen{*this, "chosen", "Ui|cardChosen"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text level{*this, "level"};
  Text sources{*this, "sources"};

  void InitItem(const SkillEntry& entry, bool isChosen);
};
REGISTER_COMPONENT(HeroSkillEntryInfoItem);

void HeroSkillEntryInfoItem::InitItem(const SkillEntry& entry, bool isChosen) {
  // By their place in SkillEntry::from.
  static constexpr LangText kSources[] = {Lang::HeroInfo::SourceWeapon, Lang::HeroInfo::SourceGear,
                                          Lang::HeroInfo::SourceSuit,   Lang::HeroInfo::SourceServant,
                                          Lang::HeroInfo::SourceTalent, Lang::HeroInfo::SourceRune};
  const auto levels = LevelsOf(entry.groupId);
  const auto spell = std::ranges::find(levels, entry.level, &SpellData::level);
  const bool isKnown = spell != levels.end();
  icon.Show(isKnown);
  if (isKnown) icon.Set(GetApp().assets.LoadSprite((*spell)->iconPath));
  name.Set(isKnown ? Utility::GetLangValueByLine((*spell)->nameTextPath) : std::string_view());
  name->color = ColorOf(entry.groupId);
  level.Set(Format(Lang::HeroInfo::BookLevel.Get(), entry.level));
  std::string text;
  for (std::size_t i = 0; i < entry.from.size(); ++i) {
    if (entry.from[i] > 0) text += (text.empty() ? "" : "   ") + Format("{0} +{1}", kSources[i].Get(), entry.from[i]);
  }
  sources.Set(text);
  chosen.Show(isChosen);
}

// One level of a skill; that which the hero has stands out.
class SkillLevelRow final : public UiPart {
 public:
  Picture now{*this, "now", "Ui|cardChosen"};
  Text level{*this, "level"};
  Text info{*this, "info"};
};
REGISTER_COMPONENT(SkillLevelRow);

// A skill that goes well with another.
class EquipSkillMatchNode final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
};
REGISTER_COMPONENT(EquipSkillMatchNode);

// All levels of a group of skills, and what goes well with it.
class SkillLevels : public RowList<SkillLevelRow> {
 public:
  using RowList::Renew;
  using RowList::RowList;
  void Renew(int group, int now, bool isOther);
};

class SkillMatches : public RowList<EquipSkillMatchNode> {
 public:
  using RowList::Renew;
  using RowList::RowList;
  void Renew(int group);
};

// That of another skill begins with the level that is in force.
void SkillLevels::Renew(int group, int now, bool isOther) {
  const auto rows = LevelsOf(group);
  Renew(static_cast<int>(rows.size()), [rows, now](SkillLevelRow& row, int i) {
    const SpellData& spell = *rows[i];
    row.now.Show(spell.level == now);
    row.level.Set(Format(Lang::HeroInfo::BookLevel.Get(), spell.level));
    row.info.Set(Utility::GetLangValueByLine(spell.infoTextPath));
  });
  if (isOther) (*this)->JumpTo(static_cast<int>(std::ranges::find(rows, now, &SpellData::level) - rows.begin()));
}

void SkillMatches::Renew(int group) {
  const auto& all = GetConfigDic<LevelspellrecommendData>();
  const auto found = std::ranges::find(all, group, &LevelspellrecommendData::groupId);
  std::vector<Ref<const SpellData>> fitting;
  if (found != all.end()) {
    for (const int id : IntList((*found).recommend)) {
      if (const auto spell = ConfigUtility::GetSpellData(id)) fitting.push_back(spell);
    }
  }
  Renew(static_cast<int>(fitting.size()), [this, fitting](EquipSkillMatchNode& node, int i) {
    const SpellData& spell = *fitting[i];
    node.icon.Set(GetObject().GetApp().assets.LoadSprite(spell.iconPath));
    node.name.Set(Utility::GetLangValueByLine(spell.nameTextPath));
    node.name->color = ColorOf(spell.groupId);
    node.info.Set(Utility::GetLangValueByLine(spell.infoTextPath));
  });
}

// What a skill of a group does, level by level.
class EquipSkillPopView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::SkillDetailTitle};
  Button back{*this, "back", &EquipSkillPopView::HideView};
  SkillLevels levels{*this, "levels", 100};
  Text matchesTitle{*this, "matchesTitle", Lang::HeroInfo::RecommendedMatch};
  SkillMatches matches{*this, "matches", 128};

  void BeginShow(const Args& args) override {
    const Screens::EquipSkillPopView opened = args;
    if (opened.group == 0) return;
    const int group = opened.group;
    const auto rows = LevelsOf(group);
    if (!rows.empty()) title.Set(Utility::GetLangValueByLine(rows.front()->nameTextPath));
    levels.Renew(group, opened.level, true);
    matches.emptyText = Lang::HeroInfo::Nothing;
    matches.Renew(group);
  }
};
REGISTER_VIEW(EquipSkillPopView);

// All skills that gear, servants, talents and runes give the hero in use, for either of his weapons.
class HeroDetailsSkillPopView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::SkillSummaryTitle};
  Button back{*this, "back", &HeroDetailsSkillPopView::HideView};
  Tabs weapons{*this, "weapons", &HeroDetailsSkillPopView::OnWeapon};
  RowList<HeroSkillEntryInfoItem> entries{*this, "entries", 116};
  Text levelsTitle{*this, "levelsTitle", Lang::HeroInfo::SkillTraits};
  SkillLevels levels{*this, "levels", 100};
  Text matchesTitle{*this, "matchesTitle", Lang::HeroInfo::RecommendedMatch};
  SkillMatches matches{*this, "matches", 128};

  HeroDetailsSkillPopView() {
    for (std::string* text : {&entries.emptyText, &levels.emptyText, &matches.emptyText})
      *text = Lang::HeroInfo::Nothing;
  }
  void BeginShow(const Args&) override {
    chosen_ = shownGroup_ = 0;
    weapons->InitTabGroup({Lang::HeroInfo::WeaponOneSkills, Lang::HeroInfo::WeaponTwoSkills}, 0);
  }
  void Renew() override;

 private:
  void OnWeapon() {
    chosen_ = 0;
    entries->ShowStart();
    RenewSoon();
  }
  void Choose(int group) {
    chosen_ = group;
    RenewSoon();
  }

  std::vector<SkillEntry> entries_;
  int chosen_ = 0;      // a group of skills
  int shownGroup_ = 0;  // whose levels are listed
};
REGISTER_VIEW(HeroDetailsSkillPopView);

void HeroDetailsSkillPopView::Renew() {
  const AvatarData& hero = *User().playerInfo.selectAvatar();
  const auto before = std::exchange(entries_, SkillEntriesOf(BattlePlayerOf(hero), weapons->Selected() + 1));
  SortByWorth(entries_);
  chosen_ = ChosenOrNeighbour(chosen_, before, entries_, &SkillEntry::groupId);
  const auto chosen = std::ranges::find(entries_, chosen_, &SkillEntry::groupId);
  const SkillEntry shown = chosen == entries_.end() ? SkillEntry() : *chosen;
  entries.Renew(static_cast<int>(entries_.size()), [this, group = shown.groupId](HeroSkillEntryInfoItem& item, int i) {
    const SkillEntry& entry = entries_[i];
    item.InitItem(entry, entry.groupId == group);
    item.GetObject().GetOrAdd<ClickListener>().onClick = [this, id = entry.groupId](const PointerEvent&) {
      Choose(id);
    };
  });
  levels.Renew(shown.groupId, shown.level, std::exchange(shownGroup_, shown.groupId) != shown.groupId);
  matches.Renew(shown.groupId);
}
