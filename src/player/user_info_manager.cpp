#include "player/user_info_manager.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/guardianlevel.h"
#include "core/common/time_manager.h"
#include "net/messages/session.pb.h"
#include "player/changes.h"
#include "player/hero_build.h"
#include "player/player_models.h"
#include "player/rules/fight_value.h"

namespace {
template <class T, class Records>
void Fill(std::vector<T>& list, const Records& records) {
  list.clear();
  for (const auto& record : records) list.emplace_back(record);
}
}  // namespace

UserInfoManager::UserInfoManager(std::string folder, Preferences& preferences)
    : models(std::make_unique<PlayerModels>(preferences, playerInfo)), files_(std::move(folder)) {}

UserInfoManager::~UserInfoManager() = default;

UserInfo ToUserInfo(const Messages::UserInfo& record) {
  return {.id = record.id(),
          .name = record.name(),
          .headPic = record.pic(),
          .framePic = record.headframe(),
          .offlineTime = record.offlinetime(),
          .guardianLevel = record.guardianlevel(),
          .isGM = record.isgm()};
}

UserInfo UserInfoManager::OwnUserInfo() const {
  return {.id = playerInfo.id,
          .name = playerInfo.name,
          .headPic = playerInfo.headPic,
          .framePic = playerInfo.framePic,
          .guardianLevel = static_cast<std::uint32_t>(guardianData.guardianLevel)};
}

void UserInfoManager::EnterPlace(const Messages::EnterPlaceResponse& response) {
  const PlayerState::ChangedAtEnd change;
  startServerTime = response.startservertime();
  TimeManager::Instance().ResetSystemTime(static_cast<std::uint32_t>(response.servertime()), response.curzonenum(),
                                          response.startzonenum());
  models->guides.InitGuideData(response.noviceflags(), response.noviceprogress());

  InitPlayerInfo(response);
  items.Init(response);
  items.ReadItemRecord(files_, RecordKey());
  models->mails.clear();

  playerInfo.ownHeroList.clear();
  for (const Messages::Hero& hero : response.herolist()) {
    AvatarData build = HeroBuild::FromHero(hero, items);
    HeroBuild::UpdateAvatarBookSkillData(build, items, playerInfo);
    playerInfo.ownHeroList.push_back(std::move(build));
  }
  Fill(playerInfo.ownServantList, response.servantlist());
  Fill(playerInfo.ownWeaponPartsList, response.weaponpartslist());
  playerInfo.getPowerTimes = powerBuyCount = response.getactionpointcount();
  playerInfo.getPowerTime = response.getactionpointlasttime();
  playerInfo.powerLeftTimes = response.actionpointbuyleftcount();

  models->tasks.showSoulStoryTask = response.isshowsoulstorytask();
  models->guild.Login(response.guildid());
  models->guild.ReadRequests(files_, RecordKey());
  models->activities = ActivityModel(response);
  models->trials = TrialInfo(response);
  models->heroRecord = HeroRecordInfo(response);
  models->themeRace = {};
  models->arena = {};
  models->survive = {};
  models->battlePass = BattlePassInfo(response);
  models->buildings = BuildingModel(response);
  models->wildBoss = WildBossModel(response);
  models->lotteryPools.ReadChoices();
  models->entryPopups.Login();
  models->monthCards = {};
  models->monthCards.UpdateDatas(response.dayscardlist());
  bestRun = {int(response.roguerecord().grade()), int(response.roguerecord().stage())};
  abilityInfos.clear();
  for (const Messages::Ability& ability : response.abilitylist()) {
    abilityInfos.push_back({static_cast<std::int32_t>(ability.tplid()), ability.value()});
  }
  beaconTeamCountInfos.clear();
  for (const Messages::BeaconTeamCount& team : response.beaconteamcountlist()) {
    beaconTeamCountInfos.push_back({team.quality(), team.count()});
  }
  SetRedTips(response.tips());
  SetScheduleTips(response.schedulelist());
  guardianData.Init(static_cast<int>(response.guardianlevel()), static_cast<int>(response.guardiangrade()),
                    response.guardianleveltasklist());

  for (const Messages::RecoverItem& record : response.recoveritemlist()) {
    if (Item* item = items.GetItemByTplId(record.tplid())) item->UpdateItem(record.count());
    if (record.tplid() == kPowerId) playerInfo.powerTime = record.curtime();
  }
  showBoardTimeStamp = response.noticeshowtime();
  hasGetBindAccountReward = response.cangetbindaccountreward();
  idelSmelterNextDoTime = response.idelsmelternextdotime();
  lotteryFreeTime = response.lotteryfreetime();
  totalRecharge = response.totalrecharge();
  openIdRecharge = response.openidrecharge();
  runeModel.emplace();
  models->owner = playerInfo.id;
  shownScore_.reset();
  ShowAttackScoreUpdate();
}

