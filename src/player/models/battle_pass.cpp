#include "player/models/battle_pass.h"

#include <algorithm>

#include "net/messages/session.pb.h"
#include "net/messages/shop.pb.h"

BattlePassInfo::BattlePassInfo(const Messages::EnterPlaceResponse& login) : isOpen(login.isbattlepassopen()) {}

BattlePassInfo::BattlePassInfo(const Messages::BattlePassGetInfoResponse& reply)
    : isOpen(reply.isopen()),
      seasonTplId(static_cast<int>(reply.seasonid())),
      seasonEndTime(reply.seasonendtime()),
      passLv(reply.level()),
      passExp(reply.exp()),
      payPlayer(reply.ispay()),
      payGain(reply.paygain()),
      payDayGain(reply.dailyfreegain()),
      taskRedPoint(reply.tasksign()),
      levelFreeList(reply.levelfreelist().begin(), reply.levelfreelist().end()),
      levelPayList(reply.levelpaylist().begin(), reply.levelpaylist().end()) {}

Ref<const BattlepassseasonData> BattlePassInfo::Season() const {
  return GetConfigDic<BattlepassseasonData>().Find(seasonTplId);
}

std::vector<const BattlepasslevelData*> BattlePassInfo::Levels() const {
  std::vector<const BattlepasslevelData*> levels;
  const auto season = Season();
  if (!season) return levels;
  for (const BattlepasslevelData& row : GetConfigDic<BattlepasslevelData>()) {
    if (row.groupId == season->bpLevelGroup) levels.push_back(&row);
  }
  return levels;
}

const BattlepasslevelData* BattlePassInfo::Level(int level) const {
  const auto levels = Levels();
  const auto found = std::ranges::find(levels, level, &BattlepasslevelData::lv);
  return found == levels.end() ? nullptr : *found;
}

int BattlePassInfo::KeyLevel() const {
  const auto season = Season();
  int key = 0;
  for (const int level : IntList(season ? season->keyLv : std::string_view())) {
    key = level;
    if (level > static_cast<int>(passLv)) break;
  }
  return key;
}

int BattlePassInfo::LevelsLeft() const {
  const auto season = Season();
  return season ? std::max(season->maxLv - static_cast<int>(passLv), 0) : 0;
}

void AddUp(std::vector<ItemCount>& sum, std::string_view itemList) {
  for (const ItemCount& entry : ItemList(itemList)) {
    const auto same = std::ranges::find(sum, entry.item, &ItemCount::item);
    same == sum.end() ? sum.push_back(entry) : void(same->count += entry.count);
  }
}
