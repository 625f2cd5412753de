#include "ui/lobby/entrances.h"

#include <algorithm>

#include "base/log.h"
#include "base/message_bus.h"
#include "config/arguments.h"
#include "config/enums/chaptershowtype.h"
#include "config/enums/guidelevelp.h"
#include "config/enums/herotabtype.h"
#include "config/marks.h"
#include "config/tables/guardiangrade.h"
#include "config/tables/item.h"
#include "config/tables/soulstorytask.h"
#include "config/tables/website.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/chapter.h"
#include "config/texts/lobby.h"
#include "config/texts/showboard.h"
#include "config/texts/soultask.h"
#include "core/common/app_setting.h"
#include "core/common/screens/chapterview.h"
#include "core/common/screens/heroview.h"
#include "core/common/screens/webshowpopview.h"
#include "core/common/time_manager.h"
#include "core/common/view_type.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/models/activity_model.h"
#include "player/models/battle_pass.h"
#include "player/models/guide_data.h"
#include "player/models/guild_model.h"
#include "player/models/task_model.h"
#include "player/rules/equipment.h"
#include "player/rules/functions.h"
#include "player/rules/servants.h"
#include "player/rules/skill_books.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/framework/navigation.h"
#include "ui/framework/view.h"
#include "ui/parts/time_left.h"

