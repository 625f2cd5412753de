#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/cells.h"
#include "config/tables/spell.h"
#include "config/tables/weapontalentgrade.h"
#include "config/tables/weapontalentspell.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/weapontalent.h"
#include "core/common/screens/equipskillpopview.h"
#include "core/common/screens/weapontalentbreakupview.h"
#include "core/common/screens/weapontalentselectpopview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/battle_player.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/text_effects.h"
#include "ui/framework/view.h"
#include "ui/hero/equip_slots.h"
#include "ui/parts/item_cells.h"

// Two screens that scripts can open. The server knows neither a chosen skill nor a next grade: nothing is kept.

class TalentSkillRow final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  Text owned{*this, "owned", Lang::WeaponTalent::GroupSkillOwned};
  Button choose{*this, "choose", Lang::WeaponTalent::ChooseSkill, &TalentSkillRow::Choose};
  Text chosen{*this, "chosen", Lang::WeaponTalent::SkillChosen};

  std::function<void()> onChoose;

  void OnCreate() override {
    UiPart::OnCreate();
    FollowLinks(*info);
  }

 private:
  void Choose() { onChoose(); }
};
REGISTER_COMPONENT(TalentSkillRow);

// The skills among which a level of a talent tree lets the player choose. Arguments: tree, place of the choice in it,
// the skill chosen so far, whether it is still locked.
class WeaponTalentSelectPopView final : public View {
 public:
  Text title{*this, "title", Lang::WeaponTalent::ChooseSkillTitle};
  RowList<TalentSkillRow> skills{*this, "skills", 150};
  Button close{*this, "close", &WeaponTalentSelectPopView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::WeaponTalentSelectPopView opened = args;
    if (opened.tree == 0) return;
    tree_ = opened.tree;
    place_ = opened.place;
    chosen_ = opened.chosen;
    isLocked_ = opened.isLocked;
  }
  void Renew() override {
    const auto& rows = GetConfigDic<WeapontalentspellData>();
    const auto row =
        std::ranges::find_if(rows, [this](const auto& each) { return each.groupId == tree_ && each.sort == place_; });
    if (row == rows.end()) return;
    const IntList spells(row->skillGroup);
    skills.Renew(spells.size(), [this, spells](TalentSkillRow& view, int i) {
      const auto spell = ConfigUtility::GetSpellData(spells[i]);
      const bool isChosen = !isLocked_ && spell->id == chosen_;
      view.icon.Set(GetApp().assets.LoadSprite(spell->iconPath));
      std::string name(Utility::GetLangValueByLine(spell->nameTextPath));
      if (spell->groupId != 0) name += Format("  {0}{1}", Lang::HeroInfo::LevelPrefix.Get(), spell->level);
      view.name.Set(name);
      view.GetObject().GetOrAdd<ClickListener>().onClick = [row = &*spell](const PointerEvent&) {
        if (row->groupId != 0) OpenScreen(Screens::EquipSkillPopView{.group = row->groupId, .level = row->level});
      };
      view.info.Set(Utility::GetLangValueByLine(spell->infoTextPath));
      view.owned.Show(spell->groupId != 0 && OwnsGroup(tree_, spell->groupId));
      view.choose.Show(!isLocked_ && !isChosen);
      view.chosen.Show(isChosen);
      view.onChoose = [this, id = spell->id] {
        chosen_ = id;
        RenewSoon();
      };
    });
  }

 private:
  // With the weapon that the tree belongs to; without it only gear and suits count.
  static bool OwnsGroup(int tree, int group) {
    const AvatarData& hero = *User().playerInfo.selectAvatar();
    const auto isWorn = [&](EquipPos position) {
      const Item* weapon = WornAt(hero, position);
      return weapon && weapon->tplConfig->weaponSubType == tree;
    };
    const int weaponPos = isWorn(EquipPos::Weapon1) ? 1 : isWorn(EquipPos::Weapon2) ? 2 : 0;
    const BattlePlayerData player = BattlePlayerOf(hero);
    const auto groups = BuildRules::GetScoreSpells(player.avatarData, player.servantDatas, weaponPos).groups;
    return std::ranges::find(groups, group, &BuildRules::GroupSkillData::groupId) != groups.end();
  }

  int tree_ = 0, place_ = 0, chosen_ = 0;
  bool isLocked_ = false;
};
REGISTER_VIEW(WeaponTalentSelectPopView);

// The next grade of a talent tree, and what it costs.
class WeaponTalentBreakUpView final : public View {
 public:
  Text title{*this, "title", Lang::WeaponTalent::GradeTitle};
  Text limit{*this, "limit", Lang::WeaponTalent::GradeLimit};
  Text oldLimit{*this, "oldLimit"};
  Picture arrow{*this, "arrow", "Ui|right"};
  Text newLimit{*this, "newLimit"};
  Text costTitle{*this, "costTitle", Lang::WeaponTalent::GradeCost};
  ItemCells items{*this, "items"};
  ItemCells money{*this, "money"};
  Button breakUp{*this, "breakUp", Lang::WeaponTalent::GradeButton, &WeaponTalentBreakUpView::BreakUp};
  Button close{*this, "close", &WeaponTalentBreakUpView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::WeaponTalentBreakUpView opened = args;
    tree_ = opened.tree;
  }
  void Renew() override {
    const WeapontalentgradeData *now = Row(0), *next = Row(1);
    if (now && next) {
      oldLimit.Set(std::to_string(now->gradeLimit));
      newLimit.Set(std::to_string(next->gradeLimit));
      items.ShowPrice(now->itemCost);
      money.ShowPrice(now->cost);
    }
  }

 private:
  const WeapontalentgradeData* Row(int step) const {
    const WeaponTalentInfo* talent = User().playerInfo.selectAvatar()->GetWeaponTalentInfo(tree_);
    const int grade = (talent ? static_cast<int>(talent->talentGrade) : 0) + step;
    const WeapontalentgradeData* last = nullptr;
    for (const WeapontalentgradeData& row : GetConfigDic<WeapontalentgradeData>()) {
      if (row.groupId == tree_ && row.grade == grade) last = &row;
    }
    return last;
  }

  void BreakUp() {
    const WeapontalentgradeData* row = Row(0);
    if (row && !(CanPay(row->itemCost) && CanPay(row->cost))) {
      ScreenManager::Instance().ShowTip(Lang::WeaponTalent::MaterialsShortTip.Get());
    }
  }

  int tree_ = 0;
};
REGISTER_VIEW(WeaponTalentBreakUpView);
