#include <algorithm>

#include "config/arguments.h"
#include "config/texts/battlearena.h"
#include "config/texts/battlepve.h"
#include "config/texts/picture.h"
#include "core/common/screens/fightracelvinfoview.h"
#include "core/common/screens/fightraceview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/race.h"
#include "net/messages/race.pb.h"
#include "player/models/race_season.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/battle/battle_exit.h"
#include "ui/battle/end_panel.h"
#include "ui/framework/back_button.h"
#include "ui/parts/head_icon.h"
#include "ui/parts/help_view.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"
#include "ui/race/arena.h"
#include "ui/shop/price.h"

namespace {
struct Enemy {
  UserInfo user;
  int rank = 0;
  int progress = 0;  // how strong his monsters are
  DefendedStage stage;
};

ItemCount AttackCost() {
  ItemCount cost;
  for (const ItemCount& item : ItemList(Arg(BattleArenaArg::kBattleTimeCost))) cost = item;
  return cost;
}

// Up, down, or the same.
std::string RankText(int rank, int change, int shownDrop) {
  if (change > 0) return Format(Lang::BattleArena::RankUp.Get(), rank, change);
  if (change < 0) return Format(Lang::BattleArena::RankDown.Get(), rank, shownDrop);
  return Format(Lang::BattleArena::RankUnchanged.Get(), rank);
}

void ShowDefence(const DefendedStage& stage) { OpenScreen(Screens::FightRaceLvInfoView{.stage = &stage}); }
}  // namespace

// ----- Whom to attack -----

class FightRaceEnemyItem final : public UiPart {
 public:
  static constexpr float kHeight = 152;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Text rank{*this, "rank"};
  HeadIcon head{*this, "head"};
  PlainText name{*this, "name"};
  Text stage{*this, "stage"};
  Text scoreLabel{*this, "scoreLabel", Lang::BattleArena::OpponentScore};
  Text score{*this, "score"};
  Button look{*this, "look", Lang::BattleArena::LookDefence, [](FightRaceEnemyItem& item) { item.onLook(); }};
  Button fight{*this, "fight", Lang::BattleArena::Attack, [](FightRaceEnemyItem& item) { item.onFight(); }};
  Picture costIcon{*this, "fight/icon"};
  Text cost{*this, "fight/cost"};

  std::function<void()> onLook, onFight;

  void Show(const Enemy& enemy, bool isFree) {
    GetObject().name = "enemy" + std::to_string(enemy.rank);
    rank.Set(std::to_string(enemy.rank));
    head.Set(enemy.user);
    name.Set(enemy.user.name);
    stage.Set(Format(Lang::BattleArena::OpponentLevel.Get(), enemy.user.guardianLevel) + "  " +
              ArenaStage::NameOf(enemy.stage.tplId));
    score.Set(std::to_string(enemy.stage.score));
    costIcon.Show(!isFree);
    cost.Show(!isFree);
    ShowPrice(AttackCost(), costIcon, cost);
  }
};
REGISTER_COMPONENT(FightRaceEnemyItem);

// Those whom the server proposes. An attack costs something once there are no free ones.
class FightRaceEnemyView final : public View {
 public:
  Button back{*this, "back", &FightRaceEnemyView::HideView};
  Text heading{*this, "heading", Lang::BattleArena::OpponentTitle};
  Text hint{*this, "hint", Lang::BattleArena::OpponentHint};
  RowList<FightRaceEnemyItem> enemies{*this, "enemies", FightRaceEnemyItem::kHeight};
  Text fights{*this, "fights"};
  Button refresh{*this, "refresh", " ", &FightRaceEnemyView::Refresh};
  Picture refreshIcon{*this, "refresh/icon", "Ui|refresh"};

