#include <algorithm>

#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "config/tables/mainrogue.h"
#include "config/tables/map.h"
#include "config/tables/rogueeventtext.h"
#include "config/tables/roguestage.h"
#include "config/text_reference.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "session/battle_manager.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view.h"
#include "ui/parts/figure.h"
#include "ui/rogue/stage_sign.h"

namespace {
constexpr float kCloseSeconds = 0.35f, kOpenSeconds = 0.4f;
constexpr float kLeast = 1.5f;  // seconds behind the cover
constexpr float kStep = 196;    // from stage to stage

// Passes, and the one being entered, shine.
const char* PlinthOf(int stage, int now) {
  return stage < now ? "Journey|stageDone" : stage == now ? "Journey|stageNext" : "Journey|stageLocked";
}

std::vector<int> StagesOf(const BattleData& battle) {
  std::vector<const RoguestageData*> stages;
  for (const RoguestageData& row : GetConfigDic<RoguestageData>()) {
    if (row.grade == battle.trialGradeId) stages.push_back(&row);
  }
  std::ranges::sort(stages, {}, &RoguestageData::sort);
  std::vector<int> kinds;
  for (const RoguestageData* row : stages) kinds.push_back(row->stageTag);
  return kinds;
}
}  // namespace

// The way from room to room. Two halves of a cover close over the battle, the hero runs on to the next stage of his
// run, and the cover opens again when he stands in the new room. Opened by RunEvents.
class RogueLoadingView final : public View {
 public:
  Picture left{*this, "left", "Ui|white"};
  Picture right{*this, "right", "Ui|white"};
  Node content{*this, "content"};
  Picture view{*this, "content/view"};
  Picture frame{*this, "content/frame", "Journey|viewFrame"};
  Picture plate{*this, "content/plate", "Ui|glass"};
  Text stage{*this, "content/stage"};
  Text title{*this, "content/name"};
  Text info{*this, "content/info"};
  Node path{*this, "content/path"};

  RogueLoadingView() {
    backdrop = Backdrop::World;
    openSound = "Common/Music/Ui/Back";
  }
  void BeginShow(const Args& args) override;
  void OnFrame() override;

 private:
  void ShowNext(const BattleData& battle, int roomId);
  void ShowLayer(const ThemeRaceData& race);
  void ShowPath(const std::vector<int>& kinds, int next);
  void MoveHalves(float from, float to, float seconds);  // 0: shut, 1: out of sight
  void Close();
  void Open();
  Routine Leave();

  float since_ = 0;
  bool isOpening_ = false;
};
REGISTER_VIEW(RogueLoadingView);

void RogueLoadingView::BeginShow(const Args&) {
  GetObject().GetOrAdd<UiBackButtonNode>().isBaseView = true;  // the pause is seen when the cover has gone
  const Battle* battle = BattleManager::Instance().battle();
  since_ = 0;
  isOpening_ = false;
  if (const auto* passage = battle ? PassageOf(*battle) : nullptr) ShowNext(battle->data, passage->roomId);
  Close();
}

// What waits behind the portal, and where in the run that is. A second room belongs to the same stage.
void RogueLoadingView::ShowNext(const BattleData& battle, int roomId) {
  if (battle.battleType == BattleType::BT_THEME_RACE) return ShowLayer(battle.race);
  const BattleRogueRoomData* next = GetRoomDataById(battle, roomId, battle.run.stageIndex + 1);
  path.Show(next != nullptr);
  stage.Show(next != nullptr);
  if (next) ShowPath(StagesOf(battle), battle.run.stageIndex);
  if (!next) next = GetRoomDataById(battle, roomId, battle.run.stageIndex);
  const auto text = next ? GetConfigDic<RogueeventtextData>().Find(int(next->rogueEventType)) : nullptr;
  title.Set(text ? Utility::GetLangValueByLine(text->name) : "");
  info.Set(text ? Utility::GetLangValueByLine(text->info) : "");
  const auto grade = ConfigUtility::GetMainrogueData(battle.trialGradeId);
  if (grade) view.Set(GetApp().assets.LoadSprite(grade->bigIcon));
}

