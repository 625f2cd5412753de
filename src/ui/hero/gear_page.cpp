#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "base/messages/heroviewmsg.h"
#include "battle/data/build/build_spells.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/equiphandletype.h"
#include "config/enums/guidelevelp.h"
#include "config/rules/costs.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/suit.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/iteminfo.h"
#include "core/audio_mgr.h"
#include "core/common/screens/equipinfopopview.h"
#include "core/common/screens/smithyresolveview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/battle_player.h"
#include "player/hero_build.h"
#include "player/rules/fight_value.h"
#include "player/rules/functions.h"
#include "player/rules/sort_orders.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/equip/weapon_panel.h"
#include "ui/framework/lists.h"
#include "ui/framework/navigation.h"
#include "ui/hero/hero_tab.h"
#include "ui/hero/worn_hero.h"
#include "ui/parts/page.h"
#include "ui/parts/price_row.h"
#include "ui/parts/props_item.h"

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

std::string KindAt(EquipPos position) {
  const auto kind = std::ranges::find(kKinds, position, &Kind::position);
  return kind == std::end(kKinds) ? std::string() : std::string(kind->name);
}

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
              {Lang::HeroInfo::DamageRange, 0, weapon.DamageText()},  // of one hit: guns compare by what comes of all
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

void ShowPiece(Item& piece, bool isOnlyShown) {
  AvatarData* hero = User().playerInfo.selectAvatar();
  OpenScreen(Screens::EquipInfoPopView{.hero = hero, .piece = &piece, .onlyShows = isOnlyShown});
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
  bool isBelowGrade = false, isBelowCap = false, isBelowGuardian = false, hasNextGrade = false;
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
    if (!grows && grades.Find(grade + 1)) {
      hasNextGrade = true;
      AddItems(nextGrades, SlotPrice(*row, static_cast<std::uint32_t>(position)));
    }
  }
  if (isBelowGrade && isBelowCap) {
    kind = isBelowGuardian ? Growth::Level : Growth::Capped;
    price = levels;
  } else if (hasNextGrade) {
    kind = Growth::Grade;
    price = nextGrades;
  }
}
}  // namespace

// A piece in the bag; the one whose details are shown has a golden frame.
class BagCell final : public UiPart {
 public:
  ItemCell item{*this, "item"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
  Picture better{*this, "better", "Ui|better"};
};

// The bag beside the hero: a piece is compared with the one that he wears, and put on. All slots are raised at once.
class GearPage final : public FigurePage {
 public:
  PanelOf<WornHero> worn{*this, "Stage/worn"};
  Button raise{*this, "Stage/raise", Lang::HeroInfo::QuickLevelUp, &GearPage::RaiseSlots};
  Picture priceBack{*this, "Stage/raise/priceBack", "Ui|pill"};
  Node price{*this, "Stage/raise/price"};
  Text cap{*this, "Stage/raise/cap"};
  Text notice{*this, "Stage/notice"};
  Button expedition{*this, "Stage/expedition", Lang::HeroInfo::GoExpedition, [](GearPage&) { OpenExpeditions(); }};

  DropDown filter{*this, "Side/Equip/filter"};
  Tabs sort{*this, "Side/Equip/sort", &GearPage::OnSort};
  GridList<BagCell> bag{*this, "Side/Equip/bag"};
  Button breakDown{*this, "Side/Equip/breakDown", Lang::HeroInfo::Decompose,
                   [](GearPage&) { OpenScreen(Screens::SmithyResolveView()); }};

  Button more{*this, "Details/more", " ", &GearPage::ShowMore};
  Picture moreSign{*this, "Details/more/sign", "Ui|info"};

  On slotRaised{*this, &GearPage::OnSlotRaised};

  void OnCreate() override;
  void InitPage() override;
  void Renew() override;

 private:
  enum Sort { kByQuality, kBySet };

  AvatarData& Hero() const { return *User().playerInfo.selectAvatar(); }
  void ShowGrowth();
  void OnSlotRaised(const HeroViewMsg::HeroViewPlayEffect& message);

  void OnFilter(int option);
  void OnSort(int sort);
  void ListBag();
  Item* BestOf(const std::vector<Item*>& pieces) const;
  void ShowChosen();
  void Choose(const Item* piece) {  // none: what is best
    chosen_ = piece ? piece->dataId : 0;
    RenewSoon();
  }
  Item* Chosen() const;

  void ShowMore();
  void Wear();
  void TakeOff();
  void SendEquip(EquipPos position, std::uint64_t id);
  void OnEquipped();
  void FlashSuit(const Item& piece);

  void RaiseSlots();
  template <class Command>
  void AskToRaise();
  void OnRaised();