namespace {
// ----- Marks -----

template <TipPlace kTip>
bool HasTip() {
  return User().RedTip(kTip);
}

bool HasTaskMark() {
  return HasTip<Marks::StageTask>() || (IsFunctionOpen(GuideLevelP::taskTabs) && HasTip<Marks::DailyTask>());
}

bool HasHeroMark() {
  using namespace Upgrades;
  return AnySlot() || Chips(true) || WeaponTalents() || Servants::AtWeapon(1) || Servants::AtWeapon(2) ||
         AnyBookGradeUp() || AnyBookLevelUp() || WeaponParts(1) || WeaponParts(2) || BetterGear();
}

bool HasWarehouseMark() {
  return std::ranges::any_of(User().items.items(), [](const auto& item) { return CanPutTogether(*item); });
}

bool HasGuildMark() {
  return OwnGuild().guildInfo.id && (HasTip<Marks::GuildAction>() || HasTip<Marks::GuildAction2>());
}

// ----- What is there only at times -----

template <GuideLevelP kFunction>
bool IsFunctionThere() {
  return IsFunctionOpen(kFunction);
}

template <ActivityType kType>
bool IsHeld() {
  return OwnActivities().IsOpen(kType);
}

template <ActivityType kType>
bool HasActivityMark() {
  return std::ranges::any_of(OwnActivities().GetActivitySourcesByType(kType), &ActivitySource::IsMarked);
}

// The offer that ends first. Those without an end don't count.
const ActivitySource* NextGift() {
  const ActivitySource* next = nullptr;
  for (const ActivitySource* gift : OwnActivities().GetActivitySourcesByType(ActivityType::TimeGift)) {
    const bool isOver = gift->endTime < TimeManager::Instance().GetDateTime();
    if (!isOver && gift->endTime != kNoEnd && (!next || gift->endTime < next->endTime)) next = gift;
  }
  return next;
}
bool HasGift() { return NextGift(); }

std::string GiftTime() {
  const ActivitySource* gift = NextGift();
  if (!gift) return {};
  const std::int64_t left = TimeManager::Instance().GetLeftTimeSpan(gift->endTime).seconds;
  if (left >= kDay.seconds)
    return NoticeTimeText(std::uint64_t(TimeManager::Instance().GetUtcTimeStamp(gift->endTime)));
  return Format("{0:D2}:{1:D2}:{2:D2}", left / 3600, left / 60 % 60, left % 60);
}

std::string BoardTime() { return NoticeTimeText(User().showBoardTimeStamp); }

bool IsGradeFull() {
  const GuardianInfoData& guardian = User().guardianData;
  const auto grade = GetConfigDic<GuardiangradeData>().Find(guardian.guardianGrade);
  return grade && GetConfigDic<GuardiangradeData>().Find(guardian.guardianGrade + 1) &&
         guardian.guardianLevel >= grade->gradeLimit;
}
bool CanBreakThrough() { return User().guardianData.CanGuardianBreakUp(); }

bool IsSmelterReady() { return IsFunctionOpen(GuideLevelP::smelter) && HasTip<Marks::Smelter>(); }
bool HasSeason() { return OwnBattlePass().isOpen; }

// The tale that the player has reached last.
bool HasTale() { return OwnTasks().showSoulStoryTask; }
std::string TaleTitle() {
  const SoulstorytaskData* reached = nullptr;
  for (const SoulstorytaskData& tale : GetConfigDic<SoulstorytaskData>()) {
    if (!reached || IsReached(tale.mainRogue)) reached = &tale;
  }
  return reached ? std::string(Utility::GetLangValueByLine(reached->title)) : std::string();
}

// ----- When it comes out of the menu -----

// A new player finds what the first hour needs. The rest follows with the guardian's level, or with the lesson that
// leads there.
template <int kLevel, int kLesson = 0>
bool IsKnown() {
  const GuideDataManager& guides = OwnGuides();
  const bool isTaught = kLesson != 0 && (guides.IsInGuide(kLesson) || guides.IsGuideComplete(kLesson));
  return isTaught || User().guardianData.guardianLevel >= kLevel;
}

bool MayOffer() { return IsReached(Arg(GameArg::kEntryPopPosition)); }  // what is sold waits longer
bool KnowsShop() { return MayOffer() || OwnGuides().IsGuideComplete(7); }
bool HasShopMark() { return MayOffer() && HasTip<Marks::Shop>(); }

// ----- What the distributor offers -----

SdkInterface& Sdk() { return SdkInterface::Instance(); }

template <int kChannel>
bool IsChannel() {
  return Sdk().channelId() == kChannel;
}
bool HasWebsite() {
  const auto row = GetConfigDic<WebsiteData>().Find(Sdk().channelId());
  return row && row->inLobby == 1;
}
bool HasFeedback() {
  for (const int channel : IntList(Arg(FeedbackArg::kChannels))) {
    if (channel == Sdk().channelId()) return true;
  }
  return false;
}
bool HasGiftCodes() { return AppSetting::Instance().IsSwitchOpen(SwitchHandle::kHideContentHandle); }

bool HasGroup() { return Sdk().channelOptions.isButtonShow == 1 && IsReached(Arg(GameArg::kCommunityPosition)); }
void JoinGroup() {
  const std::string& own = Sdk().channelOptions.QQLink;
  Sdk().SendMsg(SdkMessage::JoinCommunityGroup, own.empty() ? Sdk().settings().communityGroup : own);
}

void ShowPage(const std::string& address) {
  if (address.empty()) return Log::Error("Not found url!!");
  OpenScreen(Screens::WebShowPopView{.address = address});
}
bool HasQuestions() { return Sdk().channelOptions.isShowQustBtn == 1; }
void ShowQuestions() { ShowPage(IsChannel<1>() ? Sdk().settings().questionnaire : Sdk().channelOptions.questionUrl); }
bool HasWeaponPage() { return IsChannel<2>() && !Sdk().settings().communitySite.empty(); }
void ShowWeaponPage() { ShowPage(Sdk().settings().communitySite + "/lounge/Tikatoka/db/weapon"); }

// ----- The table -----

void OpenWeaponParts() { OpenScreen(Screens::HeroView{.tab = HeroTabType::Parts}); }

template <ChapterShowType kPage>
void OpenChapter() {
  OpenScreen(Screens::ChapterView{.page = kPage});
}

using enum Entrance::Place;
using enum GuideLevelP;
using enum LobbyBuildingType;
using enum ViewType;
constexpr LobbyBuildingType kNoHouse{};
constexpr GuideLevelP kAlways{};

// clang-format off
constexpr Entrance kEntrances[] = {
    // Name, picture, text, screen, place, house, function, mark; what else there is to it
    {"tasks", "Ui|scroll", Lang::Lobby::Tasks, TaskView, Hand, kNoHouse, task, &HasTaskMark},
    Entrance{"warehouse", "Ui|bag", Lang::Lobby::Warehouse, WarehouseView, Hand, kNoHouse, kAlways, &HasWarehouseMark}
        .Waits(&IsKnown<2, 6>),
    Entrance{"servants", "Ui|paw", Lang::Lobby::Servants, ServantDisplayView, Hand, kNoHouse, heroSoul, &Servants::AnyCanStarUp}
        .Waits(&IsKnown<2>),
    {"hero", "Ui|sword", Lang::Lobby::Hero, HeroView, Hand, kNoHouse, kAlways, &HasHeroMark},

    Entrance{"shop", "Ui|coin", Lang::Lobby::Shop, ShopView, Left, LBT_MARKET, kAlways, &HasShopMark}
        .Waits(&KnowsShop),
    Entrance{"summon", "Ui|star", Lang::Lobby::Summon, LotteryView, Left, LBT_SPIRIT_INSTITUTE, lottery, &HasTip<Marks::Lottery>}
        .Waits(&IsKnown<2, 15>),
    Entrance{"signIn", "Ui|tick", Lang::Lobby::SignIn, SignInView, Left, kNoHouse, signButton, &HasTip<Marks::SignIn>}
        .If(&IsFunctionThere<signButton>).Waits(&IsKnown<3>),

    {"mail", "Ui|mail", Lang::Lobby::Mail, MailView, Right, kNoHouse, kAlways, &HasTip<Marks::Mail>},
    Entrance{"friends", "Ui|friends", Lang::Lobby::Friends, FriendView, Right, kNoHouse, kAlways, &HasTip<Marks::Friend>}
        .Waits(&IsKnown<3>),
    Entrance{"map", "Ui|map", Lang::Lobby::Map, LobbyMapPopView, Right}
        .Waits(&IsKnown<3>),

    // The first ones find a place in the row, the others wait in the menu.
    Entrance{"breakThrough", "Ui|up", Lang::Lobby::GuardianBreakThrough, ProtectorBreakUpView, News, kNoHouse, kAlways, &CanBreakThrough}
        .If(&IsGradeFull),
    Entrance{"smelterReady", "Ui|potion", Lang::Lobby::SmelterReady, SmeleterBuildingView, News}
        .If(&IsSmelterReady).Waits(&IsKnown<2>),
    Entrance{"tale", "Ui|book", Lang::SoulTask::Title, MainRoguePveView, News}
        .If(&HasTale).Notes(&TaleTitle).Waits(&IsKnown<2>),
    Entrance{"events", "Ui|gift", Lang::Lobby::Activities, MainActivityView, News, kNoHouse, kAlways, &HasActivityMark<ActivityType::Main>}
        .If(&IsHeld<ActivityType::Main>).Waits(&MayOffer),
    Entrance{"timeGift", "Ui|clock", Lang::Lobby::TimeGift, TimeGiftActivityView, News, kNoHouse, kAlways,
     &HasActivityMark<ActivityType::TimeGift>}
        .If(&HasGift).Notes(&GiftTime).Waits(&MayOffer),
    Entrance{"festival", "Ui|lantern", Lang::Lobby::FestivalEvents, FestivalActivityView, News, kNoHouse, kAlways,
     &HasActivityMark<ActivityType::Feast>}
        .If(&IsHeld<ActivityType::Feast>).Waits(&MayOffer),
    Entrance{"battlePass", "Ui|crown", Lang::Lobby::BattlePass, BattlePassView, News, kNoHouse, kAlways, &HasTip<Marks::BattlePass>}
        .If(&HasSeason).Waits(&MayOffer),
    Entrance{"topUp", "Ui|gem", Lang::Lobby::RechargeEvents, ChargeActivityView, News, kNoHouse, kAlways, &HasActivityMark<ActivityType::Charge>}
        .If(&IsHeld<ActivityType::Charge>).Waits(&MayOffer),
    Entrance{"theme", "Ui|heart", Lang::Lobby::ThemeEvents, ThemeActivityView, News, kNoHouse, kAlways, &HasActivityMark<ActivityType::Theme>}
        .If(&IsHeld<ActivityType::Theme>).Waits(&MayOffer),

    Entrance{"expedition", "Ui|flag", Lang::Lobby::Expedition, MainRoguePveView, More, LBT_TRAINING}
        .If(&IsFunctionThere<mainRogue>),
    {"trials", "Ui|skull", Lang::Chapter::Trials, ChapterView, More, LBT_TRAINING_OTHER},
    Entrance{"dailyTrials", "Ui|hourglass", Lang::Lobby::DailyTrials, ChapterView, More}
        .If(&IsFunctionThere<dailyTrial>).Opens(&OpenChapter<ChapterShowType::DailyTrial>),
    Entrance{"keyTrials", "Ui|key", Lang::Lobby::KeyTrials, ChapterView, More}
        .If(&IsFunctionThere<propTrial>).Opens(&OpenChapter<ChapterShowType::PropTrial>),
    Entrance{"survival", "Ui|flame", Lang::Lobby::Survival, ChapterView, More}
        .If(&IsFunctionThere<surviveTrial>).Opens(&OpenChapter<ChapterShowType::SurviveTrial>),
    Entrance{"spaceTower", "Ui|tower", Lang::Lobby::SpaceTower, ChapterView, More}
        .If(&IsFunctionThere<spaceTower>).Opens(&OpenChapter<ChapterShowType::SpaceTower>),
    Entrance{"beacons", "Ui|beacon", Lang::Lobby::Beacons, ChapterView, More}
        .If(&IsFunctionThere<beacon>).Opens(&OpenChapter<ChapterShowType::Beacon>),
    Entrance{"themeRace", "Ui|star", Lang::Lobby::ThemeRace, ChapterView, More, kNoHouse, themeRace, &HasTip<Marks::ThemeRaceTask>}
        .If(&IsFunctionThere<themeRace>).Opens(&OpenChapter<ChapterShowType::ThemeRace>),
    Entrance{"arena", "Ui|sword", Lang::Lobby::Arena, ChapterView, More, kNoHouse, fightRace, &HasTip<Marks::FightRaceTask>}
        .If(&IsFunctionThere<fightRace>).Opens(&OpenChapter<ChapterShowType::FightRace>),
    Entrance{"guild", "Ui|guild", Lang::Lobby::Guild, GuildView, More, LBT_GUILD, guild, &HasGuildMark}
        .If(&IsFunctionThere<guild>).Opens(&OpenGuild),
    Entrance{"guardianHall", "Ui|shield", Lang::Lobby::GuardianHall, BuildingManagerView, More, LBT_PROTECT_LOBBY, buildingManagerEntry}
        .If(&IsFunctionThere<buildingManager>),
    Entrance{"smithy", "Ui|hammer", Lang::Lobby::Smithy, SmithyView, More, LBT_WORKSHOP}
        .If(&IsFunctionThere<smithy>),
    Entrance{"materials", "Ui|chest", Lang::Lobby::MaterialWorkshop, MatTranBuildView, More, LBT_MATERIAL_SHOP}
        .If(&IsFunctionThere<matTransform>),
    Entrance{"smelter", "Ui|potion", Lang::Lobby::Smelter, SmeleterBuildingView, More, LBT_SMELTER, smelter, &HasTip<Marks::Smelter>}
        .If(&IsFunctionThere<smelter>).Waits(&IsKnown<2>),
    Entrance{"command", "Ui|compass", Lang::Lobby::ExpeditionCommand, AdventCommandBuildingView, More, LBT_ADVENTURE_COMMAND, adventureCommand}
        .If(&IsFunctionThere<adventureCommand>),
    Entrance{"lodge", "Ui|house", Lang::Lobby::ServantLodge, ServantHostelView, More, kNoHouse, soulHostel, &HasTip<Marks::SoulHostel>}
        .If(&IsFunctionThere<soulHostel>).Waits(&IsKnown<4>),
    Entrance{"parts", "Ui|scope", Lang::Lobby::WeaponParts, HeroView, More, kNoHouse, weaponParts, &Upgrades::NewWeaponPart}
        .Waits(&IsKnown<4>).Opens(&OpenWeaponParts),
    {"records", "Ui|trophy", Lang::Lobby::HeroRecords, HeroRecordView, More, kNoHouse, kAlways, &HasTip<Marks::HeroRecord>},
    {"team", "Ui|team", Lang::Lobby::Team, TeamView, More},
    Entrance{"board", "Ui|board", Lang::ShowBoard::Title, ShowBoardView, More}
        .Notes(&BoardTime),
    Entrance{"website", "Ui|info", Lang::Lobby::WebsiteLinks, WebsiteLinkView, More}
        .If(&HasWebsite),
    Entrance{"group", "Ui|friends", Lang::Lobby::PlayerGroup, None, More}
        .If(&HasGroup).Opens(&JoinGroup).MarkedUntilTouched("QUARN_RED_KEY_JOINQQ"),
    Entrance{"questions", "Ui|question", Lang::Lobby::Questionnaire, None, More}
        .If(&HasQuestions).Opens(&ShowQuestions).MarkedUntilTouched("QUARN_RED_KEY_CHART"),
    Entrance{"rebate", "Ui|gift", Lang::Lobby::Rebate, RebateView, More}
        .If(&IsChannel<3>),
    {"settings", "Ui|gear", Lang::BattlePve::Settings, SettingPopView, More, kNoHouse, kAlways, &HasTip<Marks::BindAccount>},

    Entrance{"giftCode", "Ui|gift", Lang::Lobby::GiftCode, CdkeyPopView, Profile}
        .If(&HasGiftCodes),
    Entrance{"feedback", "Ui|chat", Lang::Lobby::Feedback, FeedbackView, Profile}
        .If(&HasFeedback),
    Entrance{"weaponPage", "Ui|info", Lang::Lobby::WeaponDatabase, WebShowPopView, Profile}
        .If(&HasWeaponPage).Opens(&ShowWeaponPage),
};
// clang-format on
}  // namespace

