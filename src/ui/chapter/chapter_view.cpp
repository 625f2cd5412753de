#include <algorithm>
#include <string>
#include <vector>

#include "config/enums/chaptershowtype.h"
#include "config/enums/guidelevelp.h"
#include "config/tables/guidelevel.h"
#include "config/texts/battlearena.h"
#include "config/texts/chapter.h"
#include "config/texts/commontips.h"
#include "core/common/screens/beaconview.h"
#include "core/common/screens/chapterdailyview.h"
#include "core/common/screens/chapterview.h"
#include "core/common/screens/fightraceview.h"
#include "core/common/screens/mainchapterdiffview.h"
#include "core/common/screens/proptrialview.h"
#include "core/common/screens/spacetowermainview.h"
#include "core/common/screens/specifictrialview.h"
#include "core/common/screens/survivetrialview.h"
#include "core/common/screens/themeraceview.h"
#include "core/common/screens/trialview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/models/trial_info.h"
#include "player/rules/functions.h"
#include "ui/framework/lists.h"
#include "ui/framework/view_manager.h"
#include "ui/parts/page.h"

namespace {
enum class ChapterTab : std::uint8_t { Challenge, Online, Pvp };

// A way to fight outside of the expeditions.
struct Mode {
  std::string_view name;  // of its card, and of the picture on it
  ChapterTab tab;
  LangText label;
  ViewType view;
  GuideLevelP function = {};      // that must be open, if any
  ChapterShowType showType = {};  // with which the hub opens it by itself
  bool isTested = false;          // then, too
};

constexpr Mode kModes[] = {
    {"main", ChapterTab::Challenge, Lang::Chapter::MainTrials, Screens::MainChapterDiffView::kType},
    {"daily", ChapterTab::Challenge, Lang::Chapter::DailyTrial, Screens::ChapterDailyView::kType,
     GuideLevelP::dailyTrial, ChapterShowType::DailyTrial},
    {"survive", ChapterTab::Challenge, Lang::Chapter::SurvivalTrial, Screens::SurviveTrialView::kType,
     GuideLevelP::surviveTrial, ChapterShowType::SurviveTrial},
    {"tower", ChapterTab::Challenge, Lang::Chapter::SpaceTower, Screens::SpaceTowerMainView::kType,
     GuideLevelP::spaceTower, ChapterShowType::SpaceTower},
    {"special", ChapterTab::Challenge, Lang::Chapter::SpecialTrials, Screens::SpecificTrialView::kType},
    {"key", ChapterTab::Online, Lang::Chapter::KeyTrial, Screens::PropTrialView::kType, GuideLevelP::propTrial,
     ChapterShowType::PropTrial},
    {"beacon", ChapterTab::Online, Lang::Chapter::Beacons, Screens::BeaconView::kType, GuideLevelP::beacon,
     ChapterShowType::Beacon},
    {"theme", ChapterTab::Pvp, Lang::Chapter::ThemeRace, Screens::ThemeRaceView::kType, GuideLevelP::themeRace,
     ChapterShowType::ThemeRace, true},
    {"arena", ChapterTab::Pvp, Lang::BattleArena::ArenaName, Screens::FightRaceView::kType, GuideLevelP::fightRace,
     ChapterShowType::FightRace, true},
};

// Which tab the hub begins with; none for what doesn't name one.
const ChapterTab* TabOf(ChapterShowType showType) {
  static constexpr ChapterTab kTabs[] = {ChapterTab::Challenge, ChapterTab::Online, ChapterTab::Pvp};
  const auto mode = std::ranges::find(kModes, showType, &Mode::showType);
  if (mode != std::end(kModes)) return &mode->tab;
  switch (showType) {
    case ChapterShowType::Lobby:
    case ChapterShowType::Challenge:
      return &kTabs[0];
    case ChapterShowType::Online:
      return &kTabs[1];
    case ChapterShowType::Pvp:
      return &kTabs[2];
    default:
      return nullptr;
  }
}

bool RefuseClosed(const Mode& mode) {
  if (IsFunctionOpen(mode.function)) return false;
  const auto row = GetConfigDic<GuidelevelData>().Find(static_cast<int>(mode.function));
  if (row && row->textType == 2) ScreenManager::Instance().ShowTip(Lang::Chapter::RogueLockedTip.Get());
  if (row && row->textType == 1) ScreenManager::Instance().ShowTip(Lang::Chapter::LockedTip.Get());
  return true;
}

void Open(const Mode& mode) {
  const bool isOnTheWay = OwnTrials().GetTrialStruct(TrialType::Main);
  if (mode.view == Screens::MainChapterDiffView::kType && isOnTheWay) {
    return OpenScreen(Screens::TrialView(), "TrialViewLogic");
  }
  if (!ViewLoadManager::Has(mode.view)) return ScreenManager::Instance().ShowTip(Lang::CommonTips::NotAvailable.Get());
  OpenScreen(mode.view);
}
}  // namespace

