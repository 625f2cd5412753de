#include <algorithm>
#include <string>
#include <utility>

#include "base/messages/guildactionviewmsg.h"
#include "config/rules/progress.h"
#include "config/tables/guildactionbuff.h"
#include "config/tables/guildstage.h"
#include "config/tables/guildstagegroup.h"
#include "config/tables/guildstagemonster.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/texts/guildaction.h"
#include "core/common/screens/battlepveendview.h"
#include "core/common/screens/guildactionlevelview.h"
#include "core/common/screens/guildactionview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "player/models/guild_model.h"
#include "player/rules/rewards.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/start_trial.h"
#include "ui/guild/guild_page.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/stage_info_panel.h"

// How much of a stage is left for all members, and what they get for clearing it.
class GuildStageGoal final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|panel"};
  Text pointsLabel{*this, "pointsLabel", Lang::GuildAction::PointsLeft};
  Text points{*this, "points"};
  Picture bar{*this, "bar", "Ui|barBack"};
  Picture fill{*this, "bar/fill", "Ui|bar"};
  Text progress{*this, "progress"};
  Text rewardLabel{*this, "rewardLabel", Lang::GuildAction::FinishReward};
  ItemCells rewards{*this, "rewards", {116, 116}, 10};

  void Show(const GuildActionStageInfo& stage, const GuildstageData& row) {
    const float share = ShareLeft(stage);
    points.Set(Format("{0}/{1}", stage.leftActions, row.point));
    fill.GetObject().area = {{0, 0}, {share, 1}, {0.5f, 0.5f}, {}, {-6, -6}};
    progress.Set(Format("{0:F1}%", share * 100));
    rewards.ShowItems(row.finishReward);
  }
};
REGISTER_COMPONENT(GuildStageGoal);

// An open stage of the guild's action, before its fight.
class GuildActionLevelView final : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  PanelOf<GuildStageGoal> goal{*this, "goal"};
  Button back{*this, "back", &GuildActionLevelView::HideView};

  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  const GuildActionStageInfo* Stage() const { return OwnGuild().FindStage(round_, sort_); }
  Ref<const GuildstagegroupData> Group() const { return ConfigUtility::GetGuildstagegroupData(Stage()->groupTplId); }
  std::vector<std::int32_t> GuildBuffs() const;  // rows of the table mapBuff
  void ShowStage();

  void OnClickFightBtn();
  void EnterFight();
  void OnClickFastFightBtn();
  void EnterFastFight();
  void OnSwept(const GuildActionFightResponse& reply);

  std::uint32_t round_ = 0, sort_ = 0;
  const GuildstageData* row_ = nullptr;
  const GuildstagemonsterData* monsters_ = nullptr;  // that suit the player
};
REGISTER_VIEW(GuildActionLevelView);

void GuildActionLevelView::BeginShow(const Args& args) {
  const Screens::GuildActionLevelView opened = args;
  if (opened.round == 0) return;
  round_ = opened.round;
  sort_ = opened.sort;
  row_ = RowOfStage(round_, sort_);
  monsters_ = RowOfProgress<GuildstagemonsterData>(User().bestRun);
  stage->CloseByTouchBeside(*this);
  stage->onFight = [this] { OnClickFightBtn(); };
  stage->onSweep = [this] { OnClickFastFightBtn(); };
  if (Stage() && row_) ShowStage();
}

void GuildActionLevelView::Renew() {
  const GuildActionStageInfo* info = Stage();
  if (!info || !row_) return HideViewSoon();
  stage->sweepLock.Show(info->maxProgress == 0);
  stage->sweep.SetText((info->maxProgress ? Lang::GuildAction::Sweep : Lang::GuildAction::SweepLocked).Get());
  goal->Show(*info, *row_);
}

std::vector<std::int32_t> GuildActionLevelView::GuildBuffs() const {
  std::vector<std::int32_t> buffs;
  for (const int id : OwnGuild().guildActionBuffIds) {
    if (const auto row = GetConfigDic<GuildactionbuffData>().Find(id)) buffs.push_back(row->mapBuff);
  }
  return buffs;
}

