#include "player/user_info_manager.h"
#include "ui/battle/result_view.h"

// The short one. Argument: whether it was won.
class BattleTextEndView final : public ResultView<ViewType::BattleWarriorEndView> {
 public:
  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    const bool hasWon = HasWon(args);
    const std::string name = Plain(UserInfoManager::Instance().playerInfo.name);
    const std::string verdict(hasWon ? Lang::Battlepve(33) : Lang::Battlepve(34));
    Show({.hasWon = hasWon,
          .verdict = name + "  " + verdict,
          .showsLoot = hasWon || !Result().winItems.empty(),
          .loot = Result().winItems});
  }
};
REGISTER_VIEW(BattleTextEndView);
