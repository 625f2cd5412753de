#include "battle/view/aim_range.h"

#include "core/resource_manager.h"
#include "engine/visual.h"

void AimRange::Show(const Aim& aim, Vec2f feet) {
  using enum Aim::Shape;
  if (std::exchange(shape_, aim.shape) != aim.shape) Hide();
  if (aim.isLimited) Part(reach_, "Common/Effect/AimReach", feet).scale = {2 * aim.reach, 2 * aim.reach, 1};
  if (aim.shape == kCircle) {
    const Vec2f place = feet + aim.direction * (aim.reach * aim.strength);
    Part(area_, "Common/Effect/AimCircle", place).scale = {aim.length, aim.length, 1};
    return;
  }
  Object& area = Part(area_, aim.shape == kLane ? "Common/Effect/AimLane" : "Common/Effect/AimSector", feet);
  area.SetAngle(aim.direction.Angle());
  area.scale = {aim.length, aim.shape == kLane ? aim.width : aim.length, 1};
  const Weak<SpriteRenderer> sector = aim.shape == kSector ? area.Get<SpriteRenderer>() : Weak<SpriteRenderer>();
  if (sector) ShowSector(*sector, aim.width);
}

void ShowSector(SpriteRenderer& square, float angle) {
  Material& look = square.OwnMaterial();
  look.SetShader(Shader::SectorWarning);
  look.Set("_MinAngle", 90 - angle / 2);
  look.Set("_MaxAngle", 90 + angle / 2);
  look.Set("_MaxDistance", 0.5f);
  look.Set("_StartAlpha", 0.15f);
  look.Set("_EndAlpha", 0.55f);
  look.Set("_Color", square.color);
}

Object& AimRange::Part(Weak<Object>& part, std::string_view path, Vec2f place) {
  if (!part) part = &scene_.New(path, place);
  part->SetLocalPosition(place);
  return *part;
}

void AimRange::Hide() {
  for (Weak<Object>* part : {&reach_, &area_}) {
    if (*part) ResourceManager::Instance().DisposeObj(**part);
    *part = {};
  }
}
