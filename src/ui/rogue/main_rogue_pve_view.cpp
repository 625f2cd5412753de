#include <algorithm>

#include "base/messages/mainroguepvemsg.h"
#include "base/messages/soulstorytaskviewmsg.h"
#include "config/marks/mainroguetask.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "core/common/screens/heroview.h"
#include "core/common/screens/mainroguetaskview.h"
#include "core/common/screens/mainrogueworldview.h"
#include "core/common/screens/rogueinfoview.h"
#include "core/common/screens/taskview.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/models/task_model.h"
#include "player/rules/main_rogue.h"
#include "player/user_info_manager.h"
#include "ui/framework/popup.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"
#include "ui/hero/hero_tab.h"
#include "ui/lobby/entrances.h"
#include "ui/parts/red_point.h"
#include "ui/parts/stage_map.h"
#include "ui/rogue/tales.h"
#include "ui/rogue/wild_boss.h"

namespace {
constexpr Entrance kRewards{.name = "rewards",
                            .icon = "Ui|chest",
                            .label = Lang::Chapter::RogueTasks,
                            .view = Screens::MainRogueTaskView::kType,
                            .hasMark = [] { return User().RedTip(Marks::MainRogueTask); }};

void OpenHero() { OpenScreen(Screens::HeroView{.tab = FindHeroHint().tab}); }
}  // namespace

// The worlds of the runs, one map each. An open grade leads to the screen before its fight; beside the map are the wild
// bosses that sweeps draw near, and the tales of the world's servants.
class MainRoguePveView final : public View {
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
  On chosenWorld{*this, &MainRoguePveView::OnWorldChosen};
  On taleOpened{*this, &MainRoguePveView::ShowTale};

  MainRoguePveView() {
    backdrop = Backdrop::World;
    moneyTopInfo_ = {{MoneyType::Action}, {true}};
  }
  void OnCreate() override;
  void BeginShow(const Args& args) override;
  void OnUncovered() override { AskForTasks(); }
  void Renew() override;

 private:
  int FirstWorld() const;
  void AskForTasks() { Send<GetMainRogueTask>({}, &MainRoguePveView::OnTasks, false); }
  void OnTasks(const GetMainRogueTaskResponse& reply);
  void ShowTale(const SoulStoryTaskViewMsg::ShowSoulPanel& message);
  void ShowWorld(int tab);
  void OnWorldChosen(const MainRoguePveMsg::SelectGroup& message) { worlds->SwitchToTab(message.world - 1); }
  void OnClickToSelectWorldBtn() { OpenScreen(Screens::MainRogueWorldView()); }
  void ShowMap();
  static MapStage StageOf(const MainrogueData& grade);

  std::vector<Weak<EntranceButton>> entrances_;
  int world_ = 1;  // on display
};
REGISTER_VIEW(MainRoguePveView);

void MainRoguePveView::OnCreate() {
  constexpr float kSize = 118, kStep = 164;
  View::OnCreate();
  Vec2f place{-32, 18};
  static const Entrance hero = EntranceTo(Screens::HeroView::kType).Opens(&OpenHero);
  for (const Entrance* entrance : {&hero, &kRewards, &EntranceTo(Screens::TaskView::kType)}) {
    entrances_.push_back(&EntranceButton::Build(side.GetObject(), *entrance, EntranceButton::Look::Round, kSize));
    entrances_.back()->GetObject().area = Area::At({1, 0}, place, {kSize, kSize});
    place.x -= kStep;
  }
}

void MainRoguePveView::BeginShow(const Args&) {
  map->onStage = [this](int stage) {
    map->Open(stage, Screens::RogueInfoView{.grade = MainRogue::GradesOf(world_)[stage]});
  };
  std::vector<MapTab> tabs;
  for (int world = 1; !MainRogue::GradesOf(world).empty(); ++world) {
    const MainrogueData& first = *MainRogue::GradesOf(world).front();
    tabs.push_back(
        {.name = "world" + std::to_string(world), .label = std::string(Utility::GetLangValueByLine(first.groupText))});
  }
  InitMapTabs(*worlds, tabs, FirstWorld() - 1);
  AskForTasks();
}

