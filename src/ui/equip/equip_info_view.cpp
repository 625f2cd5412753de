#include <algorithm>

#include "config/arguments.h"
#include "config/costs.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/guardianlevel.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/messages/hero.pb.h"
#include "player/rules/equipment.h"
#include "player/rules/functions.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/equip/equip_panel.h"
#include "ui/framework/count_chooser.h"
#include "ui/framework/help_view.h"
#include "ui/framework/item_cells.h"

// Raises a position of the hero, so that whatever is worn there becomes stronger: level by level up to the limit of its
// grade, then the grade.
class SlotUpgradePanel final : public UIPanelBase {
 public:
  Picture card{*this, "card", "Ui|panel"};
  Text heading{*this, "heading", Lang::Heroinfo(143)};
  HelpButton help{*this, "help", Lang::Heroinfo(146), Lang::Heroinfo(145)};
  Text what{*this, "what"};
  Text before{*this, "before"};
  Picture grows{*this, "grows", "Ui|right"};
  Text after{*this, "after"};
  Text cap{*this, "cap"};
  CountChooser count{*this, "count", &SlotUpgradePanel::OnCount};
  Text priceTitle{*this, "priceTitle", Lang::Heroinfo(127)};
  ItemCells price{*this, "price", {124, 124}};
  Text notice{*this, "notice"};
  Button expedition{*this, "expedition", Lang::Heroinfo(242), [](SlotUpgradePanel&) { OpenExpeditions(); }};
  Button levelUp{*this, "levelUp", Lang::Heroinfo(42), &SlotUpgradePanel::LevelUp};
  Button gradeUp{*this, "gradeUp", Lang::Heroinfo(124), &SlotUpgradePanel::GradeUp};

  std::function<void(const SlotGain&)> onGain;  // what the worn piece would have of it

  void OnCreate() override {
    UIPanelBase::OnCreate();
    card.GetObject().GetOrAdd<ClickListener>();
  }
  void Open(int position);

 private:
  const AvatarData& Hero() const { return *UserInfoManager::Instance().playerInfo.selectAvatar(); }
  AvatarData::EquipPosLevelData Slot() const { return Hero().equipPosLevels.at(position_); }

  void ShowParts(bool canLevel, bool canGrade);
  void ShowLevels();
  void ShowGrade(const EquipposgradeData& now, const EquipposgradeData& next);
  void OnCount(std::int64_t levels);
  void LevelUp();
  void GradeUp();
  void OnRaised();

  int position_ = 0;
  SlotGrowth growth_;
};
REGISTER_COMPONENT(SlotUpgradePanel);

void SlotUpgradePanel::Open(int position) {
  position_ = position;
  growth_ = GrowthOfSlot(Hero(), position);
  const auto& grades = GetConfigDic<EquipposgradeData>();
  const int level = static_cast<int>(Slot().level), grade = static_cast<int>(Slot().grade);
  const auto now = grades.Find(grade), next = grades.Find(grade + 1);
  const bool isAtTop = !now || level >= Int(Arg(GameArg::kEquipPosLvLimit));
  const bool canLevel = !isAtTop && level < now->gradeLimit, canGrade = !isAtTop && !canLevel && next;
  ShowParts(canLevel, canGrade);
  if (canLevel) return ShowLevels();
  if (canGrade) return ShowGrade(*now, *next);
  before.Set(std::to_string(level));
  notice.Set(Lang::Heroinfo(51).Get());
}

void SlotUpgradePanel::ShowParts(bool canLevel, bool canGrade) {
  const bool canGrow = canLevel || canGrade, isPossible = growth_.levels > 0;
  for (Widget* part : std::initializer_list<Widget*>{&grows, &after, &priceTitle, &price}) part->Show(canGrow);
  count.Show(canLevel && isPossible);
  levelUp.Show(canLevel);
  levelUp->interactable = isPossible;
  gradeUp.Show(canGrade);
  expedition.Show(canLevel && !isPossible && IsFunctionOpen(GuideLevelP::equipView));
  levelUp.GetObject().area.position.x = expedition.Shown() ? -expedition.GetObject().area.position.x : 0;
  notice.Set("");
  cap.Set("");
}

void SlotUpgradePanel::ShowLevels() {
  using enum SlotGrowth::Limit;
  const auto guardian = GetConfigDic<GuardianlevelData>().Find(UserInfoManager::Instance().guardianData.protectorLevel);
  what.Set(Lang::Heroinfo(147).Get());
  before.Set(std::to_string(Slot().level));
  if (guardian) cap.Set(Format("{0}: {1}", Lang::Heroinfo(142).Get(), guardian->equipPosLv));
  if (growth_.levels > 0) return count->Choose(growth_.levels, growth_.levels);
  after.Set(std::to_string(Slot().level + 1));
  for (Widget* part : std::initializer_list<Widget*>{&priceTitle, &price}) part->Show(growth_.limit != Guardian);
  price.ShowPrice(growth_.price);
  notice.Set(Lang::Heroinfo(growth_.limit == Guardian ? 243 : 244).Get());
  onGain({.level = Slot().level + 1});
}