void UserInfoManager::Update(float seconds) {
  if (untilScore_ <= 0 || (untilScore_ -= seconds) > 0) return;
  const auto before = std::exchange(shownScore_, OwnFightValue());
  if (!before || shownScore_ == before) return;
  Tell(GlobalMsg::AttackScoreChange{.hasRisen = shownScore_ > before});
}

void UserInfoManager::InitPlayerInfo(const Messages::EnterPlaceResponse& response) {
  PlayerInfo& player = playerInfo;
  player.name = response.name();
  player.level = response.level();
  player.vipLevel = response.viplevel();
  player.trialSimNum = response.trialvirtualcount();
  player.headPic = static_cast<std::int32_t>(response.pic());
  player.lotteryNum = response.lotterycount();
  player.mainTrialBuyCount.clear();
  for (const Messages::DailyTrialAddBuyCount& record : response.dailytrialaddbuycount()) {
    player.mainTrialBuyCount.push_back(
        {static_cast<std::int32_t>(record.subtype()), static_cast<std::int32_t>(record.addcount())});
  }

  player.headPicList.clear();
  for (const Messages::headPic& record : response.piclist()) {
    if (record.iswear()) player.headPic = record.tplid();
    player.headPicList.emplace_back(record);
  }
  player.framePicList.clear();
  player.framePic = 0;
  for (const Messages::headPic& record : response.headframelist()) {
    if (record.iswear()) player.framePic = record.tplid();
    player.framePicList.emplace_back(record);
  }
  chatBanStartTime = response.chatbanstarttime();
  chatBanEndTime = response.chatbanendtime();

  player.dressDatas.clear();
  for (const Messages::headPic& record : response.dresslist()) {
    const Ref<const ItemData> item = ConfigUtility::GetItemData(record.tplid());
    const bool isHeld =
        std::ranges::find(player.dressDatas, record.tplid(), &HeroDressData::tplId) != player.dressDatas.end();
    if (!item || isHeld) continue;
    player.dressDatas.emplace_back(record).isWeapon = item->subType == 1;
  }
  player.hostelDatas.clear();
  for (const Messages::ServantHostel& hostel : response.servanthostellist()) {
    player.hostelDatas.push_back({hostel.tplid(), static_cast<std::int32_t>(hostel.level())});
  }
  Fill(player.ownWeaponRuneList, response.runelist());
  vipGoalLvs.assign(response.viplevelgainlist().begin(), response.viplevelgainlist().end());
  vipDailySign = !response.vipdailyflag();
  vipWeekSign = !response.vipweeklyflag();
}

void UserInfoManager::SetRedTips(const std::string& bytes) {
  redTips_.clear();
  for (const char byte : bytes) redTips_.push_back(byte != 0);
}

void UserInfoManager::SetRedTip(TipPlace place, bool isOn) {
  if (RedTip(place) == isOn) return;
  if (std::size_t(place) >= redTips_.size()) redTips_.resize(std::size_t(place) + 1);
  redTips_[std::size_t(place)] = isOn;
  PlayerState::Changed();
}

std::uint64_t UserInfoManager::power() {
  const std::string_view rule = Arg(GameArg::kStaminaRecovery);
  const auto interval = static_cast<float>(Int(CellList<std::string_view>(rule)[1]));
  const Item* energy = items.individualPowerItem();
  const std::uint64_t stored = energy ? energy->num() : 0;
  const auto level = GetConfigDic<GuardianlevelData>().Find(guardianData.guardianLevel);
  const std::uint64_t cap = level ? static_cast<std::uint64_t>(std::max(level->apMax, 0)) : 0;
  if (stored >= cap || interval <= 0) return stored;

  const TimeManager& clock = TimeManager::Instance();
  const std::int64_t elapsed = clock.GetCurrentTime() - static_cast<std::int64_t>(playerInfo.powerTime);
  const auto regained = static_cast<std::uint64_t>(std::max(std::floor(static_cast<float>(elapsed) / interval), 0.f));
  const double next = static_cast<double>(regained + 1) * static_cast<double>(interval);
  clock.ExpectEnd(clock.GetTime(static_cast<std::int64_t>(playerInfo.powerTime) + static_cast<std::int64_t>(next)));
  return std::min(stored + regained, cap);
}

void UserInfoManager::LoadRecords() { models->chats.LoadLocalChatRecord(files_, RecordKey()); }

void UserInfoManager::SaveRecords() const {
  if (!playerInfo.id || playerInfo.id != models->owner) return;
  models->chats.SaveChatRecordToLocal(files_, RecordKey());
  items.SaveItemRecord(files_, RecordKey());
  models->guild.SaveRequests(files_, RecordKey());
}
