// How an update from the server changes the player's state. A field that means "no change" is 0 for some, below 0 for
// others; see each. An update that leaves a field out sends 0.

#include <algorithm>

#include "base/log.h"
#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "base/messages/guildviewmsg.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/messages/trialviewmsg.h"
#include "net/messages/records.pb.h"
#include "player/changes.h"
#include "player/hero_build.h"
#include "player/player_models.h"
#include "player/rules/abilities.h"
#include "player/rules/rewards.h"
#include "player/user_info_manager.h"

namespace {
template <class Value, class Change>
void SetIfAboveZero(Value& value, Change change) {
  if (change > 0) value = static_cast<Value>(change);
}

template <class Record, class Id>
void RemoveFirst(std::vector<Record>& list, Id tplId) {
  const auto found = std::ranges::find(list, tplId, &Record::tplId);
  if (found != list.end()) list.erase(found);
}

}  // namespace

void UserInfoManager::SynchronizationServerData(const Messages::PlayerAttrUpdate& update) {
  const PlayerState::ChangedAtEnd change;  // screens that open in the middle of it are shown all of it then
  const bool hasKeysBack = update.isdailyrefresh() && RefreshDay();
  models->trials.Update(update);
  if (update.dailytrialaddbuycount_size() > 0) {
    playerInfo.mainTrialBuyCount.clear();
    for (const auto& record : update.dailytrialaddbuycount()) {
      playerInfo.mainTrialBuyCount.push_back(
          {static_cast<std::int32_t>(record.subtype()), static_cast<std::int32_t>(record.addcount())});
    }
  }
  SetIfAboveZero(playerInfo.level, update.level());
  if (update.viplevel() > 0) playerInfo.vipLevel = static_cast<std::uint32_t>(update.viplevel());
  vipDailySign = !update.vipdailyflag();
  vipWeekSign = !update.vipweeklyflag();

  UpdateBag(update);
  UpdateHero(update);
  if (!update.tips().empty()) SetRedTips(update.tips());
  UpdateGuardian(update);
  for (const auto& record : update.addservantlist()) playerInfo.ownServantList.emplace_back(record);
  UpdateRecoverItems(update);
  models->heroRecord.Update(update);
  models->activities.Update(update);
  if (update.roguerecordgrade() != -1) bestRun.grade = update.roguerecordgrade();
  if (update.roguerecordstage() != -1) bestRun.stage = update.roguerecordstage();
  for (const auto& record : update.beaconcountlist()) {
    const auto team = std::ranges::find(beaconTeamCountInfos, record.quality(), &BeaconTeamCount::quality);
    if (team == beaconTeamCountInfos.end()) {
      beaconTeamCountInfos.push_back({record.quality(), record.count()});
    } else {
      team->count = record.count();
    }
  }
  models->wildBoss.Update(update);
  UpdateAbilities(update);
  UpdateHeads(update);
  UpdateDresses(update);
  for (AvatarData& hero : playerInfo.ownHeroList) HeroBuild::UpdateAvatarBookSkillData(hero, items, playerInfo);

  if (update.noticeshowtime() >= 0) showBoardTimeStamp = static_cast<std::uint64_t>(update.noticeshowtime());
  models->monthCards.UpdateDatas(update.dayscardlist());
  if (update.chatbanendtime() >= 0) {
    chatBanStartTime = static_cast<std::uint64_t>(update.chatbanstarttime());
    chatBanEndTime = static_cast<std::uint64_t>(update.chatbanendtime());
  }
  totalRecharge = update.totalrecharge();
  openIdRecharge = update.openidrecharge();
  if (update.guildid() >= 0) {
    models->guild.SetGuild(static_cast<std::uint64_t>(update.guildid()));
    Tell(GuildViewMsg::GuildInfoChange());
  }
  SetScheduleTips(update.schedulelist());
  if (!scheduleTipsInfos.empty()) Tell(LobbyViewMsg::ScheduleTipsChange());
  models->entryPopups.SetTimeGiftActivity(models->activities);
  if (update.isupdatefightvalue() >= 0) ShowAttackScoreUpdate();
  UpdateRunes(update);

  // Screens show the new day from all that stands above.
  if (update.isdailyrefresh()) Tell(GlobalMsg::DailyRefresh());
  if (hasKeysBack) Tell(TrialViewMsg::RefreshKeyFreeTimes());
}

