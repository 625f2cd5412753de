#include <algorithm>

#include "config/cells.h"
#include "config/marks/themeracetask.h"
#include "config/tables/themeracerole.h"
#include "config/tables/themeraceseason.h"
#include "config/tables/themeracetimeline.h"
#include "config/texts/themerace.h"
#include "core/common/screens/themeracecheckroleview.h"
#include "core/common/screens/themeraceheroview.h"
#include "core/common/screens/themeracerankrewardview.h"
#include "core/common/screens/themeracetaskview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/race.h"
#include "net/messages/race.pb.h"
#include "player/models/race_season.h"
#include "player/user_info_manager.h"
#include "ui/framework/back_button.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/page.h"
#include "ui/race/season_view.h"
#include "ui/race/theme_race.h"

namespace {
constexpr LangText kGradeNames[] = {Lang::ThemeRace::GradeNameEasy, Lang::ThemeRace::GradeNameNormal,
                                    Lang::ThemeRace::GradeNameHard, Lang::ThemeRace::GradeNameExpert,
                                    Lang::ThemeRace::GradeNameMaster};
constexpr LangText kRoleGrades[] = {Lang::ThemeRace::GradeEasy, Lang::ThemeRace::GradeNormal,
                                    Lang::ThemeRace::GradeHard, Lang::ThemeRace::GradeExpert,
                                    Lang::ThemeRace::GradeMaster};
std::string NameOf(const LangText (&names)[5], int grade) { return names[std::clamp(grade, 0, 4)]; }

bool IsUnderWay() {
  return OwnThemeRace().fightState == ThemeRaceFightState::GoOnFight ||
         OwnThemeRace().fightState == ThemeRaceFightState::RegainFight;
}
}  // namespace

// A grade to choose, or what it waits for.
class ThemeRaceLvNode final : public UiPart {
 public:
  static constexpr float kHeight = 92;

  Text name{*this, "name"};
  Text needed{*this, "needed"};
  Picture lock{*this, "lock", "Ui|lock"};

  void InitItem(int grade, bool isChosen, std::function<void()> onClick) {
    GetObject().name = "grade" + std::to_string(grade);
    const int level = CellList<int, ','>(ThemeRace::Week()->gradeLimit)[grade];
    const bool isLocked = OwnThemeRace().finishLv + 1 < grade;
    const bool isEarly = !isLocked && User().guardianData.guardianLevel < level;
    name.Set(NameOf(kGradeNames, grade));
    name->color = isChosen ? Kit::kAccent : isLocked || isEarly ? Kit::kQuiet : Kit::kBright;
    lock.Show(isLocked);
    needed.Show(isEarly);
    needed.Set(Format("Lv.{0}", level));
    GetObject().GetOrAdd<ButtonWidget>().onClick = [onClick = std::move(onClick),
                                                    isOpen = !isLocked && !isEarly](const PointerEvent&) {
      if (isOpen) onClick();
    };
  }
};
REGISTER_COMPONENT(ThemeRaceLvNode);

// The theme race: its ranking, and a grade to open, to go on with or to give up.
class ThemeRaceView final : public SeasonView {
 public:
  Text score{*this, "open/runScore"};
  ThemeRaceStages stages{*this, "open/stages"};
  Button giveUp{*this, "open/giveUp", Lang::ThemeRace::GiveUp, &ThemeRaceView::AskGiveUp};
  Button start{*this, "open/start", " ", &ThemeRaceView::Begin};
  Button beside{*this, "open/beside", " ", &ThemeRaceView::CloseGrades};  // around the open list of grades
  Button grade{*this, "open/grade", " ", &ThemeRaceView::ToggleGrades};
  Picture gradeArrow{*this, "open/grade/arrow", "Ui|up"};
  RowList<ThemeRaceLvNode> grades{*this, "open/grades", ThemeRaceLvNode::kHeight};
  HelpButton help{*this, "help", Lang::ThemeRace::HelpContent, Lang::ThemeRace::HelpTitle};

  ThemeRaceView()
      : SeasonView(Screens::ThemeRaceRankRewardView::kType, Screens::ThemeRaceTaskView::kType, Marks::ThemeRaceTask) {}
  void OnCreate() override {
    SeasonView::OnCreate();
    beside.GetObject().GetOrAdd<UiBackButtonNode>().backTargetObj = &beside.GetObject();
    CloseGrades();
  }

 protected:
  RaceSeason& Season() override { return OwnThemeRace(); }

  Titles GetTitles() const override { return TitlesOf<ThemeraceseasonData, ThemeracetimelineData>(OwnThemeRace()); }

