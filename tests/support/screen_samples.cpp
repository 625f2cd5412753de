#include "screen_samples.h"

#include <functional>
#include <map>
#include <vector>

#include "base/boxed.h"
#include "config/tables/buildmanager.h"
#include "config/tables/dailytrialgroup.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/heroicsoulspell.h"
#include "config/tables/keytrial.h"
#include "config/tables/keytrialmain.h"
#include "config/tables/spell.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/weapontalentspell.h"
#include "core/common/view_type.h"
#include "core/screen_manager.h"
#include "net/messages/records.pb.h"
#include "player/chat_manager.h"
#include "player/models/battle_pass.h"
#include "player/models/mails.h"
#include "player/models/space_tower.h"
#include "player/models/trial_info.h"
#include "player/models/wild_boss.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/run_events.h"
#include "ui/chapter/trial_logic.h"
#include "ui/framework/text_effects.h"
#include "ui/guild/guild_action.h"
#include "ui/hero/skill_books.h"
#include "ui/login/login_region_view.h"
#include "ui/rewards/rewards.h"
#include "ui/shop/shop_panels.h"

namespace {
Item* SomeItem() {
  static Item item(kLotteryPointId, 5);
  return &item;
}
Item* SomeChest() {
  static Item chest(306030001, 1);
  return &chest;
}
Item* SomeSkillBook() {
  constexpr std::uint64_t kId = 4711;
  ItemManager& bag = User().items;
  Messages::SkillBook record;
  record.set_id(kId);
  record.set_tplid(107012001);
  record.set_grade(1);
  record.set_level(1);
  bag.AddSkillBookItem(record);
  return bag.GetItemByDataId(kId);
}
Item* SomeWeapon() {
  static Item item(101014001, 1, {.level = 5, .skillIds = {1011, 3301}, .star = 2});
  item.weaponSkillBookIds = {0, SomeSkillBook()->dataId};
  return &item;
}

ServantData* SomeServant() { return &User().playerInfo.ownServantList.front(); }
AvatarData* SomeHero() { return User().playerInfo.selectAvatar(); }

// The first tree of talents, of which the player has a record.
int SomeTalentTree() {
  auto& talents = SomeHero()->weaponTalentInfos;
  if (talents.empty()) talents.push_back({.talentTplId = 1, .talentLv = 5});
  return talents.front().talentTplId;
}
const WeaponTalentMainItemData* SomeTalentBook() {
  static const WeaponTalentInfo talent{
      .talentTplId = 1, .talentLv = 5, .talentSkills = {{.talentSignLv = 5, .contentId = SomeSkillBook()->dataId}}};
  static const WeaponTalentMainItemData level{&talent, &*GetConfigDic<WeapontalentspellData>().Find(2)};
  return &level;
}
int SomeWeaponPart() {
  auto& parts = User().playerInfo.ownWeaponPartsList;
  if (parts.empty()) parts.emplace_back().tplId = 1;
  return parts.front().tplId;
}

Item* SomeBeacon() {
  Messages::Beacon record;
  record.set_tplid(308010001);
  static Item beacon(record);
  beacon.baseFixTplIds = {1};
  beacon.randomFixTplIds = {2};
  return &beacon;
}

MailInfo* SomeMail() {
  Messages::Mail record;
  record.set_tplid(1);
  record.set_title("Welcome, guardian");
  record.set_content("The hall is open to you.");
  record.set_expiretime(4000000000);
  record.add_itemlist()->set_tplid(kLotteryPointId);
  static MailInfo mail(record);
  return &mail;
}
const DefendedStage* SomeDefence() {
  static DefendedStage stage;
  stage.tplId = 1;
  stage.mapFixTplIds = {1, 2};
  return &stage;
}
const BattlePlayerData* SomeRacer() {
  static BattlePlayerData player;
  player = ThemeRaceBuild::Make(2, *SomeHero());
  return &player;
}
RewardItems* SomeRewards() {
  static RewardItems rewards{{*SomeItem(), *SomeWeapon()}};
  return &rewards;
}

LotteryRewardInfo* SomeDraw() {
  static LotteryRewardInfo draw{
      .equipDatas = {*SomeWeapon()}, .extrItemDatas = SomeRewards()->items, .servantDatas = {}};
  if (draw.servantDatas.empty()) draw.servantDatas.emplace_back().servant.tplId = 1;
  return &draw;
}
// A trial that is under way, with an event on it.
TrialViewLogic* SomeTrial() {
  Messages::TrialCommon record;
  record.set_tplid(1);
  record.set_curindex(1);
  record.add_eventidlist(1);
  Messages::TrialMap& map = *record.add_mapinfo();
  map.set_index(1);
  map.set_id(1111);
  google::protobuf::RepeatedPtrField<Messages::TrialCommon> records;
  *records.Add() = record;
  OwnTrials().TrialOpen(TrialType::Main, records);
  static TrialViewLogic trial;
  return &trial;
}
bool WonBattle() {
  BattleResult& result = BattleManager::Instance().result;
  result.hasWin = true;
  result.fightSeconds = 83;
  result.hitCount = 4;
  result.winItems = SomeRewards()->items;
  return true;
}
bool JudgedAttack() {
  Messages::BattleArenaRecord record;
  record.set_rank(3);
  record.set_rankchange(2);
  record.set_iswin(true);
  BattleManager::Instance().result.arenaRecord.emplace(record);
  return WonBattle();
}
const GiftBag* SomeGiftBag() {
  static const GiftBag bag{.row = ConfigUtility::GetGroupshopbagData(2), .left = 1};
  return &bag;
}
const std::function<void()> kNothing = [] {};

const RegionChoice kNoChange{[](const LoginInfo&) {}};

SpaceTower* SomeTower() {
  static SpaceTowerDataCore core;
  return &core.towers.back();
}

constexpr int kHunt = 20;  // row of activity

const std::map<ViewType, std::function<Sample()>> kSamples = {
    {ViewType::WorldBossStageInfoView,
     [] {
       return Sample{1, kHunt};
     }},
    {ViewType::WorldBossHuntInfoView, [] { return Sample{kHunt}; }},
    {ViewType::WorldBossStarRewardView, [] { return Sample{kHunt}; }},
    {ViewType::WorldBossHuntRewardView, [] { return Sample{kHunt}; }},
    {ViewType::WorldBossHuntRankView, [] { return Sample{kHunt}; }},
    {ViewType::WorldBossRankRewardView, [] { return Sample{1}; }},
    {ViewType::SpaceTowerInfoPopView, [] { return Sample{&SomeTower()->stageDatas.front()}; }},
    {ViewType::SpaceTowerRewardView, [] { return Sample{SomeTower()}; }},
    {ViewType::SurviveInfoView, [] { return Sample{&*GetConfigDic<SurviveroguesubData>().Find(1)}; }},
    {ViewType::SurviveRewardHelpPopView, [] { return Sample{&*GetConfigDic<SurviveroguesubData>().Find(1)}; }},
    {ViewType::PropsTipView,
     [] {
       return Sample{SomeItem(), true};
     }},
    {ViewType::EquipInfoPopView,
     [] {
       return Sample{SomeHero(), SomeWeapon()};
     }},
    {ViewType::EquipInfoMainPopView, [] { return Sample{SomeHero()}; }},
    {ViewType::EquipStarPopView, [] { return Sample{SomeWeapon()}; }},
    {ViewType::EquipSkillPopView,
     [] {
       return Sample{1, 2};
     }},
    {ViewType::ForgeRarityPopView, [] { return Sample{"301010002,2|301010003,1"}; }},
    {ViewType::StarUpSelectView, [] { return Sample{SomeWeapon()}; }},
    {ViewType::InheritSelectView, [] { return Sample{SomeWeapon()}; }},
    {ViewType::RefineSelectView, [] { return Sample{SomeWeapon()}; }},
    {ViewType::MatTranSelectView, [] { return Sample{0}; }},
    {ViewType::MaterialBagPopView,
     [] {
       static const std::vector<Item> offered{*SomeWeapon(), *SomeItem()};
       return Sample{&offered, 1};
     }},
    {ViewType::UseTipsView,
     [] {
       static Item parts(306010201, 70);
       return Sample{&parts};
     }},
    {ViewType::EquipSuitPopView,
     [] {
       static const AttrSuitData suit{.suitId = 1,
                                      .count = 2,
                                      .totalLevel = 9,
                                      .isActive = true,
                                      .equipIds = {102044001, 102054001},
                                      .activeSpellIds = {3001, 0},
                                      .unActiveSpellIds = {0, 3002}};
       return Sample{SomeHero(), &suit};
     }},
    {ViewType::HelpPopView,
     [] {
       return Sample{"Each of you needs a key.", "Keys"};
     }},
    {ViewType::ShopInfoPopView,
     [] {
       static const Goods goods{.id = 1, .shop = 1001, .item = "305010001,1", .cost = "200000001,20", .left = 3};
       return Sample{&goods};
     }},
    {ViewType::ActivityShopInfoPopView,
     [] {
       static const Goods goods{.id = 1, .shop = 11, .item = "305010001,1", .cost = "200000001,20", .left = 3};
       return Sample{&goods};
     }},
    {ViewType::ActivityRankRewardPopView, [] { return Sample{1}; }},
    {ViewType::GroupShopBagSinglePopView, [] { return Sample{SomeGiftBag()}; }},
    {ViewType::GroupShopBagManyPopView, [] { return Sample{SomeGiftBag()}; }},
    {ViewType::ChooseBoxView,
     [] {
       return Sample{SomeChest(), true};
     }},
    {ViewType::ChooseBoxSelectView, [] { return Sample{SomeChest()}; }},
    {ViewType::BeaconTipView, [] { return Sample{SomeBeacon()}; }},
    {ViewType::BattlePassRewardView,
     [] {
       OwnBattlePass().seasonTplId = 1;
       return Sample{};
     }},
    {ViewType::BeaconInfoView, [] { return Sample{SomeBeacon()}; }},
    {ViewType::BeaconManagerView,
     [] {
       return Sample{SomeBeacon(), 1};
     }},
    {ViewType::MapFeaturesPopView,
     [] {
       static const std::vector<std::int32_t> buffs{1};
       return Sample{&buffs};
     }},
    {ViewType::MapMonsterPopView, [] { return Sample{1002}; }},
    {ViewType::GrowthAbilityWarningView,
     [] {
       static const NoticeAction fight = [] {};
       User().abilityInfos = {{1, 60}, {2, 64}};
       return Sample{"10,8", &fight};
     }},
    {ViewType::DailyInfoView, [] { return Sample{GetConfigDic<DailytrialgroupData>().Find(1).get()}; }},
    {ViewType::TrialView,
     [] {
       SomeTrial();
       return Sample{};
     }},
    {ViewType::TrialMapView,
     [] {
       return Sample{1, SomeTrial()};
     }},
    {ViewType::TrialMapScorePopView, [] { return Sample{1111}; }},
    {ViewType::MapBuffShopPopView,
     [] {
       static const std::vector<std::int32_t> offer{1, 2};
       return Sample{SomeTrial(), &offer};
     }},
    {ViewType::MapRewardPopView, [] { return Sample{SomeTrial()}; }},
    {ViewType::TrialEndPopView, [] { return Sample{SomeTrial()}; }},
    {ViewType::TrialEventView, [] { return Sample{SomeTrial()}; }},
    {ViewType::EventAnswerPopView,
     [] {
       return Sample{1, SomeTrial()};
     }},
    {ViewType::PropTrialInfoView,
     [] {
       return Sample{GetConfigDic<KeytrialmainData>().Find(1).get(), GetConfigDic<KeytrialData>().Find(1).get()};
     }},
    {ViewType::FightRaceBuffTipView, [] { return Sample{1}; }},
    {ViewType::FightRaceEndView, [] { return Sample{JudgedAttack()}; }},
    {ViewType::FightRaceRankRewardView, [] { return Sample{1}; }},
    {ViewType::FightRaceSelectLvView, [] { return Sample{1}; }},
    {ViewType::FightRaceSelectBuffView, [] { return Sample{&SomeDefence()->mapFixTplIds}; }},
    {ViewType::FightRaceLvInfoView, [] { return Sample{SomeDefence()}; }},
    {ViewType::ThemeRaceRankRewardView, [] { return Sample{1}; }},
    {ViewType::ThemeRaceCheckRoleView, [] { return Sample{0}; }},
    {ViewType::ThemeRaceHeroView, [] { return Sample{SomeRacer()}; }},
    {ViewType::ThemeRaceTalentPopView, [] { return Sample{ConfigUtility::GetSpellData(3341).get()}; }},
    {ViewType::GrowthAbilityTipView, [] { return Sample{true}; }},
    {ViewType::GrowthAttackScoreTipView, [] { return Sample{false}; }},
    {ViewType::GuideNewFeaturesView, [] { return Sample{"1"}; }},
    {ViewType::ExplainGuideView, [] { return Sample{"1"}; }},
    {ViewType::BuildingLvUpView, [] { return Sample{ConfigUtility::GetBuildmanagerData(1001).get()}; }},
    {ViewType::SmeleterPlanView, [] { return Sample{1}; }},
    {ViewType::FriendInfoPopView,
     [] {
       static const UserInfo resident{.id = 9000000001, .name = "Mira"};
       return Sample{&resident};
     }},
    {ViewType::RecommendModeView, [] { return Sample{1}; }},
    {ViewType::RecommendTalentView,
     [] {
       static const std::vector<WeaponTalentInfo> talents{
           {.talentTplId = 1, .talentLv = 1, .talentNodeLvDic = {{101, 2}}}};
       return Sample{&talents};
     }},
    {ViewType::TeamInfoView,
     [] {
       static Messages::RoomInfo team;
       team.set_name("Lanterns");
       team.set_content("Come and fight with us!");
       return Sample{static_cast<const Messages::RoomInfo*>(&team)};
     }},
    {ViewType::TeamInvitePromptView,
     [] {
       static const ChatItemData invitation{
           .userInfo = {.id = 9000000001, .name = "Mira"}, .content = "{}", .toUserInfo = {}};
       return Sample{&invitation};
     }},
    {ViewType::MailInfoPopView, [] { return Sample{SomeMail()}; }},
    {ViewType::GuildFlagSelectView, [] { return Sample{2}; }},
    {ViewType::GuildActionRewardView, [] { return Sample{GuildActionRewardType::Person}; }},
    {ViewType::GuildActionLevelView,
     [] {
       return Sample{1u, 1u};
     }},
    {ViewType::GuildActionFinishRewardView,
     [] {
       return Sample{1u, 1u};
     }},
    {ViewType::GuildShopBuyPopView,
     [] {
       static const Goods goods{
           .id = 2, .shop = 1, .item = "306010101,1", .cost = "200600001,60", .buyLimit = 1, .left = 1};
       return Sample{&goods};
     }},
    {ViewType::CommonRewardPopView, [] { return Sample{SomeRewards()}; }},
    {ViewType::CommonLookPopView,
     [] {
       return Sample{SomeRewards(), "Inside", &kNothing};
     }},
    {ViewType::LotteryAnimView, [] { return Sample{SomeDraw()}; }},
    {ViewType::LotteryRewardView, [] { return Sample{SomeDraw()}; }},
    {ViewType::LotteryShowAnimView,
     [] {
       return Sample{ConfigUtility::GetHeroicsoulData(1).get(), &kNothing};
     }},
    {ViewType::WeaponShowAnimView,
     [] {
       return Sample{SomeWeapon(), &kNothing};
     }},
    {ViewType::WeaponShowAnimGuideView, [] { return Sample{"101014001"}; }},
    {ViewType::SoulStoryTaskRewardView, [] { return Sample{1}; }},
    {ViewType::RogueBuffSelectPopView,
     [] {
       static const RunOffer offer{.kind = BuffSelectType::BST_RogueBuff, .cards = {{1, 1, 2}, {3, 1, 1}, {4, 2, 3}}};
       return Sample{&offer};
     }},
    {ViewType::RogueBuffShopPopView,
     [] {
       static const RunOffer offer{.shop = RogueShopType::SMALL_SHOP, .cards = {{.id = 1, .price = 30}, {.id = 2}}};
       return Sample{&offer};
     }},
    {ViewType::RogueSelectSupplyPopView,
     [] {
       static const RunOffer offer{.cards = {{.id = 1}, {.id = 2}, {.id = 3}}};
       return Sample{&offer};
     }},
    {ViewType::RogueTurnableView,
     [] {
       static const RunOffer offer{.cards = {{1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}}, .choose = 4};
       return Sample{&offer};
     }},
    {ViewType::RogueExtraBuffPopView, [] { return Sample{1}; }},
    {ViewType::BattlePveEndView, [] { return Sample{WonBattle()}; }},
    {ViewType::BattleWarriorEndView, [] { return Sample{WonBattle()}; }},
    {ViewType::BattleRoguePveEndView, [] { return Sample{!WonBattle()}; }},
    {ViewType::EquipTipView,
     [] {
       return Sample{SomeWeapon(), User().playerInfo.selectAvatar()};
     }},
    {ViewType::SkillTalentTipsView, [] { return Sample{SomeTalentBook()}; }},
    {ViewType::SkillBookTipView, [] { return Sample{SomeSkillBook()}; }},
    {ViewType::SkillBookInfoView,
     [] {
       static SkillBookInfoLink link;
       link = {.item = SomeSkillBook(), .showWear = true};  // from the bag of this test's player
       return Sample{&link};
     }},
    {ViewType::SkillBookUpgradeView, [] { return Sample{SomeSkillBook()}; }},
    {ViewType::SkillBookBreakSuccessPopView,
     [] {
       return Sample{SomeSkillBook(), 1};
     }},
    {ViewType::ProtectorLevelUpView, [] { return Sample{1}; }},
    {ViewType::GuardianExpPopView, [] { return Sample{0}; }},
    {ViewType::TalentNodeSkillView,
     [] {
       return Sample{SomeTalentTree(), SomeTalentTree() * 100 + 1};
     }},
    {ViewType::WeaponTalentSelectPopView,
     [] {
       return Sample{1, 1, 1101, false};
     }},
    {ViewType::WeaponTalentBreakUpView, [] { return Sample{SomeTalentTree()}; }},
    {ViewType::WeaponPartsSelectView, [] { return Sample{SomeWeaponPart()}; }},
    {ViewType::WeaponPartsActivePopView, [] { return Sample{1}; }},
    {ViewType::RuneInfoPopView, [] { return Sample{311010001}; }},
    {ViewType::HeroChipView, [] { return Sample{User().playerInfo.selectAvatar()}; }},
    {ViewType::HeroDetailsPopView, [] { return Sample{User().playerInfo.selectAvatar()}; }},
    {ViewType::HeroMainView, [] { return Sample{User().playerInfo.selectAvatar()}; }},
    {ViewType::WildBossSelectPopView,
     [] {
       OwnWildBoss().bossIdList = {1};
       return Sample{};
     }},
    {ViewType::ServantTipView, [] { return Sample{SomeServant()}; }},
    {ViewType::ServantInfoPopView, [] { return Sample{SomeServant()}; }},
    {ViewType::ServantBreakThroughView, [] { return Sample{SomeServant()}; }},
    {ViewType::ServantUpgradeStarView, [] { return Sample{SomeServant()}; }},
    {ViewType::ServantUpgradeSkillView,
     [] {
       return Sample{SomeServant(), 0};
     }},
    {ViewType::ServantLookPicPopView, [] { return Sample{SomeServant()}; }},
    {ViewType::ServantStoryPopView, [] { return Sample{SomeServant()}; }},
    {ViewType::ServantDetailView, [] { return Sample{SomeServant()}; }},
    {ViewType::ServantSelectView,
     [] {
       return Sample{ServantType::Shield, 1, 1};
     }},
    {ViewType::ServantOnekeyAssemblyView, [] { return Sample{1}; }},
    {ViewType::ServantHostelsLevelUpView, [] { return Sample{1}; }},
    {ViewType::ServantSkillTipsView,
     [] {
       return Sample{0, ConfigUtility::GetHeroicsoulspellData(1).get()};
     }},
    {ViewType::LoginRegionServerView,
     [] {
       return Sample{1, 1, &kNoChange};
     }},
};
}  // namespace

Sample SampleFor(ViewType screen) {
  const auto sample = kSamples.find(screen);
  return sample == kSamples.end() ? Sample() : sample->second();
}
