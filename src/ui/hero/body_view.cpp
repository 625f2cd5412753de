#include <algorithm>
#include <array>

#include "base/messages/heroviewmsg.h"
#include "battle/data/build/build_rules.h"
#include "config/arguments.h"
#include "config/enums/attrtype.h"
#include "config/tables/bodyenhancelevel.h"
#include "config/tables/bodyenhancequality.h"
#include "config/text_reference.h"
#include "config/texts/commontips.h"
#include "config/texts/heroinfo.h"
#include "core/audio_mgr.h"
#include "core/common/screens/helppopview.h"
#include "core/common/screens/herochipview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/battle_player.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/lists.h"
#include "ui/framework/popup.h"
#include "ui/framework/ui_config.h"
#include "ui/hero/worn_hero.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"
#include "ui/parts/red_point.h"
#include "ui/rewards/reward_light.h"

namespace {
constexpr int kChips = 6;

Ref<const BodyenhancequalityData> QualityRow(int quality) { return ConfigUtility::GetBodyenhancequalityData(quality); }

// What chips of that quality give.
struct ChipValues {
  std::int64_t attack = 0, health = 0, defence = 0;

  ChipValues(std::span<const HeroChipData> chips, int quality) {
    for (const AttrData& attribute : BuildRules::GetHeroChipsAttrs(chips, quality)) {
      if (attribute.type == static_cast<int>(AttrType::AT_ATK_MAX)) attack += attribute.addValue;
      if (attribute.type == static_cast<int>(AttrType::AT_HP)) health += attribute.addValue;
      if (attribute.type == static_cast<int>(AttrType::AT_DEF)) defence += attribute.addValue;
    }
  }
};

// What they are now, and how much better they can be.
void ShowLines(RowList<DetailsLine>& lines, const ChipValues& now, const ChipValues& next) {
  const auto line = [](LangText name, std::int64_t value, std::int64_t later) {
    return Details::Line{name, std::to_string(value), static_cast<float>(later - value)};
  };
  const std::array all = {line(Lang::HeroInfo::Attack, now.attack, next.attack),
                          line(Lang::HeroInfo::Health, now.health, next.health),
                          line(Lang::HeroInfo::BodyDefence, now.defence, next.defence)};
  lines.Renew(static_cast<int>(all.size()), [all](DetailsLine& row, int i) { row.Show(all[i]); });
}
}  // namespace

// One of the six chips beside the hero.
class ChipSlot final : public UiPart {
 public:
  Picture frame{*this, "frame", "Page|slot"};
  Picture icon{*this, "icon"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
  Text level{*this, "level"};

  void Flash() { PopIn(GetObject()); }
};
REGISTER_COMPONENT(ChipSlot);

// What the next quality brings: before it, with its price, and again once it is reached.
class BodyQualityPanel final : public UiPart {
 public:
  Text title{*this, "title"};
  Text oldQuality{*this, "oldQuality"};
  Picture arrow{*this, "arrow", "Ui|right"};
  Text newQuality{*this, "newQuality"};
  RowList<DetailsLine> lines{*this, "lines", 54};
  Text rewardTitle{*this, "rewardTitle", Lang::HeroInfo::BreakRewards};
  ItemCells reward{*this, "reward"};
  Text costTitle{*this, "costTitle", Lang::HeroInfo::BreakCost};
  ItemCells cost{*this, "cost"};
  TouchToClose hint{*this, "hint", Lang::HeroInfo::TapToClose, &BodyQualityPanel::Close};
  Button sure{*this, "sure", Lang::HeroInfo::BreakConfirm, &BodyQualityPanel::OnSure};
  Button close{*this, "close", &BodyQualityPanel::Close};

  std::function<void()> onSure;

