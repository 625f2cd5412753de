#include <array>
#include <vector>

#include "config/tables/map.h"
#include "config/tables/mapbuff.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/spacetower.h"
#include "core/common/screens/spacetowerinfopopview.h"
#include "core/common/screens/trialmapview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/pointer.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "net/room/room_client.h"
#include "player/models/space_tower.h"
#include "player/models/tower_tests.h"
#include "player/rules/abilities.h"
#include "session/sdk_interface.h"
#include "session/start_trial.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/parts/trial_parts.h"
#include "ui/rewards/reward_light.h"

// A floor of a space tower before its fight, beside the map. Some floors let the player choose how hard they are.

namespace {
const MapbuffData* BuffOf(const SpacetowertestgroupData& test) {
  const auto buff = GetConfigDic<MapbuffData>().Find(test.mapBuffId);
  return buff ? &*buff : nullptr;
}
std::string_view NameOf(const SpacetowertestgroupData& test) {
  const MapbuffData* buff = BuffOf(test);
  return buff ? Utility::GetLangValueByLine(buff->name) : std::string_view();
}
}  // namespace

// A test that makes the floor harder, to be chosen.
class SpaceTowerBuffNode final : public UiPart {
 public:
  static constexpr float kHeight = 92;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Picture lock{*this, "lock", "Ui|lock"};

  std::function<void()> onClick;

  void OnCreate() override {
    UiPart::OnCreate();
    GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { onClick(); };
  }
  void Show(const TowerTests::Test& test) {
    GetObject().name = "test" + std::to_string(test.row->id);
    const MapbuffData* buff = BuffOf(*test.row);
    if (buff) icon.Set(GetApp().assets.LoadSprite(buff->icon));
    name.Set(NameOf(*test.row));
    lock.Show(test.row->isMust == 1);
    card.Set(GetApp().assets.LoadSprite(test.selected ? "Ui|cardChosen" : "Ui|card"));
  }
};
REGISTER_COMPONENT(SpaceTowerBuffNode);

// What a chosen test does.
class SpaceTowerLabelNode final : public UiPart {
 public:
  static constexpr float kHeight = 44;
  static constexpr bool kHasCard = false;

  Text info{*this, "info"};
  Picture lock{*this, "lock", "Ui|lock"};

  void Show(const SpacetowertestgroupData& test) {
    const MapbuffData* buff = BuffOf(test);
    info.Set(Format("{0}-{1}: {2}", test.testLv, NameOf(test),
                    buff ? Utility::GetLangValueByLine(buff->info) : std::string_view()));
    lock.Show(test.isMust == 1);
  }
};
REGISTER_COMPONENT(SpaceTowerLabelNode);

// All tests of a floor by their levels, and how many points the chosen ones are worth.
class TowerTestsPanel final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|panel"};
  Text affixes{*this, "affixes", Lang::SpaceTower::DifficultyTitle};
  Text total{*this, "total", Lang::SpaceTower::DifficultyTotal};
  Text count{*this, "count"};
  Text heads[3]{{*this, "head1", Lang::SpaceTower::DifficultyOne},
                {*this, "head2", Lang::SpaceTower::DifficultyTwo},
                {*this, "head3", Lang::SpaceTower::DifficultyThree}};
  RowList<SpaceTowerBuffNode> columns[3]{{*this, "column1", SpaceTowerBuffNode::kHeight},
                                         {*this, "column2", SpaceTowerBuffNode::kHeight},
                                         {*this, "column3", SpaceTowerBuffNode::kHeight}};
  RowList<SpaceTowerLabelNode> labels{*this, "labels", SpaceTowerLabelNode::kHeight};

  TowerTests tests;

  void Show(const SpacetowerstageData& stage) {
    tests = TowerTests(stage);
    GetObject().SetActive(!tests.tests.empty());
    if (!tests.tests.empty()) UpdateShowDiff();
  }

 private:
  void UpdateShowDiff();
  void OnClickDiffNode(int test);
  void ChooseWithPreTest() {
    tests.SetSelect(asked_, true);
    UpdateShowDiff();
  }

  int asked_ = 0;  // the test whose pre-test the player is asked about
};
REGISTER_COMPONENT(TowerTestsPanel);

void TowerTestsPanel::UpdateShowDiff() {
  for (int level = 1; level <= 3; ++level) {
    std::vector<int> column;
    for (int i = 0; i < int(tests.tests.size()); ++i) {
      if (tests.tests[i].row->testLv == level) column.push_back(i);
    }
    columns[level - 1].Show(int(column.size()), [this, column](SpaceTowerBuffNode& node, int i) {
      const int test = column[i];
      node.Show(tests.tests[test]);
      node.onClick = [this, test] { OnClickDiffNode(test); };
    });
  }
  const auto selected = tests.Selected();
  labels.Show(int(selected.size()), [selected](SpaceTowerLabelNode& node, int i) { node.Show(*selected[i]); });
  count.Set(Format("{0}/{1}", tests.TotalDifferentNum(), tests.needDifferent));
  count->color = tests.IsEnough() ? UiConfig::kGain : UiConfig::kLoss;
}