  FightRaceEnemyView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Diamond}, {true}};
  }
  void BeginShow(const Args&) override { OpenWith<BattleArenaGetEnemy>(Request(), &FightRaceEnemyView::OnEnemies); }
  void Renew() override {
    enemies.Renew(int(enemies_.size()), [this](FightRaceEnemyItem& item, int i) {
      const Enemy& enemy = enemies_[i];
      item.Show(enemy, Left() > 0);
      item.onLook = [stage = enemy.stage] { ShowDefence(stage); };
      item.onFight = [this, id = enemy.user.id] { Attack(id); };
    });
    fights.Set(Format(Lang::BattleArena::AttacksLeft.Get(), Left()));
  }

 private:
  static BattleArenaGetEnemyRequest Request() {
    BattleArenaGetEnemyRequest request;
    request.set_id(1);
    return request;
  }
  static int Left() { return OwnArena().fightCount; }
  void Refresh() { Send<BattleArenaGetEnemy>(Request(), &FightRaceEnemyView::OnEnemies); }

  void OnEnemies(const BattleArenaGetEnemyResponse& reply) {
    enemies_.clear();
    for (const auto& shown : reply.enemylist()) {
      enemies_.push_back({ToUserInfo(shown.user()), int(shown.rank()), int(shown.user().rogue_record()),
                          DefendedStage(shown.stageinfo())});
    }
  }

  void Attack(std::uint64_t enemy) {
    if (Left() < 1 && !User().items.Has(AttackCost())) {
      return ScreenManager::Instance().ShowTip(Lang::BattleArena::NoAttacksTip.Get());
    }
    BattleArenaChooseEnemyRequest request;
    request.set_uid(enemy);
    Send<BattleArenaChooseEnemy>(std::move(request), &FightRaceEnemyView::OnChosen);
  }
  void OnChosen(const BattleArenaChooseEnemyResponse& reply, const BattleArenaChooseEnemyRequest& request) {
    if (reply.cdtime() != 0) {
      return ScreenManager::Instance().ShowTip(Format(Lang::BattleArena::OpponentBusyTip.Get(), reply.cdtime()));
    }
    const auto enemy = std::ranges::find(enemies_, request.uid(), [](const Enemy& other) { return other.user.id; });
    if (enemy != enemies_.end()) ArenaRules::Fight(enemy->stage, enemy->progress, false);
  }

  std::vector<Enemy> enemies_;
};
REGISTER_VIEW(FightRaceEnemyView);

// ----- How it went -----

// An attack that the server has judged: both scores, and what it did to the player's rank.
class FightRaceEndView final : public View {
 public:
  Picture words{*this, "words"};
  HeadIcon ownHead{*this, "ownHead"};
  PlainText ownName{*this, "ownName"};
  Text ownLabel{*this, "ownLabel", Lang::BattlePve::AttackScore};
  Text ownScore{*this, "ownScore"};
  HeadIcon otherHead{*this, "otherHead"};
  PlainText otherName{*this, "otherName"};
  Text otherLabel{*this, "otherLabel", Lang::BattlePve::DefenceScore};
  Text otherScore{*this, "otherScore"};
  Picture swords{*this, "swords", "Journey|swords"};
  Text rank{*this, "rank"};
  Text record{*this, "record", Lang::BattleArena::NewRecord};
  ItemCells rewards{*this, "rewards", {120, 120}};
  HelpButton help{*this, "help", Lang::BattleArena::AttackHelp, Lang::BattleArena::AttackHelpTitle};
  Button leave{*this, "leave", Lang::BattlePve::ExitBattle,
               [](FightRaceEndView& view) { LeaveResult(view, Screens::FightRaceView::kType); }};

