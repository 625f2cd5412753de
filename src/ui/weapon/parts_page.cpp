#include <algorithm>
#include <array>
#include <tuple>

#include "base/messages/weaponpartsviewmsg.h"
#include "config/cells.h"
#include "config/enums/guidelevelp.h"
#include "config/enums/quality.h"
#include "config/tables/weaponparts.h"
#include "config/texts/heroinfo.h"
#include "config/texts/parts.h"
#include "config/texts/smithy.h"
#include "core/audio_mgr.h"
#include "core/common/screens/weaponpartsactivepopview.h"
#include "core/common/screens/weaponpartsselectview.h"
#include "engine/app.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"
#include "player/rules/functions.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/popup.h"
#include "ui/hero/equip_slots.h"
#include "ui/hero/hero_tab.h"
#include "ui/parts/value_text.h"
#include "ui/rewards/reward_light.h"
#include "ui/weapon/part_cell.h"

namespace {
constexpr int kSlots = 4;

AvatarData& Hero() { return *User().playerInfo.selectAvatar(); }
std::vector<WeaponPartsData>& Owned() { return User().playerInfo.ownWeaponPartsList; }

WeaponPartsData* FittedAt(int weapon, int slot) {
  const auto found = std::ranges::find_if(Owned(), [&](const WeaponPartsData& part) {
    return part.isWear && part.heroTplId == Hero().tplId && part.equipPos == EquipPos(weapon) &&
           static_cast<int>(part.partsPos) == slot;
  });
  return found == Owned().end() ? nullptr : &*found;
}
}  // namespace

// Asks for the slot of a part that is to be fitted. Some fit in more than one.
class PartSlotPanel final : public UiPart {
 public:
  Text title{*this, "title", Lang::HeroInfo::ChooseSkillSlot};
  GridList<PartCell> slots{*this, "slots", PartCell::kSize, 16};
  Button close{*this, "close", &PartSlotPanel::Close};

  std::function<void(int slot)> onChoose;

  void Show(int part, int weapon) {
    part_ = part;
    weapon_ = weapon;
    slots.centred = true;
    RenewSoon();
  }
  void Renew() override;
  void Close() { GetObject().SetActive(false); }

 private:
  int part_ = 0, weapon_ = 0;
};
REGISTER_COMPONENT(PartSlotPanel);

void PartSlotPanel::Renew() {
  const auto row = GetConfigDic<WeaponpartsData>().Find(part_);
  std::vector<int> fits;
  for (const int slot : IntList(row ? row->positionType : std::string_view())) fits.push_back(slot);
  slots.Renew(static_cast<int>(fits.size()), [this, fits](PartCell& cell, int i) {
    const int slot = fits[i];
    const WeaponPartsData* old = FittedAt(weapon_, slot);
    old ? cell.Show(*old) : cell.ShowEmpty(slot, false);
    cell.GetObject().GetOrAdd<ClickListener>().onClick = [this, slot](const PointerEvent&) { onChoose(slot); };
  });
}

// The parts of the hero's two weapons: four slots around each, and the bag of parts that wait for one.
class PartsPage final : public FigurePage {
 public:
  Tabs weapons{*this, "Stage/weapons", &PartsPage::OnWeapon};
  Picture weapon{*this, "Stage/weapon"};
  PanelOf<PartCell> slot1{*this, "Stage/slot1"};
  PanelOf<PartCell> slot2{*this, "Stage/slot2"};
  PanelOf<PartCell> slot3{*this, "Stage/slot3"};
  PanelOf<PartCell> slot4{*this, "Stage/slot4"};
  Text powerName{*this, "Stage/powerName", Lang::HeroInfo::PartsScore};
  ValueText power{*this, "Stage/power"};

  DropDown filter{*this, "Side/filter"};
  Tabs sort{*this, "Side/sort", &PartsPage::OnSort};
  GridList<PartCell> bag{*this, "Side/bag", PartCell::kSize, 10};
  Text more{*this, "Side/bag/more"};

  On wanted{*this, &PartsPage::AskForSlot};

  void OnCreate() override;
  void InitPage() override;
  void Renew() override;

 private:
  enum Sort { kByQuality, kByStars };

  PartCell& Slot(int slot) const { return **std::array{&slot1, &slot2, &slot3, &slot4}[slot - 1]; }
  void Open(int part);

  void OnWeapon(int tab) {
    weaponPos_ = tab + 1;
    RenewSoon();
  }
  void OnSort(int sort) {
    sort_ = sort;
    ShowOthers();
  }
  void ShowOthers() {
    bag->ShowStart();
    RenewSoon();
  }
  void ShowWeapon();
  void ListBag();

  void AskForSlot(const WeaponPartsViewMsg::ShowWearPanel& message);
  void Fit(int slot);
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
  std::vector<std::string> kinds{std::string(Lang::HeroInfo::AllSlots)};
  for (int slot = 1; slot <= kSlots; ++slot) kinds.emplace_back(NameOfPartSlot(slot));
  filter->SetOptions(std::move(kinds));
  filter->onChange = [this](int option) {
    filter_ = option;
    ShowOthers();
  };
}

