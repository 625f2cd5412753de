#include "config/texts/battlepve.h"
#include "core/common/screens/herorecordview.h"
#include "player/user_info_manager.h"
#include "ui/battle/result_view.h"

// The short one. Argument: whether it was won.
class BattleTextEndView final : public ResultView {
 public:
  void BeginShow(const Args& args) override {
    const bool hasWon = HasWon(args);
    const std::string name = Plain(User().playerInfo.name);
    const std::string verdict(hasWon ? Lang::BattlePve::WinComment : Lang::BattlePve::LoseComment);
    ResultSummary summary{.hasWon = hasWon, .verdict = name + "  " + verdict, .loot = Result().winItems};
    if (!hasWon) summary.figures = TimeAndHits();
    const BattleType type = BattleManager::Instance().battleRecord().setup.data.battleType;
    result->onNext = nullptr;
    if (type == BattleType::BT_WARRIOR_PVE && hasWon) {
      summary.verdict = Lang::BattlePve::RecordRewardWaits.Get();
      result->next.SetText(Lang::BattlePve::ToTheRecords.Get());
      result->onNext = [this] { result->onLeave(Screens::HeroRecordView::kType); };
    }
    Show(std::move(summary));
  }
};
REGISTER_VIEW(BattleTextEndView);
