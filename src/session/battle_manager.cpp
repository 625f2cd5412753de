#include "session/battle_manager.h"

#include <algorithm>

#include "base/log.h"
#include "base/message_bus.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/view/battle_stage.h"
#include "core/scene_load_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "player/user_info_manager.h"

namespace {
constexpr float kStepSeconds = 0.0666f;
}  // namespace

void BattleManager::StartBattle(BattleData data) {
  Dispose();
  battleRecord_ = {};
  battleRecord_.setup.data = std::move(data);
  battleRecord_.setup.localUser = UserInfoManager::Instance().playerInfo.id;
  SceneLoadManager::Instance().Load(kBattleScene, [this] { OnLoadSceneCallBack(); });
}

void BattleManager::OnLoadSceneCallBack() {
  try {
    const auto text = app_.assets.Load<TextAsset>(BattleAssets::kPath);
    if (!text) throw std::runtime_error("The data has no rooms and bodies.");
    assets_.emplace().Read(text->content);
    battle_.emplace(battleRecord_.setup, *assets_);
  } catch (const std::runtime_error& error) {
    Log::Error("There can be no battle: {0}", error.what());
    return Leave();
  }
  SceneLoadManager& loading = SceneLoadManager::Instance();
  loading.AddLoadProcess(SceneLoadManager::kFivePoint);

  Object& root = app_.scenes.New("BattleRoot");
  stage_ = &root.Add<BattleStage>();
  stage_->camera = app_.scenes.FindComponent<SceneCamera>();
  const Hero* hero = GetPlayer();
  stage_->Follow(*battle_, hero ? hero->entityId : -1);
  Publish(battle_->Events());
  loading.AddLoadProcess(SceneLoadManager::kOnePoint * 3);
}

void BattleManager::Leave() {
  Dispose();
  SceneLoadManager& loading = SceneLoadManager::Instance();
  loading.Load(kLobbyScene, [&loading] { loading.AddLoadProcess(SceneLoadManager::kFullPoint); });
}

void BattleManager::Dispose() {
  if (stage_) stage_->GetObject().Destroy();
  battle_.reset();
  assets_.reset();
  inputs_.clear();
  unsimulated_ = 0;
}

void BattleManager::Fight() { Input({.kind = InputKind::kStart}); }

void BattleManager::Pause(bool paused) { Input({.kind = InputKind::kPause, .flag = paused}); }

void BattleManager::Input(BattleInput input) {
  if (!battle_) return;
  if (const Hero* hero = GetPlayer()) input.userId = hero->userId;
  inputs_.push_back(std::move(input));
}

// One step a rendered frame at most: after a long frame the battle goes on where it was instead of jumping.
void BattleManager::Update(float seconds) {
  if (!battle_ || !stage_) return;
  unsimulated_ = std::min(unsimulated_ + seconds, 2 * kStepSeconds);
  if (unsimulated_ >= kStepSeconds) {
    unsimulated_ -= kStepSeconds;
    Step();
  }
  stage_->Place(std::min(unsimulated_ / kStepSeconds, 1.0f));
}

void BattleManager::Step() {
  battleRecord_.Add(inputs_);
  battle_->Step(inputs_);
  inputs_.clear();
  stage_->Show(battle_->Events());
  Publish(battle_->Events());
}

void BattleManager::Publish(const BattleEvents& events) {
  // A listener may end the battle, and the events with it.
  std::vector<MessageSent> messages;
  for (const BattleEvent& event : events) {
    if (const auto* message = std::get_if<MessageSent>(&event)) messages.push_back(*message);
  }
  for (const MessageSent& message : messages) {
    MessageManager::Instance().Dispatch(MsgId(message.name), message.entityId, message.number, message.other,
                                        std::string(message.text));
  }
}

BattleType BattleManager::battleType() const {
  return battle_ && SceneLoadManager::Instance().GetCurSceneName() == kBattleScene ? battle_->data.battleType
                                                                                   : BattleType::BT_INVALID;
}

const Hero* BattleManager::GetPlayer() const {
  if (!battle_) return nullptr;
  const auto& heroes = battle_->entities->HeroEntityIds();
  const auto& players = battle_->data.curPlayers;
  const std::uint64_t local = players.size() < 2 ? 0 : battleRecord_.setup.localUser;
  for (const int id : heroes) {
    const auto* hero = static_cast<const Hero*>(battle_->entities->GetEntityByID(id));
    if (hero && (local == 0 || hero->userId == local)) return hero;
  }
  return nullptr;
}