void PartsPage::InitPage() {
  power.SetValue(FightValueOf(BattlePlayerOf(Hero())).parts);
  filter_ = 0;
  filter->SetValueQuietly(0);
  std::vector<std::string> names{Lang::Parts::MainWeapon};
  if (IsFunctionOpen(GuideLevelP::weaponPartsTab)) names.emplace_back(Lang::Parts::SecondWeapon);
  const int tab = std::min(weaponPos_, static_cast<int>(names.size())) - 1;
  weapons->InitTabGroup(names, tab);
  for (int i = 0; Tab* each = weapons->GetTab(i); ++i) each->GetObject().area.size = {246, 62};
  sort->InitTabGroup({Lang::Parts::Quality, Lang::Parts::Stars}, kByQuality);
  for (int i = 0; Tab* each = sort->GetTab(i); ++i) each->GetObject().area.size = {126, 62};
}

void PartsPage::Renew() {
  for (int tab = 0; Tab* each = weapons->GetTab(tab); ++tab) each->ShowRedPoint(Upgrades::WeaponParts(tab + 1));
  power.CountTo(FightValueOf(BattlePlayerOf(Hero())).parts);
  ShowWeapon();
  ListBag();
}

void PartsPage::ShowWeapon() {
  const Item* worn = WornAt(Hero(), EquipPos(weaponPos_));
  weapon.Show(worn && worn->tplConfig);
  if (weapon.Shown()) weapon.Set(GetApp().assets.LoadSprite(PictureOfWeapon(*worn->tplConfig)));
  for (int slot = 1; slot <= kSlots; ++slot) {
    if (const WeaponPartsData* part = FittedAt(weaponPos_, slot)) {
      Slot(slot).Show(*part);
    } else {
      Slot(slot).ShowEmpty(slot, Upgrades::WeaponPart(weaponPos_, slot));
    }
  }
}

// Those that can be paid for come first, then those that wait for a slot.
void PartsPage::ListBag() {
  listed_.clear();
  for (const WeaponpartsData& row : GetConfigDic<WeaponpartsData>()) {
    const bool isWanted =
        row.id > 0 && row.switchState != 0 && (filter_ == 0 || IntList(row.positionType)[0] == filter_);
    const WeaponPartsData* own = FindWeaponPart(row.id);
    if (isWanted && (own ? !own->isWear : CanPay(row.activateCost))) listed_.push_back(&row);
  }
  std::ranges::stable_sort(listed_, {}, [this](const WeaponpartsData* row) {
    const WeaponPartsData* own = FindWeaponPart(row->id);
    const int stars = own ? -static_cast<int>(own->starLevel) : 0;
    return sort_ == kByStars ? std::tuple(own != nullptr, stars, -row->rarity, row->id)
                             : std::tuple(own != nullptr, -row->rarity, stars, row->id);
  });
  constexpr std::size_t kFew = 6;  // they leave room below them
  more.Set(listed_.size() <= kFew ? Lang::Smithy::MoreParts.Get() : "");
  bag.Renew(static_cast<int>(listed_.size()), [this](PartCell& cell, int i) {
    const WeaponpartsData& row = *listed_[i];
    const WeaponPartsData* own = FindWeaponPart(row.id);
    own ? cell.Show(*own) : cell.ShowReady(row);
    cell.GetObject().GetOrAdd<ClickListener>().onClick = [this, id = row.id](const PointerEvent&) { Open(id); };
  });
}

void PartsPage::Open(int part) {
  if (FindWeaponPart(part)) return OpenScreen(Screens::WeaponPartsSelectView{.part = part});
  OpenScreen(Screens::WeaponPartsActivePopView{.part = part});
}

// ----- Fitting a part

void PartsPage::AskForSlot(const WeaponPartsViewMsg::ShowWearPanel& message) {
  part_ = message.part;
  PartSlotPanel& panel = ShowPopup<PartSlotPanel>(GetObject());
  panel.onChoose = [this](int slot) { Fit(slot); };
  panel.Show(part_, weaponPos_);
}

void PartsPage::Fit(int slot) {
  slot_ = slot;
  WeaponPartsWearRequest request;
  request.set_tplid(part_);
  request.set_heroid(Hero().tplId);
  request.set_equippos(static_cast<std::uint32_t>(weaponPos_));
  request.set_index(static_cast<std::uint32_t>(slot));
  Send<WeaponPartsWear>(std::move(request), &PartsPage::OnFitted);
}

void PartsPage::OnFitted() {
  ShowPopup<PartSlotPanel>(GetObject()).Close();
  if (WeaponPartsData* old = FittedAt(weaponPos_, slot_)) TakeOff(*old);
  WeaponPartsData* part = FindWeaponPart(part_);
  if (!part) return;
  part->isWear = true;
  part->heroTplId = Hero().tplId;
  part->equipPos = EquipPos(weaponPos_);
  part->partsPos = static_cast<std::uint32_t>(slot_);
  Tell(WeaponPartsViewMsg::Refresh());
  PopIn(Slot(slot_).GetObject());
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}