std::span<const Entrance> Entrances() { return kEntrances; }

std::string NoticeTimeText(std::uint64_t endTime) {
  constexpr TimeLeftRow kEnds[] = {{TimeSpan::Of(99, 0, 0, 1), Lang::ShowBoard::AlwaysOpen},
                                   {kDay, Lang::ShowBoard::DaysLeft},
                                   {kHour, Lang::ShowBoard::HoursLeft},
                                   {kMinute, Lang::ShowBoard::MinutesLeft},
                                   {kSecond, Lang::ShowBoard::SecondsLeft}};
  const TimeManager& time = TimeManager::Instance();
  const TimeSpan left = time.GetLeftTimeSpan(time.GetTime(static_cast<std::int64_t>(endTime)));
  return endTime == 0 || left <= TimeSpan() ? std::string() : TimeLeftText(left, kEnds);
}

const Entrance* EntranceOf(LobbyBuildingType house) {
  const auto found = std::ranges::find(kEntrances, house, &Entrance::house);
  return house == kNoHouse || found == std::end(kEntrances) ? nullptr : &*found;
}

const Entrance& EntranceTo(ViewType view) { return *std::ranges::find(kEntrances, view, &Entrance::view); }

bool Entrance::IsOpen() const { return IsFunctionOpen(function); }
bool Entrance::IsMarked() const { return hasMark && IsOut() && hasMark(); }

