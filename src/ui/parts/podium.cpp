#include "ui/parts/podium.h"

#include "config/cells.h"
#include "config/enums/equippos.h"
#include "config/tables/heroskin.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/parts/hero_model.h"

REGISTER_COMPONENT(Podium);

namespace {
constexpr float kBetween = 290, kWidth = 320;
constexpr float kHeight[] = {220, 170, 132};  // of the steps
constexpr int kOrder[] = {2, 3, 1};           // of the places among the declared
constexpr float kFigure = 0.86f;
}  // namespace

void Podium::OnCreate() {
  UiPart::OnCreate();
  for (std::size_t i = 0; i < std::size(places); ++i) {
    const int place = kOrder[i];
    Object& node = places[i].GetObject();
    const float side = place == 1 ? 0 : place == 2 ? -kBetween : kBetween;
    node.area = Area::At({0.5f, 0}, {side, 0}, {kWidth, 0});
    const float height = kHeight[place - 1];
    Object& step =
        Kit::AddDrawing(node, "Step", "Ranks|step" + std::to_string(place), Area::At({0.5f, 0}, {}, {kWidth, height}));
    Object& number = Kit::AddText(step, "Number", std::to_string(place), 72);
    number.area = Area::At({0.5f, 0}, {0, 6}, {kWidth, height - 30});
    number.Get<TextWidget>()->style.bold = true;
    number.Get<TextWidget>()->style.outline = 5;
    Object& figure = node.NewChild("Figure");
    figure.area = {{0.5f, 0}, {0.5f, 0}, {0.5f, 0}, {0, height - 34}, {0, 0}};
    figure.scale = {kFigure, kFigure, 1};
    figure.NewChild("Hero").Add<HeroModel>();
    for (const auto& [name, lift, size] : {std::tuple("name", 500.f, Kit::kText), {"value", 464.f, Kit::kSmallText}}) {
      Object& text = Kit::AddText(node, name, {}, size, size == Kit::kText ? Kit::kBright : Kit::kAccent);
      text.area = {{0.5f, 0}, {0.5f, 0}, {0.5f, 0.5f}, {0, height + lift - 34}, {kBetween - 16, 44}};
      text.Get<TextWidget>()->style.bold = true;
      text.Get<TextWidget>()->style.outline = 4;
      text.Get<TextWidget>()->style.rich = false;  // players wrote it
    }
  }
}

void Podium::Place::Dress(const ActivityRankGetJson& look) {
  if (!GetConfigDic<HeroskinData>().Find(look.skinId)) return;
  AvatarData& dressed = hero.emplace();
  dressed.skinId = look.skinId;
  dressed.avatarSkins = look.dressList;
  EquipInfoData& weapon = dressed.equipDatas.emplace_back();
  weapon.equipId = look.equipTplId;
  weapon.equipStar = look.equipStar;
  weapon.curPos = static_cast<std::uint32_t>(EquipPos::Weapon1);
  servants.clear();
  for (const auto& [id, slot] : look.servant.Members()) {
    BattleServantData& servant = servants.emplace_back();
    servant.tplId = Int(id);
    servant.equipPos = static_cast<int>(slot.Number());
    servant.type = ServantType::Shield;
    servant.starLevel = servant.stageLevel = 1;
  }
}

void Podium::Show(const Places& shown) {
  for (std::size_t i = 0; i < std::size(places); ++i) {
    const std::optional<Place>& place = shown[kOrder[i] - 1];
    Object& node = places[i].GetObject();
    node.Find("Figure")->SetActive(place && place->hero);
    node.Find("name")->Get<TextWidget>()->text = place ? place->name : "";
    node.Find("value")->Get<TextWidget>()->text = place ? place->value : "";
    if (!place || !place->hero) continue;
    HeroModel& hero = *node.Find("Figure/Hero")->Get<HeroModel>();
    hero.Show(*place->hero);
    hero.ShowSeries(place->servants);
  }
}