void MainRoguePveView::OnTasks(const GetMainRogueTaskResponse& reply) {
  TaskModel& tasks = OwnTasks();
  tasks.Setup(TaskFamily::MainRogue, reply.tasklist());
  tasks.Setup(TaskFamily::SoulStory, reply.storytasklist());
}

void MainRoguePveView::ShowWorld(int tab) {
  world_ = tab + 1;
  map->ShowStart();
  RenewSoon();
}

void MainRoguePveView::ShowTale(const SoulStoryTaskViewMsg::ShowSoulPanel& message) {
  ShowPopup<SoulStoryDetails>(GetObject()).Show(*message.tale);
}

// Where the player's best run was; the next one once that world is passed.
int MainRoguePveView::FirstWorld() const {
  const MainLine best = User().bestRun;
  const auto grade = GetConfigDic<MainrogueData>().Find(best.grade);
  if (!grade) return 1;
  const int world = MainRogue::World(*grade);
  const bool isPassed =
      grade->id == MainRogue::GradesOf(world).back()->id && best.stage == MainRogue::RushStage(*grade).stage;
  return isPassed && !MainRogue::GradesOf(world + 1).empty() ? world + 1 : world;
}

void MainRoguePveView::Renew() {
  for (int world = 1; !MainRogue::GradesOf(world).empty(); ++world) {
    ShowMapTab(*worlds, world - 1, MainRogue::GradesOf(world).front()->groupTabIcon, MainRogue::ProgressIn(world));
  }
  ShowMap();
  boss->InitWildBossInfo();
  tales->InitNode(world_);
  for (const Weak<EntranceButton>& entrance : entrances_) entrance->Refresh();
  const std::string hint = FindHeroHint().text;
  heroHintText.Set(hint);
  heroHint.GetObject().SetActive(!hint.empty());
}

void MainRoguePveView::ShowMap() {
  const auto grades = MainRogue::GradesOf(world_);
  std::vector<MapStage> stages;
  for (const MainrogueData* grade : grades) stages.push_back(StageOf(*grade));
  // Of several that wait for the same only the first says it.
  for (std::size_t i = stages.size(); i-- > 1;) {
    if (stages[i].state == MapStage::State::Locked && stages[i].remark == stages[i - 1].remark) stages[i].remark = {};
  }
  const auto firstLocked = std::ranges::find(stages, MapStage::State::Locked, &MapStage::state);
  if (firstLocked != stages.end()) {
    const MainrogueData& grade = *grades[firstLocked - stages.begin()];
    firstLocked->promise = Format(Lang::Chapter::NextStage.Get(), Utility::GetLangValueByLine(grade.rogueNameText));
  }
  if (!stages.empty()) map->Show(grades.front()->groupNodePath, stages);
}

MapStage MainRoguePveView::StageOf(const MainrogueData& grade) {
  const std::string boss(grade.bossPath);
  if (!MainRogue::HasLevel(grade)) {
    return {.state = MapStage::State::Locked,
            .remark = Format(Lang::Chapter::GuardianLevelNeeded.Get(), grade.guardianLevel),
            .boss = boss};
  }
  if (!MainRogue::HasPassedPrevious(grade)) {
    return {.state = MapStage::State::Locked, .remark = std::string(Lang::Chapter::PreviousNeeded.Get()), .boss = boss};
  }
  const MainLine best = User().bestRun;
  const int rush = MainRogue::RushStage(grade).stage;
  const int reached = best.grade > grade.id ? rush : best.grade == grade.id ? best.stage : 0;
  return {.state = reached >= rush ? MapStage::State::Done : MapStage::State::Next,
          .name = Format("{0} · {1}", grade.id, Utility::GetLangValueByLine(grade.rogueNameText)),  // locks tell both
          .remark = Format("{0} / {1}", reached, rush),
          .boss = boss};
}
