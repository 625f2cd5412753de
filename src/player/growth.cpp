#include "player/growth.h"

#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/rules/runes.h"
#include "player/player_info.h"

RuneDataModel::RuneDataModel()
    : activeOneNodeStr(Arg(RuneArg::kWeaponRuneI)),
      activeTwoNodeStr(Arg(RuneArg::kWeaponRuneII)),
      maxGridCount(Int(Arg(RuneArg::kRuneGridMaxLv))),
      weaponRuneShape(RuneBoardSize()),
      runeSmelterShape(CellFields<int, 2>(Arg(RuneArg::kRuneSmeltersShape))),
      runeShape(CellFields<int, 2>(Arg(RuneArg::kRuneShape))),
      unlockWeaponTwoLevel_(Int(Arg(RuneArg::kRuneIINeedLv))) {}

bool RuneDataModel::HasRuneRedState(int weapon, const PlayerInfo& player) const {
  const AvatarData* hero = player.selectAvatar();
  if (!hero) return false;
  const RuneBoard board(weaponRuneShape, weapon == 2 ? hero->runeGridWeaponTwoStr : hero->runeGridWeaponOneStr);
  return board.OpenCells() < OpenRuneCells(weapon, hero->GetRuneTotalExp());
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
