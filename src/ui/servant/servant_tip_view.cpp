#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/heroicsoulspell.h"
#include "config/tables/heroicsoulstar.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "player/player_info.h"
#include "ui/framework/text_effects.h"
#include "ui/framework/ui_config.h"
#include "ui/servant/servant_attributes_cell.h"

namespace {
Ref<const HeroicsoulspellData> GetSoulSpell(int group, int level) {
  for (const HeroicsoulspellData& row : GetConfigDic<HeroicsoulspellData>()) {
    if (row.groupId == group && row.spellLevel == level) return &row;
  }
  return nullptr;
}
}  // namespace

// One of a servant's four skills.
class ServantSkillCell final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text kind{*this, "kind"};
  Text name{*this, "name"};
  Text level{*this, "level"};
  Button look{*this, "look", "?", &ServantSkillCell::Look};

  void InitCell(LangText title, const SpellData& spell, int spellLevel, std::function<void()> onLook) {
    kind.Set(title.Get());
    icon.Set(GetApp().assets.LoadSprite(spell.iconPath));
    name.Set(Utility::GetLangValueByLine(spell.nameTextPath));
    level.Set("LV." + std::to_string(spellLevel));
    look.Show(bool(onLook));
    onLook_ = std::move(onLook);
  }

 private:
  void Look() { onLook_(); }

  std::function<void()> onLook_;
};
REGISTER_COMPONENT(ServantSkillCell);

// Explains a servant. Argument: the ServantData.
class ServantTipView final : public View<ViewType::ServantTipView> {
 public:
  Button close{*this, "close", &ServantTipView::HideView};
  Picture picture{*this, "picture"};
  Text name{*this, "name"};
  Text level{*this, "level"};
  Text grade{*this, "grade"};
  Picture stars{*this, "stars"};
  Text attack{*this, "attack"};
  RowList<ServantSkillCell> skills{*this, "skills", 104};
  Text starTitle{*this, "starTitle", Lang::Servant(11)};
  RowList<ServantAttributesCell> starSkills{*this, "starSkills", 52};
  Button lookPicture{*this, "lookPicture", "+", &ServantTipView::LookPicture};
  Button story{*this, "story", Lang::Servant(64), &ServantTipView::ShowStory};

  void BeginShow(const Args& args) override;

 private:
  struct Skill {
    LangText title;
    Ref<const SpellData> spell;
    int level;
    std::function<void()> look;
  };

  void InitStars(const HeroicsoulData& row);
  void InitSkills(const HeroicsoulData& row, const BattleServantData& servant);
  void LookPicture() { Show(ViewType::ServantLookPicPopView); }
  void ShowStory() { Show(ViewType::ServantStoryPopView); }
  void Show(ViewType view) { MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, view, nullptr, &servant_); }

  ServantData servant_;
};

void ServantTipView::BeginShow(const Args& args) {
  ViewBase::BeginShow(args);
  if (args.empty()) return;
  servant_ = *args[0].As<ServantData*>();
  const HeroicsoulData& row = *ConfigUtility::GetHeroicsoulData(servant_.tplId);
  name.Set(Utility::GetLangValueByLine(row.name));
  level.Set("LV." + std::to_string(servant_.level));
  grade.Show(servant_.grade > 0);
  grade.Set(Format(Lang::Servant(85).Get(), servant_.grade));
  picture.Set(GetApp().assets.LoadSprite(row.picPath));

  // One that nobody owns yet has no grade, and is shown as it will come.
  const BattleServantData servant{.tplId = servant_.tplId,
                                  .starLevel = servant_.starLevel,
                                  .stageLevel = std::max(static_cast<int>(servant_.grade), 1),
                                  .servantLevel = static_cast<int>(servant_.level)};
  attack.Set(Format(Lang::Servant(63).Get(), BuildRules::GetServantAttack(servant)));
  InitStars(row);
  InitSkills(row, servant);
  LoadViewEnd();
}

void ServantTipView::InitStars(const HeroicsoulData& row) {
  stars.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kEquipStar, servant_.starLevel)));
  std::vector<Ref<const HeroicsoulstarData>> lines;
  for (const HeroicsoulstarData& star : GetConfigDic<HeroicsoulstarData>()) {
    if (star.groupId == row.starGroupId && star.spellId != 0) lines.emplace_back(&star);
  }
  starTitle.Show(!lines.empty());
  starSkills.Widget::Show(!lines.empty());
  if (lines.empty()) return;
  starSkills.Show(static_cast<int>(lines.size()), [this, lines](ServantAttributesCell& cell, int i) {
    const HeroicsoulstarData& line = *lines[static_cast<std::size_t>(i)];
    cell.InitItem(*ConfigUtility::GetSpellData(line.spellId), servant_.starLevel > i, line.spellElement, true);
  });
}

void ServantTipView::InitSkills(const HeroicsoulData& row, const BattleServantData& servant) {
  std::vector<Skill> all;
  const auto add = [&all](int title, int group, int skillLevel) {
    const Ref<const HeroicsoulspellData> skill = GetSoulSpell(group, skillLevel);
    if (!skill) return;
    all.push_back({Lang::Servant(title), ConfigUtility::GetSpellData(skill->spellId), skillLevel, [skill] {
                     MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::ServantSkillTipsView,
                                                         nullptr, skill.get());
                   }});
  };
  add(12, row.spellGroupId, servant.skillLevel());
  if (const auto spell = row.levelSpell ? ConfigUtility::GetSpellData(row.levelSpell) : nullptr) {
    std::function<void()> look;
    if (spell->groupId) {
      look = [spell] {
        MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::EquipSkillPopView, nullptr,
                                            spell->groupId, spell->level);
      };
    }
    all.push_back({Lang::Servant(78), spell, spell->level, look});
  }
  add(39, row.transformAttack, servant.shapeLevel());
  const auto grades = ConfigUtility::GetHeroicsoulgradeData(servant.stageLevel);
  add(66, row.exSpellGroup, grades ? grades->exSkill : 0);
  std::erase_if(all, [](const Skill& skill) { return !skill.spell; });
  skills.Show(static_cast<int>(all.size()), [all](ServantSkillCell& cell, int i) {
    const Skill& skill = all[static_cast<std::size_t>(i)];
    cell.InitCell(skill.title, *skill.spell, skill.level, skill.look);
  });
}

REGISTER_VIEW(ServantTipView);

// Explains a servant's skill. Argument: its row.
class ServantSkillTipsView final : public View<ViewType::ServantSkillTipsView> {
 public:
  Text title{*this, "title", Lang::Servant(77)};
  Button close{*this, "close", &ServantSkillTipsView::HideView};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};

  void OnCreate() override {
    ViewBase::OnCreate();
    FollowLinks(*info);
  }
  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    if (args.empty()) return;
    const auto& row = *args[0].As<const HeroicsoulspellData*>();
    const SpellData& spell = *ConfigUtility::GetSpellData(row.spellId);
    name.Set(Format(Lang::Servant(14).Get(), Utility::GetLangValueByLine(spell.nameTextPath), row.spellLevel));
    icon.Set(GetApp().assets.LoadSprite(spell.iconPath));
    info.Set(Utility::GetLangValueByLine(spell.infoTextPath));
    LoadViewEnd();
  }
};

REGISTER_VIEW(ServantSkillTipsView);
