#include <algorithm>

#include "base/messages/fightraceviewmsg.h"
#include "config/tables/battlearenamapfix.h"
#include "config/tables/battlearenastage.h"
#include "config/tables/battlearenatimeline.h"
#include "config/tables/mapbuff.h"
#include "config/text_reference.h"
#include "config/texts/battlearena.h"
#include "config/texts/battlepve.h"
#include "core/common/screens/fightracelvinfoview.h"
#include "core/common/screens/fightraceselectbuffview.h"
#include "core/common/screens/fightraceselectlvview.h"
#include "core/common/screens/fightraceview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/race.h"
#include "net/messages/race.pb.h"
#include "player/models/race_season.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/battle/battle_exit.h"
#include "ui/framework/back_button.h"
#include "ui/parts/help_view.h"
#include "ui/parts/page.h"
#include "ui/race/arena.h"

namespace {
template <class Row>
std::vector<const Row*> RowsOfWeek(std::int32_t BattlearenatimelineData::*group) {
  const auto week = GetConfigDic<BattlearenatimelineData>().Find(OwnArena().timeLineTplId);
  std::vector<const Row*> rows;
  for (const Row& row : GetConfigDic<Row>()) {
    if (week && row.groupId == (*week).*group) rows.push_back(&row);
  }
  std::ranges::stable_sort(rows, {}, &Row::sort);
  return rows;
}
}  // namespace

// ----- The defence -----

// A stage that is defended: what it is, its score, what makes it harder.
class ArenaDefencePanel final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|glass"};
  Text caption{*this, "caption"};
  PanelOf<ArenaStage> stage{*this, "stage"};
  Text info{*this, "info"};
  Text scoreLabel{*this, "scoreLabel"};
  Text score{*this, "score"};
  Text buffsLabel{*this, "buffsLabel", Lang::BattleArena::StageBuffsLabel};
  ArenaBuffs buffs{*this, "buffs"};

  void Show(const DefendedStage& shown, LangText heading, LangText label, std::string_view value) {
    caption.Set(heading.Get());
    stage->Show(shown.tplId);
    info.Set(ArenaStage::InfoOf(shown.tplId));
    scoreLabel.Set(label.Get());
    score.Set(value);
    buffs.Renew(shown.mapFixTplIds);
  }
};
REGISTER_COMPONENT(ArenaDefencePanel);

// The player's defence as it is, and beside it another one, which has to be fought before it can be saved.
class FightRaceDefendView final : public View {
 public:
  Button back{*this, "back", &FightRaceDefendView::HideView};
  Text heading{*this, "heading", Lang::BattleArena::DefenceTitle};
  HelpButton help{*this, "help", Lang::BattleArena::DefenceHelp, Lang::BattleArena::DefenceHelpTitle};
  PanelOf<ArenaDefencePanel> now{*this, "now"};
  PanelOf<ArenaDefencePanel> next{*this, "next"};
  Text bonus{*this, "bonus"};
  Button changeStage{*this, "changeStage", Lang::BattleArena::ChangeStage, &FightRaceDefendView::ChangeStage};
  Button changeBuffs{*this, "changeBuffs", Lang::BattleArena::ChangeBuffs, &FightRaceDefendView::ChangeBuffs};
  Text fightHint{*this, "fightHint", Lang::BattleArena::FightFirst};
  Button accept{*this, "accept", Lang::BattleArena::Confirm, &FightRaceDefendView::Accept};
  Picture swords{*this, "accept/swords", "Journey|swords"};
  On stageChosen{*this, &FightRaceDefendView::OnStage};
  On buffsChosen{*this, &FightRaceDefendView::OnBuffs};

  FightRaceDefendView() { backdrop = Backdrop::Room; }
  void BeginShow(const Args&) override {
    chosen_ = OwnArena().stage;
    const auto week = GetConfigDic<BattlearenatimelineData>().Find(OwnArena().timeLineTplId);
    if (chosen_.tplId == 0 && week) chosen_.tplId = Int(week->defaultMap);  // nothing is defended yet
  }
  void Renew() override {
    const DefendedStage& own = OwnArena().stage;
    now->Show(own, Lang::BattleArena::CurrentDefence, Lang::BattleArena::DefenceScoreLabel, std::to_string(own.score));
    const auto row = GetConfigDic<BattlearenastageData>().Find(chosen_.tplId);
    next->Show(chosen_, Lang::BattleArena::NewDefence, Lang::BattleArena::BaseScoreShort,
               std::to_string(row ? row->basicScore : 0));
    bonus.Set(std::string(Lang::BattleArena::ScoreBonusLabel) + "  " +
              Format(Lang::BattleArena::ScoreRateValue.Get(), ArenaRules::BonusOf(chosen_.mapFixTplIds)));
  }

