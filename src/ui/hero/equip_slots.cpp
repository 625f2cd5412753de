#include "ui/hero/equip_slots.h"

#include <algorithm>

#include "config/enums/guidelevelp.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/smithy.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/functions.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"

namespace {
constexpr float kSize = 124, kColumn = 306, kHighest = 0.83f, kStep = 0.131f;

struct Place {
  EquipPos position;
  std::string_view emptySign;
  int side, row;
};
constexpr Place kPlaces[] = {
    {EquipPos::Weapon1, "ItemIcon|weapon10000", -1, 0}, {EquipPos::Helmet, "ItemIcon|helmet1", -1, 1},
    {EquipPos::Chest, "ItemIcon|chest1", -1, 2},        {EquipPos::Boot, "ItemIcon|boot1", -1, 3},
    {EquipPos::Weapon2, "ItemIcon|weapon41001", 1, 0},  {EquipPos::Glove, "ItemIcon|glove1", 1, 1},
    {EquipPos::Necklace, "ItemIcon|necklace1", 1, 2},   {EquipPos::Ring, "ItemIcon|ring1", 1, 3}};
}  // namespace

void EquipSlot::Show(EquipPos position, const Item* worn, std::uint32_t wornLevel) {
  const Place& place = *std::ranges::find(kPlaces, position, &Place::position);
  const auto sprite = [this](std::string_view name) { return GetApp().assets.LoadSprite(name); };
  frame.Set(sprite(worn ? UiConfig::SpriteOf(UiConfig::kItemQualityFrame, worn->tplConfig->quality) : "Page|slot"));
  icon.Set(sprite(worn ? worn->tplConfig->iconPath : place.emptySign));
  icon->color = worn ? Color() : Color::Hex(0x7f8fc0, 0.45f);
  level.Set(worn ? Format(Lang::HeroInfo::Level.Get(), wornLevel) : "");
}

void EquipSlot::Flash(float delay) {
  Tweens& tweens = GetApp().tweens;
  tweens.Play(Tween()
                  .Wait(delay)
                  .Append(ScaleTo(GetObject(), {1.22f, 1.22f, 1}, 0.08f))
                  .Append(ScaleTo(GetObject(), {1, 1, 1}, 0.25f).SetEase(Ease::OutQuint)));
  Object& ring = Kit::AddDrawing(GetObject(), "Ring", "cellChosen", Area::Fill());
  ImageWidget& image = *ring.Get<ImageWidget>();
  image.color.a = 0;
  tweens.Play(Tween()
                  .Wait(delay)
                  .Call([&image] { image.color.a = 1; })
                  .Append(ScaleTo(ring, {1.7f, 1.7f, 1}, 0.45f))
                  .Join(FadeTo(image, 0, 0.45f))
                  .OnDone([&ring] { ring.Destroy(); }));
}

Routine EquipSlot::ShowSuit(std::string_view effect, float delay) {
  co_await Seconds(delay);
  if (suitEffect_) suitEffect_->Destroy();
  suitEffect_ = &GetApp().scenes.Instantiate(effect, &GetObject());
}

void EquipSlots::OnCreate() {
  for (const Place& place : kPlaces) {
    Object& slot = GetObject().NewChild("Slot" + std::to_string(static_cast<int>(place.position)));
    const Vec2f anchor{0.5f, kHighest - kStep * static_cast<float>(place.row)};
    slot.area = {anchor, anchor, {0.5f, 0.5f}, {kColumn * static_cast<float>(place.side), 0}, {kSize, kSize}};
    slots_[place.position] = &slot.Add<EquipSlot>();
    slot.Add<ClickListener>().onClick = [this, position = place.position](const PointerEvent&) {
      if (onClick) onClick(position);
    };
  }
  Choose(EquipPos::Unknown);
}

void EquipSlots::Show(const AvatarData& hero, bool marksBetter) {
  const auto& bag = User().items.items();
  slots_.at(EquipPos::Weapon2)->GetObject().SetActive(IsFunctionOpen(GuideLevelP::weapon2Equip));
  for (const auto& [position, slot] : slots_) {
    const Item* worn = WornAt(hero, position);
    slot->Show(position, worn, worn ? worn->LevelOn(&hero) : 0);
    slot->better.Show(marksBetter && std::ranges::any_of(bag, [&, place = position](const auto& item) {
                        return item->itemType() == ItemType::Equip && PositionOf(*item) == place &&
                               IsBetter(*item, hero) && WhyNotWear(hero, *item).empty();
                      }));
  }
}

void EquipSlots::Choose(EquipPos position) {
  for (const auto& [place, slot] : slots_) slot->chosen.Show(place == position);
}

Item* TouchedPiece(const AvatarData& hero, EquipPos position) {
  if (Item* worn = WornAt(hero, position)) return worn;
  const auto& bag = User().items.items();
  const auto spare = std::ranges::find_if(
      bag, [=](const auto& item) { return item->itemType() == ItemType::Equip && PositionOf(*item) == position; });
  if (spare != bag.end()) return spare->get();
  const bool isSecond = position == EquipPos::Weapon2;
  ScreenManager::Instance().ShowTip((isSecond ? Lang::Smithy::NoSecondWeapon : Lang::Smithy::MoreGear).Get());
  return nullptr;
}

std::string PictureOfWeapon(const ItemData& weapon) {
  return "HeroModelWeapon" + std::string(weapon.iconPath.substr(weapon.iconPath.find('|')));
}

REGISTER_COMPONENT(EquipSlot);
REGISTER_COMPONENT(EquipSlots);
