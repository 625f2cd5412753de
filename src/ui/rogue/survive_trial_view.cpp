#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "base/messages/trialviewmsg.h"
#include "config/enums/moneytype.h"
#include "config/enums/viewshowmode.h"
#include "config/tables/surviveroguesub.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "core/common/screens/surviveinfoview.h"
#include "core/common/screens/surviveobtaincoinpopview.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "player/models/survive_info.h"
#include "player/models/task_model.h"
#include "player/rules/open_times.h"
#include "player/user_info_manager.h"
#include "ui/framework/tab_group.h"
#include "ui/parts/stage_map.h"
#include "ui/parts/time_left.h"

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

// The weapons that the chapter is made for.
std::vector<std::string_view> WeaponsOf(const SurviverogueData& chapter) {
  return {Split(chapter.weaponIconPath, '&').begin(), {}};
}

std::string OpeningText(const SurviverogueData& chapter) {
  const ChapterOpening opening = OpeningOf(chapter, TimeManager::Instance().GetDateTime());
  static constexpr TimeLeftRow kPeriod[] = {{kDay, Lang::Chapter::PeriodEndDaysHours},
                                            {kHour, Lang::Chapter::PeriodEndHoursMinutes},
                                            {kMinute, Lang::Chapter::PeriodEndMinutesSeconds},
                                            {kSecond, Lang::Chapter::PeriodEndSeconds}};
  switch (opening.state) {
    case ChapterOpening::Always:
      return std::string(Lang::Chapter::SurviveAlwaysOpen);
    case ChapterOpening::Next:
      return std::string(Lang::Chapter::SurviveNextPeriod);
    case ChapterOpening::Closed:
      return std::string(Lang::Chapter::SurviveClosed);
    case ChapterOpening::Now:
      break;
  }
  return opening.end ? TimeLeftText(TimeManager::Instance().GetLeftTimeSpan(*opening.end), kPeriod) : std::string();
}
}  // namespace

class SurviveTrialView final : public View {
 public:
  PanelOf<StageMap> map{*this, "map"};
  Tabs chapters{*this, "chapters", &SurviveTrialView::ShowChapter};
  Button back{*this, "back", &SurviveTrialView::HideView};
  Text heading{*this, "heading", Lang::Chapter::SurvivalTrial};
  Button coins{*this, "coins", Lang::Chapter::CoinCapTitle, &SurviveTrialView::ShowCoins};
  Picture coinIcon{*this, "coins/icon", "Ui|coin"};
  ProgressBar coinBar{*this, "coins/bar"};
  Text coinCount{*this, "coins/count"};
  Text resetTime{*this, "resetTime"};
  On outOfTime{*this, TrialViewMsg::ChapterSurviveUpdateDataOnTime::kId, &SurviveTrialView::AskAnew};
  Every second{*this, 1, &SurviveTrialView::Tick};

  SurviveTrialView() {
    backdrop = Backdrop::World;
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Action}, {true}};
  }

  void BeginShow(const Args&) override {
    map->onStage = [this](int stage) { map->Open(stage, Screens::SurviveInfoView{.grade = grades_[stage]}); };
    OpenWith<SurviveRogueGetInfo>({}, &SurviveTrialView::OnInfo);
  }
  void Renew() override;

 private:
  void AskAnew() { Send<SurviveRogueGetInfo>({}, &SurviveTrialView::OnInfo); }
  void OnInfo(const SurviveRogueGetInfoResponse& reply) {
    OwnSurvive() = SurviveInfo(reply);
    OwnTasks().Setup(TaskFamily::SurviveCaps, reply.gachalimittask());
    InitTapBtns();
  }

  void InitTapBtns();
  void ShowChapter(int tab);
  static MapStage OnMap(const SurviveroguesubData& grade, int number);
  void ShowCoins() { OpenScreen(Screens::SurviveObtainCoinPopView()); }
  void Tick();

  std::vector<const SurviverogueData*> rows_;
  std::vector<ChapterOpening::State> states_;  // as the tabs show them
  const SurviverogueData* chapter_ = nullptr;  // none before the first is chosen
  std::vector<const SurviveroguesubData*> grades_;
};
REGISTER_VIEW(SurviveTrialView);