  void BeginShow(const Args&) override {
    GetObject().GetOrAdd<UiBackButtonNode>().backTargetObj = &leave.GetObject();
    const BattleResult& result = BattleManager::Instance().result;
    if (!result.arenaRecord) return HideView();
    const FightRaceInfo::Fight& fight = *result.arenaRecord;
    words.Set(GetApp().assets.LoadSprite(fight.isWin ? Lang::Picture::RaceWon.Get() : Lang::Picture::RaceLost.Get()));
    const UserInfo own = User().OwnUserInfo();
    ownHead.Set(own);
    ownName.Set(own.name);
    ownScore.Set(std::to_string(result.arenaScore));
    otherHead.Set(fight.other);
    otherName.Set(fight.other.name);
    otherScore.Set(std::to_string(fight.stage.score));
    rank.Set(RankText(fight.rank, fight.rankChange, fight.rankChange));
    record.Show(!result.winItems.empty());
    rewards.Show(!result.winItems.empty());
    if (!result.winItems.empty()) rewards.ShowItems(result.winItems);
    constexpr float kShort = 650, kWithRewards = 900;
    Find("Info/Panel")->area.size.y = result.winItems.empty() ? kShort : kWithRewards;
  }
};
REGISTER_VIEW(FightRaceEndView);

// ----- Earlier fights -----

class FightRaceRecordItem final : public UiPart {
 public:
  static constexpr float kHeight = 160;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture sign{*this, "sign"};  // an attack, or a defence
  HeadIcon head{*this, "head"};
  PlainText name{*this, "name"};
  Text stage{*this, "stage"};
  Text rank{*this, "rank"};
  Text ownLabel{*this, "ownLabel", Lang::BattleArena::RecordMyScore};
  Text ownScore{*this, "ownScore"};
  Text otherLabel{*this, "otherLabel", Lang::BattleArena::RecordEnemyScore};
  Text otherScore{*this, "otherScore"};
  Button details{*this, "details", Lang::BattleArena::RecordDetails,
                 [](FightRaceRecordItem& item) { ShowDefence(item.stage_); }};

  void Show(const FightRaceInfo::Fight& fight) {
    constexpr std::uint32_t kAttack = 0;
    const bool isAttack = fight.type == kAttack;
    stage_ = fight.stage;
    sign.Set(GetApp().assets.LoadSprite(isAttack ? "Ui|sword" : "Ui|shield"));
    head.Set(fight.other);
    name.Set(fight.other.name);
    const std::string outcome(fight.isWin ? Lang::BattleArena::ResultWin : Lang::BattleArena::ResultLose);
    stage.Set(Format(Lang::BattleArena::RecordResult.Get(), ArenaStage::NameOf(fight.stage.tplId), outcome));
    rank.Set(RankText(fight.rank, fight.rankChange, -fight.rankChange));
    ownScore.Set(std::to_string(isAttack ? fight.score : fight.stage.score));
    otherScore.Set(std::to_string(isAttack ? fight.stage.score : fight.score));
  }

 private:
  DefendedStage stage_;
};
REGISTER_COMPONENT(FightRaceRecordItem);

// The player's attacks, and those on him; the last one first.
class FightRaceRecordView final : public View {
 public:
  Button back{*this, "back", &FightRaceRecordView::HideView};
  Text heading{*this, "heading", Lang::BattleArena::RecordTitle};
  RowList<FightRaceRecordItem> records{*this, "records", FightRaceRecordItem::kHeight};

  FightRaceRecordView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
  }
  void OnCreate() override {
    View::OnCreate();
    records.emptyText = Lang::BattleArena::NoRecords;
  }
  void BeginShow(const Args&) override {
    BattleArenaGetRecordsRequest request;
    request.set_id(1);
    OpenWith<BattleArenaGetRecords>(std::move(request), &FightRaceRecordView::OnRecords);
  }
  void Renew() override {
    records.Renew(int(fights_.size()), [this](FightRaceRecordItem& item, int i) { item.Show(fights_[i]); });
  }

 private:
  void OnRecords(const BattleArenaGetRecordsResponse& reply) {
    fights_ = std::vector<FightRaceInfo::Fight>(reply.recordlist().rbegin(), reply.recordlist().rend());
  }

  std::vector<FightRaceInfo::Fight> fights_;
};
REGISTER_VIEW(FightRaceRecordView);
