#include "ui/hero/hero_page.h"

#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/costs.h"
#include "config/enums/equiphandletype.h"
#include "config/enums/guidelevelp.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/tables/suit.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/iteminfo.h"
#include "core/audio_mgr.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/battle_player.h"
#include "player/hero_build.h"
#include "player/rules/fight_value.h"
#include "player/rules/functions.h"
#include "player/rules/skill_entries.h"
#include "player/rules/sort_orders.h"
#include "player/user_info_manager.h"
#include "ui/equip/weapon_panel.h"
#include "ui/framework/navigation.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/price_row.h"

namespace {
constexpr float kBesideRaise = 130;  // how far the button gives way to another

struct Kind {
  EquipPos position;
  LangText name;
};
constexpr Kind kKinds[] = {
    {EquipPos::Unknown, Lang::HeroInfo::AllSlots},  {EquipPos::Weapon1, Lang::HeroInfo::WeaponOne},
    {EquipPos::Weapon2, Lang::HeroInfo::WeaponTwo}, {EquipPos::Helmet, Lang::HeroInfo::Helmet},
    {EquipPos::Chest, Lang::HeroInfo::Armour},      {EquipPos::Glove, Lang::HeroInfo::Gloves},
    {EquipPos::Boot, Lang::HeroInfo::Boots},        {EquipPos::Necklace, Lang::HeroInfo::Necklace},
    {EquipPos::Ring, Lang::HeroInfo::Ring}};

struct Value {
  LangText name;
  float amount;
  std::string text;
};

std::vector<Value> ValuesOf(const Item& piece, const AvatarData& hero, Assets& assets) {
  const EquipInfoData equip = HeroBuild::FromItem(piece, &hero);
  const auto value = [&](LangText name, AttrType type) {
    const std::int64_t amount = GetEquipAttr(equip, hero, type);
    return Value{name, static_cast<float>(amount), std::to_string(amount)};
  };
  switch (PositionOf(piece)) {
    case EquipPos::Weapon1:
    case EquipPos::Weapon2: {
      const WeaponPanel weapon(equip, hero, assets);
      return {{Lang::HeroInfo::DamagePerSecond, weapon.DamagePerSecond(), Format("{0:F2}", weapon.DamagePerSecond())},
              {Lang::HeroInfo::DamageRange, static_cast<float>(weapon.maxDamage), weapon.DamageText()},
              {Lang::HeroInfo::AttackSpeed, weapon.attackSpeed, Format("{0:F2}", weapon.attackSpeed)},
              {Lang::HeroInfo::AttackRange, weapon.attackRange, Format("{0}", weapon.attackRange)},
              {Lang::HeroInfo::Ammunition, static_cast<float>(weapon.magazine), std::to_string(weapon.magazine)}};
    }
    case EquipPos::Helmet:
    case EquipPos::Chest:
    case EquipPos::Boot:
      return {value(Lang::HeroInfo::Health, AttrType::AT_HP), value(Lang::HeroInfo::Defence, AttrType::AT_DEF)};
    default:
      return {value(Lang::HeroInfo::Attack, AttrType::AT_ATK_MAX), value(Lang::HeroInfo::Defence, AttrType::AT_DEF)};
  }
}

Color SkillColor(int group) {
  const auto row = ConfigUtility::GetSpellgrouplistData(group);
  return row ? UiConfig::SkillGroupColor(row->quality) : Kit::kBright;
}

void ShowPiece(Item& piece, bool isOnlyShown) {
  AvatarData* hero = User().playerInfo.selectAvatar();
  OpenScreen(ViewType::EquipInfoPopView, hero, &piece, isOnlyShown);
}

// As large as there is one.
Sprite PictureOf(const Item& piece, Assets& assets) {
  const bool isWeapon = piece.tplConfig->subType == 1;
  return assets.LoadSprite(isWeapon ? PictureOfWeapon(*piece.tplConfig) : std::string(piece.tplConfig->iconPath));
}

// What can be done for all slots that wear something.
enum class Growth { Nothing, Level, Capped, Grade };
struct SlotsGrowth {
  Growth kind = Growth::Nothing;
  std::vector<ItemCount> price;  // of one step for each slot that can take it