void SurviveTrialView::InitTapBtns() {
  rows_.clear();
  states_.clear();
  std::vector<MapTab> tabs;
  int first = -1;
  for (const SurviverogueData& row : GetConfigDic<SurviverogueData>()) {
    const ChapterOpening opening = OpeningOf(row, TimeManager::Instance().GetDateTime());
    const bool isOpen = opening.state == ChapterOpening::Always || opening.state == ChapterOpening::Now;
    if (isOpen && first < 0) first = int(rows_.size());
    rows_.push_back(&row);
    states_.push_back(opening.state);
    tabs.push_back({.name = "chapter" + std::to_string(row.id),
                    .label = std::string(Utility::GetLangValueByLine(row.name)),
                    .isClosed = !isOpen});
  }
  InitMapTabs(*chapters, tabs, first);
  for (std::size_t tab = 0; tab < tabs.size(); ++tab) {
    const std::vector<std::string_view> weapons = WeaponsOf(*rows_[tab]);
    for (std::size_t i = 1; !tabs[tab].isClosed && i < weapons.size(); ++i) {
      Kit::AddDrawing(chapters->GetTab(int(tab))->GetObject(), "Weapon" + std::to_string(i), weapons[i],
                      Area::At({1, 0.5f}, {32 - 46 * float(i), -20}, {44, 44}));
    }
  }
}

void SurviveTrialView::ShowChapter(int tab) {
  if (tab < 0 || chapters->GetTab(tab)->GetStatus() == Tab::Status::UnInteraction) return;
  chapter_ = rows_[tab];
  grades_ = GetSuitableDatas(*chapter_);
  map->ShowStart();
  RenewSoon();
}

void SurviveTrialView::Renew() {
  static constexpr TimeLeftRow kReset[] = {{kDay, Lang::Chapter::CoinResetDaysHours},
                                           {kHour, Lang::Chapter::CoinResetHoursMinutes},
                                           {kMinute, Lang::Chapter::CoinResetMinutesSeconds},
                                           {kSecond, Lang::Chapter::CoinResetSeconds}};
  std::vector<MapStage> stages;
  for (const SurviveroguesubData* grade : grades_) stages.push_back(OnMap(*grade, int(stages.size()) + 1));
  if (chapter_) map->Show(chapter_->mapPath, stages);
  SurviveInfo& info = OwnSurvive();
  const auto [current, cap] = info.CoinsOf(chapter_ ? chapter_->type : SurviveInfo::kOrdinary);
  coinCount.Set(Format("{0}/{1}", current, cap));
  coinBar->SetValueQuietly(cap > 0 ? float(current) / float(cap) : 0);
  for (std::size_t i = 0; i < rows_.size(); ++i) {
    const bool isClosed = chapters->GetTab(int(i))->GetStatus() == Tab::Status::UnInteraction;
    std::string_view weapons = rows_[i]->weaponIconPath;
    ShowMapTab(*chapters, int(i), isClosed ? "Ui|lock" : NextPart(weapons, '&'), OpeningText(*rows_[i]));
  }
  const auto left = std::int64_t(info.endTime) - TimeManager::Instance().GetCurrentTime();
  resetTime.Set(left < 0 || rows_.empty() ? std::string() : TimeLeftText({left}, kReset));
}

MapStage SurviveTrialView::OnMap(const SurviveroguesubData& grade, int number) {
  const Vec2f place = PlaceOnMap(grade.mapPoint);
  if (int(User().guardianData.guardianLevel) < grade.guardianLevel) {
    return {.state = MapStage::State::Locked,
            .remark = Format(Lang::Chapter::GuardianLevelLock.Get(), grade.guardianLevel),
            .place = place};
  }
  return {.state = MapStage::State::Next,
          .name = Format("{0} · {1}", number, Utility::GetLangValueByLine(grade.name)),
          .remark = GoalsOf(grade),
          .place = place};
}

void SurviveTrialView::Tick() {
  for (std::size_t i = 0; i < rows_.size(); ++i) {
    const ChapterOpening opening = OpeningOf(*rows_[i], TimeManager::Instance().GetDateTime());
    if (std::exchange(states_[i], opening.state) != opening.state) {  // a period ends, another begins
      return Tell(TrialViewMsg::ChapterSurviveUpdateDataOnTime());
    }
  }
  RenewSoon();
}