template <class Records>
void UserInfoManager::SetScheduleTips(const Records& records) {
  scheduleTipsInfos.clear();
  for (const Messages::ScheduleTips& record : records) {
    using enum ScheduleTipsInfo::Status;
    scheduleTipsInfos.push_back({record.tplid(), record.isshow() ? Ing : Finish});
  }
}
template void UserInfoManager::SetScheduleTips(const google::protobuf::RepeatedPtrField<Messages::ScheduleTips>&);

bool UserInfoManager::RefreshDay() {
  playerInfo.trialSimNum = 0;
  playerInfo.lotteryNum = 0;
  playerInfo.getPowerTimes = powerBuyCount = 0;
  beaconTeamCountInfos.clear();
  models->buildings.RefreshDay();
  return models->trials.RefreshDay(playerInfo.vipLevel);
}

void UserInfoManager::UpdateBag(const Messages::PlayerAttrUpdate& update) {
  for (const Messages::Item& record : update.itemlist()) {
    const std::uint64_t before = record.tplid() == kGuardianExpId ? items.GetItemNum(kGuardianExpId) : 0;
    items.UpdateItem(record);
    if (record.tplid() == kGuardianExpId && record.count() >= before) {
      Tell(LobbyViewMsg::GuardianExpGained{.before = before});
    }
  }
  for (const Messages::EquipItem& record : update.equipitemlist()) {
    items.UpdateEquipItem(record);
    if (const Item* piece = items.GetItemByDataId(record.id())) HeroBuild::RenewPiece(playerInfo, *piece);
  }
  for (const std::uint64_t id : update.removeequipitemidlist()) items.RemoveItem(id);
  for (const Messages::SkillBook& record : update.addskillbooklist()) items.AddSkillBookItem(record);
  for (const Messages::Beacon& record : update.updatebeaconlist()) items.UpdateBeaconItem(record);
  for (const std::uint64_t id : update.delbeaconlist()) items.RemoveItem(id);
  for (const Messages::Beacon& record : update.addbeaconlist()) items.AddBeaconItem(record);
}

void UserInfoManager::UpdateHero(const Messages::PlayerAttrUpdate& update) {
  for (const Messages::Hero& record : update.addherolist()) {
    playerInfo.ownHeroList.push_back(HeroBuild::FromHero(record, items));
  }
  for (const auto& record : update.updateherolist()) {
    const auto hero = std::ranges::find(playerInfo.ownHeroList, record.tplid(), &AvatarData::tplId);
    if (hero == playerInfo.ownHeroList.end()) continue;
    SetIfAboveZero(hero->level, record.level());
    SetIfAboveZero(hero->exp, record.exp());
    SetIfAboveZero(hero->skinId, record.skinid());
    if (record.skinids_size() > 0) hero->skinIds.assign(record.skinids().begin(), record.skinids().end());
    for (const Messages::EquipPos& slot : record.equipposlist()) {
      hero->equipPosLevels[static_cast<std::int32_t>(slot.pos())] = {slot.grade(), slot.level()};
    }

    hero->equipDatas.clear();
    for (const Messages::Equip& equip : record.equips()) {
      const auto slot = hero->equipPosLevels.find(static_cast<std::int32_t>(equip.pos()));
      const std::uint32_t slotLevel = slot == hero->equipPosLevels.end() ? 0 : slot->second.level;
      if (equip.id()) hero->equipDatas.push_back(HeroBuild::FromEquip(equip, items, slotLevel));
    }
    SetIfAboveZero(hero->weaponTalentTotalLv, record.weapontalentlevel());
    for (WeaponTalentInfo& talent : hero->weaponTalentInfos)
      SetIfAboveZero(talent.talentLv, record.weapontalentlevel());
    SetIfAboveZero(hero->weaponTalentTotalExp, record.weapontalentexp());

    if (record.equipposmaxlist_size() > 0) hero->equipMaxGradeDatas.clear();
    for (const Messages::EquipPosMax& slot : record.equipposmaxlist()) {
      auto& slots = hero->equipMaxGradeDatas;
      const auto held = std::ranges::find(slots, slot.pos(), &AvatarData::EquipMaxGradeData::pos);
      if (held == slots.end()) slots.push_back({.pos = slot.pos(), .grade = slot.grade()});
    }
    if (!record.runegridweapon1().empty()) hero->runeGridWeaponOneStr = record.runegridweapon1();
    if (!record.runegridweapon2().empty()) hero->runeGridWeaponTwoStr = record.runegridweapon2();
  }
}