  explicit SlotsGrowth(const AvatarData& hero);
};

SlotsGrowth::SlotsGrowth(const AvatarData& hero) {
  const int guardianCap = ConfigUtility::GetGuardianlevelData(User().guardianData.guardianLevel)->equipPosLv;
  const auto& grades = GetConfigDic<EquipposgradeData>();
  bool isBelowGrade = false, isBelowCap = false, isBelowGuardian = false;
  std::vector<ItemCount> levels, nextGrades;
  for (const auto& [position, slot] : hero.equipPosLevels) {
    const int level = static_cast<int>(slot.level), grade = static_cast<int>(slot.grade);
    const auto row = grades.Find(grade);
    if (!row || !WornAt(hero, static_cast<EquipPos>(position))) continue;
    const bool grows = level < row->gradeLimit, hasRoom = level < Int(Arg(GameArg::kEquipPosLvLimit));
    isBelowGrade |= grows;
    isBelowCap |= hasRoom;
    isBelowGuardian |= level < guardianCap;
    if (grows && hasRoom && level < guardianCap) AddItems(levels, PriceOfLevels(hero, position, 1));
    if (!grows && grades.Find(grade + 1)) AddItems(nextGrades, SlotPrice(*row, static_cast<std::uint32_t>(position)));
  }
  if (isBelowGrade && isBelowCap) {
    kind = isBelowGuardian ? Growth::Level : Growth::Capped;
    price = levels;
  } else if (!nextGrades.empty()) {
    kind = Growth::Grade;
    price = nextGrades;
  }
}
}  // namespace

void HeroPage::OnCreate() {
  FigurePage::OnCreate();
  slots_ = &slotsRoot.GetObject().Add<EquipSlots>();
  slots_->onClick = [this](EquipPos position) {
    Item* worn = WornAt(Hero(), position);
    if (worn) showsBag ? Choose(worn) : ShowPiece(*worn, true);
  };
  model_ = &stage->Figure().NewChild("Hero").Add<HeroModel>();
  suitCard.GetObject().Add<ClickListener>().onClick = [this](const PointerEvent&) {
    OpenScreen(ViewType::EquipInfoMainPopView, &Hero(), EquipPos::Weapon1);
  };
  const auto init = [this](PanelOf<HeroValuePlate>& plate, std::string_view sprite, LangText name) {
    plate.Show();
    plate->icon.Set(GetApp().assets.LoadSprite(sprite));
    plate->name.Set(name.Get());
  };
  init(attack, "Ui|sword", Lang::HeroInfo::Attack);
  init(critRate, "Ui|star", Lang::HeroInfo::CritRate);
  init(health, "Ui|heart", Lang::HeroInfo::Health);
  init(defence, "Ui|shield", Lang::HeroInfo::Defence);
  critRate->value.unit = "%";
  price.GetObject().Add<PriceRow>();

  std::vector<std::string> kinds;
  for (const Kind& kind : kKinds) kinds.emplace_back(kind.name);
  filter->SetOptions(std::move(kinds));
  filter->onChange = [this](int option) { OnFilter(option); };
}

AvatarData& HeroPage::Hero() const { return *User().playerInfo.selectAvatar(); }

void HeroPage::InitPage() {
  ShowDetails(showsBag);
  Find("Side/Property")->SetActive(!showsBag);
  Find("Side/Equip")->SetActive(showsBag);
  powerName.Set((showsBag ? Lang::HeroInfo::GearScore : Lang::HeroInfo::TotalScore).Get());
  ways.Show(!showsBag);
  ability.Show(!showsBag);
  ShowValues(false);
  chosen_ = 0;
  RenewSoon();
  if (!showsBag) {
    weapons->InitTabGroup({Lang::HeroInfo::WeaponOneSkills, Lang::HeroInfo::WeaponTwoSkills}, 0);
    for (const int tab : {0, 1}) weapons->GetTab(tab)->GetObject().area.size = {242, 60};
    return;
  }
  filter_ = EquipPos::Unknown;
  filter->SetValueQuietly(0);
  sort->InitTabGroup({Lang::HeroInfo::SortQuality, Lang::HeroInfo::SortSuit}, sort_);
  for (const int tab : {kByQuality, kBySet}) sort->GetTab(tab)->GetObject().area.size = {126, 66};
}

void HeroPage::Renew() {
  const AvatarData& hero = Hero();
  slots_->Show(hero, showsBag);
  model_->Show(hero);
  model_->ShowSeries(BattlePlayerOf(hero).servantDatas);
  ShowValues(true);
  ShowGrowth();
  bodyLock.Show(!IsFunctionOpen(GuideLevelP::bodyEnhance));
  if (!showsBag) {
    slots_->Choose(EquipPos::Unknown);
    ShowSuit();
    return ShowEffects();
  }
  breakDown.Show(IsFunctionOpen(GuideLevelP::smithyRecycle));
  ListBag();
  ShowChosen();
}