void TowerTestsPanel::OnClickDiffNode(int test) {
  const TowerTests::Test& entry = tests.tests[test];
  if (entry.row->isMust == 1) return ScreenManager::Instance().ShowTip(Lang::SpaceTower::MustTestTip.Get());
  const int pre = tests.PreTest(test);
  if (pre >= 0 && !tests.tests[pre].selected) {
    asked_ = test;
    const std::string both = Format("{0} + {1}", NameOf(*entry.row), NameOf(*tests.tests[pre].row));
    return ScreenManager::Instance().ShowDialog(
        {.content = both + "\n\n" + std::string(Lang::SpaceTower::PreTestConfirm),
         .yesText = Lang::SpaceTower::PreTestYes},
        Bind<&TowerTestsPanel::ChooseWithPreTest>(this));
  }
  tests.SetSelect(test, !entry.selected);
  UpdateShowDiff();
}

// Argument: the floor, as the tower's screen holds it.
class SpaceTowerInfoPopView final : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  PanelOf<StarGoals> goals{*this, "goals"};
  PanelOf<TowerTestsPanel> difficulty{*this, "difficulty"};
  Text difficultyHint{*this, "difficultyHint", Lang::SpaceTower::ChooseDifficultyLabel};
  Picture monsters{*this, "monsters", "Ui|info"};
  Text monstersHint{*this, "monstersHint", Lang::SpaceTower::Monsters};  // a touch upon them tells more
  Button back{*this, "back", &SpaceTowerInfoPopView::HideView};

  void BeginShow(const Args& args) override;

 private:
  const SpacetowerstageData& Row() const { return *stage_->configData; }
  void Fight();
  void RequestFight();
  void OnAllowed();

  Ref<const TowerStage> stage_;
};
REGISTER_VIEW(SpaceTowerInfoPopView);

void SpaceTowerInfoPopView::BeginShow(const Args& args) {
  const Screens::SpaceTowerInfoPopView opened = args;
  stage_ = opened.stage;
  stage->CloseByTouchBeside(*this);
  stage->onFight = [this] { Fight(); };
  const auto map = GetConfigDic<MapData>().Find(Row().mapId);
  stage->Show({.name = map ? Utility::GetLangValueByLine(map->name) : std::string_view(),
               .text = map ? Utility::GetLangValueByLine(map->info) : std::string_view(),
               .picture = Row().icon,
               .effects = {},
               .monsters = IntList(map ? map->monsterShow : std::string_view()),
               .rewards = stage_->passed ? Row().rewardShow : Row().firstRewardShow,
               .energy = Row().apCost,
               .power = Row().rolePowerShow,
               .ability = Row().abilityParam,
               .warnFrom = Row().abilityShowParam});
  stage->rewardsLabel.Set((stage_->passed ? Lang::SpaceTower::RepeatRewards : Lang::SpaceTower::FirstRewards).Get());
  stage->sweep.Hide();
  goals->Show(map ? map->trialMapScore : 0, stage_->finishStarList);
  difficulty->Show(Row());
  difficultyHint.Show(!difficulty->tests.tests.empty());
}

void SpaceTowerInfoPopView::Fight() {
  if (Refuses({{RoomClient::Instance().InRoom(), Lang::Chapter::NotInTeam}, LacksEnergy(Row().apCost)})) return;
  if (const TowerTests& tests = difficulty->tests; !tests.IsEnough()) {
    PopIn(difficulty->count.GetObject());
    return ScreenManager::Instance().ShowTip(Format(Lang::SpaceTower::DifficultyTooLow.Get(), tests.needDifferent));
  }
  stage->FightOrWarn(Bind<&SpaceTowerInfoPopView::RequestFight>(this));
}

void SpaceTowerInfoPopView::RequestFight() {
  FightSpaceTowerRequest request;
  request.set_stageid(std::uint32_t(Row().id));
  Send<FightSpaceTower>(std::move(request), &SpaceTowerInfoPopView::OnAllowed);
}

void SpaceTowerInfoPopView::OnAllowed() {
  BattleData battle;
  battle.battleType = BattleType::BT_SPACE_TOWER;
  battle.battleId = Row().mapId;
  battle.trialType = int(TrialType::SpaceTower);
  battle.trialTplId = Row().groupId;
  battle.trialGradeId = Row().sort;
  battle.growthAbility = int(AbilityGap(Row().abilityParam));
  for (const TowerTests::Test& test : difficulty->tests.tests) {
    if (test.selected) battle.spaceTowerTestData.push_back(test.row->id);
  }
  GetApp().preferences.SetInt(LastTowerKey(), Row().groupId);
  StartTrial(std::move(battle), Screens::TrialMapView::kType);
  TrackMgr::SendGameTrackWithParam("Uju_Dugen1_Start", {{"track_type", "Uju_Dugen1_Start"}});
}
