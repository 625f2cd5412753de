#include <algorithm>

#include "base/messages/heroviewmsg.h"
#include "config/arguments.h"
#include "config/enums/guidelevelp.h"
#include "config/rules/costs.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/guardianlevel.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/equipinfopopview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/rules/equipment.h"
#include "player/rules/functions.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/equip/equip_panel.h"
#include "ui/framework/popup.h"
#include "ui/parts/count_chooser.h"
#include "ui/parts/help_view.h"
#include "ui/parts/item_cells.h"

// Raises a position of the hero, so that whatever is worn there becomes stronger: level by level up to the limit of its
// grade, then the grade.
class SlotUpgradePanel final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|panel"};
  Text heading{*this, "heading", Lang::HeroInfo::SlotUpgradeTitle};
  HelpButton help{*this, "help", Lang::HeroInfo::SlotHelp, Lang::HeroInfo::SlotHelpTitle};
  Text what{*this, "what"};
  Text before{*this, "before"};
  Picture grows{*this, "grows", "Ui|right"};
  Text after{*this, "after"};
  Text cap{*this, "cap"};
  CountChooser count{*this, "count", &SlotUpgradePanel::ShowLevels};
  Text priceTitle{*this, "priceTitle"};
  ItemCells price{*this, "price", {124, 124}};
  Text notice{*this, "notice"};
  Button expedition{*this, "expedition", Lang::HeroInfo::GoExpedition, [](SlotUpgradePanel&) { OpenExpeditions(); }};
  Button levelUp{*this, "levelUp", Lang::HeroInfo::SlotLevelUp, &SlotUpgradePanel::LevelUp};
  Button gradeUp{*this, "gradeUp", Lang::HeroInfo::SlotBreakThrough, &SlotUpgradePanel::GradeUp};
  Button close{*this, "close", " ", [](SlotUpgradePanel& panel) { panel.onClose(); }};

  std::function<void(const SlotGain&)> onGain;  // what the worn piece would have of it
  std::function<void()> onClose;

  void OnCreate() override {
    UiPart::OnCreate();
    card.GetObject().GetOrAdd<ClickListener>();
    LetBackKeyClose(*this);
  }
  void SetSlot(int position) {
    position_ = position;
    levels_ = 0;
  }
  void Renew() override;

 private:
  const AvatarData& Hero() const { return *User().playerInfo.selectAvatar(); }
  AvatarData::EquipPosLevelData Slot() const { return Hero().equipPosLevels.at(position_); }

  void ShowParts(bool canLevel, bool canGrade);
  void ChooseLevels();
  void ShowLevels(std::int64_t levels);
  void ShowGrade(const EquipposgradeData& now, const EquipposgradeData& next);
  void LevelUp();
  void GradeUp();
  void OnRaised();

  int position_ = 0;
  std::int64_t levels_ = 0;  // chosen; 0: as many as possible
  std::int64_t most_ = 0;    // was possible then
  SlotGrowth growth_;
};
REGISTER_COMPONENT(SlotUpgradePanel);

void SlotUpgradePanel::Renew() {
  growth_ = GrowthOfSlot(Hero(), position_);
  const auto& grades = GetConfigDic<EquipposgradeData>();
  const int level = static_cast<int>(Slot().level), grade = static_cast<int>(Slot().grade);
  const auto now = grades.Find(grade), next = grades.Find(grade + 1);
  const bool isAtTop = !now || level >= Int(Arg(GameArg::kEquipPosLvLimit));
  const bool canLevel = !isAtTop && level < now->gradeLimit, canGrade = !isAtTop && !canLevel && next;
  what.Set((canGrade ? Lang::HeroInfo::LevelCap : Lang::HeroInfo::SlotLevel).Get());
  priceTitle.Set((canGrade ? Lang::HeroInfo::BreakCost : Lang::HeroInfo::LevelUpCost).Get());
  before.Set(std::to_string(level));
  notice.Set("");
  cap.Set("");
  ShowParts(canLevel, canGrade);
  if (canLevel) return ChooseLevels();
  if (canGrade) return ShowGrade(*now, *next);
  notice.Set(Lang::HeroInfo::TopLevelTip.Get());
}

void SlotUpgradePanel::ShowParts(bool canLevel, bool canGrade) {
  // At the guardian's cap there is nothing to promise.
  const bool isCapped = canLevel && growth_.limit == SlotGrowth::Limit::Guardian, canGrow = canLevel || canGrade;
  for (Widget* part : std::initializer_list<Widget*>{&grows, &after, &priceTitle, &price}) {
    part->Show(canGrow && !isCapped);
  }
  constexpr float kAside = 130, kBeside = 160;
  before.GetObject().area.position.x = after.Shown() ? -kAside : 0;
  count.Show(canLevel && growth_.levels > 1);
  levelUp.Show(canLevel);
  levelUp->interactable = growth_.levels > 0;
  gradeUp.Show(canGrade);
  expedition.Show(canLevel && growth_.levels == 0 && IsFunctionOpen(GuideLevelP::equipView));
  levelUp.GetObject().area.position.x = expedition.Shown() ? kBeside : 0;
}

void SlotUpgradePanel::ChooseLevels() {
  const auto guardian = GetConfigDic<GuardianlevelData>().Find(User().guardianData.guardianLevel);
  if (guardian) cap.Set(Format("{0}: {1}", Lang::HeroInfo::SlotLevelCap.Get(), guardian->equipPosLv));
  if (levels_ == std::exchange(most_, growth_.levels)) levels_ = 0;  // whoever had the most still wants it
  if (growth_.levels > 1) return count->Choose(levels_ ? levels_ : growth_.levels, growth_.levels);
  if (growth_.levels == 1) return ShowLevels(1);
  const bool isCapped = growth_.limit == SlotGrowth::Limit::Guardian;
  notice.Set((isCapped ? Lang::HeroInfo::GuardianCapHint : Lang::HeroInfo::MaterialsHint).Get());
  if (isCapped) return;
  after.Set(std::to_string(Slot().level + 1));
  price.ShowPrice(growth_.price);
  onGain({.level = Slot().level + 1});
}