  void Ask(bool isFirst) override {
    ThemeRaceGetInfoRequest request;
    request.set_id(1);
    if (isFirst) return OpenWith<ThemeRaceGetInfo>(std::move(request), &ThemeRaceView::OnInfo);
    Send<ThemeRaceGetInfo>(std::move(request), &ThemeRaceView::OnInfo, false);
  }

  void Fill() override {
    using enum ThemeRaceFightState;
    const ThemeRaceInfo& race = OwnThemeRace();
    ownScore.Set(race.score < 1 ? std::string(Lang::ThemeRace::NoScore)
                                : Format(Lang::ThemeRace::OwnScore.Get(), race.score));
    const int points = race.GetCurrentRoundScore(grade_);
    const LangText text =
        race.fightState == RestartFight ? Lang::ThemeRace::LastRunScore : Lang::ThemeRace::CurrentRunScore;
    score.Set(race.fightState == OpenFight ? std::string() : Format(text.Get(), points));
    grade.Show(!IsUnderWay());
    grade.SetText(NameOf(kGradeNames, grade_));
    giveUp.Show(IsUnderWay());
    stages.Show(IsUnderWay());
    if (IsUnderWay()) stages.Renew(race, grade_, race.curFightStage);
    constexpr float kTable = 756, kAboveStages = 580;
    table.GetObject().SetSize({table.GetObject().Size().x, IsUnderWay() ? kAboveStages : kTable});
    start.SetText(race.fightState == OpenFight      ? Lang::ThemeRace::OpenRun.Get()
                  : race.fightState == RestartFight ? Lang::ThemeRace::RestartRun.Get()
                  : race.fightState == GoOnFight    ? Lang::ThemeRace::GoOnRun.Get()
                                                    : Lang::ThemeRace::RegainRun.Get());
    const auto week = ThemeRace::Week();
    grades.Renew(week ? week->stageGrade : 0, [this](ThemeRaceLvNode& node, int i) {
      node.InitItem(i, i == grade_, [this, i] { SelectLevel(i); });
    });
  }

 private:
  void OnInfo(const ThemeRaceGetInfoResponse& reply) {
    OwnThemeRace().InitData(reply);
    const bool isOpen = OwnThemeRace().seasonState == RaceSeasonState::FightOpen;
    grade_ = isOpen && !IsUnderWay() ? int(reply.gradeindex()) : reply.fightgrade();
    if (isOpen && IsUnderWay()) OwnThemeRace().battlePlayerData = ThemeRace::HeroOfRun();
    CloseGrades();
    RenewSoon();
  }

  void ShowGrades(bool shown) {
    for (Widget* part : std::initializer_list<Widget*>{&beside, &grades}) part->Show(shown);
  }
  void CloseGrades() { ShowGrades(false); }
  void ToggleGrades() { ShowGrades(!grades.Shown()); }

  void SelectLevel(int chosen) {
    CloseGrades();
    if (chosen == grade_) return;
    grade_ = chosen;
    const bool isNew = OwnThemeRace().GetCurrentRoundScore(chosen) < 1;
    OwnThemeRace().fightState = isNew ? ThemeRaceFightState::OpenFight : ThemeRaceFightState::RestartFight;
    RenewSoon();
  }

  void Begin() {
    if (ThemeRace::RefuseWithoutFight()) return;
    if (!IsUnderWay()) {
      return OpenScreen(Screens::ThemeRaceCheckRoleView{.grade = grade_});
    }
    if (OwnThemeRace().fightState == ThemeRaceFightState::GoOnFight) {
      ThemeRaceFightStageRequest request;
      request.set_stageindex(std::uint32_t(OwnThemeRace().curFightStage));
      return Send<ThemeRaceFightStage>(std::move(request), &ThemeRaceView::OnGoOn);
    }
    ThemeStageDumpLayerRequest request;
    request.set_layer(std::uint32_t(OwnThemeRace().curFightLayer));
    request.set_costtime(OwnThemeRace().costTime);
    request.set_fightparam(OwnThemeRace().fightJsonData);
    Send<ThemeStageDumpLayer>(std::move(request), &ThemeRaceView::OnRegained);
  }
  void OnGoOn(const ThemeRaceFightStageResponse& reply) {
    OwnThemeRace().supIdList.assign(reply.suplist().begin(), reply.suplist().end());
    ThemeRace::Fight({.grade = grade_,
                      .stage = OwnThemeRace().curFightStage,
                      .layer = OwnThemeRace().curFightLayer,
                      .heroRemains = reply.fightparam()});
  }
  void OnRegained(const ThemeStageDumpLayerResponse& reply) {
    OwnThemeRace().supIdList.assign(reply.suplist().begin(), reply.suplist().end());
    ThemeRace::Fight({.grade = grade_,
                      .stage = OwnThemeRace().curFightStage,
                      .layer = OwnThemeRace().curFightLayer,
                      .seconds = int(OwnThemeRace().costTime),
                      .heroRemains = OwnThemeRace().fightJsonData,
                      .isResumed = true});
  }

