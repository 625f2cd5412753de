#include <algorithm>

#include "base/messages/servantviewmsg.h"
#include "config/arguments.h"
#include "config/rules/servant_rows.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/heroicsoulspell.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/commontips.h"
#include "config/texts/heroinfo.h"
#include "config/texts/servant.h"
#include "core/audio_mgr.h"
#include "core/common/screens/servantbreakthroughview.h"
#include "core/common/screens/servantupgradeskillview.h"
#include "core/common/screens/servantupgradestarview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/servant.h"
#include "net/messages/servant.pb.h"
#include "player/rules/servants.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"
#include "ui/servant/servant_panel.h"
#include "ui/servant/servant_parts.h"

// Raises the grade of a servant, which improves one of its skills.
class ServantBreakThroughView final : public View {
 public:
  Text title{*this, "title", Lang::Servant::GradeUpTitle};
  Button back{*this, "back", &ServantBreakThroughView::HideView};
  Text gain{*this, "gain"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text now{*this, "now"};
  Picture arrow{*this, "arrow", "Ui|down"};
  Text next{*this, "next"};
  Text costTitle{*this, "costTitle", Lang::Servant::Materials};
  ItemCells cost{*this, "cost"};
  Button breakUp{*this, "breakUp", Lang::Servant::GradeUp, &ServantBreakThroughView::BreakUp};

  void BeginShow(const Args& args) override {
    const Screens::ServantBreakThroughView opened = args;
    servant_ = opened.servant ? opened.servant->tplId : 0;
  }
  void Renew() override;

 private:
  // What a grade's column showUi says of the step behind it.
  struct Step {
    ServantSkill skill;
    LangText text;
    bool isLevel;  // one more; else the skill is unlocked
  };
  static constexpr Step kSteps[] = {{ServantSkill::Shield, Lang::Servant::ShieldSkillRises, true},
                                    {ServantSkill::Shape, Lang::Servant::TransformSkillRises, true},
                                    {ServantSkill::Extra, Lang::Servant::ExtraSkillUnlocked, false},
                                    {ServantSkill::Extra, Lang::Servant::ExtraSkillRises, true},
                                    {ServantSkill::Level, Lang::Servant::SpecialSkillUnlocked, false}};

  ServantData* Own() const { return Servants::Find(servant_); }
  Ref<const HeroicsoulgradeData> Grade() const {
    return ConfigUtility::GetHeroicsoulgradeData(static_cast<int>(Own()->grade));
  }
  const Step& StepOf(int kind) const { return kSteps[std::clamp(kind, 0, int(std::size(kSteps)) - 1)]; }

  void BreakUp();
  void OnBreakUp();

  int servant_ = 0;
};
REGISTER_VIEW(ServantBreakThroughView);

void ServantBreakThroughView::Renew() {
  if (!Own()) return HideViewSoon();
  const Step& step = StepOf(Grade()->showUi);
  const SpellData* skill = SkillOf(*Own(), step.skill);
  const SpellData* better = step.isLevel ? SkillOf(*Own(), step.skill, SkillLevelOf(*Own(), step.skill) + 1) : nullptr;
  gain.Set(step.text.Get());
  icon.Show(skill != nullptr);
  if (skill) icon.Set(GetApp().assets.LoadSprite(skill->iconPath));
  name.Set(skill ? Utility::GetLangValueByLine(skill->nameTextPath) : std::string_view());
  now.Set(skill ? Utility::GetLangValueByLine(skill->infoTextPath) : std::string_view());
  arrow.Show(better != nullptr);
  next.Set(better ? Utility::GetLangValueByLine(better->infoTextPath) : std::string_view());
  cost.ShowPrice(Grade()->cost);
}

void ServantBreakThroughView::BreakUp() {
  if (!CanPay(Grade()->cost)) return ScreenManager::Instance().ShowTip(Lang::Servant::NotEnoughToGradeUp.Get());
  ServantGradeUpRequest request;
  request.set_tplid(servant_);
  Send<ServantGradeUp>(std::move(request), &ServantBreakThroughView::OnBreakUp);
}

void ServantBreakThroughView::OnBreakUp() {
  const ServantSkill improved = StepOf(Grade()->showUi).skill;
  ++Own()->grade;
  HideView();
  TellServantChange(ServantAction::LevelUp);
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  Tell(ServantViewMsg::PlayServantSkillEffect{.skill = improved});
}

// Gives a servant its next star.
class ServantUpgradeStarView final : public View {
 public:
  Text title{*this, "title", Lang::Servant::StarUpTitle};
  Button back{*this, "back", &ServantUpgradeStarView::HideView};
  Picture now{*this, "now"};
  Picture arrow{*this, "arrow", "Ui|right"};
  Picture next{*this, "next"};
  ItemCells cost{*this, "cost", {150, 150}};
  Button accept{*this, "accept", Lang::Servant::Improve, &ServantUpgradeStarView::StarUp};

