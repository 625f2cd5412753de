#include "session/hall.h"

#include <algorithm>
#include <stdexcept>

#include "base/text.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/view/battle_stage.h"
#include "battle/view/scene_point.h"
#include "config/arguments.h"
#include "config/languages.h"
#include "config/tables/hallskin.h"
#include "config/tables/heroicsoul.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/graphics.h"
#include "player/user_info_manager.h"
#include "player/battle_player.h"
#include "session/battle_sandbox.h"
#include "session/stroller.h"

namespace {
constexpr int kHallRoom = 11, kLastSeed = 828293;
constexpr int kStrollers = 4;
constexpr float kLookAhead = 1.6f;  // more is seen of what lies before the hero's eyes: the fronts of the houses
constexpr float kLeastSeen = 9.6f;  // to either side, also on narrow screens
const Vec2 kDoorstepSize{3, Fixed(1.8)}, kDoorstepMiddle{0, Fixed(-0.9)};

// New players are shown where to begin.
void ShowGuide(Object& house, LobbyBuildingType type) {
  const Weak<Object> guide = house.Find("Guide");
  if (!guide) return;
  const bool isFirst = type == LobbyBuildingType::LBT_TRAINING;
  const int level = UserInfoManager::Instance().guardianData.protectorLevel;
  guide->SetActive(level < Int(Arg(GameArg::kBuildingGuideMaxLevel)) &&
                   (isFirst || level >= Int(Arg(GameArg::kTrialBuildingGuideLevel))));
  guide->Find("Text")->Get<TextWidget>()->text = Lang::Lobby(isFirst ? 10 : 11).Get();
}
}  // namespace

REGISTER_COMPONENT(Hall);

Hall::Hall() = default;
Hall::~Hall() = default;

void Hall::OnStart() {
  const auto text = GetApp().assets.Load<TextAsset>(BattleAssets::kPath);
  if (!text) throw std::runtime_error("The data has no rooms and bodies.");
  assets_.Read(text->content);
  BattleSetup setup;
  setup.data.battleId = kHallRoom;
  setup.data.randFactor = GetApp().random.Range(1, kLastSeed);
  setup.data.curPlayers = {OwnBattlePlayer()};
  battle_.emplace(setup, assets_);
  sandbox_ = std::make_unique<BattleSandbox>(*battle_);

  camera_ = GetApp().scenes.FindComponent<SceneCamera>();
  const Vec2f screen = camera_->TargetSize();
  camera_->size = std::max(camera_->size, kLeastSeen * screen.y / screen.x);
  stage_ = &GetObject().Add<BattleStage>();
  stage_->camera = camera_;
  stage_->Follow(*battle_, GetPlayer()->entityId);
  MessageManager& bus = MessageManager::Instance();
  dressed_[0] = {bus, MsgType::LobbyViewMsg::kUpdateHeroDressMsg, Bind<&Hall::Dress>(this)};
  dressed_[1] = {bus, MsgType::LobbyViewMsg::kHeroDressDataChangeMsg, Bind<&Hall::Dress>(this)};
  AddBuildings();
  AddServants();
  AudioMgr::Instance().PlayGameMusic("Common/Music/SceneBg/Hall");
}

void Hall::AddBuildings() {
  const Room& room = *battle_->map->GetBornRoom();
  for (const HallskinData& row : GetConfigDic<HallskinData>()) {
    const auto point = room.asset.points.find(Format("build{0}", row.loadingPoint));
    if (point == room.asset.points.end()) continue;
    Object& house = ResourceManager::Instance().CreateNewObj(row.scenesPath);
    house.SetParent(&GetObject(), false);
    house.SetLocalPosition(ToScene(point->second));
    ShowGuide(house, LobbyBuildingType(row.type));
    buildings_.push_back({.row = &row,
                          .doorstep = Box::Around(point->second + kDoorstepMiddle, kDoorstepSize),
                          .title = house.Find("Title")});
  }
}

// The player's servants take a walk, each around a point of its own.
void Hall::AddServants() {
  const Room& room = *battle_->map->GetBornRoom();
  const auto& owned = UserInfoManager::Instance().playerInfo.ownServantList;
  for (int i = 0; i < std::min(kStrollers, int(owned.size())); ++i) {
    const auto servant = GetConfigDic<HeroicsoulData>().Find(owned[std::size_t(i)].tplId);
    const auto point = room.asset.points.find(Format("walk{0}", i + 1));
    if (!servant || point == room.asset.points.end()) continue;
    Object& body = ResourceManager::Instance().CreateNewObj(servant->transformPath);
    body.SetParent(&GetObject(), false);
    body.GetOrAdd<Stroller>().middle = ToScene(point->second);
  }
}

void Hall::Input(BattleInput input) {
  const Hero* hero = GetPlayer();
  if (!hero) return;
  input.userId = hero->userId;
  inputs_.push_back(std::move(input));
}

void Hall::Dress(const Args&) {
  const AvatarData* hero = UserInfoManager::Instance().playerInfo.selectAvatar();
  if (hero && GetPlayer()) stage_->Dress(GetPlayer()->entityId, hero->avatarSkins);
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
  if (pace_.IsStepDue(GetApp().clock.delta)) {
    battle_->Step(inputs_);
    inputs_.clear();
    stage_->Show(battle_->Events());
  }
  stage_->Place(pace_.Share());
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
