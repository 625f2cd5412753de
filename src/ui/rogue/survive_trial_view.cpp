#include <algorithm>
#include <string>
#include <vector>

#include "config/tables/surviveroguesub.h"
#include "config/text_reference.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/messages/rogue.pb.h"
#include "player/models/survive_info.h"
#include "player/models/task_model.h"
#include "player/rules/open_times.h"
#include "player/user_info_manager.h"
#include "ui/chapter/stage_map.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/time_left.h"

// The survival trials: chapters that are open always or for a time, the map of their grades, and how many coins they
// still yield.

namespace {
std::vector<const SurviveroguesubData*> GetSuitableDatas(const SurviverogueData& chapter) {
  std::vector<const SurviveroguesubData*> grades;
  for (const SurviveroguesubData& row : GetConfigDic<SurviveroguesubData>()) {
    if (row.groupId == chapter.id) grades.push_back(&row);
  }
  std::ranges::sort(grades, {}, &SurviveroguesubData::grade);
  return grades;
}

// How many of a grade's goals have been rewarded; nothing where the server doesn't tell.
std::string GoalsOf(const SurviveroguesubData& grade) {
  const auto& groups = OwnSurvive().groupTaskProgressList;
  const auto goals = std::ranges::find(groups, grade.gradeTask, &SurviveInfo::GroupProgress::groupId);
  return goals == groups.end() || goals->total == 0 ? std::string() : Format("{0}/{1}", goals->current, goals->total);
}

std::string OpeningText(const ChapterOpening& opening) {
  static constexpr TimeLeftRow kPeriod[] = {{kDay, Lang::Chapter(156)},
                                            {kHour, Lang::Chapter(157)},
                                            {kMinute, Lang::Chapter(158)},
                                            {kSecond, Lang::Chapter(159)}};
  switch (opening.state) {
    case ChapterOpening::Always:
      return std::string(Lang::Chapter(98));
    case ChapterOpening::Next:
      return std::string(Lang::Chapter(99));
    case ChapterOpening::Closed:
      return std::string(Lang::Chapter(103));
    case ChapterOpening::Now:
      break;
  }
  return opening.end ? TimeLeftText(TimeManager::Instance().GetLeftTimeSpan(*opening.end), kPeriod) : std::string();
}
}  // namespace

class SurviveTrialView final : public View<ViewType::SurviveTrialView> {
 public:
  PanelOf<StageMap> map{*this, "map"};
  Tabs chapters{*this, "chapters", &SurviveTrialView::ShowChapter};
  Button back{*this, "back", &SurviveTrialView::HideView};
  Text heading{*this, "heading", Lang::Chapter(97)};
  Button coins{*this, "coins", Lang::Chapter(104), &SurviveTrialView::ShowCoins};
  Picture coinIcon{*this, "coins/icon", "Ui|coin"};
  ProgressBar coinBar{*this, "coins/bar"};
  Text coinCount{*this, "coins/count"};
  Text resetTime{*this, "resetTime"};
  On capsRaised{*this, MsgType::SurviveRogueViewMsg::kGaChaLimitPointUpdate, &SurviveTrialView::SetupWeekPoints};
  On outOfTime{*this, MsgType::TrialViewMsg::kChapterSurviveUpdateDataOnTime, &SurviveTrialView::AskAnew};
  On closed{*this, MsgType::ViewMsg::hideSelf, &SurviveTrialView::OnClosed};
  Every second{*this, 1, &SurviveTrialView::ShowTimes};

  SurviveTrialView() {
    backdrop = Backdrop::World;
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MonenyTopType::Action}, {true}};
  }

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    map->onStage = [this](int stage) { OnStage(stage); };
    OpenWith<SurviveRogueGetInfo>({}, &SurviveTrialView::OnInfo);
  }

 private:
  void AskAnew() { Send<SurviveRogueGetInfo>({}, &SurviveTrialView::OnInfo); }
  void OnInfo(const SurviveRogueGetInfoResponse& reply) {
    OwnSurvive() = SurviveInfo(reply);
    OwnTasks().Setup(TaskFamily::SurviveCaps, reply.gachalimittask());
    InitTapBtns();
    SetupWeekPoints();
    ShowTimes();
  }

  void InitTapBtns();
  void ShowChapter(int tab);
  void InitLevelInfo();
  static MapStage OnMap(const SurviveroguesubData& grade, int number);
  void OnStage(int stage);
  void OnClosed(const Args& args);
  void SetupWeekPoints();
  void ShowCoins() { OpenScreen(ViewType::SurviveObtainCoinPopView); }
  void ShowTimes();

  std::vector<const SurviverogueData*> rows_;
  std::vector<ChapterOpening::State> states_;  // as the tabs show them
  std::vector<const SurviveroguesubData*> grades_;
  int grade_ = 0;
};
REGISTER_VIEW(SurviveTrialView);

