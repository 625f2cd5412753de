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
#include "core/common/screens/activityrankrewardpopview.h"
#include "core/common/screens/activityshopinfopopview.h"
#include "core/common/screens/battlepassrewardview.h"
#include "core/common/screens/battlepveendview.h"
#include "core/common/screens/battleroguepveendview.h"
#include "core/common/screens/battlewarriorendview.h"
#include "core/common/screens/beaconinfoview.h"
#include "core/common/screens/beaconmanagerview.h"
#include "core/common/screens/beacontipview.h"
#include "core/common/screens/buildinglvupview.h"
#include "core/common/screens/chooseboxselectview.h"
#include "core/common/screens/chooseboxview.h"
#include "core/common/screens/commonlookpopview.h"
#include "core/common/screens/commonrewardpopview.h"
#include "core/common/screens/dailyinfoview.h"
#include "core/common/screens/equipinfomainpopview.h"
#include "core/common/screens/equipinfopopview.h"
#include "core/common/screens/equipskillpopview.h"
#include "core/common/screens/equipstarpopview.h"
#include "core/common/screens/equipsuitpopview.h"
#include "core/common/screens/equiptipview.h"
#include "core/common/screens/eventanswerpopview.h"
#include "core/common/screens/explainguideview.h"
#include "core/common/screens/fightracebufftipview.h"
#include "core/common/screens/fightraceendview.h"
#include "core/common/screens/fightracelvinfoview.h"
#include "core/common/screens/fightracerankrewardview.h"
#include "core/common/screens/fightraceselectbuffview.h"
#include "core/common/screens/fightraceselectlvview.h"
#include "core/common/screens/forgeraritypopview.h"
#include "core/common/screens/friendinfopopview.h"
#include "core/common/screens/groupshopbagmanypopview.h"
#include "core/common/screens/groupshopbagsinglepopview.h"
#include "core/common/screens/growthabilitytipview.h"
#include "core/common/screens/growthabilitywarningview.h"
#include "core/common/screens/growthattackscoretipview.h"
#include "core/common/screens/guardianexppopview.h"
#include "core/common/screens/guidenewfeaturesview.h"
#include "core/common/screens/guildactionfinishrewardview.h"
#include "core/common/screens/guildactionlevelview.h"
#include "core/common/screens/guildactionrewardview.h"
#include "core/common/screens/guildflagselectview.h"
#include "core/common/screens/guildshopbuypopview.h"
#include "core/common/screens/helppopview.h"
#include "core/common/screens/herochipview.h"
#include "core/common/screens/herodetailspopview.h"
#include "core/common/screens/heromainview.h"
#include "core/common/screens/inheritselectview.h"
#include "core/common/screens/loginregionserverview.h"
#include "core/common/screens/lotteryanimview.h"
#include "core/common/screens/lotteryrewardview.h"
#include "core/common/screens/lotteryshowanimview.h"
#include "core/common/screens/mailinfopopview.h"
#include "core/common/screens/mapbuffshoppopview.h"
#include "core/common/screens/mapfeaturespopview.h"
#include "core/common/screens/mapmonsterpopview.h"
#include "core/common/screens/maprewardpopview.h"
#include "core/common/screens/materialbagpopview.h"
#include "core/common/screens/mattranselectview.h"
#include "core/common/screens/propstipview.h"
#include "core/common/screens/proptrialinfoview.h"
#include "core/common/screens/protectorlevelupview.h"
#include "core/common/screens/recommendmodeview.h"
#include "core/common/screens/recommendtalentview.h"
#include "core/common/screens/refineselectview.h"
#include "core/common/screens/roguebuffselectpopview.h"
#include "core/common/screens/roguebuffshoppopview.h"
#include "core/common/screens/rogueextrabuffpopview.h"
#include "core/common/screens/rogueselectsupplypopview.h"
#include "core/common/screens/rogueturnableview.h"
#include "core/common/screens/runeinfopopview.h"
#include "core/common/screens/servantbreakthroughview.h"
#include "core/common/screens/servantdetailview.h"
#include "core/common/screens/servanthostelslevelupview.h"
#include "core/common/screens/servantinfopopview.h"
#include "core/common/screens/servantlookpicpopview.h"
#include "core/common/screens/servantonekeyassemblyview.h"
#include "core/common/screens/servantselectview.h"
#include "core/common/screens/servantskilltipsview.h"
#include "core/common/screens/servantstorypopview.h"
#include "core/common/screens/servanttipview.h"
#include "core/common/screens/servantupgradeskillview.h"
#include "core/common/screens/servantupgradestarview.h"
#include "core/common/screens/shopinfopopview.h"
#include "core/common/screens/skillbookbreaksuccesspopview.h"
#include "core/common/screens/skillbookinfoview.h"
#include "core/common/screens/skillbooktipview.h"
#include "core/common/screens/skillbookupgradeview.h"
#include "core/common/screens/skilltalenttipsview.h"
#include "core/common/screens/smeleterplanview.h"
#include "core/common/screens/soulstorytaskrewardview.h"
#include "core/common/screens/spacetowerinfopopview.h"
#include "core/common/screens/spacetowerrewardview.h"
#include "core/common/screens/starupselectview.h"
#include "core/common/screens/surviveinfoview.h"
#include "core/common/screens/surviverewardhelppopview.h"
#include "core/common/screens/talentnodeskillview.h"
#include "core/common/screens/teaminfoview.h"
#include "core/common/screens/teaminvitepromptview.h"
#include "core/common/screens/themeracecheckroleview.h"
#include "core/common/screens/themeraceheroview.h"
#include "core/common/screens/themeracerankrewardview.h"
#include "core/common/screens/themeracetalentpopview.h"
#include "core/common/screens/trialendpopview.h"
#include "core/common/screens/trialeventview.h"
#include "core/common/screens/trialmapscorepopview.h"
#include "core/common/screens/trialmapview.h"
#include "core/common/screens/trialview.h"
#include "core/common/screens/usetipsview.h"
#include "core/common/screens/weaponpartsactivepopview.h"
#include "core/common/screens/weaponpartsselectview.h"
#include "core/common/screens/weaponshowanimguideview.h"
#include "core/common/screens/weaponshowanimview.h"
#include "core/common/screens/weapontalentbreakupview.h"
#include "core/common/screens/weapontalentselectpopview.h"
#include "core/common/screens/wildbossselectpopview.h"
#include "core/common/screens/worldbosshuntinfoview.h"
#include "core/common/screens/worldbosshuntrankview.h"
#include "core/common/screens/worldbosshuntrewardview.h"
#include "core/common/screens/worldbossrankrewardview.h"
#include "core/common/screens/worldbossstageinfoview.h"
#include "core/common/screens/worldbossstarrewardview.h"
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

