#include "ui/parts/placed_picture.h"

#include "config/cells.h"
#include "engine/app.h"

void PlacedPicture::Set(std::string_view sprite, std::string_view place) {
  const PicturePlace moved = ReadPicturePlace(place);
  Object& object = GetObject();
  if (!home_) home_ = object.area.position;
  object.area.position = *home_ + Vec2f{static_cast<float>(moved.position[0]), static_cast<float>(moved.position[1])};
  object.scale = {static_cast<float>(moved.scale[0]), static_cast<float>(moved.scale[1]), 1};
  Picture::Set(object.GetApp().assets.LoadSprite(sprite));
}