void SurviveTrialView::InitTapBtns() {
  rows_.clear();
  states_.clear();
  chapters.GetObject().DestroyChildren();
  std::vector<std::string> names;
  std::vector<int> locked;
  int first = -1;
  for (const SurviverogueData& row : GetConfigDic<SurviverogueData>()) {
    const int index = int(rows_.size());
    const ChapterOpening opening = OpeningOf(row, TimeManager::Instance().GetDateTime());
    const bool isOpen = opening.state == ChapterOpening::Always || opening.state == ChapterOpening::Now;
    if (!isOpen) locked.push_back(index);
    if (isOpen && first < 0) first = index;
    rows_.push_back(&row);
    states_.push_back(opening.state);
    names.emplace_back(Utility::GetLangValueByLine(row.name));
    // The weapons that the chapter is made for, the others smaller beside the first.
    const std::vector<std::string_view> weapons(Split(row.weaponIconPath, '&').begin(), {});
    AddMapTab(chapters.GetObject(), "chapter" + std::to_string(row.id), isOpen ? weapons.front() : "Ui|lock",
              OpeningText(opening));
    for (std::size_t i = 1; isOpen && i < weapons.size(); ++i) {
      Kit::AddDrawing(*chapters.GetObject().Children().back(), "Weapon" + std::to_string(i), weapons[i],
                      Area::At({0, 0.5f}, {54, 26 - 28 * float(i)}, {42, 42}));
    }
  }
  chapters->InitTabGroup(names, first, locked);
}

void SurviveTrialView::ShowChapter(int tab) {
  if (tab < 0 || states_[std::size_t(tab)] == ChapterOpening::Next ||
      states_[std::size_t(tab)] == ChapterOpening::Closed) {
    return;
  }
  grades_ = GetSuitableDatas(*rows_[std::size_t(tab)]);
  InitLevelInfo();
}

void SurviveTrialView::InitLevelInfo() {
  std::vector<MapStage> stages;
  for (const SurviveroguesubData* grade : grades_) stages.push_back(OnMap(*grade, int(stages.size()) + 1));
  map->Show("Common/WorldMap/Border", stages);
}

MapStage SurviveTrialView::OnMap(const SurviveroguesubData& grade, int number) {
  const Vec2f place = PlaceOnMap(grade.mapPoint);
  if (int(User().guardianData.protectorLevel) < grade.guadianLv) {
    return {
        .state = MapStage::State::Locked, .remark = Format(Lang::Chapter(81).Get(), grade.guadianLv), .place = place};
  }
  return {.state = MapStage::State::Next,
          .name = Format("{0} · {1}", Format(Lang::Chapter(82).Get(), number), Utility::GetLangValueByLine(grade.name)),
          .remark = GoalsOf(grade),
          .place = place};
}

void SurviveTrialView::OnStage(int stage) {
  grade_ = stage;
  map->Travel(stage);
  map->LookAt(stage, true);
  OpenScreen(ViewType::SurviveInfoView, grades_[std::size_t(stage)]);
}

void SurviveTrialView::OnClosed(const Args& args) {
  if (grades_.empty() || (!args.empty() && args[0].As<ViewType>() != ViewType::SurviveInfoView)) return;
  InitLevelInfo();  // goals may have been rewarded
  map->LookAt(grade_, false);
}

void SurviveTrialView::SetupWeekPoints() {
  const SurviveInfo& info = OwnSurvive();
  const int current = info.normal.current + info.timed.current, cap = info.normal.cap + info.timed.cap;
  coinCount.Set(Format("{0}/{1}", current, cap));
  coinBar->SetValueQuietly(cap > 0 ? float(current) / float(cap) : 0);
}

void SurviveTrialView::ShowTimes() {
  static constexpr TimeLeftRow kReset[] = {{kDay, Lang::Chapter(160)},
                                           {kHour, Lang::Chapter(161)},
                                           {kMinute, Lang::Chapter(162)},
                                           {kSecond, Lang::Chapter(163)}};
  const auto left = std::int64_t(OwnSurvive().endTime) - TimeManager::Instance().GetCurrentTime();
  resetTime.Set(left < 0 || rows_.empty() ? std::string() : TimeLeftText({left}, kReset));
  for (std::size_t i = 0; i < rows_.size(); ++i) {
    const ChapterOpening opening = OpeningOf(*rows_[i], TimeManager::Instance().GetDateTime());
    if (opening.state != states_[i]) {  // a period ends, another begins
      states_[i] = opening.state;
      return MessageManager::Instance().Dispatch(MsgType::TrialViewMsg::kChapterSurviveUpdateDataOnTime);
    }
    chapters->GetTab(int(i))->GetObject().Find("Progress")->Get<TextWidget>()->text = OpeningText(opening);
  }
}