  std::vector<std::uint64_t> listed_;
  std::uint64_t chosen_ = 0;
  EquipPos filter_ = EquipPos::Unknown;
  int sort_ = kByQuality;
  EquipPos changed_ = EquipPos::Unknown;                          // the slot that waits for the server
  std::map<std::int32_t, AvatarData::EquipPosLevelData> before_;  // the slots when more was asked for
};

void GearPage::OnCreate() {
  FigurePage::OnCreate();
  worn.Show();
  worn->StandOn(*stage);
  worn->slots().onClick = [this](EquipPos position) {
    if (const Item* piece = TouchedPiece(Hero(), position)) Choose(piece);
  };
  price.GetObject().Add<PriceRow>();

  std::vector<std::string> kinds;
  for (const Kind& kind : kKinds) kinds.emplace_back(kind.name);
  filter->SetOptions(std::move(kinds));
  filter->onChange = [this](int option) { OnFilter(option); };
}

void GearPage::InitPage() {
  ShowDetails(true);
  worn->Begin(Hero(), WornHero::Power::kGear);
  chosen_ = 0;
  filter_ = EquipPos::Unknown;
  filter->SetValueQuietly(0);
  sort->InitTabGroup({Lang::HeroInfo::SortQuality, Lang::HeroInfo::SortSuit}, sort_);
  for (const int tab : {kByQuality, kBySet}) sort->GetTab(tab)->GetObject().area.size = {126, 66};
  RenewSoon();
}

void GearPage::Renew() {
  worn->Show(Hero(), true);
  ShowGrowth();
  breakDown.Show(IsFunctionOpen(GuideLevelP::smithyRecycle));
  ListBag();
  ShowChosen();
}

void GearPage::ShowGrowth() {
  const auto [growth, cost] = SlotsGrowth(Hero());
  raise.Show(growth != Growth::Nothing);
  raise.SetText((growth == Growth::Grade ? Lang::HeroInfo::QuickBreak : Lang::HeroInfo::QuickLevelUp).Get());
  const bool isCapped = growth == Growth::Capped;
  const bool isPoor = growth == Growth::Level && !Upgrades::AnySlot();
  cap.Set(isCapped ? Lang::HeroInfo::SlotLevelCap.Get() : std::string_view());
  notice.Set(isCapped ? Lang::HeroInfo::GuardianCapHint.Get()
             : isPoor ? Lang::HeroInfo::MaterialsHint.Get()
                      : std::string_view());
  const bool leadsOn = (isCapped || isPoor) && IsFunctionOpen(GuideLevelP::equipView);
  expedition.Show(leadsOn);
  raise.GetObject().area.position.x = leadsOn ? -kBesideRaise : 0;
  const bool canWearBetter = Upgrades::BetterGear();  // that comes first
  Kit::SetLook(*raise, leadsOn || canWearBetter ? Kit::Look::Normal : Kit::Look::Accent);
  Kit::SetLook(*expedition, leadsOn ? Kit::Look::Accent : Kit::Look::Normal);
  price.GetObject().Get<PriceRow>()->Show(cost);
  priceBack.Show(isCapped || !cost.empty());
}

void GearPage::OnSlotRaised(const HeroViewMsg::HeroViewPlayEffect& message) {
  worn->slots().At(message.slot).Flash();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}

// ----- The bag -----

void GearPage::OnFilter(int option) {
  filter_ = kKinds[option].position;
  bag->ShowStart();
  Choose(nullptr);
}

void GearPage::OnSort(int sort) {
  sort_ = sort;
  bag->ShowStart();
  RenewSoon();
}

Item* GearPage::Chosen() const { return User().items.GetItemByDataId(chosen_); }

void GearPage::ListBag() {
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
    Item* item = User().items.GetItemByDataId(listed_[i]);
    if (!item) return;
    cell.GetObject().name = Format("item{0}", item->tplId());
    cell.item->SetData({.item = item, .showLevelLimit = true, .canShowNewSign = true});
    cell.better.Show(IsBetter(*item, Hero()));
    cell.item->onClickItem = [this](Item& clicked) { Choose(&clicked); };
    cell.chosen.Show(item->dataId == chosen_);
  });
}

// Most who open the bag look for something better.
Item* GearPage::BestOf(const std::vector<Item*>& pieces) const {
  const auto best = std::ranges::find_if(
      pieces, [this](const Item* item) { return IsBetter(*item, Hero()) && WhyNotWear(Hero(), *item).empty(); });
  if (best != pieces.end()) return *best;
  const EquipPos position = filter_ == EquipPos::Unknown ? EquipPos::Weapon1 : filter_;
  return pieces.empty() ? WornAt(Hero(), position) : pieces.front();
}

