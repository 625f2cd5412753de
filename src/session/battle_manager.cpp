#include "session/battle_manager.h"

#include <chrono>
#include <stdexcept>
#include <utility>

#include "base/files.h"
#include "base/guard.h"
#include "base/log.h"
#include "base/message_bus.h"
#include "base/messages/battleviewmsg.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/view/battle_stage.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "core/audio_mgr.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "net/result_codes.h"
#include "net/room/room_client.h"
#include "player/battle_player.h"
#include "player/models/building_model.h"
#include "player/user_info_manager.h"
#include "session/battle_preload.h"
#include "session/battle_sandbox.h"
#include "session/battle_tracks.h"
#include "session/local_steps.h"

namespace {
constexpr int kFirstSeed = 102020, kLastSeed = 5545851;
constexpr int kMostSteps = 30;  // in a rendered frame, while a team's battle catches up
}  // namespace

BattleManager::BattleManager(App& app, const std::string& writablePath)
    : log(writablePath + "/Log"), app_(app), recordFolder_(writablePath + "/BattleRecord") {}
BattleManager::~BattleManager() { Dispose(); }

// ----- Start -----

void BattleManager::StartBattle(BattleSetup setup, ViewType returnView, std::vector<LootItem> bossLoot) {
  BattleData& data = setup.data;
  if (data.curPlayers.empty()) data.curPlayers.push_back(OwnBattlePlayer());
  if (data.randFactor == 0) data.randFactor = NewSeed();
  // Else his team would wait for him once his line is back.
  if (!setup.isTeam && RoomClient::Exists()) {
    RoomClient& room = RoomClient::Instance();
    if (room.CurrentRoom() && !room.InRoom()) room.Disconnect();
  }
  const UserInfoManager& user = User();
  setup.localUser = user.playerInfo.id;
  if (!setup.isTeam) setup.bestRun = user.bestRun;  // it would differ between members
  if (data.battleType == BattleType::BT_ROGUE_PVE) {
    data.run.commandHalls = OwnBuildings().adventureCommandHallDatas;
  }
  Dispose();
  result = {};
  this->returnView = returnView;
  bossLoot_ = std::move(bossLoot);
  battleRecord_ = {.setup = std::move(setup)};
  LoadScene();
}

int BattleManager::NewSeed() { return app_.random.Range(kFirstSeed, kLastSeed); }

void BattleManager::PlayBattleRecord(BattleRecord record) {
  Dispose();
  battleRecord_ = std::move(record);
  isReplay_ = true;
  LoadScene();
}

void BattleManager::LoadScene() {
  SceneLoadManager::Instance().Load(kBattleScene, [this] { loading_ = app_.routines.Start(*this, LoadBattle()); });
}

// The loading screen opens when the steps add up to 1; the scene itself was the first 0.2.
Routine BattleManager::LoadBattle() {
  co_await NextFrame();  // the change of scene is over, so that another one may begin
  if (!BuildBattle()) {
    ScreenManager::Instance().ShowConfirm(Utility::GetTextByErrorCode(ERR_UNKNOW));
    GoHome();
    co_return;
  }
  SceneLoadManager& loading = SceneLoadManager::Instance();
  loading.AddLoadProcess(SceneLoadManager::kFivePoint);

  const BattlePreload preload(*battle_);
  co_await preload.Load();
  ShowBattle();
  while (!steps_->Begin()) co_await NextFrame();
  loading.AddLoadProcess(SceneLoadManager::kFullPoint);
}

bool BattleManager::BuildBattle() {
  try {
    const auto text = app_.assets.Load<TextAsset>(BattleAssets::kPath);
    if (!text) throw std::runtime_error("The data has no rooms and bodies.");
    assets_.emplace().Read(text->content);
    battle_.emplace(battleRecord_.setup, *assets_);
    if (battle_->data.battleType == BattleType::BT_INVALID) sandbox_ = std::make_unique<BattleSandbox>(*battle_);
    revivals_.emplace(*this);
    runEvents_.emplace(*this);
    if (isReplay_) {
      steps_ = std::make_unique<RecordedSteps>(battleRecord_);
    } else if (battle_->setup.isTeam && makeTeamSteps) {
      steps_ = makeTeamSteps(*battle_);
    } else {
      steps_ = std::make_unique<LocalSteps>();
    }
    end_.emplace(*this, *steps_, app_.preferences);
    return true;
  } catch (const std::exception& error) {
    Log::Error("There can be no battle: {0}", error.what());
    return false;
  }
}

void BattleManager::ShowBattle() {
  Object& root = app_.scenes.New("BattleRoot");
  stage_ = &root.Add<BattleStage>();
  stage_->camera = app_.scenes.FindComponent<SceneCamera>();
  stage_->bossLoot = std::exchange(bossLoot_, {});
  const Hero* hero = GetPlayer();
  stage_->Follow(*battle_, hero ? hero->entityId : -1);
  Publish(battle_->Events());
}

// ----- End -----

void BattleManager::Leave() {
  Dispose();
  if (onLeave) return onLeave();
  hasJustLeft = true;
  SceneLoadManager& loading = SceneLoadManager::Instance();
  loading.Load(kLobbyScene, [&loading] { loading.AddLoadProcess(SceneLoadManager::kFullPoint); });
}

// Without a line, too: once that is back, it would take him into the fight again, and the others would wait for him.
void BattleManager::LeaveTeam() {
  if (!battleRecord_.setup.isTeam || isReplay_) return;
  RoomClient& room = RoomClient::Instance();
  room.InRoom() ? void(room.LeaveRoom()) : room.Disconnect();
}

