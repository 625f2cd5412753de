#include <algorithm>
#include <array>

#include "battle/data/build/build_rules.h"
#include "battle/data/build/build_spells.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/build_scores.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/heroattrpanel.h"
#include "config/tables/item.h"
#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/text_reference.h"
#include "config/texts/heroattributes.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/equipskillpopview.h"
#include "core/common/screens/heroattrdetailspopview.h"
#include "core/common/screens/herodetailsexplainpopview.h"
#include "core/common/screens/herodetailspopview.h"
#include "engine/app.h"
#include "player/battle_player.h"
#include "player/user_info_manager.h"
#include "ui/framework/tab_group.h"

namespace {
enum Section { kAttack = 1, kDefence, kOther };
constexpr int kAttackScore = 10001, kDefenceScore = 20001;

std::vector<const HeroattrpanelData*> RowsOf(int section) {
  std::vector<const HeroattrpanelData*> rows;
  for (const HeroattrpanelData& row : GetConfigDic<HeroattrpanelData>()) {
    if (row.type == section && row.id > 0) rows.push_back(&row);
  }
  return rows;
}

// The attributes that a hero fights with while the weapon of that place is in his hands.
struct WeaponAttributes {
  BattlePlayerData player;
  int weapon;
  AttrMgr attributes{player.avatarData};

  WeaponAttributes(const AvatarData& hero, int weaponPos) : player(BattlePlayerOf(hero)), weapon(weaponPos) {
    const auto& worn = player.avatarData.equipDatas;
    const auto held = std::ranges::find(worn, static_cast<std::uint32_t>(weapon), &EquipInfoData::curPos);
    if (held != worn.end()) {
      attributes.SetupActiveWeapon(true, *held);
      BuildScores::AddServants(attributes, *held, player.servantDatas);
    }
    BuildScores::AddSkills(attributes, weapon, player);
    attributes.SetupSoulHostelAttrs(player.battleSoulHostelDatas);
  }

  std::int64_t ValueOf(int attribute, bool asRate) const {
    if (attribute == kAttackScore) return BuildScores::Attack(attributes, weapon, player);
    if (attribute == kDefenceScore) return BuildScores::Defence(attributes, weapon, player);
    const auto type = static_cast<AttrType>(attribute);
    return asRate ? attributes.GetAttrRate(type) : attributes.GetAttrInValue(type);
  }

  std::string TextOf(const HeroattrpanelData& row) const {
    const bool asRate = row.attrType != 0;
    std::int64_t value = ValueOf(row.attrName, row.attrType == 1);
    for (const int more : IntList(row.attrAdd)) value += ValueOf(more, asRate);
    if (!row.attrRegion.empty()) {
      const auto [offset, least, most] = CellFields<int, 3>(row.attrRegion);
      value = std::max<std::int64_t>(least, value + offset);
      if (most >= 1) value = std::min<std::int64_t>(most, value);
    }
    // As few digits as the value needs.
    const auto inTenths = [](double number) {
      const std::string text = Format("{0:F1}", number);
      return text.ends_with(".0") ? text.substr(0, text.size() - 2) : text;
    };
    if (row.attrShowType != 0) return inTenths(static_cast<double>(value) / 10) + "%";
    const bool isSpeed = row.attrName == static_cast<int>(AttrType::AT_SPEED);
    return isSpeed ? inTenths(static_cast<double>(value) / 1000) : std::to_string(value);
  }
};
}  // namespace

class HeroDetailsAttItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text value{*this, "value"};

  void SetupData(const HeroattrpanelData& row, std::string text) {
    icon.Set(GetApp().assets.LoadSprite(row.attrIcon));
    name.Set(Utility::GetLangValueByLine(row.attrLang));
    value.Set(std::move(text));
  }
};
REGISTER_COMPONENT(HeroDetailsAttItem);