 private:
  void ChangeStage() { OpenScreen(Screens::FightRaceSelectLvView{.stage = chosen_.tplId}); }
  void ChangeBuffs() { OpenScreen(Screens::FightRaceSelectBuffView{.buffs = &chosen_.mapFixTplIds}); }
  void OnStage(const FightRaceViewMsg::SelectLevel& message) {
    chosen_.tplId = message.stage;
    RenewSoon();
  }
  void OnBuffs(const FightRaceViewMsg::SelectBuff& message) {
    chosen_.mapFixTplIds = *message.buffs;
    RenewSoon();
  }
  void Accept() {
    BattleArenaSetDefendRequest request;
    request.set_tplid(std::uint32_t(chosen_.tplId));
    for (const int buff : chosen_.mapFixTplIds) request.add_bufflist(std::uint32_t(buff));
    Send<BattleArenaSetDefend>(std::move(request), &FightRaceDefendView::OnAccepted);
  }
  void OnAccepted() {
    const MainLine& best = User().bestRun;
    ArenaRules::Fight(chosen_, best.grade * 1000 + best.stage, true);
  }

  DefendedStage chosen_;
};
REGISTER_VIEW(FightRaceDefendView);

// A stage that somebody defends.
class FightRaceLvInfoView final : public View {
 public:
  PanelOf<ArenaDefencePanel> defence{*this, "defence"};
  Button close{*this, "close", &FightRaceLvInfoView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::FightRaceLvInfoView opened = args;
    defence->Show(*opened.stage, Lang::BattleArena::StageInfoTitle, Lang::BattleArena::DefenceScoreLabel,
                  std::to_string(opened.stage->score));
  }
};
REGISTER_VIEW(FightRaceLvInfoView);

// ----- What it is chosen from -----

class ArenaStageCell final : public UiPart {
 public:
  static constexpr Vec2f kSize{334, 390};

  Picture card{*this, "card", "Ui|card"};
  PanelOf<ArenaStage> stage{*this, "stage"};
  Picture lock{*this, "lock", "Ui|lock"};

  void Show(const BattlearenastageData& row, bool isChosen, std::function<void()> onClick) {
    GetObject().name = "stage" + std::to_string(row.id);
    card.Set(GetApp().assets.LoadSprite(isChosen ? "Ui|cardChosen" : "Ui|card"));
    stage->Show(row.id);
    const bool isLocked = ArenaRules::GuardianLevel() < row.needLv;
    lock.Show(isLocked);
    if (isLocked) stage->name.Set(Format(Lang::BattleArena::UnlockLevel.Get(), row.needLv));
    GetObject().GetOrAdd<ButtonWidget>().onClick = [onClick = std::move(onClick)](const PointerEvent&) { onClick(); };
  }
};
REGISTER_COMPONENT(ArenaStageCell);

// The stages of the week. Argument: the one that is chosen now. The server judges whether the player may have it.
class FightRaceSelectLvView final : public View {
 public:
  Button back{*this, "back", &FightRaceSelectLvView::HideView};
  Text heading{*this, "heading", Lang::BattleArena::ChooseStageTitle};
  GridList<ArenaStageCell> stages{*this, "stages", ArenaStageCell::kSize, 24};
  Picture side{*this, "side", "Ui|glass"};
  PanelOf<ArenaStage> chosen{*this, "side/stage"};
  Text info{*this, "side/info"};
  Text scoreLabel{*this, "side/scoreLabel", Lang::BattleArena::BaseScoreLabel};
  Text score{*this, "side/score"};
  Button accept{*this, "takeStage", Lang::BattleArena::Confirm, &FightRaceSelectLvView::Accept};

  FightRaceSelectLvView() {
    backdrop = Backdrop::Room;
    stages.growth = 1.3f;
  }
  void BeginShow(const Args& args) override {
    const Screens::FightRaceSelectLvView opened = args;
    stage_ = opened.stage;
  }
  void Renew() override {
    rows_ = RowsOfWeek<BattlearenastageData>(&BattlearenatimelineData::mapGroup);
    stages.Renew(int(rows_.size()), [this](ArenaStageCell& cell, int i) {
      const BattlearenastageData& row = *rows_[i];
      cell.Show(row, row.id == stage_, [this, id = row.id] { Choose(id); });
    });
    const auto row = GetConfigDic<BattlearenastageData>().Find(stage_);
    chosen->Show(stage_);
    info.Set(ArenaStage::InfoOf(stage_));
    score.Set(std::to_string(row ? row->basicScore : 0));
  }

 private:
  void Choose(int stage) {
    stage_ = stage;
    RenewSoon();
  }
  void Accept() {
    Tell(FightRaceViewMsg::SelectLevel{.stage = stage_});
    HideView();
  }

  std::vector<const BattlearenastageData*> rows_;
  int stage_ = 0;
};
REGISTER_VIEW(FightRaceSelectLvView);

// A modifier that was chosen, with what it does.
class ArenaBuffRow final : public UiPart {
 public:
  static constexpr float kHeight = 132;

  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  Text bonus{*this, "bonus"};

