#pragma once
#include <array>
#include <string>
#include <vector>

struct HostelData;
struct PlayerInfo;

// The rules of the rune boards of a hero's two weapons.
class RuneDataModel {
 public:
  RuneDataModel();  // reads the settings

  std::string activeOneNodeStr, activeTwoNodeStr;  // the boards' special cells
  int maxGridCount = 0;                            // the highest rune level
  // Width and height.
  std::array<int, 2> weaponRuneShape{}, runeSmelterShape{}, runeShape{};

  // weapon: 1 or 2
  bool IsWeaponTwoUnlock(int guardianLevel) const { return guardianLevel >= unlockWeaponTwoLevel_; }
  bool HasRuneRedState(int weapon, const PlayerInfo& player) const;  // the hero can open another cell

 private:
  int unlockWeaponTwoLevel_ = 0;
};

// The hostels of the souls. A level-up shows at once; the server's next update has the last word.
namespace SoulHostels {
HostelData* GetHostelData(std::vector<HostelData>& hostels, int tplId);
void RaiseLevel(std::vector<HostelData>& hostels, int tplId);
}  // namespace SoulHostels