// The way into a mode: a picture of it, and what a closed one waits for.
class ModeCard final : public UiPart {
 public:
  static constexpr Vec2f kSize{336, 680};

  Picture picture{*this, "picture"};
  Picture frame{*this, "frame", "Modes|frame"};
  Picture shade{*this, "shade", "Ui|white"};
  Picture plate{*this, "plate", "Ui|panelTitle"};
  Text name{*this, "name"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text lockText{*this, "lockText"};

  void Set(const Mode& mode) {
    const bool isOpen = IsFunctionOpen(mode.function);
    GetObject().name = mode.name;
    picture.Set(GetApp().assets.LoadSprite("Modes|" + std::string(mode.name)));
    name.Set(mode.label.Get());
    for (Widget* sign : std::initializer_list<Widget*>{&shade, &lock, &lockText}) sign->Show(!isOpen);
    if (!isOpen) lockText.Set(LockText(mode.function));
    GetObject().GetOrAdd<ButtonWidget>().onClick = [&mode](const PointerEvent&) {
      if (!RefuseClosed(mode)) Open(mode);
    };
  }
};
REGISTER_COMPONENT(ModeCard);

// All that can be fought besides the expeditions. Argument: a ChapterShowType, which names a tab, or a mode that then
// opens by itself.
class ChapterView final : public View {
 public:
  Button back{*this, "back", &ChapterView::HideView};
  Text heading{*this, "heading", Lang::Chapter::Trials};
  Tabs tabs{*this, "tabs", &ChapterView::ShowTab};
  GridList<ModeCard> modes{*this, "modes", ModeCard::kSize, 20};

  ChapterView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Action}, {true}};
  }

  void BeginShow(const Args& args) override {
    const Screens::ChapterView opened = args;
    showType_ = opened.page;
    if (const ChapterTab* tab = TabOf(showType_)) tab_ = *tab;
    OpenWith<GetTrialInfo>({}, &ChapterView::OnTrials);
  }
  void Renew() override {
    shown_.clear();
    for (const Mode& mode : kModes) {
      if (int(mode.tab) == tabs->Selected()) shown_.push_back(&mode);
    }
    modes.Renew(int(shown_.size()), [this](ModeCard& card, int i) { card.Set(*shown_[i]); });
  }

 private:
  void OnTrials(const GetTrialInfoResponse& reply) {
    OwnTrials().TrialOpen(reply.triallist());
    modes.growth = 1.3f;
    tabs->InitTabGroup({Lang::Chapter::TabChallenge, Lang::Chapter::TabOnline, Lang::Chapter::TabPvp}, int(tab_));
    StartRoutine(OpenMode());
  }

  void ShowTab(int) {
    modes->ShowStart();
    RenewSoon();
  }

  // The player shall see where he is before he is led on.
  Routine OpenMode() {
    const auto mode = std::ranges::find(kModes, showType_, &Mode::showType);
    if (showType_ == ChapterShowType{} || mode == std::end(kModes)) co_return;
    co_await Seconds(0.5f);
    if (!mode->isTested || !RefuseClosed(*mode)) Open(*mode);
  }

  ChapterShowType showType_{};
  ChapterTab tab_{};
  std::vector<const Mode*> shown_;
};
REGISTER_VIEW(ChapterView);
