#include "ui/lobby/entrances.h"

#include <algorithm>

#include "base/message_bus.h"
#include "config/languages.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/functions.h"
#include "player/user_info_manager.h"
#include "ui/framework/navigation.h"
#include "ui/framework/view.h"

namespace {
template <TipPlace kTip>
bool HasTip() {
  return UserInfoManager::Instance().RedTip(kTip);
}

using enum Entrance::Place;
using enum LobbyBuildingType;
using enum ViewType;
constexpr LobbyBuildingType kNoHouse{};

constexpr Entrance kEntrances[] = {
    // Name, picture, text, screen, place, house, function, mark
    {"tasks", "Ui|scroll", Lang::Lobby(5), TaskView, Hand, kNoHouse, 18, &HasTip<TipPlace::StageTask>},
    {"warehouse", "Ui|bag", Lang::Lobby(4), WarehouseView, Hand},
    {"servants", "Ui|paw", Lang::Lobby(19), ServantDisplayView, Hand, kNoHouse, 4},
    {"hero", "Ui|sword", Lang::Lobby(3), HeroView, Hand},

    {"shop", "Ui|coin", Lang::Lobby(1), ShopView, Left, LBT_MARKET, 0, &HasTip<TipPlace::Shop>},
    {"summon", "Ui|star", Lang::Lobby(2), LotteryView, Left, LBT_SPIRIT_INSTITUTE, 3, &HasTip<TipPlace::Lottery>},
    {"events", "Ui|gift", Lang::Lobby(17), MainActivityView, Left},
    {"signIn", "Ui|tick", Lang::Lobby(15), SignInView, Left, kNoHouse, 28, &HasTip<TipPlace::SignIn>},

    {"mail", "Ui|mail", Lang::Lobby(21), MailView, Right, kNoHouse, 0, &HasTip<TipPlace::Mail>},
    {"friends", "Ui|friends", Lang::Lobby(22), FriendView, Right, kNoHouse, 0, &HasTip<TipPlace::Friend>},
    {"map", "Ui|map", Lang::Lobby(27), LobbyMapPopView, Right},

    {"parts", "Ui|hammer", Lang::Lobby(18), WeaponPartsView, More, kNoHouse, 5},
    {"records", "Ui|book", Lang::Lobby(25), HeroRecordView, More, kNoHouse, 0, &HasTip<TipPlace::HeroRecord>},
    {"battlePass", "Ui|crown", Lang::Lobby(40), BattlePassView, More, kNoHouse, 0, &HasTip<TipPlace::BattlePass>},
    {"breakThrough", "Ui|up", Lang::Lobby(23), ProtectorBreakUpView, More},
    {"topUp", "Ui|gem", Lang::Lobby(30), ChargeActivityView, More},
    {"timeGift", "Ui|clock", Lang::Lobby(39), TimeGiftActivityView, More},
    {"festival", "Ui|flag", Lang::Lobby(42), FestivalActivityView, More},
    {"theme", "Ui|heart", Lang::Lobby(64), ThemeActivityView, More},
    {"smelter", "Ui|potion", Lang::Lobby(51), SmeleterBuildingView, More, LBT_SMELTER, 16,
     &HasTip<TipPlace::Smelter>},
    {"team", "Ui|team", Lang::Lobby(20), TeamView, More},
    {"board", "Ui|sound", Lang::Showboard(7), ShowBoardView, More},
    {"website", "Ui|info", Lang::Lobby(44), WebsiteLinkView, More},
    {"settings", "Ui|gear", Lang::Battlepve(158), SettingPopView, More},

    {"guardianHall", "Ui|shield", Lang::Lobby(52), BuildingManagerView, House, LBT_PROTECT_LOBBY, 2},
    {"smithy", "Ui|hammer", Lang::Lobby(54), SmithyView, House, LBT_WORKSHOP},
    {"expedition", "Ui|flag", Lang::Lobby(62), MainRoguePveView, House, LBT_TRAINING},
    {"materials", "Ui|chest", Lang::Lobby(53), MatTranBuildView, House, LBT_MATERIAL_SHOP},
    {"trials", "Ui|skull", Lang::Chapter(173), ChapterView, More, LBT_TRAINING_OTHER},
    {"command", "Ui|map", Lang::Lobby(50), AdventCommandBuildingView, House, LBT_ADVENTURE_COMMAND, 17},
    {"guild", "Ui|guild", Lang::Lobby(49), GuildView, House, LBT_GUILD, 29},
};
}  // namespace

std::span<const Entrance> Entrances() { return kEntrances; }

const Entrance* EntranceOf(LobbyBuildingType house) {
  const auto found = std::ranges::find(kEntrances, house, &Entrance::house);
  return house == kNoHouse || found == std::end(kEntrances) ? nullptr : &*found;
}

const Entrance& EntranceTo(ViewType view) { return *std::ranges::find(kEntrances, view, &Entrance::view); }

bool Entrance::IsOpen() const { return IsFunctionOpen(function); }
bool Entrance::IsMarked() const { return hasMark && IsOpen() && hasMark(); }

void Entrance::Open() const {
  if (RefuseClosedFunction(function)) return;
  MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, view);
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

  const float letters = look == Look::Quiet ? 22 : size * (look == Look::Gold ? 0.16f : 0.19f);
  Object& label = Kit::AddText(object, "Text", {}, letters);
  label.area = {
      {0.5f, 0}, {0.5f, 0}, {0.5f, 0.5f}, {0, look == Look::Quiet ? -8 : size * 0.1f}, {size + 26, letters * 1.5f}};
  TextStyle& style = label.Get<TextWidget>()->style;
  style.bold = true;
  style.outline = 3;

  EntranceButton& button = object.Add<EntranceButton>();
  button.Set(entrance);
  return button;
}

void EntranceButton::Set(const Entrance& entrance) {
  entrance_ = &entrance;
  Object& object = GetObject();
  object.Find("icon")->Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(entrance.icon);
  object.Find("Text")->Get<TextWidget>()->text = entrance.label.Get();
  object.Get<ButtonWidget>()->onClick = [&entrance](const PointerEvent&) { entrance.Open(); };
  Refresh();
}

void EntranceButton::Refresh() {
  const bool isOpen = entrance_->IsOpen();
  GetObject().Find("lock")->SetActive(!isOpen);
  GetObject().Find("mark")->SetActive(entrance_->IsMarked());
  const float light = isOpen ? 1 : 0.55f;
  GetObject().Find("icon")->Get<ImageWidget>()->color = {light, light, light, 1};
}
