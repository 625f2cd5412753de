#include "ui/framework/hero_model.h"

#include <algorithm>
#include <cmath>

#include "config/tables/heroskin.h"
#include "config/tables/item.h"
#include "engine/app.h"
#include "engine/ui/kit.h"

namespace {
constexpr float kFeet = 0.071f;  // of the picture's height
constexpr Vec2f kHand{36, -126}, kOtherHand{106, -56};
constexpr float kAim = 42;

std::string IconOf(const AvatarData& hero, EquipPos position) {
  const auto worn = std::ranges::find(hero.equipDatas, static_cast<std::uint32_t>(position), &EquipInfoData::curPos);
  const auto row = worn == hero.equipDatas.end() ? nullptr : ConfigUtility::GetItemData(worn->equipId);
  return row ? std::string(AssetName(row->iconPath.substr(row->iconPath.find('|') + 1))) : std::string();
}
}  // namespace

void HeroModel::Show(const AvatarData& hero) {
  GetObject().area = {{0.5f, 0}, {0.5f, 0}, {0.5f, kFeet}, {}, kSize};
  const auto skin = ConfigUtility::GetHeroskinData(hero.skinId);
  const std::string body(AssetName(skin ? skin->skinPath : "Lorne"));
  const std::string glove = IconOf(hero, EquipPos::Glove), weapon = IconOf(hero, EquipPos::Weapon1);
  const auto part = [](const std::string& name) { return name.empty() ? name : "HeroModel|" + name; };

  SetLayer("Body", part(body + "Body"));
  SetLayer("Boots", part(IconOf(hero, EquipPos::Boot)));
  SetLayer("Plate", part(IconOf(hero, EquipPos::Chest)));
  SetLayer("Necklace", part(IconOf(hero, EquipPos::Necklace)));
  const std::string helmet = IconOf(hero, EquipPos::Helmet);
  SetLayer("Head", part(body + (helmet.empty() ? "Head" : "Bare")));  // no hat below a helmet
  SetLayer("Eyes", "HeroModel|blink");
  SetLayer("Helmet", part(helmet));
  SetLayer("OtherHand", part(glove.empty() ? "hand" : glove));
  SetLayer("Weapon", weapon.empty() ? "" : "HeroModelWeapon|" + weapon);
  SetLayer("Hand", part(glove.empty() ? "hand" : glove));
  Object& gun = *Find("Weapon");
  gun.area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.34f, 0.5f}, kHand, {450, 198}};
  gun.angles.z = kAim;
  Find("Hand")->area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, kHand, {96, 96}};
  Find("OtherHand")->area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, kOtherHand, {96, 96}};
}

void HeroModel::OnFrame() {
  constexpr double kEvery = 3.7, kClosed = 0.13;
  if (const Weak<Object> eyes = Find("Eyes")) eyes->SetActive(std::fmod(GetApp().clock.time, kEvery) < kClosed);
}

void HeroModel::SetLayer(std::string_view name, const std::string& sprite) {
  Weak<Object> layer = Find(name);
  const bool isFirst = !layer;
  if (isFirst) layer = &Kit::AddDrawing(GetObject(), name, {}, Area::Fill());
  ImageWidget& image = *layer->Get<ImageWidget>();
  layer->SetActive(!sprite.empty());
  if (sprite.empty() || image.sprite.name == sprite) return;
  image.sprite = GetApp().assets.LoadSprite(sprite);
  if (isFirst || name == "Head") return;  // a head only takes off its hat
  layer->scale = {1.35f, 1.35f, 1};
  image.color.a = 0;
  GetApp().tweens.Play(ScaleTo(*layer, {1, 1, 1}, 0.3f).SetEase(Ease::OutQuint));
  GetApp().tweens.Play(FadeTo(image, 1, 0.15f));
}

REGISTER_COMPONENT(HeroModel);