// Every attribute of a hero of the player, with either of his weapons. Argument: his AvatarData, else the one in use.
class HeroAttrDetailsPopView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::AttributeTitle};
  Button back{*this, "back", &HeroAttrDetailsPopView::HideView};
  Button help{*this, "help", " ", &HeroAttrDetailsPopView::Explain};
  Picture helpSign{*this, "help/sign", "Ui|question"};
  Tabs weapons{*this, "weapons", &HeroAttrDetailsPopView::OnWeapon};
  Text attackTitle{*this, "attackTitle", Lang::HeroInfo::AttackSection};
  Text defenceTitle{*this, "defenceTitle", Lang::HeroInfo::DefenceSection};
  Text otherTitle{*this, "otherTitle", Lang::HeroInfo::OtherSection};
  RowList<HeroDetailsAttItem> attack{*this, "attack", 84};
  RowList<HeroDetailsAttItem> defence{*this, "defence", 84};
  RowList<HeroDetailsAttItem> other{*this, "other", 84};

  void BeginShow(const Args& args) override {
    const Screens::HeroAttrDetailsPopView opened = args;
    hero_ = opened.hero ? opened.hero->tplId : 0;
    weapons->InitTabGroup({Lang::HeroInfo::WeaponOne, Lang::HeroInfo::WeaponTwo}, 0);
  }
  void Renew() override {
    const WeaponAttributes attributes(OwnHero(hero_), weapons->Selected() + 1);
    for (const auto& [list, section] :
         {std::pair{&attack, kAttack}, std::pair{&defence, kDefence}, std::pair{&other, kOther}}) {
      const auto rows = RowsOf(section);
      std::vector<std::string> texts;
      for (const HeroattrpanelData* row : rows) texts.push_back(attributes.TextOf(*row));
      list->Renew(static_cast<int>(rows.size()),
                  [rows, texts](HeroDetailsAttItem& item, int i) { item.SetupData(*rows[i], texts[i]); });
    }
  }

 private:
  void OnWeapon() { RenewSoon(); }
  void Explain() { OpenScreen(Screens::HeroDetailsExplainPopView()); }

  int hero_ = 0;
};
REGISTER_VIEW(HeroAttrDetailsPopView);

// A skill that grows with all that has it. A touch tells all of its levels.
class HeroDetailsAttSkillItem final : public UiPart {
 public:
  Text name{*this, "name"};
  Text count{*this, "count"};

  void InitItem(const BuildRules::GroupSkillData& skill) {
    const auto& all = GetConfigDic<SpellData>();
    const auto levels = std::ranges::count(all, skill.groupId, &SpellData::groupId);
    const SpellData* spell = BuildRules::GetGroupSpellData(skill.groupId, skill.level);
    name.Set(spell ? Utility::GetLangValueByLine(spell->nameTextPath) : std::string_view());
    count.Set(Format("{0}/{1}", skill.level, levels));
    GetObject().GetOrAdd<ClickListener>().onClick = [skill](const PointerEvent&) {
      OpenScreen(Screens::EquipSkillPopView{.group = skill.groupId, .level = skill.level});
    };
  }
};
REGISTER_COMPONENT(HeroDetailsAttSkillItem);

// The attributes that matter most and the skills of the gear, at a glance. Argument: the AvatarData of a hero of the
// player.
class HeroDetailsPopView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::HeroDetails};
  Button back{*this, "back", &HeroDetailsPopView::HideView};
  Tabs weapons{*this, "weapons", &HeroDetailsPopView::OnWeapon};
  RowList<HeroDetailsAttItem> values{*this, "values", 84};
  Text skillTitle{*this, "skillTitle", Lang::HeroInfo::EquipSkills};
  RowList<HeroDetailsAttSkillItem> skills{*this, "skills", 84};

  HeroDetailsPopView() { skills.emptyText = Lang::HeroInfo::NoSkills; }
  void BeginShow(const Args& args) override {
    const Screens::HeroDetailsPopView opened = args;
    hero_ = opened.hero ? opened.hero->tplId : 0;
    weapons->InitTabGroup({Lang::HeroInfo::WeaponOne, Lang::HeroInfo::WeaponTwo}, 0);
  }
  void Renew() override;

 private:
  void OnWeapon() {
    skills->ShowStart();
    RenewSoon();
  }
  void ShowSkills(const BattlePlayerData& player, const EquipInfoData* weapon);

  int hero_ = 0;
};
REGISTER_VIEW(HeroDetailsPopView);

