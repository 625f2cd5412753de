#include "ui/framework/navigation.h"

#include <algorithm>
#include <utility>

#include "base/messages/lobbyviewmsg.h"
#include "base/messages/viewmsg.h"
#include "base/singleton.h"
#include "config/enums/herotabtype.h"
#include "config/enums/lobbybuildingtype.h"
#include "config/tables/production.h"
#include "core/common/screens/heroview.h"
#include "core/common/view_type.h"
#include "core/screen_manager.h"
#include "player/models/guild_model.h"
#include "player/rules/functions.h"
#include "ui/framework/view.h"

namespace {
using enum ViewType;
// clang-format off
constexpr ViewType kLinked[] = {
    HeroView,       ServantDisplayView, SmithyForgeView, SmithyResolveView,    SmithyStarUpView,
    SmithyRefineView, LotteryView,      BuyPowerPopView, HeroRecordView,       MatSyntherView,
    MatTransformView, BuildingManagerView, SmeleterBuildingView, AdventCommandBuildingView, BattlePassView,
    MainRoguePveView};
// clang-format on
constexpr std::pair<ViewType, HeroTabType> kPagesOfHero[] = {{WeaponTalentMainView, HeroTabType::Talent},
                                                             {SkillBookMainView, HeroTabType::Skill}};
constexpr ViewType kWithPages[] = {ChapterView, TaskView, ShopView, MainActivityView};

bool HasDoor(int building) {
  const auto kind = static_cast<LobbyBuildingType>(building);
  return (building >= 1 && building <= 7) || kind == LobbyBuildingType::LBT_SMELTER ||
         kind == LobbyBuildingType::LBT_ADVENTURE_COMMAND || kind == LobbyBuildingType::LBT_GUILD;
}

// Opens when the server has said that the player has a guild; by then the screen that asked may be gone.
class GuildDoor : public Singleton<GuildDoor>, public Owner {
 public:
  void Open() { OpenScreen(GuildHallView); }
  void Search() { OpenScreen(GuildView); }
};
}  // namespace

void LinkToView(int link, int mark) {
  const auto view = static_cast<ViewType>(link);
  const bool hasPages = std::ranges::find(kWithPages, view) != std::end(kWithPages);
  const auto page = std::ranges::find(kPagesOfHero, view, &std::pair<ViewType, HeroTabType>::first);
  if (page != std::end(kPagesOfHero)) {
    OpenScreen(Screens::HeroView{.tab = page->second});
  } else if (view == GuildHallView) {
    OwnGuild().RequestGuildInfo(Bind<&GuildDoor::Open>(&GuildDoor::Instance()));
  } else if (view == GuildView) {
    OpenGuild();
  } else if (hasPages && mark != -1) {
    OpenScreen(view, mark);
  } else if (hasPages || std::ranges::find(kLinked, view) != std::end(kLinked)) {
    OpenScreen(view);
  }
  CloseScreen(PropsTipView);
}

void OpenGuild() {
  GuildDoor& door = GuildDoor::Instance();
  OwnGuild().RequestGuildInfo(Bind<&GuildDoor::Open>(&door), Bind<&GuildDoor::Search>(&door));
}

void OpenExpeditions() {
  Tell(ViewMsg::HideAllViews());
  OpenScreen(ViewType::MainRoguePveView);
}

bool FollowProduction(const ProductionData& way) {
  if (RefuseClosedFunction(way.levelLock)) return false;
  if (way.isClose == 1) Tell(ViewMsg::HideAllViews());
  if (HasDoor(way.isMove)) Tell(LobbyViewMsg::Teleport{.building = LobbyBuildingType(way.isMove)});
  LinkToView(way.viewLink, way.viewLinkMark);
  return true;
}

bool RefuseClosedFunction(int function) {
  if (function <= 0 || IsFunctionOpen(function)) return false;
  if (const std::string text = LockText(function); !text.empty()) ScreenManager::Instance().ShowTip(text);
  return true;
}
