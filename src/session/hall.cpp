#include "session/hall.h"

#include <algorithm>
#include <stdexcept>

#include "base/log.h"
#include "base/messages/herodressviewmsg.h"
#include "base/messages/heroviewmsg.h"
#include "base/messages/loadingmsg.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/text.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/mode/hall_logic.h"
#include "battle/view/battle_stage.h"
#include "battle/view/scene_point.h"
#include "config/arguments.h"
#include "config/enums/lobbybuildingtype.h"
#include "config/tables/hallskin.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/herowalkline.h"
#include "config/texts/lobby.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/graphics.h"
#include "player/battle_player.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/hall_steps.h"
#include "session/local_steps.h"
#include "session/servant_walk.h"
#include "session/team_room.h"

namespace {
constexpr int kHallItself = 1;  // among the skins; the others are its houses
constexpr int kHallRoom = 11, kFirstSeed = 10000, kLastSeed = 828293;
constexpr float kLookAhead = 1.6f;  // more is seen of what lies before the hero's eyes: the fronts of the houses
constexpr float kLeastSeen = 9.6f;  // to either side, also on narrow screens
const Vec2 kDoorstepSize{3, Fixed(1.8)}, kDoorstepMiddle{0, Fixed(-0.9)};

// New players are shown where to begin.
void ShowGuide(Object& house, LobbyBuildingType type) {
  const Weak<Object> guide = house.Find("Guide");
  if (!guide) return;
  const bool isFirst = type == LobbyBuildingType::LBT_TRAINING;
  const bool isSecond = type == LobbyBuildingType::LBT_TRAINING_OTHER;
  const int level = User().guardianData.guardianLevel;
  guide->SetActive(level < Int(Arg(GameArg::kBuildingGuideMaxLevel)) &&
                   (isFirst || (isSecond && level >= Int(Arg(GameArg::kTrialBuildingGuideLevel)))));
  guide->Find("Text")->Get<TextWidget>()->text =
      (isFirst ? Lang::Lobby::GuideExpedition : Lang::Lobby::GuideTrials).Get();
}
}  // namespace

REGISTER_COMPONENT(Hall);

Hall::Hall() = default;
Hall::~Hall() {
  if (TeamRoom::Exists()) TeamRoom::Instance().heroPosition = [] { return std::string(); };
}

void Hall::OnStart() {
  const auto text = GetApp().assets.Load<TextAsset>(BattleAssets::kPath);
  if (!text) throw std::runtime_error("The data has no rooms and bodies.");
  assets_.Read(text->content);
  BattleSetup setup;
  setup.data.battleId = kHallRoom;
  setup.data.randFactor = GetApp().random.Range(kFirstSeed, kLastSeed);
  setup.data.curPlayers = {OwnBattlePlayer()};
  setup.bestRun = User().bestRun;
  setup.isHall = true;
  battle_.emplace(setup, assets_);
  JoinTeam();

  camera_ = GetApp().scenes.FindComponent<SceneCamera>();
  const Vec2f screen = camera_->TargetSize();
  camera_->size = std::max(camera_->size, kLeastSeen * screen.y / screen.x);
  stage_ = &GetObject().Add<BattleStage>();
  stage_->camera = camera_;
  stage_->Follow(*battle_, GetPlayer()->entityId);
  AddBuildings();
  AddServants();
  AudioMgr::Instance().PlayGameMusic("Common/Music/SceneBg/Hall");

  const auto hear = [this](MsgId message, auto method) {
    subscriptions_.emplace_back(MessageManager::Instance(), message, method);
  };
  hear(LoadingMsg::LoadingSceneDisable::kId, Bind<&Hall::Open>(this));
  hear(LobbyViewMsg::Teleport::kId, Bind<&Hall::OnTeleport>(this));
  hear(LobbyViewMsg::UpdateHeroDress::kId, Bind<&Hall::Dress>(this));
  hear(LobbyViewMsg::HeroDressDataChange::kId, Bind<&Hall::Dress>(this));
  hear(HeroDressViewMsg::HeroDressUpdate::kId, Bind<&Hall::Dress>(this));
  hear(HeroViewMsg::HeroViewExit::kId, Bind<&Hall::RenewHero>(this));
  hear(LobbyViewMsg::SoulAttrChange::kId, Bind<&Hall::RenewHero>(this));
}

// A team walks here together.
void Hall::JoinTeam() {
  if (!TeamRoom::Exists()) {
    steps_ = std::make_unique<LocalSteps>();
    return;
  }
  auto steps = std::make_unique<HallSteps>(*battle_, RoomClient::Instance());
  TeamRoom::Instance().heroPosition = [steps = steps.get()] { return steps->OwnPosition(); };
  steps_ = std::move(steps);
}

// The loading screen is gone: everybody begins to move.
void Hall::Open() {
  Input({.kind = InputKind::kStart});
  for (const auto& servant : servants_) servant->TriggerStart();
}

const HallLogic& Hall::logic() const { return static_cast<const HallLogic&>(*battle_->battleLogic); }

void Hall::RenewHero() {
  static_cast<HallLogic&>(*battle_->battleLogic).RenewHero(OwnBattlePlayer());
  Dress();
}