  void Show(const AvatarData& hero, bool isReached) {
    const int quality = hero.chipQualityLevel;
    const auto row = QualityRow(quality);
    for (Widget* part : std::initializer_list<Widget*>{&costTitle, &cost, &sure}) part->Show(!isReached);
    hint.Show(isReached);
    title.GetObject().Parent()->area.size.y = isReached ? 700 : 900;  // nothing to pay, nothing to press
    title.Set((isReached ? Lang::HeroInfo::BreakDone : Lang::HeroInfo::BreakConfirm).Get());
    oldQuality.Set(Format(Lang::HeroInfo::BodyStage.Get(), quality));
    newQuality.Set(Format(Lang::HeroInfo::BodyStage.Get(), quality + 1));
    ShowLines(lines, {hero.chipDatas, quality}, {hero.chipDatas, quality + 1});
    reward.ShowItems(row->upReward);
    if (!isReached) cost.ShowPrice(row->qualityUpCost);
  }
  void Close() { GetObject().SetActive(false); }

 private:
  void OnSure() { onSure(); }
};
REGISTER_COMPONENT(BodyQualityPanel);

// The hero's body: six chips that grow with their levels, and all of them with their quality.
class BodyPage final : public FigurePage {
 public:
  Node slots{*this, "Stage/slots"};
  Text quality{*this, "Stage/quality"};
  PanelOf<HeroValuePlate> attack{*this, "Stage/attack"};
  PanelOf<HeroValuePlate> health{*this, "Stage/health"};
  PanelOf<HeroValuePlate> defence{*this, "Stage/defence"};

  Picture icon{*this, "Side/icon"};
  Text name{*this, "Side/name"};
  Text level{*this, "Side/level"};
  RowList<DetailsLine> lines{*this, "Side/lines", 54};
  Text costTitle{*this, "Side/costTitle", Lang::HeroInfo::LevelUpCost};
  ItemCells cost{*this, "Side/cost"};
  Text most{*this, "Side/most"};
  Button raise{*this, "Side/raise", Lang::HeroInfo::Strengthen, &BodyPage::Raise};
  RedPoint raiseMark{*this, "Side/raise/mark", [] { return Upgrades::Chips(false); }};
  Button raiseAll{*this, "Side/raiseAll", Lang::HeroInfo::StrengthenAll, &BodyPage::RaiseAll};
  Button breakThrough{*this, "Side/breakThrough", Lang::HeroInfo::SlotBreakThrough, &BodyPage::OfferQuality};

  void OnCreate() override;
  void InitPage() override;
  void Renew() override;
  void SetHero(int hero) { hero_ = hero; }

 private:
  AvatarData& Hero() const { return OwnHero(hero_); }
  HeroChipData& Chip(int position) const;
  int LevelCap() const { return QualityRow(Hero().chipQualityLevel)->qualityLvMax; }

  void ShowChosen();
  void Choose(int position) {
    position_ = position;
    RenewSoon();
  }
  void ChooseLowest();  // the chip that is behind the others
  void LeaveFullChip() {
    if (Chip(position_).level >= LevelCap()) ChooseLowest();
  }

  void Raise();
  void OnRaised();
  void RaiseAll();
  void OnAllRaised(const HeroBodyEnhanceQuickLevelUpResponse& reply);
  void OfferQuality();
  void AskForQuality();
  void OnQuality();

