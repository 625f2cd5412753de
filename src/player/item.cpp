#include "player/item.h"

#include <algorithm>

#include "net/messages/records.pb.h"
#include "player/player_info.h"

Item::Item(int tplId, std::uint64_t num, const ItemPreview& preview)
    : tplConfig(ConfigUtility::GetItemData(tplId)),
      star(preview.star),
      isLock(preview.isLock),
      equipSkillIds(preview.skillIds),
      num_(num),
      level_(preview.level) {
  if (!tplConfig) return;
  if (itemType() == ItemType::Equip) tier = preview.tier;
  if (itemType() == ItemType::SkillBook) skillBookData.emplace();
  if (itemType() == ItemType::Beacon) beaconTplConfig = ConfigUtility::GetRandombeaconmainData(tplId);
}

Item::Item(const Messages::Item& record)
    : tplConfig(ConfigUtility::GetItemData(record.tplid())), dataId(record.id()), num_(record.count()) {}

Item::Item(const Messages::EquipItem& record)
    : tplConfig(ConfigUtility::GetItemData(record.tplid())), dataId(record.id()) {
  Read(record);
}

Item::Item(const Messages::SkillBook& record)
    : tplConfig(ConfigUtility::GetItemData(static_cast<int>(record.tplid()))), dataId(record.id()) {
  skillBookData = SkillBookData{.stage = static_cast<std::int32_t>(record.grade()),
                                .level = record.level(),
                                .exEffectIds = {record.extraeffect().begin(), record.extraeffect().end()},
                                .isLock = record.islock(),
                                .curExp = record.exp(),
                                .weaponDataId = record.equipid()};
}

Item::Item(const Messages::Beacon& record)
    : tplConfig(ConfigUtility::GetItemData(record.tplid())),
      beaconTplConfig(ConfigUtility::GetRandombeaconmainData(record.tplid())),
      dataId(record.id()) {
  Read(record);
}

Item::Item(const Messages::Rune& record) : tplConfig(ConfigUtility::GetItemData(record.tplid())), dataId(record.id()) {}

bool Item::IsKnown() const { return tplConfig && (itemType() != ItemType::Beacon || beaconTplConfig); }

std::uint32_t Item::LevelOn(const AvatarData* hero) const {
  if (!hero || itemType() != ItemType::Equip) return level_;
  const auto slot = hero->equipPosLevels.find(tplConfig->equipPosType);
  return slot == hero->equipPosLevels.end() ? level_ : std::max(level_, slot->second.level);
}

void Item::Read(const Messages::EquipItem& record) {
  level_ = record.level();
  star = record.starlevel();
  tier = record.quality();
  refineTimes = static_cast<std::int32_t>(record.shufflecount());
  isLock = record.islock();
  equipSkillIds.assign(record.skillids().begin(), record.skillids().end());
  weaponSkillBookIds.assign(record.skillbookidlist().begin(), record.skillbookidlist().end());
}

void Item::Read(const Messages::Beacon& record) {
  baseFixTplIds.assign(record.baseattr().begin(), record.baseattr().end());
  randomFixTplIds.assign(record.randomattr().begin(), record.randomattr().end());
  shuffleCount = record.shufflecount();
  isLock = record.islock();
}