  void BeginShow(const Args& args) override {
    const Screens::ServantUpgradeStarView opened = args;
    servant_ = opened.servant ? opened.servant->tplId : 0;
  }
  void Renew() override {
    if (!Own()) return HideViewSoon();
    const auto stars = [this](int count) {
      return GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kEquipStar, count));
    };
    now.Set(stars(Own()->starLevel));
    next.Set(stars(Own()->starLevel + 1));
    cost.ShowPrice(Row() ? Row()->upCost : std::string_view());
  }

 private:
  ServantData* Own() const { return Servants::Find(servant_); }
  const HeroicsoulstarData* Row() const {
    return ServantRows::Star(*ConfigUtility::GetHeroicsoulData(servant_), Own()->starLevel);
  }

  void StarUp() {
    if (!Row()) return;
    const ItemCount price = SingleItem(Row()->upCost);
    if (!User().items.Has(price)) {
      const std::string_view item = Utility::GetLangValueByLine(ConfigUtility::GetItemData(price.item)->nameTextPath);
      return ScreenManager::Instance().ShowTip(Format(Lang::Servant::NotEnoughToStarUp.Get(), item));
    }
    ServantStarUpRequest request;
    request.set_tplid(static_cast<std::uint32_t>(servant_));
    Send<ServantStarUp>(std::move(request), &ServantUpgradeStarView::OnStarUp);
  }
  void OnStarUp() {
    ++Own()->starLevel;
    HideView();
    TellServantChange(ServantAction::StarUp);
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  }

  int servant_ = 0;
};
REGISTER_VIEW(ServantUpgradeStarView);

// A skill beside its next or its highest level. Arguments: the ServantData and the ServantSkill, Shield or Shape.
class ServantUpgradeSkillView final : public View {
 public:
  Text title{*this, "title"};
  Button back{*this, "back", &ServantUpgradeSkillView::HideView};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text nowTitle{*this, "nowTitle", Lang::HeroInfo::CurrentLevel};
  Text nowLevel{*this, "nowLevel"};
  Text now{*this, "now"};
  Text otherTitle{*this, "otherTitle"};
  Text otherLevel{*this, "otherLevel"};
  Text other{*this, "other"};
  Button compare{*this, "compare", &ServantUpgradeSkillView::Compare};
  ItemCells cost{*this, "cost", {110, 110}};
  Button upgrade{*this, "upgrade", Lang::HeroInfo::SlotLevelUp, &ServantUpgradeSkillView::Upgrade};
  Text top{*this, "top", Lang::HeroInfo::TopLevelTip};

  void BeginShow(const Args& args) override {
    const Screens::ServantUpgradeSkillView opened = args;
    servant_ = opened.servant ? opened.servant->tplId : 0;
    skill_ = opened.skill;
    showsMost_ = false;
  }
  void Renew() override;

 private:
  ServantData* Own() const { return Servants::Find(servant_); }
  const HeroicsoulspellData* RowAt(int level) const { return SkillRowOf(*Own(), skill_, level); }
  // Levels above it come with the servant's grade alone.
  int MostForSale() const {
    return Int(
        Arg(skill_ == ServantSkill::Shape ? HeroicSoulArg::kHeroicSoulTransMax : HeroicSoulArg::kHeroicSoulSpellMax));
  }
  std::string_view Price() const {
    const HeroicsoulspellData* row = RowAt(SkillLevelOf(*Own(), skill_));
    return row ? row->upCost : std::string_view();
  }
  void Compare() {
    showsMost_ = !showsMost_;
    RenewSoon();
  }

  void Upgrade() {
    if (!CanPay(Price())) return ScreenManager::Instance().ShowTip(Lang::CommonTips::NotEnoughItems.Get());
    skill_ == ServantSkill::Shape ? Ask<ServantShapeLevelUp>() : Ask<ServantSkillLevelUp>();
  }
  template <class Command>
  void Ask() {
    typename Command::Request request;
    request.set_tplid(static_cast<std::uint32_t>(servant_));
    Send<Command>(std::move(request), &ServantUpgradeSkillView::OnUpgraded);
  }
  void OnUpgraded() {
    PopIn(icon.GetObject());
    TellServantChange(skill_ == ServantSkill::Shape ? ServantAction::ShapeSkillUp : ServantAction::ShieldSkillUp);
  }

  int servant_ = 0;
  ServantSkill skill_{};
  bool showsMost_ = false;
};
REGISTER_VIEW(ServantUpgradeSkillView);

void ServantUpgradeSkillView::Renew() {
  if (!Own() || !SkillOf(*Own(), skill_)) return HideViewSoon();
  title.Set(
      (skill_ == ServantSkill::Shape ? Lang::Servant::TransformSkillUpgrade : Lang::Servant::ShieldSkillUpgrade).Get());
  const int level = SkillLevelOf(*Own(), skill_);
  int compared = level + 1;
  while (showsMost_ && RowAt(compared + 1)) ++compared;
  if (!RowAt(compared)) compared = level;
  const Ref<const SpellData> own = SkillOf(*Own(), skill_), better = SkillOf(*Own(), skill_, compared);
  icon.Set(GetApp().assets.LoadSprite(own->iconPath));
  name.Set(Utility::GetLangValueByLine(own->nameTextPath));
  nowLevel.Set(Format(Lang::HeroInfo::Level.Get(), level));
  now.Set(Utility::GetLangValueByLine(own->infoTextPath));
  otherTitle.Set((showsMost_ ? Lang::HeroInfo::MaxLevelEffect : Lang::HeroInfo::NextLevelEffect).Get());
  otherLevel.Set(Format(Lang::HeroInfo::Level.Get(), compared));
  other.Set(Utility::GetLangValueByLine(better->infoTextPath));
  compare.SetText((showsMost_ ? Lang::HeroInfo::NextLevelEffect : Lang::HeroInfo::MaxLevelEffect).Get());
  const bool isTop = compared == level, isForSale = !isTop && level < MostForSale();
  for (Widget* part : std::initializer_list<Widget*>{&otherTitle, &otherLevel, &other, &compare}) part->Show(!isTop);
  cost.Show(isForSale);
  upgrade.Show(isForSale);
  top.Show(isTop);
  constexpr float kHeight = 860, kWithoutPrice = 560;
  Find("Info/Panel")->area.size.y = isForSale ? kHeight : kWithoutPrice;
  if (isForSale) cost.ShowPrice(Price());
}
