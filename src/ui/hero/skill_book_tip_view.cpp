#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/herospellex.h"
#include "config/tables/herospellgrade.h"
#include "config/tables/herospellgroup.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "ui/framework/props_item.h"
#include "ui/framework/text_effects.h"
#include "ui/framework/ui_config.h"

namespace {
// The skill that the book gives at its level.
Ref<const SpellData> GetBasicSpellData(const Item& book) {
  for (const HerospellgroupData& row : GetConfigDic<HerospellgroupData>()) {
    const bool fits = row.groupId == book.tplConfig->spellLvSkill && row.level == int(book.skillBookData->level);
    if (fits) return ConfigUtility::GetSpellData(row.spellId);
  }
  return nullptr;
}

int GetMaxGrade(int quality) {
  for (const auto [of, grade] : PairList(Arg(HeroArg::kSpellQualityGrade))) {
    if (of == quality) return grade;
  }
  return 0;
}
}  // namespace

// An extra effect of a skill book, or the place for the next one.
class SkillBookEffectCell final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text content{*this, "content"};

  void InitCell(int effectId) {
    const auto effect = ConfigUtility::GetHerospellexData(effectId);
    const auto spell = effect ? ConfigUtility::GetSpellData(effect->spellId) : nullptr;
    icon.Show(bool(effect));
    if (effect) {
      icon.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kSkillBookDescription, effect->quality)));
    }
    name.Set(spell ? std::string(Utility::GetLangValueByLine(spell->nameTextPath)) : "");
    content.Set(spell ? std::string(Utility::GetLangValueByLine(spell->infoTextPath)) : "");
  }
  void InitNext() {
    icon.Hide();
    name.Set(Lang::Heroinfo(156).Get());
    content.Set("");
  }
};
REGISTER_COMPONENT(SkillBookEffectCell);

// Explains a skill book. Argument: the Item.
class SkillBookTipView final : public View<ViewType::SkillBookTipView> {
 public:
  Button close{*this, "close", &SkillBookTipView::HideView};
  Picture frame{*this, "frame"};
  Picture icon{*this, "icon"};
  Picture property{*this, "property"};  // its element
  Text name{*this, "name"};
  Text level{*this, "level"};
  Text type{*this, "type"};
  Text coolDown{*this, "coolDown"};
  Text cost{*this, "cost"};
  Text info{*this, "info"};
  RowList<SkillBookEffectCell> effects{*this, "effects", 100};

  void OnCreate() override {
    ViewBase::OnCreate();
    FollowLinks(*info);
  }
  void BeginShow(const Args& args) override;

 private:
  void InitSkillBasicInfo(const Item& book);
  void InitExEffectInfo(const Item& book);
};

void SkillBookTipView::BeginShow(const Args& args) {
  ViewBase::BeginShow(args);
  if (args.empty()) return;
  const Item& book = *args[0].As<Item*>();
  InitSkillBasicInfo(book);
  InitExEffectInfo(book);
  LoadViewEnd();
}

void SkillBookTipView::InitSkillBasicInfo(const Item& book) {
  Assets& assets = GetApp().assets;
  const ItemData& row = *book.tplConfig;
  frame.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kSkillBookQualityBg, row.quality)));
  property.Show(row.weaponElement != 0);
  if (row.weaponElement) {
    property.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kWeaponProperty, row.weaponElement)));
  }
  name.Set(Utility::GetLangValueByLine(row.nameTextPath));
  name->color = UiConfig::QualityColor(row.quality);
  level.Set(Format(Lang::Heroinfo(152).Get(), book.skillBookData->level));

  const Ref<const SpellData> spell = GetBasicSpellData(book);
  if (!spell) return;
  icon.Set(assets.LoadSprite(spell->iconPath));
  type.Set(Format(Lang::Heroinfo(153).Get(), Utility::GetLangValueByLine(spell->typeTextPath)));
  coolDown.Set(Format(Lang::Heroinfo(154).Get(), static_cast<float>(spell->castCD) / 30));
  cost.Set(Format(Lang::Heroinfo(155).Get(), spell->energy));
  info.Set(Utility::GetLangValueByLine(spell->infoTextPath));
}

void SkillBookTipView::InitExEffectInfo(const Item& book) {
  const std::vector<int> ids = book.skillBookData->exEffectIds;
  const auto grade = ConfigUtility::GetHerospellgradeData(GetMaxGrade(book.tplConfig->quality));
  const bool hasNext = grade && static_cast<int>(ids.size()) < grade->exEffect;
  effects.Show(static_cast<int>(ids.size()) + hasNext, [ids](SkillBookEffectCell& cell, int i) {
    if (const auto at = static_cast<std::size_t>(i); at < ids.size()) {
      cell.InitCell(ids[at]);
    } else {
      cell.InitNext();
    }
  });
}

REGISTER_VIEW(SkillBookTipView);
