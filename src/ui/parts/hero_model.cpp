#include "ui/parts/hero_model.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "battle/data/build/build_spells.h"
#include "battle/view/hero_dress.h"
#include "config/enums/herodresstype.h"
#include "config/tables/dressequip.h"
#include "config/tables/dresshero.h"
#include "config/tables/heroskin.h"
#include "config/tables/item.h"
#include "config/tables/mainroguebuffguide.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/equipment.h"
#include "ui/parts/figure.h"

namespace {
constexpr float kFeet = 0.071f;  // of the picture's height
constexpr Vec2f kHand{36, -126}, kOtherHand{106, -56};
constexpr float kAim = 42;
constexpr float kUnit = 400;  // of the battles

std::string IconOf(const AvatarData& hero, EquipPos position) {
  const EquipInfoData* worn = GearAt(hero, position);
  const auto row = worn ? ConfigUtility::GetItemData(worn->equipId) : nullptr;
  return row ? std::string(AssetName(row->iconPath.substr(row->iconPath.find('|') + 1))) : std::string();
}

// The look of a weapon, which can have a dress of its own.
std::string WeaponOf(const AvatarData& hero) {
  const EquipInfoData* weapon = GearAt(hero, EquipPos::Weapon1);
  const auto dress = weapon ? GetConfigDic<DressequipData>().Find(weapon->skinId) : nullptr;
  return dress && !dress->jsonPrefab1.empty() ? std::string(AssetName(dress->jsonPrefab1))
                                              : IconOf(hero, EquipPos::Weapon1);
}

std::string DressOf(const AvatarData& hero, HeroDressType type) {
  for (const std::int32_t id : hero.avatarSkins) {
    const auto row = GetConfigDic<DressheroData>().Find(id);
    if (row && row->type == static_cast<int>(type)) return std::string(AssetName(row->uiPrefab));
  }
  return {};
}
}  // namespace

void HeroModel::Show(const AvatarData& hero) {
  GetObject().area = {{0.5f, 0}, {0.5f, 0}, {0.5f, kFeet}, {}, kSize};
  const auto skin = ConfigUtility::GetHeroskinData(hero.skinId);
  const std::string own(AssetName(skin ? skin->skinPath : "Lorne"));
  const std::string coat = DressOf(hero, HeroDressType::HDT_BODY), crown = DressOf(hero, HeroDressType::HDT_HEAD);
  const bool isCovered = !coat.empty();
  const std::string glove = IconOf(hero, EquipPos::Glove), weapon = WeaponOf(hero);
  const std::string helmet = IsGearSeen(hero, EquipPos::Helmet) ? IconOf(hero, EquipPos::Helmet) : std::string();
  const bool isBare = !helmet.empty() || !crown.empty();  // no hat below a helmet
  const auto part = [](const std::string& name) { return name.empty() ? name : "HeroModel|" + name; };
  const auto dress = [](const std::string& name) { return name.empty() ? name : "HeroModelDress|" + name; };
  const auto gear = [&](EquipPos position) {
    return IsGearSeen(hero, position) ? part(IconOf(hero, position)) : std::string();
  };

  SetLayer("Cloak", dress(DressOf(hero, HeroDressType::HDT_CHOCT)));
  SetLayer("Body", isCovered ? dress(coat + "Body") : part(own + "Body"));
  SetLayer("Boots", gear(EquipPos::Boot));
  SetLayer("Plate", gear(EquipPos::Chest));
  SetLayer("Necklace", gear(EquipPos::Necklace));
  SetLayer("Head", isCovered && !isBare ? dress(coat + "Head") : part(own + (isBare ? "Bare" : "Head")));
  SetLayer("Eyes", "HeroModel|blink");
  SetLayer("Helmet", part(helmet));
  SetLayer("Crown", dress(crown));
  SetLayer("OtherHand", part(glove.empty() ? "hand" : glove));
  SetLayer("Weapon", weapon.empty() ? "" : "HeroModelWeapon|" + weapon);
  SetLayer("Hand", part(glove.empty() ? "hand" : glove));
  SetLayer("Run", showsRunEffect ? dress(DressOf(hero, HeroDressType::HDT_RUN_EFFECT)) : "");
  Object& gun = *Find("Weapon");
  gun.area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.34f, 0.5f}, kHand, {450, 198}};
  gun.angles.z = kAim;
  Find("Hand")->area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, kHand, {96, 96}};
  Find("OtherHand")->area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, kOtherHand, {96, 96}};
}

// The servants of the first weapon come first.
void HeroModel::ShowSeries(std::span<const BattleServantData> servants) {
  Ref<const MainroguebuffguideData> shown;
  for (const EquipPos weapon : {EquipPos::Weapon1, EquipPos::Weapon2}) {
    std::vector<BattleServantData> worn;
    std::ranges::copy_if(servants, std::back_inserter(worn), [weapon](const BattleServantData& servant) {
      return servant.equipPos == static_cast<int>(weapon);
    });
    const auto spells = BuildRules::GetServantSeriesSpells(worn);
    if (spells.empty() || shown) continue;
    shown = GetConfigDic<MainroguebuffguideData>().Find(spells.front().series);
  }
  SetEffect("Behind", shown ? shown->behindBodyEffectUI : "", true);
  SetEffect("Front", shown ? shown->frontBodyEffectUI : "", false);
}

void HeroModel::OnFrame() {
  constexpr double kEvery = 3.7, kClosed = 0.13;
  if (const Weak<Object> eyes = Find("Eyes")) eyes->SetActive(std::fmod(GetApp().clock.time, kEvery) < kClosed);
}

void HeroModel::SetEffect(std::string_view name, std::string_view asset, bool isBehind) {
  std::string& shown = effects_[std::string(name)];
  if (std::exchange(shown, asset) == asset) return;
  if (const Weak<Object> old = Find(name)) old->Destroy();
  if (asset.empty()) return;
  Object& effect = GetObject().NewChild(name);
  effect.area = {{0.5f, kFeet}, {0.5f, kFeet}, {0.5f, 0.5f}, {}, {}};
  if (isBehind) effect.SetAsFirstSibling();
  Figure::Add(effect, asset, kUnit);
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