  void Show(int buff) {
    const MapbuffData* effect = ArenaRules::BuffOf(buff);
    if (!effect) return;
    icon.Set(GetApp().assets.LoadSprite(effect->icon));
    name.Set(Utility::GetLangValueByLine(effect->name));
    info.Set(Utility::GetLangValueByLine(effect->info));
    bonus.Set(Format(Lang::BattleArena::BuffScoreRate.Get(), ArenaRules::BonusOf({buff})));
  }
};
REGISTER_COMPONENT(ArenaBuffRow);

// What can make a stage harder, up to the limit of the week. Argument: the ids that are chosen now.
class FightRaceSelectBuffView final : public View {
 public:
  Button back{*this, "back", &FightRaceSelectBuffView::HideView};
  Text heading{*this, "heading", Lang::BattleArena::ChooseBuffTitle};
  GridList<ArenaBuffCell> all{*this, "all", ArenaBuffCell::kSize, 24};
  Picture side{*this, "side", "Ui|glass"};
  Text count{*this, "side/count"};
  RowList<ArenaBuffRow> chosen{*this, "side/chosen", ArenaBuffRow::kHeight};
  Text bonus{*this, "side/bonus"};
  Button accept{*this, "takeBuffs", Lang::BattleArena::Confirm, &FightRaceSelectBuffView::Accept};

  FightRaceSelectBuffView() {
    backdrop = Backdrop::Room;
    all.growth = 1.5f;
  }
  void OnCreate() override {
    View::OnCreate();
    chosen.emptyText = Lang::BattleArena::NoBuffsChosen;
  }
  void BeginShow(const Args& args) override {
    const Screens::FightRaceSelectBuffView opened = args;
    if (opened.buffs) buffs_ = *opened.buffs;
  }
  void Renew() override {
    rows_ = RowsOfWeek<BattlearenamapfixData>(&BattlearenatimelineData::mapBuffGroup);
    all.Renew(int(rows_.size()), [this](ArenaBuffCell& cell, int i) {
      const int id = rows_[i]->id;
      cell.ShowChoice(id, std::ranges::count(buffs_, id) > 0);
      cell.onClick = [this, id] { Toggle(id); };
    });
    count.Set(Format(Lang::BattleArena::BuffsChosen.Get(), buffs_.size(), Limit()));
    bonus.Set(Format(Lang::BattleArena::BuffScoreRateSum.Get(), ArenaRules::BonusOf(buffs_)));
    chosen.Renew(int(buffs_.size()), [this](ArenaBuffRow& row, int i) { row.Show(buffs_[i]); });
  }

 private:
  int Limit() const {
    const auto week = GetConfigDic<BattlearenatimelineData>().Find(OwnArena().timeLineTplId);
    return week ? week->mapBuffLimit : 0;
  }
  void Toggle(int id) {
    if (std::erase(buffs_, id) == 0) {
      if (int(buffs_.size()) >= Limit())
        return ScreenManager::Instance().ShowTip(Lang::BattleArena::BuffLimitTip.Get());
      buffs_.push_back(id);
    }
    RenewSoon();
  }
  void Accept() {
    const std::vector<std::int32_t>* picked = &buffs_;
    Tell(FightRaceViewMsg::SelectBuff{.buffs = picked});
    HideView();
  }

  std::vector<const BattlearenamapfixData*> rows_;
  std::vector<std::int32_t> buffs_;
};
REGISTER_VIEW(FightRaceSelectBuffView);

// ----- The test -----

// The stage was won: its score beside that of the defence as it is. Both can be kept.
class FightRaceEndSetView final : public View {
 public:
  Text title{*this, "title", Lang::BattlePve::DefenceTestTitle};
  PanelOf<ArenaDefencePanel> fought{*this, "fought"};
  PanelOf<ArenaDefencePanel> now{*this, "now"};
  Button save{*this, "save", Lang::BattlePve::DefenceSave, &FightRaceEndSetView::Save};
  Button home{*this, "home", Lang::BattlePve::BackToLobby,
              [](FightRaceEndSetView& view) { LeaveResult(view, Screens::FightRaceView::kType); }};

  void BeginShow(const Args&) override {
    GetObject().GetOrAdd<UiBackButtonNode>().backTargetObj = &home.GetObject();
    const BattleManager& battles = BattleManager::Instance();
    const BattleData& battle = battles.battleRecord().setup.data;
    DefendedStage stage;
    stage.tplId = battle.battleMapId;
    stage.mapFixTplIds = battle.arena.mapFixTplIds;
    fought->Show(stage, Lang::BattleArena::NewDefence, Lang::BattlePve::AttackScore,
                 std::to_string(battles.result.arenaScore));
    const DefendedStage& own = OwnArena().stage;
    now->Show(own, Lang::BattleArena::CurrentDefence, Lang::BattlePve::DefenceScore, std::to_string(own.score));
    save.Show();
  }

 private:
  void Save() {
    BattleArenaSaveDefendRequest request;
    request.set_score(std::uint32_t(BattleManager::Instance().result.arenaScore));
    Send<BattleArenaSaveDefend>(std::move(request), &FightRaceEndSetView::OnSaved);
  }
  void OnSaved() { save.Hide(); }
};
REGISTER_VIEW(FightRaceEndSetView);