void HeroPage::ShowGrowth() {
  const auto [growth, cost] = SlotsGrowth(Hero());
  raise.Show(showsBag && growth != Growth::Nothing);
  raise.SetText((growth == Growth::Grade ? Lang::HeroInfo::QuickBreak : Lang::HeroInfo::QuickLevelUp).Get());
  const bool isCapped = showsBag && growth == Growth::Capped;
  const bool isPoor = showsBag && growth == Growth::Level && !Upgrades::AnySlot();
  cap.Set(isCapped ? Lang::HeroInfo::SlotLevelCap.Get() : std::string_view());
  notice.Set(isCapped ? Lang::HeroInfo::GuardianCapHint.Get()
             : isPoor ? Lang::HeroInfo::MaterialsHint.Get()
                      : std::string_view());
  const bool leadsOn = (isCapped || isPoor) && IsFunctionOpen(GuideLevelP::equipView);
  expedition.Show(leadsOn);
  raise.GetObject().area.position.x = leadsOn ? -kBesideRaise : 0;
  const bool canWearBetter = showsBag && Upgrades::BetterGear();  // that comes first
  Kit::SetLook(*raise, leadsOn || canWearBetter ? Kit::Look::Normal : Kit::Look::Accent);
  Kit::SetLook(*expedition, leadsOn ? Kit::Look::Accent : Kit::Look::Normal);
  price.GetObject().Get<PriceRow>()->Show(cost);
}

void HeroPage::ShowValues(bool counts) {
  const HeroValues values(Hero());
  const std::pair<ValueText*, std::int64_t> all[] = {{&power, showsBag ? values.gearPower : values.power},
                                                     {&attack->value, values.attack},
                                                     {&critRate->value, values.critRate},
                                                     {&health->value, values.health},
                                                     {&defence->value, values.defence}};
  for (const auto& [text, value] : all) counts ? text->CountTo(value) : text->SetValue(value);
}

void HeroPage::ShowSuit() {
  const auto suits = BuildRules::GetSuitSkillIds(Hero().equipDatas);
  const bool hasSuit = !suits.empty();
  suitIcon.Show(hasSuit);
  suitInfo.Show(hasSuit);
  suitName.Set(hasSuit ? std::string() : std::string(Lang::HeroInfo::NoActiveSuit));
  if (!hasSuit) return;
  const auto active = std::ranges::find(suits, true, &AttrSuitData::isActive);
  const AttrSuitData& worn = active == suits.end() ? suits.front() : *active;
  const auto row = ConfigUtility::GetSuitData(worn.suitId);
  const IntList needed(row->needNum);
  suitIcon.Set(GetApp().assets.LoadSprite(row->suitIcon));
  suitName.Set(std::string(Utility::GetLangValueByLine(row->nameTextPath)) +
               Format(Lang::HeroInfo::SuitCount.Get(), worn.equipIds.size(), needed[needed.size() - 1]));
  std::string info;
  for (int i = 0; i < needed.size(); ++i) {
    const bool isActive = worn.activeSpellIds[static_cast<std::size_t>(i)] != 0;
    const auto spell = ConfigUtility::GetSpellData(
        (isActive ? worn.activeSpellIds : worn.unActiveSpellIds)[static_cast<std::size_t>(i)]);
    if (!spell) continue;
    const std::string line = Format(Lang::HeroInfo::SuitPieces.Get(), needed[i]) + "  " +
                             std::string(Utility::GetLangValueByLine(spell->infoTextPath));
    info += (info.empty() ? "" : "\n") +
            Format((isActive ? Lang::HeroInfo::SkillRowActiveLevel : Lang::HeroInfo::SkillRowNormal).Get(), line);
  }
  suitInfo.Set(info);
}

// Of the weapon that is chosen.
void HeroPage::ShowEffects() {
  const bool hasTwo = IsFunctionOpen(GuideLevelP::weapon2Equip);
  weapons.Show(hasTwo);
  effects.GetObject().area = {
      {0, 0}, {1, 1}, {0.5f, 0.5f}, {0, hasTwo ? -175.f : -140.f}, {-4, hasTwo ? -374.f : -304.f}};
  std::vector<SkillEntry> entries = SkillEntriesOf(BattlePlayerOf(Hero()), weapons->Selected() + 1);
  SortByWorth(entries);
  effects.emptyText = Lang::HeroInfo::NoSkills;
  effects.Renew(static_cast<int>(entries.size()), [this, entries](HeroEffectLine& line, int i) {
    const SkillEntry& entry = entries[static_cast<std::size_t>(i)];
    const SpellData* spell = BuildRules::GetGroupSpellData(entry.groupId, entry.level);
    if (!spell) return;
    line.icon.Set(GetApp().assets.LoadSprite(spell->iconPath));
    line.name.Set(Utility::GetLangValueByLine(spell->nameTextPath));
    line.name->color = SkillColor(entry.groupId);
    line.level.Set(Format(Lang::HeroInfo::BookLevel.Get(), entry.level));
    line.info.Set(Utility::GetLangValueByLine(spell->infoTextPath));
  });
}