// The server knows it, too.
Item* WornWeapon() {
  return User().items.GetItemByDataId(User().playerInfo.selectAvatar()->equipDatas.front().equipServerId);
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
void JudgedAttack() {
  Messages::BattleArenaRecord record;
  record.set_rank(3);
  record.set_rankchange(2);
  record.set_iswin(true);
  BattleManager::Instance().result.arenaRecord.emplace(record);
  WonBattle();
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

// The fields of a screen's struct, as they are sent.
template <class Make>
std::pair<const ViewType, std::function<Sample()>> Opened(Make make) {
  using Screen = decltype(make());
  return {Screen::kType, [make] {
            const Screen screen = make();
            return std::apply([](const auto&... fields) { return Sample{Boxed(fields)...}; }, Screen::FieldsOf(screen));
          }};
}

const std::map<ViewType, std::function<Sample()>> kSamples = {
    Opened([] { return Screens::WorldBossStageInfoView{.stage = 1, .activity = kHunt}; }),
    Opened([] { return Screens::WorldBossHuntInfoView{.activity = kHunt}; }),
    Opened([] { return Screens::WorldBossStarRewardView{.activity = kHunt}; }),
    Opened([] { return Screens::WorldBossHuntRewardView{.activity = kHunt}; }),
    Opened([] { return Screens::WorldBossHuntRankView{.activity = kHunt}; }),
    Opened([] { return Screens::WorldBossRankRewardView{.group = 1}; }),
    Opened([] { return Screens::SpaceTowerInfoPopView{.stage = &SomeTower()->stageDatas.front()}; }),
    Opened([] { return Screens::SpaceTowerRewardView{.tower = SomeTower()}; }),
    Opened([] { return Screens::SurviveInfoView{.grade = &*GetConfigDic<SurviveroguesubData>().Find(1)}; }),
    Opened([] { return Screens::SurviveRewardHelpPopView{.grade = &*GetConfigDic<SurviveroguesubData>().Find(1)}; }),
    Opened([] { return Screens::PropsTipView{.item = SomeItem(), .isBag = true}; }),
    Opened([] { return Screens::EquipInfoPopView{.hero = SomeHero(), .piece = WornWeapon()}; }),
    Opened([] { return Screens::EquipInfoMainPopView{.hero = SomeHero()}; }),
    Opened([] { return Screens::EquipStarPopView{.piece = SomeWeapon()}; }),
    Opened([] { return Screens::EquipSkillPopView{.group = 1, .level = 2}; }),
    Opened([] { return Screens::ForgeRarityPopView{.items = "301010002,2|301010003,1"}; }),
    Opened([] { return Screens::StarUpSelectView{.piece = SomeWeapon()}; }),
    Opened([] { return Screens::InheritSelectView{.piece = SomeWeapon()}; }),
    Opened([] { return Screens::RefineSelectView{.piece = SomeWeapon()}; }),
    Opened([] { return Screens::MatTranSelectView{.type = MatTranType(0)}; }),
    Opened([] {
      static const std::vector<Item> offered{*SomeWeapon(), *SomeItem()};
      return Screens::MaterialBagPopView{.offered = &offered, .needed = 1};
    }),
    Opened([] {
      static Item parts(306010201, 70);
      return Screens::UseTipsView{.item = &parts};
    }),
    Opened([] {
      static const AttrSuitData suit{.suitId = 1,
                                     .count = 2,
                                     .totalLevel = 9,
                                     .isActive = true,
                                     .equipIds = {102044001, 102054001},
                                     .activeSpellIds = {3001, 0},
                                     .unActiveSpellIds = {0, 3002}};
      return Screens::EquipSuitPopView{.hero = SomeHero(), .suit = &suit};
    }),
    Opened([] { return Screens::HelpPopView{.text = "Each of you needs a key.", .title = "Keys"}; }),
    Opened([] {
      static const Goods goods{.id = 1, .shop = 1001, .item = "305010001,1", .cost = "200000001,20", .left = 3};
      return Screens::ShopInfoPopView{.goods = &goods};
    }),
    Opened([] {
      static const Goods goods{.id = 1, .shop = 11, .item = "305010001,1", .cost = "200000001,20", .left = 3};
      return Screens::ActivityShopInfoPopView{.goods = &goods};
    }),
    Opened([] { return Screens::ActivityRankRewardPopView{.group = 1}; }),
    Opened([] { return Screens::GroupShopBagSinglePopView{.bag = SomeGiftBag()}; }),
    Opened([] { return Screens::GroupShopBagManyPopView{.bag = SomeGiftBag()}; }),
    Opened([] { return Screens::ChooseBoxView{.box = SomeChest(), .isBag = true}; }),
    Opened([] { return Screens::ChooseBoxSelectView{.box = SomeChest()}; }),
    Opened([] { return Screens::BeaconTipView{.beacon = SomeBeacon()}; }),
    Opened([] {
      OwnBattlePass().seasonTplId = 1;
      return Screens::BattlePassRewardView();
    }),
    Opened([] { return Screens::BeaconInfoView{.beacon = SomeBeacon()}; }),
    Opened([] { return Screens::BeaconManagerView{.beacon = SomeBeacon(), .way = 1}; }),
    Opened([] {
      static const std::vector<std::int32_t> buffs{1};
      return Screens::MapFeaturesPopView{.buffs = &buffs};
    }),
    Opened([] { return Screens::MapMonsterPopView{.map = 1002}; }),
    Opened([] {
      static const NoticeAction fight = [] {};
      User().abilityInfos = {{1, 60}, {2, 64}};
      return Screens::GrowthAbilityWarningView{.needed = "10,8", .fight = &fight};
    }),
    Opened([] { return Screens::DailyInfoView{.stage = GetConfigDic<DailytrialgroupData>().Find(1).get()}; }),
    Opened([] {
      SomeTrial();
      return Screens::TrialView();
    }),
    Opened([] { return Screens::TrialMapView{.map = 1, .logic = SomeTrial()}; }),
    Opened([] { return Screens::TrialMapScorePopView{.map = 1111}; }),
    Opened([] {
      static const std::vector<std::int32_t> offer{1, 2};
      return Screens::MapBuffShopPopView{.logic = SomeTrial(), .offer = &offer};
    }),
    Opened([] { return Screens::MapRewardPopView{.logic = SomeTrial()}; }),
    Opened([] { return Screens::TrialEndPopView{.logic = SomeTrial()}; }),
    Opened([] { return Screens::TrialEventView{.logic = SomeTrial()}; }),
    Opened([] { return Screens::EventAnswerPopView{.event = 1, .logic = SomeTrial()}; }),
    Opened([] {
      return Screens::PropTrialInfoView{.chapter = GetConfigDic<KeytrialmainData>().Find(1).get(),
                                        .trial = GetConfigDic<KeytrialData>().Find(1).get()};
    }),
    Opened([] { return Screens::FightRaceBuffTipView{.buff = 1}; }),
    Opened([] {
      JudgedAttack();
      return Screens::FightRaceEndView();
    }),
    Opened([] { return Screens::FightRaceRankRewardView{.group = 1}; }),
    Opened([] { return Screens::FightRaceSelectLvView{.stage = 1}; }),
    Opened([] { return Screens::FightRaceSelectBuffView{.buffs = &SomeDefence()->mapFixTplIds}; }),
    Opened([] { return Screens::FightRaceLvInfoView{.stage = SomeDefence()}; }),
    Opened([] { return Screens::ThemeRaceRankRewardView{.group = 1}; }),
    Opened([] { return Screens::ThemeRaceCheckRoleView{.grade = 0}; }),
    Opened([] { return Screens::ThemeRaceHeroView{.player = SomeRacer()}; }),
    Opened([] { return Screens::ThemeRaceTalentPopView{.spell = ConfigUtility::GetSpellData(3341).get()}; }),
    Opened([] { return Screens::GrowthAbilityTipView{.hasRisen = true}; }),
    Opened([] { return Screens::GrowthAttackScoreTipView{.hasRisen = false}; }),
    Opened([] { return Screens::GuideNewFeaturesView{.guide = 1}; }),
    Opened([] { return Screens::ExplainGuideView{.guide = 1}; }),
    Opened([] { return Screens::BuildingLvUpView{.building = ConfigUtility::GetBuildmanagerData(1001).get()}; }),
    Opened([] { return Screens::SmeleterPlanView{.smelter = 1}; }),
    Opened([] {
      static const UserInfo resident{.id = 9000000001, .name = "Hazel"};
      return Screens::FriendInfoPopView{.user = &resident};
    }),
    Opened([] { return Screens::RecommendModeView{.weapon = 1}; }),
    Opened([] {
      static const std::vector<WeaponTalentInfo> talents{
          {.talentTplId = 1, .talentLv = 1, .talentNodeLvDic = {{101, 2}}}};
      return Screens::RecommendTalentView{.talents = &talents};
    }),
    Opened([] {
      static Messages::RoomInfo team;
      team.set_name("Lanterns");
      team.set_content("Come and fight with us!");
      return Screens::TeamInfoView{.team = static_cast<const Messages::RoomInfo*>(&team)};
    }),
    Opened([] {
      static const ChatItemData invitation{
          .userInfo = {.id = 9000000001, .name = "Hazel"}, .content = "{}", .toUserInfo = {}};
      return Screens::TeamInvitePromptView{.invitation = &invitation};
    }),
    Opened([] { return Screens::MailInfoPopView{.mail = SomeMail()}; }),
    Opened([] { return Screens::GuildFlagSelectView{.current = 2}; }),
    Opened([] { return Screens::GuildActionRewardView{.type = GuildActionRewardType::Person}; }),
    Opened([] { return Screens::GuildActionLevelView{.round = 1u, .sort = 1u}; }),
    Opened([] { return Screens::GuildActionFinishRewardView{.round = 1u, .sort = 1u}; }),
    Opened([] {
      static const Goods goods{
          .id = 2, .shop = 1, .item = "306010101,1", .cost = "200600001,60", .buyLimit = 1, .left = 1};
      return Screens::GuildShopBuyPopView{.goods = &goods};
    }),
    Opened([] { return Screens::CommonRewardPopView{.rewards = SomeRewards()}; }),
    Opened(
        [] { return Screens::CommonLookPopView{.rewards = SomeRewards(), .title = "Inside", .onClose = &kNothing}; }),
    Opened([] { return Screens::LotteryAnimView{.draw = SomeDraw()}; }),
    Opened([] { return Screens::LotteryRewardView{.draw = SomeDraw()}; }),
    Opened([] {
      return Screens::LotteryShowAnimView{.servant = ConfigUtility::GetHeroicsoulData(1).get(), .onEnd = &kNothing};
    }),
    Opened([] { return Screens::WeaponShowAnimView{.item = SomeWeapon(), .onEnd = &kNothing}; }),
    Opened([] { return Screens::WeaponShowAnimGuideView{.item = 101014001}; }),
    Opened([] { return Screens::SoulStoryTaskRewardView{.servant = 1}; }),
    Opened([] {
      static const RunOffer offer{.kind = BuffSelectType::BST_RogueBuff, .cards = {{1, 1, 2}, {3, 1, 1}, {4, 2, 3}}};
      return Screens::RogueBuffSelectPopView{.offer = &offer};
    }),
    Opened([] {
      static const RunOffer offer{.shop = RogueShopType::SMALL_SHOP, .cards = {{.id = 1, .price = 30}, {.id = 2}}};
      return Screens::RogueBuffShopPopView{.offer = &offer};
    }),
    Opened([] {
      static const RunOffer offer{.cards = {{.id = 1}, {.id = 2}, {.id = 3}}};
      return Screens::RogueSelectSupplyPopView{.offer = &offer};
    }),
    Opened([] {
      static const RunOffer offer{.cards = {{1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}}, .choose = 4};
      return Screens::RogueTurnableView{.offer = &offer};
    }),
    Opened([] { return Screens::RogueExtraBuffPopView{.series = 1}; }),
    Opened([] { return Screens::BattlePveEndView{.hasWon = WonBattle()}; }),
    Opened([] { return Screens::BattleWarriorEndView{.hasWon = WonBattle()}; }),
    Opened([] { return Screens::BattleRoguePveEndView{.hasWon = !WonBattle()}; }),
    Opened([] { return Screens::EquipTipView{.piece = SomeWeapon(), .wearer = User().playerInfo.selectAvatar()}; }),
    Opened([] { return Screens::SkillTalentTipsView{.level = SomeTalentBook()}; }),
    Opened([] { return Screens::SkillBookTipView{.book = SomeSkillBook()}; }),
    Opened([] {
      static SkillBookInfoLink link;
      link = {.item = SomeSkillBook(), .showWear = true};  // from the bag of this test's player
      return Screens::SkillBookInfoView{.link = &link};
    }),
    Opened([] { return Screens::SkillBookUpgradeView{.book = SomeSkillBook()}; }),
    Opened([] { return Screens::SkillBookBreakSuccessPopView{.book = SomeSkillBook(), .effect = 1}; }),
    Opened([] { return Screens::ProtectorLevelUpView{.before = 1}; }),
    Opened([] { return Screens::GuardianExpPopView{.before = 0}; }),
    Opened([] { return Screens::TalentNodeSkillView{.tree = SomeTalentTree(), .node = SomeTalentTree() * 100 + 1}; }),
    Opened([] { return Screens::WeaponTalentSelectPopView{.tree = 1, .place = 1, .chosen = 1101, .isLocked = false}; }),
    Opened([] { return Screens::WeaponTalentBreakUpView{.tree = SomeTalentTree()}; }),
    Opened([] { return Screens::WeaponPartsSelectView{.part = SomeWeaponPart()}; }),
    Opened([] { return Screens::WeaponPartsActivePopView{.part = 1}; }),
    Opened([] { return Screens::RuneInfoPopView{.rune = 311010001}; }),
    Opened([] { return Screens::HeroChipView{.hero = User().playerInfo.selectAvatar()}; }),
    Opened([] { return Screens::HeroDetailsPopView{.hero = User().playerInfo.selectAvatar()}; }),
    Opened([] { return Screens::HeroMainView{.hero = User().playerInfo.selectAvatar()}; }),
    Opened([] {
      OwnWildBoss().bossIdList = {1};
      return Screens::WildBossSelectPopView();
    }),
    Opened([] { return Screens::ServantTipView{.servant = SomeServant()}; }),
    Opened([] { return Screens::ServantInfoPopView{.servant = SomeServant()}; }),
    Opened([] { return Screens::ServantBreakThroughView{.servant = SomeServant()}; }),
    Opened([] { return Screens::ServantUpgradeStarView{.servant = SomeServant()}; }),
    Opened([] { return Screens::ServantUpgradeSkillView{.servant = SomeServant(), .skill = ServantSkill(0)}; }),
    Opened([] { return Screens::ServantLookPicPopView{.servant = SomeServant()}; }),
    Opened([] { return Screens::ServantStoryPopView{.servant = SomeServant()}; }),
    Opened([] { return Screens::ServantDetailView{.servant = SomeServant()}; }),
    Opened([] { return Screens::ServantSelectView{.type = ServantType::Shield, .weapon = 1, .slot = 1}; }),
    Opened([] { return Screens::ServantOnekeyAssemblyView{.weapon = 1}; }),
    Opened([] { return Screens::ServantHostelsLevelUpView{.hostel = 1}; }),
    Opened([] {
      return Screens::ServantSkillTipsView{.blessing = 0, .spell = ConfigUtility::GetHeroicsoulspellData(1).get()};
    }),
    Opened([] { return Screens::LoginRegionServerView{.current = 1, .last = 1, .choice = &kNoChange}; }),
};
}  // namespace

Sample SampleFor(ViewType screen) {
  const auto sample = kSamples.find(screen);
  return sample == kSamples.end() ? Sample() : sample->second();
}
