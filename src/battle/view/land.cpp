#include "battle/view/land.h"

#include <utility>

#include "base/log.h"
#include "battle/map/room.h"
#include "config/cells.h"
#include "config/tables/map.h"
#include "config/tables/room.h"
#include "config/tables/roomgroup.h"
#include "engine/app.h"

Land LoadLand(App& app, std::string_view path) {
  Land land;
  const auto document = app.assets.Load<TextAsset>(path);
  std::string errors;
  if (!document || !ReadJson(document->content, land, &errors)) errors += " it is no land";
  if (!errors.empty()) Log::Error("{0}: {1}", path, errors);
  return land;
}

namespace {
std::string LandOf(const RoomData& row, int decoration) {
  const CellList<std::string_view> lands(row.perfabDecorationName);
  if (decoration < 0 || decoration >= lands.size()) return std::string(kMeadow);
  return std::string(row.pathDecoration) + std::string(lands[decoration]);
}
}  // namespace

std::string LandOf(const Room& room) {
  const auto row = room.roomTplData();
  return row ? LandOf(*row, room.decoration) : std::string(kMeadow);
}

std::string LandOf(const MapData& map) {
  constexpr int kRandomMap = 0;
  std::string_view rooms = map.exitInInfo;
  const int first =
      map.mapType == kRandomMap ? IntList(map.startRoomGroupID)[0] : CellFields<int, 2>(NextPart(rooms, '|'))[1];
  const auto group = GetConfigDic<RoomgroupData>().Find(first);
  const auto room = GetConfigDic<RoomData>().Find(group ? IntList(group->roomRandom)[0] : 0);
  return room ? LandOf(*room, 0) : std::string(kMeadow);
}
