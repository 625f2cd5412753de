#include <algorithm>
#include <string>
#include <vector>

#include "base/messages/trialviewmsg.h"
#include "config/tables/basictrial.h"
#include "config/tables/customtrial.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/maintrial.h"
#include "config/tables/trialscorerank.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/customtrial.h"
#include "config/texts/lobby.h"
#include "core/common/screens/trialview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/models/trial_info.h"
#include "player/rules/fight_value.h"
#include "player/user_info_manager.h"
#include "ui/chapter/trial_logic.h"
#include "ui/framework/view.h"
#include "ui/parts/trial_row.h"

// Where a trial over several maps begins: the main one in one of its difficulties, or a special one.

namespace {
Ref<const GuardianlevelData> Guardian() {
  return ConfigUtility::GetGuardianlevelData(int(User().guardianData.guardianLevel));
}

std::string_view PictureOf(int basicTrial) {
  const auto row = GetConfigDic<BasictrialData>().Find(basicTrial);
  return row ? row->icon : std::string_view();
}
}  // namespace

// ----- The main trial -----

class MainChapterDiffView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::MainTrials};
  Button back{*this, "back", &MainChapterDiffView::HideView};
  RowList<TrialRow> rows{*this, "rows", TrialRow::kHeight};
  Button start{*this, "start", Lang::Chapter::StartTrial, &MainChapterDiffView::Start};

  void BeginShow(const Args&) override {
    trials_.clear();
    chosen_ = 0;
    for (const MaintrialData& row : GetConfigDic<MaintrialData>()) {
      if (row.id < 1) continue;
      if (!IsLocked(row) && OwnFightValue() >= PowerOf(row)) chosen_ = int(trials_.size());  // the hardest that he wins
      trials_.push_back(&row);
    }
  }
  void Renew() override {
    rows.Renew(int(trials_.size()), [this](TrialRow& row, int i) { Fill(row, i); });
    start.GetObject().Get<ImageWidget>()->color = CanStart() ? Color() : Color::Hex(0x8d93a3);  // a touch says why
  }

 private:
  bool CanStart() const { return !trials_.empty() && !IsLocked(*trials_[chosen_]); }
  static bool IsLocked(const MaintrialData& row) { return Guardian()->mainTrialLimit < row.id; }

  // The first guardian level that opens it.
  static std::string LockText(const MaintrialData& row) {
    for (const GuardianlevelData& level : GetConfigDic<GuardianlevelData>()) {
      if (level.mainTrialLimit < row.id) continue;
      return Format(Lang::Chapter::GuardianRankLock.Get(), level.id);
    }
    return std::string(Lang::Chapter::GradeLocked.Get());
  }

  static int PowerOf(const MaintrialData& row) {
    const auto trial = GetConfigDic<BasictrialData>().Find(Int(row.trialId));
    return trial ? PowerFor(*trial, 1) : 0;
  }

  void Fill(TrialRow& row, int i) {
    const MaintrialData& trial = *trials_[i];
    const bool isLocked = IsLocked(trial);
    row.Show(trial.difIcon, Utility::GetLangValueByLine(trial.levelName),
             isLocked ? LockText(trial) : Format(Lang::Lobby::RecommendedPower.Get(), PowerOf(trial)), isLocked,
             i == chosen_);
    row.onClick = [this, i] {
      chosen_ = i;
      RenewSoon();
    };
  }

  void Start() {
    if (!CanStart()) return ScreenManager::Instance().ShowTip(Lang::Chapter::LockedTip.Get());
    MainTrialOpenRequest request;
    request.set_type(std::uint32_t(TrialType::Main));
    request.set_level(std::uint32_t(chosen_ + 1));
    Send<MainTrialOpen>(std::move(request), &MainChapterDiffView::OnOpened);
  }
  void OnOpened(const MainTrialOpenResponse& reply) {
    OwnTrials().TrialOpen(TrialType::Main, reply.trialinfolist());
    HideView();
    OpenScreen(Screens::TrialView{.isNew = true}, "TrialViewLogic");
    Tell(TrialViewMsg::RefreshChapterView());
  }

  std::vector<const MaintrialData*> trials_;
  int chosen_ = 0;
};
REGISTER_VIEW(MainChapterDiffView);

// ----- Special trials -----

class SpecificTrialView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::SpecialTrials};
  Button back{*this, "back", &SpecificTrialView::HideView};
  RowList<TrialRow> rows{*this, "rows", TrialRow::kHeight};

  void Renew() override {
    trials_.clear();
    for (const CustomtrialData& row : GetConfigDic<CustomtrialData>()) trials_.push_back(&row);
    std::ranges::stable_sort(trials_, {}, &CustomtrialData::tapSort);
    rows.Renew(int(trials_.size()), [this](TrialRow& row, int i) { Fill(row, *trials_[i]); });
  }

 private:
  static int GetTrialMaxScore(int basicTrial) {
    const auto trial = GetConfigDic<BasictrialData>().Find(basicTrial);
    int most = 0;
    for (const TrialscorerankData& rank : GetConfigDic<TrialscorerankData>()) {
      if (trial && rank.groupId == trial->scoreRankId) most = std::max(most, rank.scoreRank);
    }
    return most;
  }

  void Fill(TrialRow& row, const CustomtrialData& trial) {
    const bool isStarted = OwnTrials().GetTrialStruct(TrialType::Specific, trial.id);
    const int most = GetTrialMaxScore(trial.trialId), score = OwnTrials().GetTotalScore(TrialType::Specific, trial.id);
    const bool isLocked = !isStarted && int(User().guardianData.guardianLevel) < trial.guardianLevel;
    const std::string state = isLocked ? Format(Lang::Chapter::GuardianLevelNeeded.Get(), trial.guardianLevel)
                              : isStarted
                                  ? Format("{0} {1}", Lang::CustomTrial::NodeScoreLabel.Get(),
                                           Format(Lang::CustomTrial::CurrentScore.Get(), std::min(score, most), most))
                                  : std::string(Lang::Chapter::StartTrial.Get());
    row.Show(PictureOf(trial.trialId), Format("{0}. {1}", trial.id, Utility::GetLangValueByLine(trial.nameText)), state,
             isLocked, isStarted && score >= most);
    row.onClick = [this, id = trial.id, isStarted] { isStarted ? Enter(id, false) : Open(id); };
  }

  void Open(int trial) {
    MainTrialOpenRequest request;
    request.set_type(std::uint32_t(TrialType::Specific));
    request.set_subtype(std::uint32_t(trial));
    request.set_level(1);
    Send<MainTrialOpen>(std::move(request), &SpecificTrialView::OnOpened);
  }
  void OnOpened(const MainTrialOpenResponse& reply, const MainTrialOpenRequest& request) {
    OwnTrials().TrialOpen(TrialType::Specific, reply.trialinfolist());
    Enter(int(request.subtype()), true);
    Tell(TrialViewMsg::RefreshChapterView());
  }
  void Enter(int trial, bool isNew) {
    HideView();
    OpenScreen(Screens::TrialView{.trial = trial, .isNew = isNew}, "SpecificTrialViewLogic");
  }

  std::vector<const CustomtrialData*> trials_;
};
REGISTER_VIEW(SpecificTrialView);