void Hall::OnTeleport(const LobbyViewMsg::Teleport& message) {
  const auto house =
      std::ranges::find(buildings_, int(message.building), [](const Building& house) { return house.row->type; });
  if (house == buildings_.end()) return;
  Input({.kind = InputKind::kTeleport, .direction = house->doorstep.Center().Flat()});
  Tell(LobbyViewMsg::TeleportOpenUI());
}

void Hall::AddBuildings() {
  const Room& room = *battle_->map->GetBornRoom();
  for (const HallskinData& row : GetConfigDic<HallskinData>()) {
    if (row.id == kHallItself) continue;
    const auto point = room.asset.points.find(Format("build{0}", row.loadingPoint));
    if (point == room.asset.points.end()) {
      Log::Warning("Not found load point: {0}", row.loadingPoint);
      continue;
    }
    Object& house = ResourceManager::Instance().CreateNewObj(row.scenesPath);
    house.SetParent(&GetObject(), false);
    house.SetLocalPosition(ToScene(point->second));
    ShowGuide(house, LobbyBuildingType(row.type));
    buildings_.push_back({.row = &row,
                          .doorstep = row.type == int(LobbyBuildingType::LBT_TRAINING_AREA)
                                          ? logic().TrainingArea()
                                          : Box::Around(point->second + kDoorstepMiddle, kDoorstepSize),
                          .title = house.Find("Title")});
  }
}

// The first servants of the player take a walk, each on a line of its own as long as there are enough.
void Hall::AddServants() {
  const Room& room = *battle_->map->GetBornRoom();
  std::vector<Vec2f> points;
  for (int i = 1; const Vec2* point = FindAsset(room.asset.points, Format("walk{0}", i)); ++i) {
    points.push_back(ToScene(*point));
  }
  const auto pointOf = [&](int number) {
    return number > 0 && number <= int(points.size()) ? &points[number - 1] : nullptr;
  };
  const auto& owned = User().playerInfo.ownServantList;
  const std::size_t count = std::min(owned.size(), std::size_t(Int(Arg(HeroicSoulArg::kLobbyServants))));
  std::vector<int> lines;
  for (std::size_t i = 0; i < count; ++i) {
    const auto servant = GetConfigDic<HeroicsoulData>().Find(owned[i].tplId);
    if (!servant) continue;
    if (lines.empty()) {
      for (const HerowalklineData& line : GetConfigDic<HerowalklineData>()) lines.push_back(line.id);
      if (lines.empty()) return;
    }
    const auto line = lines.begin() + GetApp().random.Range(0, int(lines.size()));
    Object& body = ResourceManager::Instance().CreateNewObj(servant->transformPath);
    body.SetParent(&GetObject(), false);
    ServantRoleWalkCtrl& walk = body.GetOrAdd<ServantRoleWalkCtrl>();
    walk.InitData(*line, pointOf);
    servants_.push_back(&walk);
    lines.erase(line);
  }
}

void Hall::Input(BattleInput input) {
  const Hero* hero = GetPlayer();
  if (!hero) return;
  input.userId = hero->userId;
  steps_->Input(std::move(input));
}

void Hall::Dress() {
  const AvatarData* hero = User().playerInfo.selectAvatar();
  if (hero && GetPlayer()) stage_->Dress(GetPlayer()->entityId, *hero);
}

const Hero* Hall::GetPlayer() const {
  if (!battle_ || battle_->entities->HeroEntityIds().empty()) return nullptr;
  return static_cast<const Hero*>(battle_->entities->GetEntityByID(battle_->entities->HeroEntityIds().front()));
}

const Hall::Building* Hall::Entered() const {
  const Hero* hero = GetPlayer();
  if (!hero) return nullptr;
  const auto found = std::ranges::find_if(
      buildings_, [&](const Building& building) { return building.doorstep.Contains(hero->GetPosition()); });
  return found == buildings_.end() ? nullptr : &*found;
}

void Hall::OnFrame() {
  if (!stage_) return;
  constexpr int kMostSteps = 30;
  for (int i = 0; i < kMostSteps; ++i) {
    const auto inputs = steps_->Next(i == 0 ? GetApp().clock.delta : 0);
    if (!inputs) break;
    battle_->Step(*inputs);
    stage_->Show(battle_->Events());
    for (const BattleEvent& event : battle_->Events()) {
      if (const auto* message = std::get_if<MessageSent>(&event)) BattleManager::Publish(*message);
    }
  }
  stage_->Place(steps_->Part());
  MoveCamera();
}

// The camera follows the hero, but never looks beyond the hall.
void Hall::MoveCamera() {
  const Rect seen = ToScene(battle_->map->GetBornRoom()->asset.camera);
  const Vec2f target = camera_->TargetSize(), half{camera_->size * target.x / target.y, camera_->size};
  const auto within = [](float place, float low, float high) {
    return low < high ? std::clamp(place, low, high) : (low + high) / 2;
  };
  const Vec3f hero = camera_->GetObject().Position();
  camera_->GetObject().SetPosition(Vec2f{within(hero.x, seen.Min().x + half.x, seen.Max().x - half.x),
                                         within(hero.y + kLookAhead, seen.Min().y + half.y, seen.Max().y - half.y)});
}