void Entrance::Open() const {
  if (RefuseClosedFunction(function)) return;
  open ? open() : OpenScreen(view);
}

bool HasNewHead() {
  const auto hasNew = [](const std::vector<HeadFrameData>& owned) {
    return std::ranges::any_of(owned, &HeadFrameData::isNew);
  };
  return hasNew(User().playerInfo.headPicList) || hasNew(User().playerInfo.framePicList);
}

// ---------------------------------------------------------------------------------------------------------------------

REGISTER_COMPONENT(EntranceButton);

EntranceButton& EntranceButton::Build(Object& parent, const Entrance& entrance, Look look, float size) {
  constexpr const char* kDiscs[] = {"disc", "buttonRound", "buttonRoundGold"};
  constexpr const char* kPressed[] = {"discDown", "buttonRoundDown", "buttonRoundGoldDown"};
  Object& object = Kit::AddImage(parent, entrance.name, kDiscs[int(look)]);
  object.area.size = {size, size};
  object.Add<ButtonWidget>().pressedSprite =
      object.GetApp().assets.LoadSprite(std::string("Ui|") + kPressed[int(look)]);

  const float icon = size * 0.6f, lift = look == Look::Quiet ? 0 : size * 0.06f;
  Kit::AddDrawing(object, "icon", {}, Area::At({0.5f, 0.5f}, {0, lift}, {icon, icon}));
  Kit::AddDrawing(object, "lock", "lock",
                  Area::At({0.5f, 0.5f}, {size * 0.3f, -size * 0.24f}, {size * 0.34f, size * 0.34f}));
  Kit::AddDrawing(object, "mark", "dot", Area::At({0.5f, 0.5f}, {size * 0.34f, size * 0.36f}, {36, 36}));

  const float letters = look == Look::Gold ? Kit::kText : Kit::kSmallText;
  Object& label = Kit::AddText(object, "Text", {}, letters);
  label.area = {
      {0.5f, 0}, {0.5f, 0}, {0.5f, 0.5f}, {0, look == Look::Quiet ? -10 : size * 0.1f}, {size + 46, letters * 1.5f}};
  label.Get<TextWidget>()->touchable = true;
  Object& note = Kit::AddText(object, "note", {}, letters, Kit::kAccent);
  note.area = label.area;
  note.area.position.y -= letters * 1.2f;
  for (Object* text : {&label, &note}) {
    TextStyle& style = text->Get<TextWidget>()->style;
    style.bold = true;
    style.outline = 3;
    style.wrap = false;
  }

  EntranceButton& button = object.Add<EntranceButton>();
  button.Set(entrance);
  return button;
}

