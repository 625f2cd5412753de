#include "ui/shop/lottery_stage.h"

#include <algorithm>
#include <cmath>

#include "config/tables/gacha.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/text_reference.h"
#include "core/common/screens/servanttipview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/props_item.h"
#include "ui/rewards/reward_light.h"

namespace {
constexpr int kServant = 1, kItem = 2;  // what a name tells of
constexpr float kLight = 0.8f;

// At the level that the player's gear has on average.
void ShowGearTip(int id) {
  const AvatarData* hero = User().playerInfo.selectAvatar();
  constexpr std::uint32_t kSlots = 8;
  std::uint32_t levels = 0;
  for (const auto& [position, slot] : hero->equipPosLevels) levels += slot.level;
  Item item(id, 1, {.level = levels / kSlots});
  ShowItemTip(item);
}

void ShowServantTip(int id) {
  ServantData servant;
  servant.tplId = id;
  servant.level = 1;
  OpenScreen(Screens::ServantTipView{.servant = &servant});
}
}  // namespace

void LotteryStage::OnCreate() {
  Object& object = GetObject();
  sky_ = &Kit::AddImage(object, "Sky");
  sky_->area = Area::Fill();
  Kit::AddDrawing(object, "Floor", "Lottery|floor", Area::At({0.5f, 0.5f}, {0, -300}, {1180, 290}));
  swirl_ = &Kit::AddDrawing(object, "Swirl", "Lottery|swirl", Area::At({0.5f, 0.5f}, {0, 30}, {640, 640}));
  Kit::AddDrawing(object, "Gate", "Lottery|gate", Area::At({0.5f, 0.5f}, {0, 30}, {780, 780}));
  Kit::AddDrawing(object, "Foot", "Lottery|foot", Area::At({0.5f, 0.5f}, {0, -312}, {554, 102}));
  figures_ = &object.NewChild("Figures");
  names_ = &object.NewChild("Names");
}

void LotteryStage::OnFrame() {
  constexpr float kTurning = -16, kPace = 1.7f, kWay = 9;
  const float time = static_cast<float>(GetApp().clock.time);
  swirl_->angles.z = time * kTurning;
  float phase = 0;
  for (Object* figure : figures_->Children()) {  // they hover, each in its own time
    if (const Weak<Object> body = figure->Child(figure->ChildCount() - 1)) {
      body->area.position.y = std::sin(time * kPace + phase) * kWay;
    }
    phase += 2;
  }
}

void LotteryStage::Show(const GachaData& pool) {
  sky_->Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(pool.basicPicPath);
  figures_->DestroyChildren();
  names_->DestroyChildren();
  ShowPictures(pool);
  ShowGear(pool);
  ShowTemplates(pool);
  ShowNames(pool);
}

void LotteryStage::Flare() {
  ImageWidget& light = *swirl_->Get<ImageWidget>();
  GetApp().tweens.KillAllOf(*swirl_);
  swirl_->scale = {1.25f, 1.25f, 1};
  light.color.a = 1;
  GetApp().tweens.Play(ScaleTo(*swirl_, {1, 1, 1}, 0.6f));
  GetApp().tweens.Play(FadeTo(light, kLight, 0.6f));
}

Object& LotteryStage::Add(std::string_view cell, const Color& light) {
  const PicturePlace place = ReadPicturePlace(cell);
  Object& object = figures_->NewChild("Figure");
  object.area.position = {static_cast<float>(place.position[0]), static_cast<float>(place.position[1])};
  Kit::AddDrawing(object, "Light", "Ui|glow", Area::At({0.5f, 0.5f}, {}, {520, 520}), light);
  Object& body = object.NewChild("Body");
  const auto size = static_cast<float>(place.scale[0]);
  body.scale = {size, static_cast<float>(place.scale[1]), 1};
  PopIn(object, 0.06f * static_cast<float>(figures_->ChildCount()));
  return body;
}

void LotteryStage::ShowPictures(const GachaData& pool) {
  const TextList places(pool.showPicPath);
  int i = 0;
  for (const std::string_view sprite : TextList(pool.showPicAtlasPath)) {
    Kit::AddSprite(Add(places[i++], Color().WithAlpha(0)), "Picture", sprite);
  }
}

// In the light of its quality.
void LotteryStage::ShowGear(const GachaData& pool) {
  const TextList places(pool.showEquipPicPath), lights(pool.showEquipNodePath);
  int i = 0;
  for (const std::string_view sprite : TextList(pool.showEquipPicAtlasPath)) {
    const int quality = Int(lights[i]);
    Kit::AddSprite(Add(places[i++], UiConfig::QualityColor(quality).WithAlpha(quality ? 0.75f : 0)), "Picture", sprite);
  }
}

void LotteryStage::ShowTemplates(const GachaData& pool) {
  const TextList places(pool.showAnimePathArg), lights(pool.showEquipNodePath);
  int i = 0;
  for (const std::string_view path : TextList(pool.showAnimePath)) {
    const int quality = Int(lights[i]);
    Object& body = Add(places[i++], UiConfig::QualityColor(quality).WithAlpha(quality ? 0.75f : 0));
    GetApp().scenes.Instantiate(path, &body);
  }
}

void LotteryStage::ShowNames(const GachaData& pool) {
  int best = 1;
  for (const std::string_view entry : TextList(pool.upInfoButton)) {
    const CellList<std::string_view> parts(entry);
    const auto [kind, id] = CellFields<int, 2>(parts[1]);
    const auto place = CellFields<double, 3>(parts[2]);
    if (kind != kServant && kind != kItem) continue;
    const auto servant = kind == kServant ? ConfigUtility::GetHeroicsoulData(id) : nullptr;
    const auto item = kind == kItem ? ConfigUtility::GetItemData(id) : nullptr;
    const int rarity = servant ? servant->rarity : item->quality;
    best = std::max(best, rarity);

    Object& plate = Kit::AddImage(*names_, "Name" + std::to_string(id), "pill");
    plate.area.position = {static_cast<float>(place[0]), static_cast<float>(place[1])};
    plate.area.size = {270, 60};
    Object& text =
        Kit::AddText(plate, "Text", Utility::GetLangValueByLine(servant ? servant->name : item->nameTextPath),
                     Kit::kSmallText, UiConfig::QualityColor(rarity));
    text.area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {-14, 0}, {-44, -8}};
    text.Get<TextWidget>()->style.bold = true;
    Kit::AddDrawing(plate, "More", "Ui|search", Area::At({1, 0.5f}, {14, 0}, {44, 44}));
    plate.Add<ButtonWidget>().onClick = [kind = kind, id = id](const PointerEvent&) {
      kind == kServant ? ShowServantTip(id) : ShowGearTip(id);
    };
  }
  swirl_->Get<ImageWidget>()->color = UiConfig::QualityColor(best).WithAlpha(kLight);
}

REGISTER_COMPONENT(LotteryStage);