void UserInfoManager::UpdateGuardian(const Messages::PlayerAttrUpdate& update) {
  if (update.guardianlevel() >= 0) {
    const int oldLevel = guardianData.guardianLevel;
    guardianData.guardianLevel = update.guardianlevel();
    if (!rise_) rise_ = {.before = oldLevel};
    if (update.hasguardianlevelreward() && update.has_guardianlevelupreward()) {
      std::ranges::move(GetAllTypeItems(update.guardianlevelupreward()).items, std::back_inserter(rise_->won));
    }
    Tell(LobbyViewMsg::PlayerLevelUp());
  }
  if (update.guardiangrade() >= 0) guardianData.guardianGrade = update.guardiangrade();
  if (update.guardianleveltasklist_size() > 0) guardianData.UpdateProgress(update.guardianleveltasklist());
}

void UserInfoManager::UpdateRecoverItems(const Messages::PlayerAttrUpdate& update) {
  for (const Messages::RecoverItem& record : update.recoveritemlist()) {
    if (Item* item = items.GetItemByTplId(record.tplid())) {
      item->UpdateItem(record.count());
    } else {
      Log::Info("recoverItem{0} in ItemManager is null", record.tplid());
    }
    if (record.tplid() == kPowerId) playerInfo.powerTime = record.curtime();
  }
}

void UserInfoManager::UpdateAbilities(const Messages::PlayerAttrUpdate& update) {
  const std::int64_t before = OwnAbility();
  for (const auto& record : update.abilitylist()) {
    const auto ability = std::ranges::find(abilityInfos, static_cast<int>(record.tplid()), &AbilityInfo::tplId);
    if (ability != abilityInfos.end()) ability->score = record.value();
  }
  if (const std::int64_t now = OwnAbility(); now != before) {
    Tell(GlobalMsg::AbilityScoreChange{.hasRisen = now > before});
  }
}

void UserInfoManager::UpdateHeads(const Messages::PlayerAttrUpdate& update) {
  const auto change = [](std::vector<HeadFrameData>& owned, std::int32_t& worn, const auto& added, const auto& removed,
                         std::int32_t wears) {
    for (const Messages::headPic& record : added) owned.emplace_back(record, true);
    for (const std::int32_t id : removed) RemoveFirst(owned, id);
    const bool wearsAnother = wears >= 1 && wears != worn;
    if (wearsAnother) worn = wears;
    if (wearsAnother || !added.empty() || !removed.empty()) Tell(LobbyViewMsg::UpdateHeadIcon());
  };
  change(playerInfo.headPicList, playerInfo.headPic, update.addpiclist(), update.delpicidlist(), update.wearpic());
  change(playerInfo.framePicList, playerInfo.framePic, update.addheadframelist(), update.delheadframeidlist(),
         update.wearheadframe());
}

void UserInfoManager::UpdateDresses(const Messages::PlayerAttrUpdate& update) {
  for (const Messages::headPic& record : update.adddresslist()) {
    const Ref<const ItemData> item = ConfigUtility::GetItemData(record.tplid());
    if (!item) continue;
    HeroDressData dress(record);
    dress.isWeapon = item->subType == 1;
    const auto held = std::ranges::find(playerInfo.dressDatas, dress.tplId, &HeroDressData::tplId);
    if (held != playerInfo.dressDatas.end()) {
      *held = dress;
    } else {
      dress.isNew = true;
      playerInfo.dressDatas.push_back(dress);
    }
  }
  if (update.adddresslist_size() > 0) Tell(LobbyViewMsg::UpdateHeroDress());
  for (const std::int32_t id : update.deldresslist()) RemoveFirst(playerInfo.dressDatas, id);
}

void UserInfoManager::UpdateRunes(const Messages::PlayerAttrUpdate& update) {
  std::vector<WeaponRuneData>& runes = playerInfo.ownWeaponRuneList;
  const auto remove = [&runes](std::uint64_t id) {
    std::erase_if(runes, [id](const WeaponRuneData& rune) { return rune.dataId == id; });
  };
  for (const auto* list : {&update.addrunelist(), &update.updaterunelist()}) {
    for (const Messages::Rune& record : *list) {
      remove(record.id());
      runes.emplace_back(record);
    }
  }
  for (const std::uint64_t id : update.delrunelist()) remove(id);
}