  void AskGiveUp() {
    ScreenManager::Instance().ShowDialog(Lang::ThemeRace::GiveUpConfirm.Get(), [self = Weak<ThemeRaceView>(this)] {
      if (!self) return;
      ThemeRaceGiveUpRequest request;
      request.set_id(1);
      self->Send<ThemeRaceGiveUp>(std::move(request), &ThemeRaceView::OnGivenUp);
    });
  }
  void OnGivenUp() { Ask(false); }

  int grade_ = 0;
};
REGISTER_VIEW(ThemeRaceView);

// ----- The role -----

class ThemeRaceCheckRoleNode final : public UiPart {
 public:
  static constexpr Vec2f kSize{420, 760};

  Picture card{*this, "card", "Ui|glass"};
  Text name{*this, "name"};
  Node hero{*this, "hero"};
  Button details{*this, "details", Lang::ThemeRace::HeroDetails, &ThemeRaceCheckRoleNode::ShowDetails};
  Button choose{*this, "choose", Lang::ThemeRace::HeroChoose, [](ThemeRaceCheckRoleNode& node) { node.onChoose(); }};

  std::function<void()> onChoose;

  void InitItem(int role) {
    GetObject().name = "role" + std::to_string(role);
    player_ = ThemeRace::HeroOf(role);
    name.Set(player_.modelName);
    ThemeRace::ModelIn(hero).Show(player_.avatarData);
  }

 private:
  void ShowDetails() {
    const BattlePlayerData* player = &player_;
    OpenScreen(Screens::ThemeRaceHeroView{.player = player});
  }

  BattlePlayerData player_;
};
REGISTER_COMPONENT(ThemeRaceCheckRoleNode);

// Who runs a grade: one of the roles of the week.
class ThemeRaceCheckRoleView final : public View {
 public:
  Button back{*this, "back", &ThemeRaceCheckRoleView::HideView};
  Text heading{*this, "heading"};
  GridList<ThemeRaceCheckRoleNode> roles{*this, "roles", ThemeRaceCheckRoleNode::kSize, 36};

  ThemeRaceCheckRoleView() { backdrop = Backdrop::Room; }
  void OnCreate() override {
    View::OnCreate();
    roles.growth = 1.3f;
  }
  void BeginShow(const Args& args) override {
    const Screens::ThemeRaceCheckRoleView opened = args;
    grade_ = opened.grade;
    heading.Set(Format(Lang::ThemeRace::ChooseHeroTitle.Get(), NameOf(kRoleGrades, grade_)));
    const auto week = ThemeRace::Week();
    const CellList<IntList> ofGrades(week ? week->setRole : std::string_view());
    const IntList ids = ofGrades[grade_];
    roles_.assign(ids.begin(), ids.end());
    roles.Show(int(roles_.size()), [this](ThemeRaceCheckRoleNode& node, int i) {
      node.InitItem(roles_[i]);
      node.onChoose = [this, role = roles_[i]] { Choose(role); };
    });
  }

 private:
  void Choose(int role) {
    if (ThemeRace::RefuseWithoutFight()) return;
    ThemeRaceOpenGradeRequest request;
    request.set_grade(std::uint32_t(grade_));
    request.set_roleid(std::uint32_t(role));
    Send<ThemeRaceOpenGrade>(std::move(request), &ThemeRaceCheckRoleView::OnOpened);
  }
  void OnOpened(const ThemeRaceOpenGradeResponse& reply, const ThemeRaceOpenGradeRequest& request) {
    ThemeRaceInfo& race = OwnThemeRace();
    race.supIdList.assign(reply.suplist().begin(), reply.suplist().end());
    race.roleId = int(request.roleid());
    race.bagItems.clear();  // those of an earlier run
    race.reviveTimes.clear();
    race.curFightStage = 0;
    race.curFightLayer = 1;
    race.battlePlayerData = ThemeRace::HeroOf(race.roleId);
    ThemeRace::Fight({.grade = grade_});
  }

  int grade_ = 0;
  std::vector<int> roles_;
};
REGISTER_VIEW(ThemeRaceCheckRoleView);