void GearPage::ShowChosen() {
  const Item* piece = Chosen();
  details.Show(piece != nullptr);
  if (!piece) return worn->slots().Choose(EquipPos::Unknown);
  const AvatarData& hero = Hero();
  const EquipPos position = PositionOf(*piece);
  const Item* now = WornAt(hero, position);
  const bool isWorn = now == piece;
  worn->slots().Choose(position);

  Details shown{.name = std::string(Utility::GetLangValueByLine(piece->tplConfig->nameTextPath)),
                .kind = KindAt(position),
                .text = std::string(Utility::GetLangValueByLine(piece->tplConfig->infoTextPath)),
                .quality = piece->tplConfig->quality,
                .picture = PictureOf(*piece, GetApp().assets),
                .changeName = isWorn ? Lang::ItemInfo::Wearing : Lang::HeroInfo::GearScore,
                .change = isWorn ? 0 : FightValueChange(BattlePlayerOf(hero), *piece)};
  std::vector<Value> before;
  if (now && !isWorn) before = ValuesOf(*now, hero, GetApp().assets);
  const std::vector<Value> values = ValuesOf(*piece, hero, GetApp().assets);
  for (std::size_t i = 0; i < values.size(); ++i) {
    const float change = isWorn ? 0 : values[i].amount - (before.empty() ? 0 : before[i].amount);
    shown.lines.push_back({values[i].name, values[i].text, change});
  }
  const std::string refusal = isWorn ? std::string() : WhyNotWear(hero, *piece);
  if (isWorn) {
    shown.other = Lang::HeroInfo::TakeOff;
  } else if (refusal.empty()) {
    shown.action = now ? Lang::HeroInfo::Replace : Lang::HeroInfo::Wear;
  } else {
    shown.text = Format("<color=#ffc23d>{0}</color>", refusal);
  }
  details->Show(shown);
  details->onAction = [this] { Wear(); };
  details->onOther = [this] { TakeOff(); };
}

// ----- Wearing -----

void GearPage::ShowMore() {
  if (Item* piece = Chosen()) ShowPiece(*piece, false);
}

void GearPage::Wear() {
  if (const Item* piece = Chosen()) SendEquip(PositionOf(*piece), chosen_);
}

void GearPage::TakeOff() {
  if (const Item* piece = Chosen()) SendEquip(PositionOf(*piece), 0);
}

void GearPage::SendEquip(EquipPos position, std::uint64_t id) {
  changed_ = position;
  HeroEquipRequest request;
  request.set_tplid(Hero().tplId);
  Messages::Equip& equip = *request.add_equips();
  equip.set_pos(static_cast<std::uint32_t>(position));
  equip.set_id(id);
  Send<HeroEquip>(std::move(request), &GearPage::OnEquipped);
}

void GearPage::OnEquipped() {
  Tell(HeroViewMsg::HeroEquipHandle{.change = EquipHandleType::Wear});
  worn->slots().At(changed_).Flash();
  if (const Item* worn = WornAt(Hero(), changed_)) FlashSuit(*worn);
  stage->Hop();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}

// A piece of a suit that is in force: all of them light up.
void GearPage::FlashSuit(const Item& piece) {
  constexpr float kBetween = 0.12f;
  for (const AttrSuitData& suit : BuildRules::GetSuitSkillIds(Hero().equipDatas)) {
    if (!suit.isActive || std::ranges::find(suit.equipIds, piece.tplId()) == suit.equipIds.end()) continue;
    const std::string_view effect = ConfigUtility::GetSuitData(suit.suitId)->suitEffect;
    float delay = 0;
    for (const int other : suit.equipIds) {
      EquipSlot& slot = worn->slots().At(static_cast<EquipPos>(ConfigUtility::GetItemData(other)->equipPosType));
      slot.Flash(delay += kBetween);
      if (!effect.empty()) slot.StartRoutine(slot.ShowSuit(effect, delay));
    }
    return;
  }
}

// ----- Levels -----

void GearPage::RaiseSlots() {
  const Growth growth = SlotsGrowth(Hero()).kind;
  if (growth == Growth::Capped) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::GuardianCapHint.Get());
  before_ = Hero().equipPosLevels;
  growth == Growth::Grade ? AskToRaise<HeroEquipPosQuickGradeUp>() : AskToRaise<HeroEquipPosQuickLevelUp>();
}

template <class Command>
void GearPage::AskToRaise() {
  typename Command::Request request;
  request.set_tplid(Hero().tplId);
  Send<Command>(std::move(request), &GearPage::OnRaised);
}

void GearPage::OnRaised() {
  Tell(HeroViewMsg::HeroEquipHandle{.change = EquipHandleType::PosLvUp});
  constexpr float kBetween = 0.07f;
  float delay = 0;
  bool isGrade = false;
  for (const auto& [position, slot] : Hero().equipPosLevels) {
    const AvatarData::EquipPosLevelData& before = before_[position];
    if (before.level == slot.level && before.grade == slot.grade) continue;
    isGrade |= before.grade != slot.grade;
    worn->slots().At(static_cast<EquipPos>(position)).Flash(delay += kBetween);
  }
  if (delay == 0) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::MaterialsShortTip.Get());
  stage->Celebrate((isGrade ? Lang::HeroInfo::BookBreakDone : Lang::HeroInfo::BookLevelUp).Get());
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
}

REGISTER_COMPONENT(BagCell);
REGISTER_COMPONENT(GearPage);
static const HeroTab gear(HeroTabType::Equip, &ClassOf<GearPage>);
