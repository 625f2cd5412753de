#include <algorithm>

#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "net/messages/task.pb.h"
#include "player/models/task_model.h"
#include "ui/chapter/stage_map.h"
#include "ui/framework/popup.h"
#include "ui/framework/red_point.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"
#include "ui/hero/hero_tab.h"
#include "ui/lobby/entrances.h"
#include "ui/rogue/main_rogue.h"
#include "ui/rogue/tales.h"
#include "ui/rogue/wild_boss.h"

namespace {
constexpr Entrance kRewards{.name = "rewards",
                            .icon = "Ui|chest",
                            .label = Lang::Chapter(112),
                            .view = ViewType::MainRogueTaskView,
                            .hasMark = [] { return UserInfoManager::Instance().RedTip(TipPlace::MainRogueTask); }};

void OpenHero() { OpenScreen(ViewType::HeroView, FindHeroHint().tab); }

// Tells a world by who rules it, and how much of it is done.
void AddWorldTab(Object& group, int world) {
  const std::string_view boss = MainRogue::GradesOf(world).back()->bossPath;
  AddMapTab(group, "world" + std::to_string(world), "MonsterIcon|" + std::string(boss.substr(boss.rfind('/') + 1)),
            MainRogue::ProgressIn(world));
}
}  // namespace

// The worlds of the runs, one map each. An open grade leads to the screen before its fight; beside the map are the wild
// bosses that sweeps draw near, and the tales of the world's servants.
class MainRoguePveView final : public View<ViewType::MainRoguePveView> {
 public:
  PanelOf<StageMap> map{*this, "map"};
  Tabs worlds{*this, "worlds", &MainRoguePveView::ShowWorld};
  Button back{*this, "back", &MainRoguePveView::HideView};
  Node side{*this, "side"};  // what gives way to the panel of a stage
  Button atlas{*this, "side/atlas", " ", &MainRoguePveView::OnClickToSelectWorldBtn};
  Node heroHint{*this, "side/heroHint"};  // what can be done for the hero
  Text heroHintText{*this, "side/heroHint/text"};
  Picture atlasIcon{*this, "side/atlas/icon", "Ui|map"};
  PanelOf<WildBossPanel> boss{*this, "side/boss"};
  PanelOf<SoulStoryTaskNode> tales{*this, "side/tales"};
  On chosenWorld{*this, MsgType::MainRoguePveMsg::kSeletGroup, &MainRoguePveView::OnWorldChosen};
  On swept{*this, MsgType::MainRoguePveMsg::kUpdateShowDefultGroup, &MainRoguePveView::ShowWorlds};
  On found{*this, MsgType::MainRoguePveMsg::kUpdateShowWildBoss, &MainRoguePveView::ShowPanels};
  On taskChanged{*this, MsgType::TaskMsg::kRefreshMsg, &MainRoguePveView::ShowPanels};
  On taleOpened{*this, MsgType::SoulStoryTaskViewMsg::ShowSoulPanel, &MainRoguePveView::ShowTale};
  On closed{*this, MsgType::ViewMsg::hideSelf, &MainRoguePveView::OnClosed};

  MainRoguePveView() {
    backdrop = Backdrop::World;
    moneyTopInfo_ = {{MonenyTopType::Action}, {true}};
  }
  void OnCreate() override;
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  int FirstWorld() const;
  void OnTasks(const GetMainRogueTaskResponse& reply);
  void ShowWorlds();
  void ShowPanels();
  void ShowTale(const Args& args);
  void ShowWorld(int tab);
  void OnWorldChosen(const Args& args) { worlds->SwitchToTab(args[0].As<int>() - 1); }
  void OnClickToSelectWorldBtn() { OpenScreen(ViewType::MainRogueWorldView); }
  static MapStage StageOf(const MainrogueData& grade);
  void OnStage(int stage);
  void ShowSide(bool shown);
  void OnClosed(const Args& args);

  std::vector<Weak<EntranceButton>> entrances_;
  std::vector<const MainrogueData*> grades_;  // of the world on display
  int world_ = 1;                             // on display
  std::optional<int> chosen_;                 // the stage whose panel is open
};
REGISTER_VIEW(MainRoguePveView);

void MainRoguePveView::OnCreate() {
  constexpr float kSize = 142, kStep = 180;
  ViewBase::OnCreate();
  Vec2f place{-36, 36};
  static const Entrance hero = EntranceTo(ViewType::HeroView).Opens(&OpenHero);
  for (const Entrance* entrance : {&hero, &kRewards, &EntranceTo(ViewType::TaskView)}) {
    entrances_.push_back(&EntranceButton::Build(side.GetObject(), *entrance, EntranceButton::Look::Round, kSize));
    entrances_.back()->GetObject().area = Area::At({1, 0}, place, {kSize, kSize});
    place.x -= kStep;
  }
}

