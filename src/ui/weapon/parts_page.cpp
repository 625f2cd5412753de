#include <algorithm>
#include <array>
#include <tuple>

#include "config/cells.h"
#include "config/tables/weaponparts.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "net/messages/hero.pb.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"
#include "player/rules/functions.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/reward_light.h"
#include "ui/framework/value_text.h"
#include "ui/hero/equip_slots.h"
#include "ui/hero/hero_tab.h"
#include "ui/weapon/part_cell.h"

namespace {
constexpr int kSlots = 4;

AvatarData& Hero() { return *UserInfoManager::Instance().playerInfo.selectAvatar(); }
std::vector<WeaponPartsData>& Owned() { return UserInfoManager::Instance().playerInfo.ownWeaponPartsList; }

WeaponPartsData* FindPart(int part) {
  const auto found = std::ranges::find(Owned(), part, &WeaponPartsData::tplId);
  return found == Owned().end() ? nullptr : &*found;
}
WeaponPartsData* FittedAt(int weapon, int slot) {
  const auto found = std::ranges::find_if(Owned(), [&](const WeaponPartsData& part) {
    return part.isWear && part.heroTplId == Hero().tplId && part.equipPos == EquipPos(weapon) &&
           static_cast<int>(part.partsPos) == slot;
  });
  return found == Owned().end() ? nullptr : &*found;
}
std::string SlotName(int slot) { return std::string(Lang::Parts(25 + slot).Get()); }
}  // namespace

// The parts of the hero's two weapons: four slots around each, and the bag of parts that wait for one.
class PartsPage final : public FigurePage {
 public:
  Tabs weapons{*this, "Stage/weapons", &PartsPage::OnWeapon};
  Picture weapon{*this, "Stage/weapon"};
  PanelOf<PartCell> slot1{*this, "Stage/slot1"};
  PanelOf<PartCell> slot2{*this, "Stage/slot2"};
  PanelOf<PartCell> slot3{*this, "Stage/slot3"};
  PanelOf<PartCell> slot4{*this, "Stage/slot4"};
  Text powerName{*this, "Stage/powerName", Lang::Heroinfo(259)};
  ValueText power{*this, "Stage/power"};

  DropDown filter{*this, "Side/filter"};
  Tabs sort{*this, "Side/sort", &PartsPage::OnSort};
  GridList<PartCell> bag{*this, "Side/bag", PartCell::kSize, 10};

  Node wear{*this, "wear"};
  Picture mask{*this, "wear/mask"};
  Button fit1{*this, "wear/fit1", SlotName(1), &PartsPage::Fit<1>};
  Button fit2{*this, "wear/fit2", SlotName(2), &PartsPage::Fit<2>};
  Button fit3{*this, "wear/fit3", SlotName(3), &PartsPage::Fit<3>};
  Button fit4{*this, "wear/fit4", SlotName(4), &PartsPage::Fit<4>};

  On changed{*this, MsgType::WeaponPartsViewMsg::kRefreshMsg, &PartsPage::Refresh};
  On activated{*this, MsgType::WeaponPartsViewMsg::kActivePartsMsg, &PartsPage::Refresh};
  On wanted{*this, MsgType::WeaponPartsViewMsg::kShowWearPanel, &PartsPage::AskForSlot};

  void OnCreate() override;
  void InitPage() override;

 private:
  enum Sort { kByQuality, kByStars };

  PartCell& Slot(int slot) const { return **std::array{&slot1, &slot2, &slot3, &slot4}[std::size_t(slot - 1)]; }
  void Open(int part);

  void OnWeapon(int tab) {
    weaponPos_ = tab + 1;
    ShowWeapon();
  }
  void ShowWeapon();
  void MarkWeapons();
  void OnSort(int sort) {
    sort_ = sort;
    ListBag();
  }
  void ListBag();
  void Refresh();

  void AskForSlot(const Args& args);
  template <int kSlot>
  void Fit();
  void OnFitted();

  int weaponPos_ = 1, sort_ = kByQuality, filter_ = 0;
  int part_ = 0, slot_ = 0;  // that are being fitted
  std::vector<const WeaponpartsData*> listed_;
};
REGISTER_COMPONENT(PartsPage);
static const HeroTab parts(HeroTabType::Parts, &ClassOf<PartsPage>);

void PartsPage::OnCreate() {
  FigurePage::OnCreate();
  stage->hasWideSlots = true;
  for (int slot = 1; slot <= kSlots; ++slot) {
    Slot(slot).GetObject().Add<ClickListener>().onClick = [this, slot](const PointerEvent&) {
      if (const WeaponPartsData* part = FittedAt(weaponPos_, slot)) Open(part->tplId);
    };
  }
  mask.GetObject().Add<ClickListener>().onClick = [this](const PointerEvent&) { wear.Hide(); };
  std::vector<std::string> kinds{std::string(Lang::Parts(25).Get())};
  for (int slot = 1; slot <= kSlots; ++slot) kinds.push_back(SlotName(slot));
  filter->SetOptions(std::move(kinds));
  filter->onChange = [this](int option) {
    filter_ = option;
    ListBag();
  };
}

