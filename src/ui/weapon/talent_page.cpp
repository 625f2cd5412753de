#include <algorithm>
#include <tuple>

#include "base/messages/weapontalentmainviewmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/rules/weapon_talents.h"
#include "config/tables/weapontalent.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/weapontalent.h"
#include "core/common/screens/recommendmodeview.h"
#include "core/common/screens/talentnodeskillview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"
#include "ui/framework/view_manager.h"
#include "ui/hero/equip_slots.h"
#include "ui/hero/hero_tab.h"
#include "ui/parts/help_view.h"
#include "ui/parts/value_text.h"
#include "ui/weapon/talent_stage.h"

// Talents: each kind of weapon has a tree, whose stages open one after another.

namespace {
AvatarData& Hero() { return *User().playerInfo.selectAvatar(); }

int WeaponTypeAt(EquipPos position) {
  const Item* weapon = WornAt(Hero(), position);
  return weapon ? weapon->tplConfig->weaponSubType : 0;
}
bool IsInUse(int tree) { return tree == WeaponTypeAt(EquipPos::Weapon1) || tree == WeaponTypeAt(EquipPos::Weapon2); }
}  // namespace

class TalentTreeRow final : public UiPart {
 public:
  Picture chosen{*this, "chosen", "Ui|cardChosen"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text used{*this, "used", Lang::WeaponTalent::TalentInUse};
  Picture mark{*this, "mark", "Ui|dot"};
};
REGISTER_COMPONENT(TalentTreeRow);

REGISTER_COMPONENT(TalentNode);
REGISTER_COMPONENT(TalentStage);

class TalentPage final : public FigurePage {
 public:
  RowList<TalentStage> stages{*this, "stages", 452};
  Text powerName{*this, "Side/powerName", Lang::HeroInfo::TalentScore};
  ValueText power{*this, "Side/power"};
  RowList<TalentTreeRow> trees{*this, "Side/trees", 136};
  Text points{*this, "Side/points"};
  Button recommend{*this, "Side/recommend", Lang::WeaponTalent::RecommendButton, &TalentPage::Recommend};
  Button reset{*this, "Side/reset", Lang::WeaponTalent::ResetButton, &TalentPage::AskToReset};
  HelpButton help{*this, "Side/help", Lang::WeaponTalent::HelpContent, Lang::WeaponTalent::HelpTitle};
  On changed{*this, WeaponTalentMainViewMsg::ReOpenMainView::kId, &TalentPage::ListTrees};  // a build was taken over

  void OnCreate() override {
    FigurePage::OnCreate();
    stage.Hide();  // the tree has its place
  }

  void InitPage() override {
    power.SetValue(FightValueOf(BattlePlayerOf(Hero())).talents);
    ListTrees();
  }
  void Renew() override {
    power.CountTo(FightValueOf(BattlePlayerOf(Hero())).talents);
    trees.Renew(static_cast<int>(order_.size()), [this](TalentTreeRow& row, int i) { FillTree(row, order_[i]); });
    const bool hasAdvice = chosen_ != 0 && ViewLoadManager::Has(Screens::RecommendModeView::kType);
    recommend.Show(hasAdvice);
    reset.Show(chosen_ != 0);
    reset.GetObject().area.position.x = hasAdvice ? -134 : 0;
    points.Show(chosen_ != 0);
    ShowTree();
  }

 private:
  const WeaponTalentInfo* Talent(int tree) const { return Hero().GetWeaponTalentInfo(tree); }

  // Those of the worn weapons come first.
  void ListTrees() {
    order_.clear();
    const IntList listed(Arg(WeaponTalentArg::kTalentShowLimit));
    for (const WeaponTalentInfo& talent : Hero().weaponTalentInfos) {
      const auto row = GetConfigDic<WeapontalentData>().Find(talent.talentTplId);
      if (row && std::find(listed.begin(), listed.end(), talent.talentTplId) != listed.end()) {
        order_.push_back(talent.talentTplId);
      }
    }
    const int first = WeaponTypeAt(EquipPos::Weapon1), second = WeaponTypeAt(EquipPos::Weapon2);
    std::ranges::sort(order_, {}, [=](int tree) { return std::tuple(tree != first, tree != second, tree); });
    chosen_ = order_.empty() ? 0 : order_.front();
    trees->ShowStart();
    stages->ShowStart();
    RenewSoon();
  }

  void FillTree(TalentTreeRow& row, int tree) {
    const auto data = ConfigUtility::GetWeapontalentData(tree);
    row.icon.Set(GetApp().assets.LoadSprite(data->icon));
    row.name.Set(Utility::GetLangValueByLine(data->name));
    row.chosen.Show(tree == chosen_);
    row.used.Show(IsInUse(tree));
    row.name.GetObject().area.position.y = IsInUse(tree) ? 22 : 0;
    row.mark.Show(IsInUse(tree) && WeaponTalentUtility::CanLearnAny(*Talent(tree)));
    row.GetObject().GetOrAdd<ClickListener>().onClick = [this, tree](const PointerEvent&) {
      if (tree == chosen_) return;
      chosen_ = tree;
      stages->ShowStart();
      RenewSoon();
    };
  }

  void ShowTree() {
    numbers_.clear();
    if (chosen_ == 0) return stages.Renew(0, [](TalentStage&, int) {});
    for (const auto& stage : PairList(ConfigUtility::GetWeapontalentData(chosen_)->stageArg))
      numbers_.push_back(stage[0]);
    stages.Renew(static_cast<int>(numbers_.size()), [this](TalentStage& row, int i) {
      row.onClick = [this](int node) { OpenScreen(Screens::TalentNodeSkillView{.tree = chosen_, .node = node}); };
      row.Show(*Talent(chosen_), numbers_[i]);
    });
    points.Set(Format(Lang::WeaponTalent::PointsLeft.Get(), WeaponTalentUtility::GetLeftTalentPoint(*Talent(chosen_))));
  }

  void Recommend() { OpenScreen(Screens::RecommendModeView{.weapon = chosen_}); }

  void AskToReset() {
    const auto name = Utility::GetLangValueByLine(ConfigUtility::GetWeapontalentData(chosen_)->name);
    ScreenManager::Instance().ShowDialog(Format(Lang::WeaponTalent::ResetConfirm.Get(), name),
                                         Bind<&TalentPage::Reset>(this));
  }
  void Reset() {
    HeroWeaponTalentResetRequest request;
    request.set_tplid(Hero().tplId);
    request.set_weapontype(chosen_);
    Send<HeroWeaponTalentReset>(std::move(request), &TalentPage::OnReset);
  }
  void OnReset() {
    for (WeaponTalentInfo& talent : Hero().weaponTalentInfos) {
      if (talent.talentTplId == chosen_) talent.talentNodeLvDic.clear();
    }
  }

  std::vector<int> order_, numbers_;  // trees, and stages of the chosen one
  int chosen_ = 0;
};
REGISTER_COMPONENT(TalentPage);
static const HeroTab talents(HeroTabType::Talent, &ClassOf<TalentPage>);