void HeroPage::OpenBody() {
  if (!RefuseClosedFunction(static_cast<int>(GuideLevelP::bodyEnhance))) Open<ViewType::HeroChipView>(*this);
}

void HeroPage::OnSlotRaised(const Args& args) {
  slots_->At(static_cast<EquipPos>(args[0].As<int>())).Flash();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}

// ----- The bag -----

void HeroPage::OnFilter(int option) {
  filter_ = kKinds[option].position;
  bag->ShowStart();
  Choose(nullptr);
}

void HeroPage::OnSort(int sort) {
  sort_ = sort;
  bag->ShowStart();
  RenewSoon();
}

Item* HeroPage::Chosen() const { return User().items.GetItemByDataId(chosen_); }

void HeroPage::ListBag() {
  const AvatarData& hero = Hero();
  std::vector<Item*> pieces;
  for (const auto& item : User().items.items()) {
    if (item->itemType() != ItemType::Equip || IsWornBy(hero, *item)) continue;
    if (filter_ == EquipPos::Unknown || PositionOf(*item) == filter_) pieces.push_back(item.get());
  }
  sort_ == kBySet ? std::ranges::stable_sort(pieces, kEquipSuitOrder)
                  : std::ranges::stable_sort(pieces, kEquipQualityOrder);
  const std::vector<std::uint64_t> before = std::exchange(listed_, {});
  for (const Item* piece : pieces) listed_.push_back(piece->dataId);
  if (chosen_ != 0 && !Chosen()) chosen_ = ChosenOrNeighbour(chosen_, before, listed_);
  if (const Item* best = chosen_ == 0 ? BestOf(pieces) : nullptr) chosen_ = best->dataId;
  bag.emptyText = Lang::HeroInfo::NoGear;
  bag.Renew(static_cast<int>(listed_.size()), [this](BagCell& cell, int i) {
    Item* item = User().items.GetItemByDataId(listed_[static_cast<std::size_t>(i)]);
    if (!item) return;
    cell.item->SetData({.item = item, .showLevelLimit = true, .canShowNewSign = true});
    cell.better.Show(IsBetter(*item, Hero()));
    cell.item->onClickItem = [this](Item& clicked) { Choose(&clicked); };
    cell.chosen.Show(item->dataId == chosen_);
  });
}

// Most who open the bag look for something better.
Item* HeroPage::BestOf(const std::vector<Item*>& pieces) const {
  const auto best = std::ranges::find_if(
      pieces, [this](const Item* item) { return IsBetter(*item, Hero()) && WhyNotWear(Hero(), *item).empty(); });
  if (best != pieces.end()) return *best;
  const EquipPos position = filter_ == EquipPos::Unknown ? EquipPos::Weapon1 : filter_;
  return pieces.empty() ? WornAt(Hero(), position) : pieces.front();
}

void HeroPage::ShowChosen() {
  const Item* piece = Chosen();
  details.Show(piece != nullptr);
  if (!piece) return slots_->Choose(EquipPos::Unknown);
  const AvatarData& hero = Hero();
  const EquipPos position = PositionOf(*piece);
  const Item* worn = WornAt(hero, position);
  const bool isWorn = worn == piece;
  slots_->Choose(position);

  Details shown{.name = std::string(Utility::GetLangValueByLine(piece->tplConfig->nameTextPath)),
                .kind = std::ranges::find(kKinds, position, &Kind::position)->name,
                .text = std::string(Utility::GetLangValueByLine(piece->tplConfig->infoTextPath)),
                .quality = piece->tplConfig->quality,
                .picture = PictureOf(*piece, GetApp().assets),
                .changeName = isWorn ? Lang::ItemInfo::Wearing : Lang::HeroInfo::GearScore,
                .change = isWorn ? 0 : FightValueChange(BattlePlayerOf(hero), *piece)};
  std::vector<Value> before;
  if (worn && !isWorn) before = ValuesOf(*worn, hero, GetApp().assets);
  const std::vector<Value> values = ValuesOf(*piece, hero, GetApp().assets);
  for (std::size_t i = 0; i < values.size(); ++i) {
    const float change = isWorn ? 0 : values[i].amount - (before.empty() ? 0 : before[i].amount);
    shown.lines.push_back({values[i].name, values[i].text, change});
  }
  const std::string refusal = isWorn ? std::string() : WhyNotWear(hero, *piece);
  if (isWorn) {
    shown.other = Lang::HeroInfo::TakeOff;
  } else if (refusal.empty()) {
    shown.action = worn ? Lang::HeroInfo::Replace : Lang::HeroInfo::Wear;
  } else {
    shown.text = Format("<color=#ffc23d>{0}</color>", refusal);
  }
  details->Show(shown);
  details->onAction = [this] { Wear(); };
  details->onOther = [this] { TakeOff(); };
}