// A stage without a trial is nobody's.
bool BattleManager::HasServer() const {
  return !isReplay_ && !battle_->data.inSimulator &&
         (battle_->data.trialType > 0 || battle_->data.battleType != BattleType::BT_PVE);
}

void BattleManager::OfferToAskAgain(const Callback<>& ask) {
  ScreenManager::Instance().ShowDialog({.content = std::string(Lang::BattlePve::ResultNotReady.Get()),
                                        .yesText = std::string(Lang::BattlePve::Again.Get()),
                                        .noText = std::string(Lang::BattlePve::BackToLobby.Get()),
                                        .backIsYes = true},
                                       ask, Bind<&BattleManager::GoHome>(this));
}

void BattleManager::GoHome() {
  LeaveTeam();
  Leave();
}

void BattleManager::Dispose() {
  if (savesRecords && battle_ && !isReplay_ && !sandbox_) Guard("the battle's record", [this] { SaveBattleRecord(); });
  Guard("the battle's log", [this] { log.SaveLogToFile(); });
  loading_.Stop();
  if (stage_) stage_->GetObject().Destroy();
  end_.reset();
  steps_.reset();
  revivals_.reset();
  runEvents_.reset();
  sandbox_.reset();
  battle_.reset();
  assets_.reset();
  bossLoot_.clear();
  isReplay_ = false;
}

// ----- Records -----

// Named after the battle's seed and the time, in the 100 ns since 1601 by which such files have always been sorted.
void BattleManager::SaveBattleRecord() {
  if (battleRecord_.steps == 0) return;
  if (battle_ && !isReplay_) battleRecord_.hash = battle_->StateHash();
  using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
  constexpr std::int64_t kYear1970 = 116'444'736'000'000'000;
  const auto now = std::chrono::duration_cast<Ticks>(std::chrono::system_clock::now().time_since_epoch()).count();
  const std::string path =
      Format("{0}/{1}_{2}.dat", recordFolder_, battleRecord_.setup.data.randFactor, now + kYear1970);
  WriteFile(path, WriteBattleRecord(battleRecord_));
  Log::Info("The battle was recorded: {0}", path);
}

// ----- Course -----

void BattleManager::Fight() {
  AudioMgr& audio = AudioMgr::Instance();
  const auto map = GetConfigDic<MapData>().Find(battle_->data.battleId);
  if (map) audio.PlayGameMusic(map->bgPath);  // bosses bring their own
  audio.ChangeAudioMixerState(AudioMixerState::AMS_NO_BATTLE);
  Input({.kind = InputKind::kStart});
  BattleTracks::Begin(*this);
}

void BattleManager::Pause(bool paused) {
  AudioMgr& audio = AudioMgr::Instance();
  paused ? audio.ChangeAudioMixerState(AudioMixerState::AMS_IN_PAUSE) : audio.ResumeLastAudioState();
  constexpr std::string_view kHeartbeat = "Common/Music/Heartbeat";
  paused ? audio.PauseSoundClip(kHeartbeat) : audio.ResumeSoundClip(kHeartbeat);
  Input({.kind = InputKind::kPause, .flag = paused});
}

void BattleManager::ThrowLoot(const std::vector<LootItem>& items) {
  if (stage_) stage_->ThrowLoot(items);
}

void BattleManager::Input(BattleInput input) {
  if (!battle_) return;
  if (const Hero* hero = GetPlayer()) input.userId = hero->userId;
  steps_->Input(std::move(input));
}

void BattleManager::Update(float seconds) {
  if (!battle_ || !stage_) return;
  for (int i = 0; i < kMostSteps && battle_ && !end_->IsGivenUp(); ++i) {
    const auto inputs = steps_->Next(i == 0 ? seconds : 0);
    if (!inputs) break;
    Step(*inputs);
  }
  if (!battle_) return;  // a listener left it
  if (steps_->IsOver()) {
    Log::Info("EndRecord Game!!");
    const bool isSame = battleRecord_.hash == 0 || battleRecord_.hash == battle_->StateHash();
    if (!isSame) Log::Warning("The replay shows another battle than was fought: the game has changed since.");
    return Leave();
  }
  end_->Update(seconds);
  if (stage_) stage_->Place(steps_->Part());
}

void BattleManager::Step(const std::vector<BattleInput>& inputs) {
  if (!isReplay_) battleRecord_.Add(inputs);
  battle_->Step(inputs);
  if (log.isOn) log.Print(Format("{0} {1}", battle_->frameCount(), battle_->StateHash()));
  stage_->Show(battle_->Events());
  Publish(battle_->Events());
}

void BattleManager::Publish(const BattleEvents& events) {
  std::vector<MessageSent> messages;
  for (const BattleEvent& event : events) {
    if (const auto* message = std::get_if<MessageSent>(&event)) messages.push_back(*message);
  }
  for (const MessageSent& message : messages) {
    if (!battle_) return;  // a listener ended it, and the texts with it
    if (const auto offer = message.As<BattleViewMsg::RogueRebirth>()) {
      revivals_->Offer(offer->byItem, offer->byAdvert);
    } else {
      Publish(message);
    }
  }
}

// A listener may end the battle, and its texts with it: the others hear copies.
void BattleManager::Publish(const MessageSent& message) {
  std::array<std::string, std::tuple_size_v<decltype(message.fields)>> texts;
  auto fields = message.fields;
  for (std::size_t i = 0; i < fields.size(); ++i) {
    if (fields[i].Is<std::string_view>()) fields[i] = texts[i] = fields[i].As<std::string>();
  }
  MessageManager::Instance().DispatchMsgByType(message.id, Args(fields));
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