void HeroDetailsPopView::Renew() {
  const BattlePlayerData player = BattlePlayerOf(OwnHero(hero_));
  const auto& worn = player.avatarData.equipDatas;
  const auto place = static_cast<std::uint32_t>(weapons->Selected() + 1);
  const auto found = std::ranges::find(worn, place, &EquipInfoData::curPos);
  const EquipInfoData* weapon = found == worn.end() ? nullptr : &*found;
  AttrMgr attributes(player.avatarData);
  if (weapon) attributes.SetupActiveWeapon(true, *weapon);

  const auto value = [&](AttrType type) { return attributes.GetAttrValue(type); };
  const std::int64_t least = value(AttrType::AT_ATK_MIN), most = value(AttrType::AT_ATK_MAX);
  std::int64_t leastArmed = least, mostArmed = most;
  const auto row = weapon ? ConfigUtility::GetItemData(weapon->equipId) : nullptr;
  if (row) {
    const int rate = IntList(row->ATKChangeRate).AtOrLast(weapon->equipStar);  // per mille
    leastArmed = value(AttrType::AT_WEAPON_ATK_MIN) + least * rate / 1000;
    mostArmed = value(AttrType::AT_WEAPON_ATK_MAX) + most * rate / 1000;
  }
  // In the order of their names, and of the pictures 1 to 5.
  const std::array<std::pair<int, std::string>, 6> all = {{{1, Format("{0}-{1}", leastArmed, mostArmed)},
                                                           {2, std::to_string(value(AttrType::AT_HP))},
                                                           {3, std::to_string(value(AttrType::AT_DEF))},
                                                           {1, Format("{0}-{1}", least, most)},
                                                           {4, std::to_string(value(AttrType::AT_CRIT_RATE))},
                                                           {5, std::to_string(value(AttrType::AT_CRIT_DMG))}}};
  values.Renew(static_cast<int>(all.size()), [this, all](HeroDetailsAttItem& item, int i) {
    const auto& [picture, text] = all[i];
    item.icon.Set(GetApp().assets.LoadSprite(Format("Common2|CommonIcon_EquipAttributes0{0}", picture)));
    item.name.Set(Utility::GetLangValueByLine(TextList(Arg(HeroArg::kAttributeNames))[i]));
    item.value.Set(text);
  });
  ShowSkills(player, weapon);
}

void HeroDetailsPopView::ShowSkills(const BattlePlayerData& player, const EquipInfoData* weapon) {
  BuildRules::SpellSum sum;
  if (weapon) sum.Add(weapon->attrIds);
  sum.Add(BuildRules::GetAvatarBookSkills(player.avatarData, false, 1));
  for (const EquipInfoData& piece : player.avatarData.equipDatas) {
    if (piece.curPos > static_cast<std::uint32_t>(EquipPos::Weapon2)) sum.Add(piece.attrIds);
  }
  if (weapon) {
    for (const BattleServantData& servant : BuildRules::GetWeaponServants(*weapon, player.servantDatas)) {
      sum.Add(BuildRules::GetServantSpells(servant, nullptr, BuildRules::ServantSpells::kBattle));
    }
  }
  std::vector<BuildRules::GroupSkillData> groups(sum.groups.begin(), sum.groups.end());
  for (BuildRules::GroupSkillData& group : groups) {
    const auto limit = ConfigUtility::GetSpellgrouplistData(group.groupId);
    if (limit) group.level = std::min(group.level, limit->Lvlimit);
  }
  std::ranges::sort(groups, {}, &BuildRules::GroupSkillData::groupId);
  skills.Renew(static_cast<int>(groups.size()),
               [groups](HeroDetailsAttSkillItem& item, int i) { item.InitItem(groups[i]); });
}

class HeroDetailsExplainItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text content{*this, "content"};

  void SetupData(const HeroattrpanelData& row) {
    icon.Set(GetApp().assets.LoadSprite(row.attrIcon));
    content.Set(Format("<color=#ffc23d>{0}</color>{1}{2}", Utility::GetLangValueByLine(row.attrLang),
                       Lang::HeroAttributes::ExplainSeparator.Get(), Utility::GetLangValueByLine(row.attrExplain)));
  }
};
REGISTER_COMPONENT(HeroDetailsExplainItem);

// What the attributes mean.
class HeroDetailsExplainPopView final : public View {
 public:
  Text title{*this, "title", Lang::HeroAttributes::ExplainTitle};
  Button back{*this, "back", &HeroDetailsExplainPopView::HideView};
  Tabs sections{*this, "sections", &HeroDetailsExplainPopView::OnSection};
  RowList<HeroDetailsExplainItem> lines{*this, "lines", 96};

  void BeginShow(const Args&) override {
    sections->InitTabGroup(
        {Lang::HeroInfo::AttackSection, Lang::HeroInfo::DefenceSection, Lang::HeroInfo::OtherSection}, 0);
  }

 private:
  void OnSection(int section) {
    const auto rows = RowsOf(section + 1);
    lines.Show(static_cast<int>(rows.size()),
               [rows](HeroDetailsExplainItem& item, int i) { item.SetupData(*rows[i]); });
  }
};
REGISTER_VIEW(HeroDetailsExplainPopView);
