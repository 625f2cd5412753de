#pragma once
#include <vector>

#include "engine/component.h"
#include "engine/draw/renderer.h"

class Map;
class Object;

// The rooms of a battle as objects below `parent`, each in the look of its land, and what lies around them. They are
// seen from above and a little from the front: walls show the side that faces the player, and hide what stands close
// behind them.
//
// Each room is a child "Room1", "Room2"... Props are its children "prop0", "prop1"..., the gates of its doors are named
// after the doors. A room that names a template (`look`) is shown by that.
void BuildRoomLooks(const Map& map, const Color& light, Object& parent);

// What flies off a prop when it breaks.
class PropPieces final : public Component {
 public:
  std::vector<Sprite> pieces;
};