void SlotUpgradePanel::ShowLevels(std::int64_t levels) {
  levels_ = levels;
  const std::uint32_t level = Slot().level + static_cast<std::uint32_t>(levels);
  after.Set(std::to_string(level));
  price.ShowPrice(PriceOfLevels(Hero(), position_, static_cast<int>(levels)));
  onGain({.level = level});
}

void SlotUpgradePanel::ShowGrade(const EquipposgradeData& now, const EquipposgradeData& next) {
  before.Set(std::to_string(now.gradeLimit));
  after.Set(std::to_string(next.gradeLimit));
  price.ShowPrice(SlotPrice(now, static_cast<std::uint32_t>(position_)));
  onGain({.quality = next.addQuality - now.addQuality});
}

void SlotUpgradePanel::LevelUp() {
  HeroEquipPosLevelUpRequest request;
  request.set_tplid(Hero().tplId);
  request.set_pos(static_cast<std::uint32_t>(position_));
  request.set_addlevel(static_cast<std::uint32_t>(levels_));
  Send<HeroEquipPosLevelUp>(std::move(request), &SlotUpgradePanel::OnRaised);
}

void SlotUpgradePanel::GradeUp() {
  if (!Upgrades::SlotGrade(position_))
    return ScreenManager::Instance().ShowTip(Lang::HeroInfo::BreakMaterialsShortTip.Get());
  HeroEquipPosGradeUpRequest request;
  request.set_tplid(Hero().tplId);
  request.set_pos(static_cast<std::uint32_t>(position_));
  Send<HeroEquipPosGradeUp>(std::move(request), &SlotUpgradePanel::OnRaised);
}

void SlotUpgradePanel::OnRaised() {
  Tell(HeroViewMsg::HeroEquipHandle{.change = EquipHandleType::PosLvUp});
  Tell(HeroViewMsg::HeroViewPlayEffect{.slot = EquipPos(position_)});
}

// A piece of equipment beside that which the hero in use wears in its place, and all that can be done with them. Any
// change of equipment closes it. Arguments: the hero, whom scripts give but who is always the one in use, the Item, and
// whether it is only shown.
class EquipInfoPopView final : public View {
 public:
  PanelOf<EquipInfoPopPanel> worn{*this, "worn"};
  PanelOf<EquipInfoPopPanel> other{*this, "other"};
  PanelOf<SlotUpgradePanel> upgrade{*this, "upgrade"};
  TouchToClose hint{*this, "hint"};
  On changed{*this, HeroViewMsg::HeroEquipHandle::kId, &EquipInfoPopView::OnChanged};
  On raising{*this, HeroViewMsg::HeroViewEquipLevelUp::kId, &EquipInfoPopView::OnRaise};

  EquipInfoPopView() { backdrop = Backdrop::World; }

  void OnCreate() override {
    View::OnCreate();
    upgrade->onGain = [this](const SlotGain& gain) { ShowWorn({.isWorn = true, .lock = true, .gain = gain}); };
    upgrade->onClose = [this] { SetRaising(false); };
  }
  void BeginShow(const Args& args) override {
    isRaising_ = false;
    const Screens::EquipInfoPopView opened = args;
    piece_ = opened.piece;
    onlyShows_ = opened.onlyShows;
  }
  void Renew() override;

 private:
  static const AvatarData& Hero() { return *User().playerInfo.selectAvatar(); }
  Item* Worn() const { return piece_ ? WornAt(Hero(), PositionOf(*piece_)) : nullptr; }

  void ShowWorn(const EquipPanelShows& shows) {
    if (Item* piece = Worn()) worn->ShowPanel(Hero(), *piece, shows);
  }
  void Place();
  void SetRaising(bool isRaising) {
    isRaising_ = isRaising;
    RenewSoon();
  }
  void OnRaise() {
    if (!GetObject().ActiveSelf() || !Worn()) return;
    upgrade->SetSlot(piece_->tplConfig->equipPosType);
    SetRaising(true);
  }
  void OnChanged() {
    if (GetObject().ActiveSelf()) HideView();
  }

  Weak<Item> piece_;
  bool onlyShows_ = false, isRaising_ = false;
};
REGISTER_VIEW(EquipInfoPopView);

void EquipInfoPopView::Renew() {
  if (!piece_) return HideViewSoon();
  const bool hasWorn = Worn(), isWorn = Worn() == piece_.get(), canChange = !isWorn || !onlyShows_;
  worn.Show(hasWorn);
  upgrade.Show(isRaising_ && hasWorn);
  other.Show(!isWorn && !upgrade.Shown());
  Place();
  const bool areTwo = worn.Shown() && other.Shown(), hasButtons = canChange && !upgrade.Shown();
  ShowWorn({.isWorn = true, .takeOff = hasButtons, .levelUp = hasButtons, .lock = true, .story = !areTwo});
  if (!other.Shown()) return;
  other->ShowPanel(Hero(), *piece_,
                   {.wear = !hasWorn, .replace = hasWorn, .lock = true, .change = true, .story = !areTwo});
}

// Beside each other, or the only one in the middle.
void EquipInfoPopView::Place() {
  constexpr float kAside = 350;
  const bool areTwo = worn.Shown() && (other.Shown() || upgrade.Shown());
  worn.GetObject().area.position.x = areTwo ? -kAside : 0;
  other.GetObject().area.position.x = upgrade.GetObject().area.position.x = areTwo ? kAside : 0;
}
