#include "player/player_info.h"

#include "config/tables/heroicsoulgrade.h"
#include "core/common/time_manager.h"
#include "net/messages/records.pb.h"

namespace {
DateTime EndTime(std::uint32_t seconds) { return seconds ? TimeManager::Instance().GetTime(seconds) : kNoEnd; }
}  // namespace

ServantData::ServantData(const Messages::Servant& record)
    : isOwn(true),
      tplId(static_cast<std::int32_t>(record.tplid())),
      level(record.level()),
      grade(record.grade()),
      starLevel(static_cast<std::int32_t>(record.starlevel())) {
  for (const Messages::ServantUseInfo& use : record.useinfolist()) {
    servantWearDatas.push_back({.heroId = static_cast<std::int32_t>(use.heroid()),
                                .equipPos = static_cast<EquipPos>(use.equippos()),
                                .type = static_cast<ServantType>(use.usetype()),
                                .index = use.index()});
  }
}

int ServantData::skillLevel() const { return ConfigUtility::GetHeroicsoulgradeData(int(grade))->passiveSkill; }
int ServantData::shapeLevel() const { return ConfigUtility::GetHeroicsoulgradeData(int(grade))->transformSkill; }
int ServantData::exSpellLevel() const { return ConfigUtility::GetHeroicsoulgradeData(int(grade))->exSkill; }
bool ServantData::exSpellUnlock() const { return ConfigUtility::GetHeroicsoulgradeData(int(grade))->exSpellUnlock > 0; }
bool ServantData::entrySpellUnlock() const {
  return ConfigUtility::GetHeroicsoulgradeData(int(grade))->lvSpellUnlock > 0;
}

WeaponPartsData::WeaponPartsData(const Messages::WeaponParts& record)
    : tplId(record.tplid()),
      starLevel(record.starlevel()),
      isWear(record.iswear()),
      heroTplId(static_cast<std::int32_t>(record.heroid())),
      equipPos(static_cast<EquipPos>(record.equippos())),
      partsPos(record.index()) {}

WeaponRuneData::WeaponRuneData(const Messages::Rune& record) : tplId(record.tplid()), dataId(record.id()) {
  if (!record.has_useinfo()) return;
  const Messages::RuneUseInfo& use = record.useinfo();
  heroId = static_cast<std::int32_t>(use.heroid());
  weaponPos = static_cast<std::int32_t>(use.weapontype());
  xPos = static_cast<std::int32_t>(use.posx());
  yPos = static_cast<std::int32_t>(use.posy());
}

Messages::Rune WeaponRuneData::GetServantRune() const {
  Messages::Rune record;
  record.set_id(dataId);
  record.set_tplid(tplId);
  Messages::RuneUseInfo& use = *record.mutable_useinfo();
  use.set_heroid(static_cast<std::uint32_t>(heroId));
  use.set_weapontype(static_cast<std::uint32_t>(weaponPos));
  use.set_posx(static_cast<std::uint32_t>(xPos));
  use.set_posy(static_cast<std::uint32_t>(yPos));
  return record;
}

HeadFrameData::HeadFrameData(const Messages::headPic& record, bool isNew)
    : tplId(record.tplid()), isWear(record.iswear()), endTime(EndTime(record.endtime())), isNew(isNew) {}

HeroDressData::HeroDressData(const Messages::headPic& record)
    : tplId(record.tplid()), isDressed(record.iswear()), endTime(EndTime(record.endtime())) {}