  int hero_ = 0, position_ = 1;
  Weak<HeroModel> model_;
  std::array<Weak<ChipSlot>, kChips> chips_;
};
REGISTER_COMPONENT(BodyPage);

void BodyPage::OnCreate() {
  constexpr float kShare = 0.13f, kColumn = 231;  // from the middle: beside the window, and on narrow displays in sight
  constexpr float kHighest = 0.79f, kStep = 0.19f;
  FigurePage::OnCreate();
  stage->hasWideSlots = true;
  model_ = &stage->Figure().NewChild("Hero").Add<HeroModel>();
  for (int i = 0; i < kChips; ++i) {
    Object& slot = slots.GetObject().NewChild(std::to_string(i + 1));
    const float side = i < 3 ? -1 : 1;
    const Vec2f anchor{0.5f + side * kShare, kHighest - kStep * static_cast<float>(i % 3)};
    slot.area = {anchor, anchor, {0.5f, 0.5f}, {side * kColumn, 0}, {150, 170}};
    chips_[i] = &slot.Add<ChipSlot>();
    slot.Add<ClickListener>().onClick = [this, i](const PointerEvent&) { Choose(i + 1); };
  }
  attack->Name("Ui|sword", Lang::HeroInfo::Attack);
  health->Name("Ui|heart", Lang::HeroInfo::Health);
  defence->Name("Ui|shield", Lang::HeroInfo::BodyDefence);
}

// Heroes that the server knows no chips of begin without any.
HeroChipData& BodyPage::Chip(int position) const {
  std::vector<HeroChipData>& chips = Hero().chipDatas;
  const auto chip = std::ranges::find(chips, position, &HeroChipData::pos);
  return chip == chips.end() ? chips.emplace_back(HeroChipData{.pos = position}) : *chip;
}

void BodyPage::ChooseLowest() { position_ = std::ranges::min_element(Hero().chipDatas, {}, &HeroChipData::level)->pos; }

void BodyPage::InitPage() {
  for (int position = 1; position <= kChips; ++position) Chip(position);
  ChooseLowest();
  const ChipValues values(Hero().chipDatas, Hero().chipQualityLevel);
  attack->value.SetValue(values.attack);
  health->value.SetValue(values.health);
  defence->value.SetValue(values.defence);
  RenewSoon();
}

void BodyPage::Renew() {
  model_->Show(Hero());
  model_->ShowSeries(BattlePlayerOf(Hero()).servantDatas);
  const TextList labels(Arg(BodyEnhanceArg::kChipLabels));
  for (int i = 0; i < kChips; ++i) {
    ChipSlot& slot = *chips_[i];
    slot.icon.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kHeroChipIcon, i + 1)));
    slot.level.Set(Format(Utility::GetLangValueByLine(labels[i]), Chip(i + 1).level));
    slot.chosen.Show(position_ == i + 1);
  }
  quality.Set(Format(Lang::HeroInfo::BodyStage.Get(), Hero().chipQualityLevel));
  const ChipValues values(Hero().chipDatas, Hero().chipQualityLevel);
  attack->value.CountTo(values.attack);
  health->value.CountTo(values.health);
  defence->value.CountTo(values.defence);
  ShowChosen();
}

void BodyPage::ShowChosen() {
  const AvatarData& hero = Hero();
  const HeroChipData now = Chip(position_);
  const bool isFull = now.level >= LevelCap(),
             isLast = hero.chipQualityLevel >= Int(Arg(BodyEnhanceArg::kMaxChipQuality));
  const HeroChipData next{now.pos, now.level + !isFull};
  icon.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kHeroChipIcon, position_)));
  name.Set(Utility::GetLangValueByLine(TextList(Arg(BodyEnhanceArg::kChipNames))[position_ - 1]));
  const std::string current = Format(Lang::HeroInfo::Level.Get(), now.level);
  level.Set(isFull
                ? current + "  " + std::string(Lang::HeroInfo::MaxLevel.Get())
                : Format(Lang::HeroInfo::ValueChange.Get(), current, Format(Lang::HeroInfo::Level.Get(), next.level)));
  ShowLines(lines, {{&now, 1}, hero.chipQualityLevel}, {{&next, 1}, hero.chipQualityLevel});

  const auto row = GetConfigDic<BodyenhancelevelData>().Find(now.level);
  cost.Show(!isFull);
  if (!isFull && row) cost.ShowPrice(row->levelCost);
  costTitle.Show(!isFull);
  most.Set(!isFull ? std::string_view() : (isLast ? Lang::HeroInfo::BodyTopHint : Lang::HeroInfo::BodyBreakHint).Get());
  const bool isComplete =
      std::ranges::all_of(hero.chipDatas, [this](const auto& chip) { return chip.level >= LevelCap(); });
  const bool canBreakThrough = isComplete && !isLast;
  breakThrough.Show(canBreakThrough);
  raise.Show(!canBreakThrough);
  raiseAll.Show(!canBreakThrough);
}

// ----- Levels -----

