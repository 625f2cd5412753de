#include <algorithm>

#include "config/rules/progress.h"
#include "config/tables/map.h"
#include "config/tables/worldhuntboss.h"
#include "config/tables/worldhuntmonster.h"
#include "config/tables/worldhuntstage.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/spacetower.h"
#include "core/common/screens/festivalactivityview.h"
#include "core/common/screens/worldbosshuntinfoview.h"
#include "core/common/screens/worldbossstageinfoview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/models/activity_model.h"
#include "player/rules/abilities.h"
#include "player/user_info_manager.h"
#include "session/start_trial.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/parts/trial_parts.h"

// The fights of the world hunt, before they begin: its stages and its boss. Both cost items, and are as strong as the
// player's progress asks for.

class HuntFightView : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  PanelOf<StarGoals> goals{*this, "goals"};  // the boss has none
  Button back{*this, "back", &HuntFightView::HideView};

 protected:
  std::string_view LayoutName() const override { return "HuntFightView"; }
  virtual void EnterFight() = 0;

  ActivityWorldBossJson Hunt() const {
    const ActivitySource* activity = OwnActivities().Find(activity_);
    return activity ? activity->Json<ActivityWorldBossJson>() : ActivityWorldBossJson{};
  }

  template <class Row>
  void ShowFight(const Row& row, int activity, std::string_view rewards, LangText rewardsTitle) {
    activity_ = activity;
    cost_ = SingleItem(row.cost);
    monsters_ = RowOfProgress<WorldhuntmonsterData>(User().bestRun);
    stage->CloseByTouchBeside(*this);
    stage->onFight = [this] { Fight(); };
    const auto map = GetConfigDic<MapData>().Find(row.mapId);
    stage->Show({.name = map ? Utility::GetLangValueByLine(map->name) : std::string_view(),
                 .text = map ? Utility::GetLangValueByLine(map->info) : std::string_view(),
                 .picture = map ? map->icon : std::string_view(),
                 .effects = IntList(row.mapBuff),
                 .monsters = IntList(map ? map->monsterShow : std::string_view()),
                 .rewards = rewards,
                 .price = cost_,
                 .power = monsters_ ? monsters_->rolePowerShow : 0,
                 .ability = monsters_ ? monsters_->abilityParam : std::string_view(),
                 .warnFrom = monsters_ ? monsters_->abilityShowParam : 0});
    stage->rewardsLabel.Set(rewardsTitle.Get());
    stage->sweep.Hide();
  }

  template <class Row>
  void Begin(const Row& row, BattleType type) {
    BattleData battle;
    battle.battleType = type;
    battle.battleId = row.mapId;
    battle.battleMapId = row.mapId;
    battle.trialTplId = row.id;
    battle.worldBoss.activityTplId = activity_;
    if (type == BattleType::BT_WORLD_BOSS) battle.worldBoss.hpPercent = Hunt().bloodPercent;
    StartTrial(std::move(battle), Screens::FestivalActivityView::kType);
  }

  int activity_ = 0;

 private:
  void Fight() {
    if (Refuses({Lacks(cost_)}) || !monsters_) return;
    stage->FightOrWarn(Bind<&HuntFightView::EnterFight>(this));
  }

  ItemCount cost_;
  const WorldhuntmonsterData* monsters_ = nullptr;
};

class WorldBossStageInfoView final : public HuntFightView {
 public:
  void BeginShow(const Args& args) override {
    const Screens::WorldBossStageInfoView opened = args;
    if (opened.stage == 0) return;
    row_ = &*GetConfigDic<WorldhuntstageData>().Find(opened.stage);
    activity_ = opened.activity;
    const auto hunt = Hunt();
    const auto level = std::ranges::find(hunt.levelInfos, row_->id, &ActivityWorldBossJson::Level::stageTplId);
    if (level != hunt.levelInfos.end()) level_ = *level;
    const bool isFirst = level_.levelState == 1;
    ShowFight(*row_, activity_, isFirst ? row_->firstRewardShow : row_->rewardShow,
              isFirst ? Lang::SpaceTower::FirstRewards : Lang::SpaceTower::RepeatRewards);
    goals->Show(row_->trialMapScore, {level_.stars.begin(), level_.stars.end()});
  }

 private:
  void EnterFight() override {
    ActivityWorldHuntStageFightRequest request;
    request.set_tplid(activity_);
    request.set_sort(std::uint32_t(level_.sortId));
    Send<ActivityWorldHuntStageFight>(std::move(request), &WorldBossStageInfoView::OnAllowed);
  }
  void OnAllowed() { Begin(*row_, BattleType::BT_WORLD_BOSS_NORMAL); }

  const WorldhuntstageData* row_ = nullptr;
  ActivityWorldBossJson::Level level_;
};
REGISTER_VIEW(WorldBossStageInfoView);

class WorldBossHuntInfoView final : public HuntFightView {
 public:
  void BeginShow(const Args& args) override {
    const Screens::WorldBossHuntInfoView opened = args;
    if (opened.activity == 0) return;
    activity_ = opened.activity;
    const auto row = GetConfigDic<WorldhuntbossData>().Find(Hunt().bossTplId);
    if (!row) return HideView();
    row_ = &*row;
    ShowFight(*row_, activity_, row_->rewardShow, Lang::Chapter::Rewards);
    goals->GetObject().SetActive(false);
  }

 private:
  void EnterFight() override {
    ActivityWorldHuntBossFightRequest request;
    request.set_tplid(activity_);
    Send<ActivityWorldHuntBossFight>(std::move(request), &WorldBossHuntInfoView::OnAllowed);
  }
  void OnAllowed() { Begin(*row_, BattleType::BT_WORLD_BOSS); }

  const WorldhuntbossData* row_ = nullptr;
};
REGISTER_VIEW(WorldBossHuntInfoView);
