#include <algorithm>

#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "ui/chapter/stage_map.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"
#include "ui/lobby/entrances.h"
#include "ui/rogue/main_rogue.h"

namespace {
constexpr Entrance kRewards{
    .name = "rewards", .icon = "Ui|chest", .label = Lang::Chapter(112), .view = ViewType::MainRogueTaskView};

// Tells a world by who rules it, and how much of it is done.
void AddWorldTab(Object& group, const MainrogueData& last, int passed, int count) {
  const std::string ruler(last.bossPath.substr(last.bossPath.rfind('/') + 1));
  AddMapTab(group, "world" + std::to_string(MainRogue::World(last)), "MonsterIcon|" + ruler,
            Format("{0} / {1}", passed, count));
}
}  // namespace

// The worlds of the runs, one map each. An open grade leads to the screen before its fight.
class MainRoguePveView final : public View<ViewType::MainRoguePveView> {
 public:
  PanelOf<StageMap> map{*this, "map"};
  Tabs worlds{*this, "worlds", &MainRoguePveView::ShowWorld};
  Button back{*this, "back", &MainRoguePveView::HideView};
  Node side{*this, "side"};  // what gives way to the panel of a stage
  On closed{*this, MsgType::ViewMsg::hideSelf, &MainRoguePveView::OnClosed};
  On money{*this, MsgType::ItemMsg::CoinTypeUpdate, &MainRoguePveView::Refresh};
  On redPoint{*this, MsgType::LobbyViewMsg::CheckRedPoint, &MainRoguePveView::Refresh};

  MainRoguePveView() {
    hasCard = false;
    moneyTopInfo_ = {{MonenyTopType::Action}, {true}};
  }
  void OnCreate() override;
  void BeginShow(const Args& args) override;

 private:
  static std::vector<const MainrogueData*> GradesOf(int world);
  int FirstWorld() const;
  void ShowWorld(int tab);
  static MapStage StageOf(const MainrogueData& grade);
  void OnStage(int stage);
  void Refresh();
  void ShowSide(bool shown);
  void OnClosed(const Args& args);

  std::vector<Weak<EntranceButton>> entrances_;
  std::vector<const MainrogueData*> grades_;  // of the world on display
  int chosen_ = 0;
};
REGISTER_VIEW(MainRoguePveView);

void MainRoguePveView::OnCreate() {
  constexpr float kSize = 142, kStep = 180;
  ViewBase::OnCreate();
  Vec2f place{-36, 36};
  for (const Entrance* entrance : {&EntranceTo(ViewType::HeroView), &kRewards, &EntranceTo(ViewType::TaskView)}) {
    entrances_.push_back(&EntranceButton::Build(side.GetObject(), *entrance, EntranceButton::Look::Round, kSize));
    entrances_.back()->GetObject().area = Area::At({1, 0}, place, {kSize, kSize});
    place.x -= kStep;
  }
}

void MainRoguePveView::BeginShow(const Args& args) {
  ViewBase::BeginShow(args);
  side.GetObject().GetOrAdd<CanvasGroup>().alpha = 1;
  Refresh();
  map->onStage = [this](int stage) { OnStage(stage); };
  worlds.GetObject().DestroyChildren();
  std::vector<std::string> names;
  for (int world = 1; !GradesOf(world).empty(); ++world) {
    const auto grades = GradesOf(world);
    names.emplace_back(Utility::GetLangValueByLine(grades.front()->groupText));
    const auto passed = std::ranges::count_if(grades, [](const auto* grade) { return MainRogue::CanSweep(*grade); });
    AddWorldTab(worlds.GetObject(), *grades.back(), static_cast<int>(passed), static_cast<int>(grades.size()));
  }
  worlds->InitTabGroup(names, FirstWorld() - 1);
}

std::vector<const MainrogueData*> MainRoguePveView::GradesOf(int world) {
  std::vector<const MainrogueData*> grades;
  for (const MainrogueData& grade : GetConfigDic<MainrogueData>()) {
    if (MainRogue::World(grade) == world) grades.push_back(&grade);
  }
  return grades;
}

// Where the player's best run was; the next one once that world is passed.
int MainRoguePveView::FirstWorld() const {
  const MainLine best = UserInfoManager::Instance().bestRun;
  const auto grade = GetConfigDic<MainrogueData>().Find(best.grade);
  if (!grade) return 1;
  const int world = MainRogue::World(*grade);
  const bool isPassed = grade->id == GradesOf(world).back()->id && best.stage == MainRogue::RushStage(*grade).stage;
  return isPassed && !GradesOf(world + 1).empty() ? world + 1 : world;
}

void MainRoguePveView::ShowWorld(int tab) {
  grades_ = GradesOf(tab + 1);
  std::vector<MapStage> stages;
  for (const MainrogueData* grade : grades_) stages.push_back(StageOf(*grade));
  // Of several that wait for the same only the first says it.
  for (std::size_t i = stages.size(); i-- > 1;) {
    if (stages[i].state == MapStage::State::Locked && stages[i].remark == stages[i - 1].remark) stages[i].remark = {};
  }
  if (!stages.empty()) map->Show(grades_.front()->groupNodePath, stages);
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
  MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::RogueInfoView, nullptr, &grade);
}

void MainRoguePveView::OnClosed(const Args& args) {
  if (!args.empty() && args[0].As<ViewType>() != ViewType::RogueInfoView) return;  // none named: the one in front
  map->LookAt(chosen_, false);
  ShowSide(true);
}

void MainRoguePveView::Refresh() {
  for (const Weak<EntranceButton>& entrance : entrances_) entrance->Refresh();
}

void MainRoguePveView::ShowSide(bool shown) {
  GetApp().tweens.Play(FadeTo(side.GetObject().GetOrAdd<CanvasGroup>(), shown ? 1 : 0, 0.2f));
}