void MainRoguePveView::BeginShow(const Args& args) {
  ViewBase::BeginShow(args);
  side.GetObject().GetOrAdd<CanvasGroup>().alpha = 1;
  map->onStage = [this](int stage) { OnStage(stage); };
  world_ = FirstWorld();
  ShowWorlds();
  Send<GetMainRogueTask>({}, &MainRoguePveView::OnTasks);
}

void MainRoguePveView::OnTasks(const GetMainRogueTaskResponse& reply) {
  TaskModel& tasks = OwnTasks();
  tasks.Setup(TaskFamily::MainRogue, reply.tasklist());
  tasks.Setup(TaskFamily::SoulStory, reply.storytasklist());
  ShowPanels();
}

void MainRoguePveView::ShowWorlds() {
  worlds.GetObject().DestroyChildren();
  std::vector<std::string> names;
  for (int world = 1; !MainRogue::GradesOf(world).empty(); ++world) {
    names.emplace_back(Utility::GetLangValueByLine(MainRogue::GradesOf(world).front()->groupText));
    AddWorldTab(worlds.GetObject(), world);
  }
  worlds->InitTabGroup(names, world_ - 1);
}

void MainRoguePveView::ShowPanels() {
  boss->InitWildBossInfo();
  tales->InitNode(world_);
}

void MainRoguePveView::ShowTale(const Args& args) {
  ShowPopup<SoulStoryDetails>(GetObject()).Show(*args[0].As<const SoulstorytaskData*>());
}

// Where the player's best run was; the next one once that world is passed.
int MainRoguePveView::FirstWorld() const {
  const MainLine best = UserInfoManager::Instance().bestRun;
  const auto grade = GetConfigDic<MainrogueData>().Find(best.grade);
  if (!grade) return 1;
  const int world = MainRogue::World(*grade);
  const bool isPassed =
      grade->id == MainRogue::GradesOf(world).back()->id && best.stage == MainRogue::RushStage(*grade).stage;
  return isPassed && !MainRogue::GradesOf(world + 1).empty() ? world + 1 : world;
}

void MainRoguePveView::ShowWorld(int tab) {
  world_ = tab + 1;
  grades_ = MainRogue::GradesOf(world_);
  std::vector<MapStage> stages;
  for (const MainrogueData* grade : grades_) stages.push_back(StageOf(*grade));
  // Of several that wait for the same only the first says it.
  for (std::size_t i = stages.size(); i-- > 1;) {
    if (stages[i].state == MapStage::State::Locked && stages[i].remark == stages[i - 1].remark) stages[i].remark = {};
  }
  if (!stages.empty()) map->Show(grades_.front()->groupNodePath, stages);
  ShowPanels();
}

MapStage MainRoguePveView::StageOf(const MainrogueData& grade) {
  const std::string boss(grade.bossPath);
  if (!MainRogue::HasLevel(grade)) {
    return {.state = MapStage::State::Locked, .remark = Format(Lang::Chapter(83).Get(), grade.guadianLv), .boss = boss};
  }
  if (!MainRogue::HasPassedPrevious(grade)) {
    return {.state = MapStage::State::Locked, .remark = std::string(Lang::Chapter(84).Get()), .boss = boss};
  }
  const MainLine best = UserInfoManager::Instance().bestRun;
  const int rush = MainRogue::RushStage(grade).stage;
  const int reached = best.grade > grade.id ? rush : best.grade == grade.id ? best.stage : 0;
  return {.state = reached >= rush ? MapStage::State::Done : MapStage::State::Next,
          .name = std::string(Utility::GetLangValueByLine(grade.rogueNameText)),
          .remark = Format("{0} / {1}", reached, rush),
          .boss = boss};
}

void MainRoguePveView::OnStage(int stage) {
  const MainrogueData& grade = *grades_[static_cast<std::size_t>(stage)];
  chosen_ = stage;
  map->Travel(stage);
  map->LookAt(stage, true);
  ShowSide(false);
  OpenScreen(ViewType::RogueInfoView, &grade);
}

void MainRoguePveView::OnClosed(const Args& args) {
  if (!args.empty() && args[0].As<ViewType>() != ViewType::RogueInfoView) return;  // none named: the one in front
  if (chosen_) map->LookAt(*std::exchange(chosen_, {}), false);
  ShowSide(true);
}

void MainRoguePveView::Renew() {
  for (const Weak<EntranceButton>& entrance : entrances_) entrance->Refresh();
  const std::string hint = FindHeroHint().text;
  heroHintText.Set(hint);
  heroHint.GetObject().SetActive(!hint.empty());
}

void MainRoguePveView::ShowSide(bool shown) {
  GetApp().tweens.Play(FadeTo(side.GetObject().GetOrAdd<CanvasGroup>(), shown ? 1 : 0, 0.2f));
}
