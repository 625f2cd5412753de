#include "battle/view/endless_ground.h"

#include <cmath>

#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "battle/view/land.h"
#include "battle/view/scene_point.h"
#include "battle/view/scenery.h"
#include "config/tables/map.h"
#include "engine/app.h"
#include "engine/visual.h"

REGISTER_COMPONENT(EndlessGround);

namespace {
constexpr Vec2f kPiece{18, 12};  // three by three are more than any screen shows
constexpr std::size_t kPiecesPerLandmark = 5;
constexpr int kSoilOrder = -30, kGrowthOrder = -20, kWallOrder = -5;
constexpr float kOutside = 40, kRim = 0.25f;

SpriteField& AddField(Object& parent, std::string_view name, int order, const Color& color) {
  auto& field = parent.NewChild(name).Add<SpriteField>();
  field.order = order;
  field.color = color;
  return field;
}
}  // namespace

void EndlessGround::Follow(const Battle& battle, const Color& sky) {
  battle_ = &battle;
  const auto map = GetConfigDic<MapData>().Find(battle.data.battleId);
  const Land land = LoadLand(GetApp(), map ? LandOf(*map) : std::string(kMeadow));
  const Color light = sky * Color::Parse(land.light).value_or(Color{});
  SpriteField& soil = AddField(GetObject(), "soil", kSoilOrder, light);
  const Vec2f size = kPiece * 3;
  const Sprite ground = GetApp().assets.LoadSprite(land.ground.picture);
  soil.pieces.push_back({ground,
                         {-size.x / 2, -size.y / 2, size.x, size.y},
                         land.ground.isTiled ? Renderer::Fill::Tile : Renderer::Fill::Stretch});
  tile_ = ground.Size();
  soil_ = &soil;
  for (std::size_t i = 0; i < pieces_.size(); ++i) {
    SpriteField& piece = AddField(GetObject(), "growth", kGrowthOrder, light);
    AddGrowth(piece, {0, 0, kPiece.x, kPiece.y}, uint32_t(i + 1), land.ground);
    if (i % kPiecesPerLandmark == 0 && !land.middle.empty()) {  // by which players find their way
      const Sprite circle = GetApp().assets.LoadSprite(land.middle);
      const Vec2f size = circle.Size(), corner = (kPiece - size) * 0.5f;
      piece.pieces.push_back({circle, {corner.x, corner.y, size.x, size.y}});
    }
    pieces_[i] = &piece.GetObject();
  }
  AddWeather(land.weather, GetObject());
  wall_ = &AddField(GetObject(), "wall", kWallOrder, {1, 1, 1, 1});
  OnLateFrame();
}

void EndlessGround::OnLateFrame() {
  if (!battle_) return;
  const auto& heroes = battle_->entities->HeroEntityIds();
  const IEntity* hero = heroes.empty() ? nullptr : battle_->entities->GetEntityByID(heroes.front());
  if (hero) place_ = ToScene(hero->GetPosition());
  const int column = int(std::floor(place_.x / kPiece.x)), row = int(std::floor(place_.y / kPiece.y));
  soil_->GetObject().SetLocalPosition(
      {std::floor(place_.x / tile_.x) * tile_.x, std::floor(place_.y / tile_.y) * tile_.y});
  // Each piece lies on every third place, so that most stay where they are.
  for (int i = 0; i < int(pieces_.size()); ++i) {
    const auto nearest = [](int middle, int own) { return middle + ((own - middle + 1) % 3 + 3) % 3 - 1; };
    pieces_[i]->SetLocalPosition({float(nearest(column, i % 3)) * kPiece.x, float(nearest(row, i / 3)) * kPiece.y});
  }
  const auto* run = SurviveRunOf(*battle_);
  const Box* area = run ? run->spawns().blockArea() : nullptr;
  wall_->GetObject().SetActive(area != nullptr);
  if (area) ShowWall(ToScene(*area));
}

// Outside it is dark, and the border glows.
void EndlessGround::ShowWall(const Rect& area) {
  const Sprite shade = GetApp().assets.LoadSprite("World|shade"), haze = GetApp().assets.LoadSprite("SurviveWall|haze"),
               rim = GetApp().assets.LoadSprite("SurviveWall|rim");
  const Rect all = area.Grown(kOutside);
  wall_->pieces.clear();
  for (const Rect& outside :
       {Rect::Between(all.Min(), {area.x, all.Max().y}), Rect::Between({area.Max().x, all.y}, all.Max()),
        Rect::Between({area.x, all.y}, {area.Max().x, area.y}),
        Rect::Between({area.x, area.Max().y}, {area.Max().x, all.Max().y})}) {
    wall_->pieces.push_back({shade, outside});
  }
  for (const Rect& side : {Rect{area.x, area.y, area.width, 0}, Rect{area.x, area.Max().y, area.width, 0},
                           Rect{area.x, area.y, 0, area.height}, Rect{area.Max().x, area.y, 0, area.height}}) {
    wall_->pieces.push_back({haze, side.Grown(kRim)});
    wall_->pieces.push_back({rim, side.Grown(kRim / 4)});
  }
}