// Of a race: the layers, and the place that comes.
void RogueLoadingView::ShowLayer(const ThemeRaceData& race) {
  const int next = race.layerIndex + 1;
  path.Show();
  stage.Show();
  std::vector<int> kinds;
  for (const ThemeRaceLayerData& layer : race.layers) kinds.push_back(layer.type);
  ShowPath(kinds, next - 1);
  const auto layer = std::ranges::find(race.layers, next, &ThemeRaceLayerData::layerSort);
  const auto map = layer == race.layers.end() ? nullptr : GetConfigDic<MapData>().Find(layer->mapId);
  title.Set(map ? Utility::GetLangValueByLine(map->name) : "");
  info.Set(map ? Utility::GetLangValueByLine(map->info) : "");
  view.Set(GetApp().assets.LoadSprite("StageView|woods"));
}

// What waits on the whole way, and how far the hero is on it.
void RogueLoadingView::ShowPath(const std::vector<int>& kinds, int next) {
  Object& root = path.GetObject();
  root.DestroyChildren();
  const int count = int(kinds.size());
  next = std::min(next, count - 1);
  if (count == 0) return;
  stage.Set(Format("{0} / {1}", next + 1, count));
  const auto placeOf = [count](int i) { return Vec2f{(float(i) - float(count - 1) / 2) * kStep, 0}; };
  for (int i = 0; i < count; ++i) {
    for (int step = 1; i + 1 < count && step < 4; ++step) {
      Object& foot = Kit::AddSprite(root, "Step", "Journey|step", placeOf(i) + Vec2f{kStep * float(step) / 4, 0});
      foot.Get<ImageWidget>()->color = Color{1, 1, 1, i < next ? 1.f : 0.35f};
    }
  }
  for (int i = 0; i < count; ++i) {
    Object& plinth = Kit::AddSprite(root, "stage" + std::to_string(i + 1), PlinthOf(i, next), placeOf(i));
    plinth.scale = {0.72f, 0.72f, 1};
    if (i <= next) continue;
    Object& sign = Kit::AddSprite(plinth, "Sign", StageSign(kinds[i]), {0, 34});
    const float size = i + 1 == count ? 0.9f : 0.6f;
    sign.scale = {size, size, 1};
  }

  const Hero* hero = BattleManager::Instance().GetPlayer();
  if (!hero) return;
  Object& runner = root.NewChild("Runner");
  runner.area.position = placeOf(std::max(next - 1, 0));
  Figure& figure = Figure::Add(runner, hero->body.path(), 96);
  figure.Play("move");
  GetApp().tweens.Play(
      Tween().Wait(kCloseSeconds).Append(MoveXTo(runner, placeOf(next).x, kLeast - kCloseSeconds)).Call([&figure] {
        figure.Play("stand");
      }));
}

// Each half covers a little more than its own, so that no gap is left between them.
void RogueLoadingView::MoveHalves(float from, float to, float seconds) {
  const float quarter = GetObject().Size().x / 4;
  for (const float side : {-1.f, 1.f}) {
    Object& half = (side < 0 ? left : right).GetObject();
    half.area = {{0.5f, 0}, {0.5f, 1}, {0.5f, 0.5f}, {side * quarter * (1 + 2 * from), 0}, {quarter * 2 + 4, 0}};
    GetApp().tweens.Play(MoveXTo(half, side * quarter * (1 + 2 * to), seconds).SetEase(Ease::OutCubic));
  }
}

void RogueLoadingView::Close() {
  MoveHalves(1, 0, kCloseSeconds);
  CanvasGroup& group = content.GetObject().GetOrAdd<CanvasGroup>();
  group.alpha = 0;
  GetApp().tweens.Play(FadeTo(group, 1, 0.25f).SetDelay(kCloseSeconds * 0.7f));
}

void RogueLoadingView::OnFrame() {
  const Battle* battle = BattleManager::Instance().battle();
  since_ += GetApp().clock.delta;
  if (isOpening_ || since_ < kLeast) return;
  if (!battle || !PassageOf(*battle)) return Open();
  BattleManager::Instance().runEvents()->GoOn();
}

void RogueLoadingView::Open() {
  isOpening_ = true;
  GetApp().tweens.Play(FadeTo(content.GetObject().GetOrAdd<CanvasGroup>(), 0, 0.15f));
  MoveHalves(0, 1.1f, kOpenSeconds);
  StartRoutine(Leave());
}

Routine RogueLoadingView::Leave() {
  co_await Seconds(kOpenSeconds);
  HideView();
}