// ----- Wearing -----

void HeroPage::ShowMore() {
  if (Item* piece = Chosen()) ShowPiece(*piece, false);
}

void HeroPage::Wear() {
  if (const Item* piece = Chosen()) SendEquip(PositionOf(*piece), chosen_);
}

void HeroPage::TakeOff() {
  if (const Item* piece = Chosen()) SendEquip(PositionOf(*piece), 0);
}

void HeroPage::SendEquip(EquipPos position, std::uint64_t id) {
  changed_ = position;
  HeroEquipRequest request;
  request.set_tplid(Hero().tplId);
  Messages::Equip& equip = *request.add_equips();
  equip.set_pos(static_cast<std::uint32_t>(position));
  equip.set_id(id);
  Send<HeroEquip>(std::move(request), &HeroPage::OnEquipped);
}

void HeroPage::OnEquipped() {
  MessageManager::Instance().Dispatch(MsgType::HeroViewMsg::HeroEquipHandle, EquipHandleType::Wear);
  slots_->At(changed_).Flash();
  if (const Item* worn = WornAt(Hero(), changed_)) FlashSuit(*worn);
  stage->Hop();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}

// A piece of a suit that is in force: all of them light up.
void HeroPage::FlashSuit(const Item& piece) {
  constexpr float kBetween = 0.12f;
  for (const AttrSuitData& suit : BuildRules::GetSuitSkillIds(Hero().equipDatas)) {
    if (!suit.isActive || std::ranges::find(suit.equipIds, piece.tplId()) == suit.equipIds.end()) continue;
    const std::string_view effect = ConfigUtility::GetSuitData(suit.suitId)->suitEffect;
    float delay = 0;
    for (const int other : suit.equipIds) {
      EquipSlot& slot = slots_->At(static_cast<EquipPos>(ConfigUtility::GetItemData(other)->equipPosType));
      slot.Flash(delay += kBetween);
      if (!effect.empty()) slot.StartRoutine(slot.ShowSuit(effect, delay));
    }
    return;
  }
}

// ----- Levels -----

void HeroPage::RaiseSlots() {
  const Growth growth = SlotsGrowth(Hero()).kind;
  if (growth == Growth::Capped) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::GuardianCapHint.Get());
  before_ = Hero().equipPosLevels;
  growth == Growth::Grade ? AskToRaise<HeroEquipPosQuickGradeUp>() : AskToRaise<HeroEquipPosQuickLevelUp>();
}

template <class Command>
void HeroPage::AskToRaise() {
  typename Command::Request request;
  request.set_tplid(Hero().tplId);
  Send<Command>(std::move(request), &HeroPage::OnRaised);
}

void HeroPage::OnRaised() {
  MessageManager::Instance().Dispatch(MsgType::HeroViewMsg::HeroEquipHandle, EquipHandleType::PosLvUp);
  constexpr float kBetween = 0.07f;
  float delay = 0;
  bool isGrade = false;
  for (const auto& [position, slot] : Hero().equipPosLevels) {
    const AvatarData::EquipPosLevelData& before = before_[position];
    if (before.level == slot.level && before.grade == slot.grade) continue;
    isGrade |= before.grade != slot.grade;
    slots_->At(static_cast<EquipPos>(position)).Flash(delay += kBetween);
  }
  if (delay == 0) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::MaterialsShortTip.Get());
  stage->Celebrate((isGrade ? Lang::HeroInfo::BookBreakDone : Lang::HeroInfo::BookLevelUp).Get());
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
}

REGISTER_COMPONENT(HeroValuePlate);
REGISTER_COMPONENT(BagCell);
REGISTER_COMPONENT(HeroEffectLine);
REGISTER_COMPONENT(HeroPage);
