#include "player/growth.h"

#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/runelevel.h"
#include "player/player_info.h"

RuneDataModel::RuneDataModel()
    : activeOneNodeStr(Arg(RuneArg::kWeaponRuneI)),
      activeTwoNodeStr(Arg(RuneArg::kWeaponRuneII)),
      maxGridCount(Int(Arg(RuneArg::kRuneGridMaxLv))),
      weaponRuneShape(CellFields<int, 2>(Arg(RuneArg::kWeaponRuneShape))),
      runeSmelterShape(CellFields<int, 2>(Arg(RuneArg::kRuneSmeltersShape))),
      runeShape(CellFields<int, 2>(Arg(RuneArg::kRuneShape))),
      unlockWeaponTwoLevel_(Int(Arg(RuneArg::kRuneIINeedLv))) {}

int RuneDataModel::GetGridMaxCount(int weapon, int experience) const {
  int cells = 0;
  for (const RunelevelData& level : GetConfigDic<RunelevelData>()) {
    if ((weapon == 2 ? level.runeExpII : level.runeExpI) > experience) break;
    cells = weapon == 2 ? level.gridMaxII : level.gridMaxI;
  }
  return cells;
}

bool RuneDataModel::HasRuneRedState(int weapon, const PlayerInfo& player) const {
  const AvatarData* hero = player.selectAvatar();
  if (!hero) return false;
  int open = 0;
  for (const std::string_view cell :
       Split(weapon == 2 ? hero->runeGridWeaponTwoStr : hero->runeGridWeaponOneStr, ',')) {
    open += cell == "1";
  }
  return open < GetGridMaxCount(weapon, hero->GetRuneTotalExp());
}

namespace SoulHostels {

HostelData* GetHostelData(std::vector<HostelData>& hostels, int tplId) {
  const auto hostel = std::ranges::find(hostels, tplId, &HostelData::tplId);
  return hostel == hostels.end() ? nullptr : &*hostel;
}

void RaiseLevel(std::vector<HostelData>& hostels, int tplId) {
  if (HostelData* hostel = GetHostelData(hostels, tplId)) {
    ++hostel->level;
  } else {
    hostels.push_back({.tplId = tplId, .level = 1});
  }
}

}  // namespace SoulHostels