void BodyPage::Raise() {
  const HeroChipData& chip = Chip(position_);
  if (chip.level >= LevelCap()) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::BodyCapTip.Get());
  const auto row = GetConfigDic<BodyenhancelevelData>().Find(chip.level);
  if (!row || !CanPay(row->levelCost)) return ScreenManager::Instance().ShowTip(Lang::CommonTips::NotEnoughItems.Get());
  HeroBodyEnhanceLevelUpRequest request;
  request.set_tplid(Hero().tplId);
  request.set_pos(static_cast<std::uint32_t>(position_));
  Send<HeroBodyEnhanceLevelUp>(std::move(request), &BodyPage::OnRaised);
}

void BodyPage::OnRaised() {
  ++Chip(position_).level;
  chips_[position_ - 1]->Flash();
  LeaveFullChip();
  stage->Hop();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
  Tell(HeroViewMsg::HeroChipLevel());
}

void BodyPage::RaiseAll() {
  const std::vector<HeroChipData>& chips = Hero().chipDatas;
  const bool canPayOne = std::ranges::any_of(chips, [](const HeroChipData& chip) {
    const auto row = GetConfigDic<BodyenhancelevelData>().Find(chip.level);
    return row && CanPay(row->levelCost);
  });
  const bool isComplete = std::ranges::all_of(chips, [this](const auto& chip) { return chip.level >= LevelCap(); });
  if (!canPayOne) return ScreenManager::Instance().ShowTip(Lang::CommonTips::NotEnoughItems.Get());
  if (isComplete) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::BodyCapTip.Get());
  HeroBodyEnhanceQuickLevelUpRequest request;
  request.set_tplid(Hero().tplId);
  Send<HeroBodyEnhanceQuickLevelUp>(std::move(request), &BodyPage::OnAllRaised);
}

void BodyPage::OnAllRaised(const HeroBodyEnhanceQuickLevelUpResponse& reply) {
  bool hasChanged = false;
  for (const Messages::BodyEnhance& record : reply.bodyenhance()) {
    const int position = static_cast<int>(record.pos()), reached = static_cast<int>(record.level());
    if (position < 1 || position > kChips || Chip(position).level == reached) continue;
    Chip(position).level = reached;
    chips_[position - 1]->Flash();
    hasChanged = true;
  }
  LeaveFullChip();
  if (hasChanged) {
    stage->Celebrate(Lang::HeroInfo::BookLevelUp.Get());
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
  }
  Tell(HeroViewMsg::HeroChipLevel());
}

// ----- Quality -----

void BodyPage::OfferQuality() {
  BodyQualityPanel& panel = ShowPopup<BodyQualityPanel>(GetObject());
  panel.onSure = [this] { AskForQuality(); };
  panel.Show(Hero(), false);
}

void BodyPage::AskForQuality() {
  const bool canPay = CanPay(QualityRow(Hero().chipQualityLevel)->qualityUpCost);
  if (!canPay) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::BreakMaterialsShortTip.Get());
  HeroBodyEnhanceQualityLevelUpRequest request;
  request.set_tplid(Hero().tplId);
  Send<HeroBodyEnhanceQualityLevelUp>(std::move(request), &BodyPage::OnQuality);
}

void BodyPage::OnQuality() {
  ShowPopup<BodyQualityPanel>(GetObject()).Show(Hero(), true);
  ++Hero().chipQualityLevel;
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  Tell(HeroViewMsg::HeroChipLevel());
}

// The body of a hero.
class HeroChipView final : public View {
 public:
  PanelOf<BodyPage> page{*this, "page"};
  Button back{*this, "back", &HeroChipView::HideView};
  Text heading{*this, "heading", Lang::HeroInfo::BodyEnhance};
  Button help{*this, "help", " ", &HeroChipView::Explain};
  Picture helpSign{*this, "help/sign", "Ui|question"};

  HeroChipView() {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MoneyType::Coin}, {false}};
  }

  void BeginShow(const Args& args) override {
    const Screens::HeroChipView opened = args;
    page->SetHero(opened.hero->tplId);
    page->InitPage();
    page->SlideIn();
  }

 private:
  void Explain() {
    OpenScreen(Screens::HelpPopView{.text = Lang::HeroInfo::BodyHelp.Get(), .title = Lang::HeroInfo::HelpTitle.Get()});
  }
};
REGISTER_VIEW(HeroChipView);