void GuildActionLevelView::ShowStage() {
  const auto group = Group();
  const auto map = GetConfigDic<MapData>().Find(group->mapId);
  std::string effects(group->mapBuff);
  for (const int id : GuildBuffs()) effects += (effects.empty() ? "" : ",") + std::to_string(id);
  stage->Show({.name = map ? Utility::GetLangValueByLine(map->name) : std::string_view(),
               .text = map ? Utility::GetLangValueByLine(map->info) : std::string_view(),
               .picture = map ? map->icon : std::string_view(),
               .effects = IntList(effects),
               .monsters = IntList(map ? map->monsterShow : std::string_view()),
               .rewards = row_->reward,
               .price = SingleItem(row_->cost),
               .power = monsters_ ? monsters_->rolePowerShow : 0,
               .ability = monsters_ ? monsters_->abilityParam : std::string_view(),
               .warnFrom = monsters_ ? monsters_->abilityShowParam : 0});
  stage->rewardsLabel.Set(Lang::GuildAction::FightReward.Get());
  stage->fight.SetText(Lang::GuildAction::Fight.Get());
}

void GuildActionLevelView::OnClickFightBtn() {
  if (Refuses({Lacks(SingleItem(row_->cost))})) return;
  if (!monsters_) return EnterFight();
  stage->FightOrWarn(Bind<&GuildActionLevelView::EnterFight>(this));
}

void GuildActionLevelView::EnterFight() {
  constexpr int kBossStage = 1, kWhole = 1000;
  const GuildActionStageInfo* info = Stage();
  if (!info) return HideView();
  const auto group = Group();
  BattleData battle;
  battle.battleType = BattleType::BT_GUILD_PVE;
  battle.battleId = group->mapId;
  battle.battleMapId = group->mapId;
  battle.trialTplId = group->id;
  battle.spaceTowerTestData = GuildBuffs();
  battle.guild.round = static_cast<int>(round_);
  battle.guild.sort = static_cast<int>(sort_);
  battle.guild.progress = static_cast<int>(info->progress);
  battle.worldBoss.hpPercent = group->type == kBossStage ? battle.guild.progress : kWhole;
  StartTrial(std::move(battle), viewType());
}

void GuildActionLevelView::OnClickFastFightBtn() {
  const GuildActionStageInfo* info = Stage();
  if (!info || info->maxProgress == 0 || Refuses({Lacks(SingleItem(row_->cost))})) return;
  const int whole = Group()->typeArg;
  const float share = whole > 0 ? static_cast<float>(info->maxProgress) / static_cast<float>(whole) * 100 : 0;
  ScreenManager::Instance().ShowDialog(Format(Lang::GuildAction::SweepQuestion.Get(), share),
                                       Bind<&GuildActionLevelView::EnterFastFight>(this));
}

void GuildActionLevelView::EnterFastFight() {
  GuildActionFightRequest request;
  request.set_round(round_);
  request.set_sort(sort_);
  request.set_issweep(true);
  SendHearingRefusals<GuildActionFight>(std::move(request), &GuildActionLevelView::OnSwept);
}

void GuildActionLevelView::OnSwept(const GuildActionFightResponse& reply) {
  if (!AcceptGuildResult(reply.result(), {viewType(), Screens::GuildActionView::kType})) return;
  const int before = static_cast<int>(Stage()->progress), best = static_cast<int>(Stage()->maxProgress);
  BattleResult result;
  result.hasWin = true;
  result.winItems = GetAllTypeItems(reply.reward()).items;
  result.guild = {.before = before,
                  .after = std::max(before - best, 0),  // others may have fought there meanwhile
                  .total = Group()->typeArg,
                  .gainPoint = static_cast<int>(reply.gainpoint())};
  BattleManager::Instance().result = std::move(result);
  HideView();
  OpenScreen(Screens::BattlePveEndView{.hasWon = true});
  Tell(GuildActionViewMsg::RefreshGuildActionViewData());
}