void EntranceButton::Set(const Entrance& entrance) {
  entrance_ = &entrance;
  Object& object = GetObject();
  object.Find("icon")->Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(entrance.icon);
  object.Find("Text")->Get<TextWidget>()->text = entrance.label.Get();
  object.Get<ButtonWidget>()->onClick = [this](const PointerEvent&) {
    if (!entrance_->untouchedKey.empty()) GetApp().preferences.SetInt(entrance_->untouchedKey, 1);
    entrance_->Open();
    Refresh();
  };
  Refresh();
}

void EntranceButton::Refresh() {
  const bool isOpen = entrance_->IsOpen();
  if (!staysThere) GetObject().SetActive(isHere && entrance_->IsOffered());
  const std::string_view key = entrance_->untouchedKey;
  const bool isUntouched = !key.empty() && GetApp().preferences.GetInt(key) == 0;
  GetObject().Find("lock")->SetActive(!isOpen);
  ShowMark(isUntouched || entrance_->IsMarked());
  ShowNote();
  const float light = isOpen ? 1 : 0.55f;
  GetObject().Find("icon")->Get<ImageWidget>()->color = {light, light, light, 1};
}

void EntranceButton::ShowMark(bool isMarked) { GetObject().Find("mark")->SetActive(isMarked); }
bool EntranceButton::IsMarked() const { return GetObject().ActiveSelf() && GetObject().Find("mark")->ActiveSelf(); }

void EntranceButton::ShowNote() {
  GetObject().Find("note")->Get<TextWidget>()->text = entrance_->note ? entrance_->note() : std::string();
}