void PartsPage::InitPage() {
  wear.Hide();
  power.SetValue(FightValueOf(BattlePlayerOf(Hero())).parts);
  filter_ = 0;
  filter->SetValueQuietly(0);
  std::vector<std::string> names{Lang::Parts(4)};
  if (IsFunctionOpen(GuideLevelP::weaponPartsTab)) names.emplace_back(Lang::Parts(5));
  const int tab = std::min(weaponPos_, static_cast<int>(names.size())) - 1;
  weapons->InitTabGroup(names, tab);
  for (int i = 0; Tab* each = weapons->GetTab(i); ++i) each->GetObject().area.size = {246, 62};
  sort->InitTabGroup({Lang::Parts(23), Lang::Parts(24)}, kByQuality);
  for (int i = 0; Tab* each = sort->GetTab(i); ++i) each->GetObject().area.size = {126, 62};
}

void PartsPage::ShowWeapon() {
  const Item* worn = WornAt(Hero(), EquipPos(weaponPos_));
  weapon.Show(worn && worn->tplConfig);
  if (weapon.Shown()) weapon.Set(GetApp().assets.LoadSprite(PictureOfWeapon(*worn->tplConfig)));
  for (int slot = 1; slot <= kSlots; ++slot) {
    if (const WeaponPartsData* part = FittedAt(weaponPos_, slot)) {
      Slot(slot).Show(*part);
    } else {
      Slot(slot).ShowEmpty(SlotName(slot), Upgrades::WeaponPart(weaponPos_, slot));
    }
  }
  MarkWeapons();
}

void PartsPage::MarkWeapons() {
  for (int tab = 0; Tab* each = weapons->GetTab(tab); ++tab) each->ShowRedPoint(Upgrades::WeaponParts(tab + 1));
}

// Those that can be paid for come first, then those that wait for a slot.
void PartsPage::ListBag() {
  listed_.clear();
  for (const WeaponpartsData& row : GetConfigDic<WeaponpartsData>()) {
    const bool isWanted =
        row.id > 0 && row.switchState != 0 && (filter_ == 0 || IntList(row.positionType)[0] == filter_);
    const WeaponPartsData* own = FindPart(row.id);
    if (isWanted && (own ? !own->isWear : CanPay(row.activateCost))) listed_.push_back(&row);
  }
  std::ranges::stable_sort(listed_, {}, [this](const WeaponpartsData* row) {
    const WeaponPartsData* own = FindPart(row->id);
    const int stars = own ? -static_cast<int>(own->starLevel) : 0;
    return sort_ == kByStars ? std::tuple(own != nullptr, stars, -row->rarity, row->id)
                             : std::tuple(own != nullptr, -row->rarity, stars, row->id);
  });
  bag.Show(static_cast<int>(listed_.size()), [this](PartCell& cell, int i) {
    const WeaponpartsData& row = *listed_[static_cast<std::size_t>(i)];
    const WeaponPartsData* own = FindPart(row.id);
    own ? cell.Show(*own) : cell.ShowReady(row);
    cell.GetObject().GetOrAdd<ClickListener>().onClick = [this, id = row.id](const PointerEvent&) { Open(id); };
  });
}

void PartsPage::Open(int part) {
  const ViewType view = FindPart(part) ? ViewType::WeaponPartsSelectView : ViewType::WeaponPartsActivePopView;
  OpenScreen(view, part);
}

void PartsPage::Refresh() {
  ShowWeapon();
  ListBag();
  power.CountTo(FightValueOf(BattlePlayerOf(Hero())).parts);
}

// ----- Fitting a part: it may fit in more than one slot

void PartsPage::AskForSlot(const Args& args) {
  part_ = args[0].As<int>();
  wear.Show();
  wear.GetObject().SetAsLastSibling();
  const IntList fits(ConfigUtility::GetWeaponpartsData(part_)->positionType);
  int slot = 0;
  for (Button* button : {&fit1, &fit2, &fit3, &fit4}) {
    button->Show(std::find(fits.begin(), fits.end(), ++slot) != fits.end());
  }
}

template <int kSlot>
void PartsPage::Fit() {
  slot_ = kSlot;
  WeaponPartsWearRequest request;
  request.set_tplid(part_);
  request.set_heroid(Hero().tplId);
  request.set_equippos(static_cast<std::uint32_t>(weaponPos_));
  request.set_index(kSlot);
  Send<WeaponPartsWear>(std::move(request), &PartsPage::OnFitted);
}

void PartsPage::OnFitted() {
  wear.Hide();
  if (WeaponPartsData* old = FittedAt(weaponPos_, slot_)) TakeOff(*old);
  WeaponPartsData* part = FindPart(part_);
  if (!part) return;
  part->isWear = true;
  part->heroTplId = Hero().tplId;
  part->equipPos = EquipPos(weaponPos_);
  part->partsPos = static_cast<std::uint32_t>(slot_);
  MessageManager::Instance().Dispatch(MsgType::WeaponPartsViewMsg::kRefreshMsg);
  PopIn(Slot(slot_).GetObject());
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}
