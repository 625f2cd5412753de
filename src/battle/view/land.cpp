#include "battle/view/land.h"

#include <utility>

#include "base/log.h"
#include "battle/map/room.h"
#include "config/cells.h"
#include "config/tables/room.h"
#include "engine/app.h"

Land LoadLand(App& app, std::string_view path) {
  Land land;
  const auto document = app.assets.Load<TextAsset>(path);
  std::string errors;
  if (!document || !ReadJson(document->content, land, &errors)) errors += " it is no land";
  if (!errors.empty()) Log::Error("{0}: {1}", path, errors);
  return land;
}

std::string LandOf(const Room& room, int mapId) {
  constexpr int kFrozenMap = 1005;
  constexpr std::string_view kOwn[] = {"Cellar", "Hall"};
  const auto row = room.roomTplData();
  if (row && room.decoration >= 0) {
    return std::string(row->pathDecoration) +
           std::string(CellList<std::string_view>(row->perfabDecorationName)[room.decoration]);
  }
  for (const std::string_view name : kOwn) {
    if (row && row->prefabRoomName == name) return "Common/Lands/" + std::string(name);
  }
  return std::string(mapId == kFrozenMap ? "Common/Lands/Ice" : kMeadow);
}