void SlotUpgradePanel::ShowGrade(const EquipposgradeData& now, const EquipposgradeData& next) {
  what.Set(Lang::Heroinfo(135).Get());
  before.Set(std::to_string(now.gradeLimit));
  after.Set(std::to_string(next.gradeLimit));
  price.ShowPrice(SlotPrice(now, static_cast<std::uint32_t>(position_)));
  onGain({.quality = next.addQuality - now.addQuality});
}

void SlotUpgradePanel::OnCount(std::int64_t levels) {
  const std::uint32_t level = Slot().level + static_cast<std::uint32_t>(levels);
  after.Set(std::to_string(level));
  price.ShowPrice(PriceOfLevels(Hero(), position_, static_cast<int>(levels)));
  onGain({.level = level});
}

void SlotUpgradePanel::LevelUp() {
  HeroEquipPosLevelUpRequest request;
  request.set_tplid(Hero().tplId);
  request.set_pos(static_cast<std::uint32_t>(position_));
  request.set_addlevel(static_cast<std::uint32_t>(count->Value()));
  Send<HeroEquipPosLevelUp>(std::move(request), &SlotUpgradePanel::OnRaised);
}

void SlotUpgradePanel::GradeUp() {
  if (!Upgrades::SlotGrade(position_)) return ScreenManager::Instance().ShowTip(Lang::Heroinfo(130).Get());
  HeroEquipPosGradeUpRequest request;
  request.set_tplid(Hero().tplId);
  request.set_pos(static_cast<std::uint32_t>(position_));
  Send<HeroEquipPosGradeUp>(std::move(request), &SlotUpgradePanel::OnRaised);
}

void SlotUpgradePanel::OnRaised() {
  const auto tell = [](MsgId message, const auto&... values) {
    MessageManager::Instance().Dispatch(message, values...);
  };
  tell(MsgType::HeroViewMsg::HeroEquipHandle, EquipHandleType::PosLvUp);
  tell(MsgType::HeroViewMsg::HeroViewPlayEffectMsg, position_);
}

// A piece of equipment beside that which the hero wears in its place, and all that can be done with them. Any change of
// equipment closes it. Arguments: the hero, the Item, and whether it is only shown.
class EquipInfoPopView final : public View<ViewType::EquipInfoPopView> {
 public:
  PanelOf<EquipInfoPopPanel> worn{*this, "worn"};
  PanelOf<EquipInfoPopPanel> other{*this, "other"};
  PanelOf<SlotUpgradePanel> upgrade{*this, "upgrade"};
  TouchToClose hint{*this, "hint"};
  On changed{*this, MsgType::HeroViewMsg::HeroEquipHandle, &EquipInfoPopView::OnChanged};
  On raising{*this, MsgType::HeroViewMsg::HeroViewEquipLevelUpMsg, &EquipInfoPopView::ShowUpgrade};

  EquipInfoPopView() { backdrop = Backdrop::World; }

  void OnCreate() override {
    ViewBase::OnCreate();
    upgrade->onGain = [this](const SlotGain& gain) {
      if (wornPiece_) worn->ShowPanel(*hero_, *wornPiece_, {.isWorn = true, .lock = true, .gain = gain});
    };
  }
  void BeginShow(const Args& args) override;

 private:
  void Place();
  void ShowUpgrade();
  void OnChanged() {
    if (GetObject().ActiveSelf()) HideView();
  }

  const AvatarData* hero_ = nullptr;
  Weak<Item> wornPiece_;
};
REGISTER_VIEW(EquipInfoPopView);

void EquipInfoPopView::BeginShow(const Args& args) {
  ViewBase::BeginShow(args);
  if (args.size() < 2) return;
  hero_ = args[0].As<const AvatarData*>();
  Item& piece = *args[1].As<Item*>();
  const bool onlyShows = args.size() > 2 && args[2].As<bool>();
  const auto slot = static_cast<std::uint32_t>(piece.tplConfig->equipPosType);
  const auto record = std::ranges::find(hero_->equipDatas, slot, &EquipInfoData::curPos);
  wornPiece_ = record == hero_->equipDatas.end()
                   ? nullptr
                   : UserInfoManager::Instance().items.GetItemByDataId(record->equipServerId);
  const bool isWorn = wornPiece_.get() == &piece, canChange = !isWorn || !onlyShows;
  worn.Show(static_cast<bool>(wornPiece_));
  other.Show(!isWorn);
  upgrade.Hide();
  Place();
  if (wornPiece_) {
    worn->ShowPanel(*hero_, *wornPiece_, {.isWorn = true, .takeOff = canChange, .levelUp = canChange, .lock = true});
  }
  if (!isWorn) {
    other->ShowPanel(*hero_, piece,
                     {.wear = !wornPiece_, .replace = static_cast<bool>(wornPiece_), .lock = true, .change = true});
  }
  LoadViewEnd();
}

// Beside each other, or the only one in the middle.
void EquipInfoPopView::Place() {
  constexpr float kAside = 350;
  const bool areTwo = worn.Shown() && (other.Shown() || upgrade.Shown());
  worn.GetObject().area.position.x = areTwo ? -kAside : 0;
  other.GetObject().area.position.x = upgrade.GetObject().area.position.x = areTwo ? kAside : 0;
}

void EquipInfoPopView::ShowUpgrade() {
  if (!GetObject().ActiveSelf() || !wornPiece_) return;
  other.Hide();
  upgrade.Show();
  Place();
  upgrade->Open(wornPiece_->tplConfig->equipPosType);
}
