#include <algorithm>
#include <utility>

#include "base/messages/herorecordviewmsg.h"
#include "config/cells.h"
#include "config/enums/tasktype.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/item.h"
#include "config/tables/warriorrecord.h"
#include "config/text_reference.h"
#include "config/texts/record.h"
#include "core/common/screens/herorecordview.h"
#include "core/common/screens/recordpreviewview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/models/warrior_record.h"
#include "player/rules/tasks.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/red_point.h"
#include "ui/rewards/rewards.h"

using RecordTask = HeroRecordInfo::RecordTask;

namespace {
enum TaskType { kEnd, kCondition, kBattle, kChallenge };  // column type

std::vector<const WarriorrecordeventData*> TasksOf(int record) {
  std::vector<const WarriorrecordeventData*> tasks;
  for (const WarriorrecordeventData& row : GetConfigDic<WarriorrecordeventData>()) {
    if (row.groupId == record) tasks.push_back(&row);
  }
  return tasks;
}

// Gear comes at the level that the task names.
std::vector<Item> RewardsOf(const WarriorrecordeventData& task) {
  std::vector<Item> rewards;
  if (task.type == kEnd) return rewards;
  for (const auto& [id, count] : ItemList(task.rewardShow)) {
    const bool isGear = ConfigUtility::GetItemData(id)->type == static_cast<int>(ItemType::Equip);
    const auto amount = static_cast<std::uint64_t>(count);
    isGear ? rewards.emplace_back(id, amount, ItemPreview{.level = static_cast<std::uint32_t>(task.equipLevel)})
           : rewards.emplace_back(id, amount);
  }
  return rewards;
}
}  // namespace

// A task of a record: what it is called, its first reward, and how it stands.
class RecordTaskItem final : public UiPart {
 public:
  Picture chosen{*this, "chosen", "Ui|cardChosen"};
  Text number{*this, "number"};
  Text name{*this, "name"};
  ItemCell reward{*this, "reward"};
  Picture waiting{*this, "waiting", "Ui|gift"};
  Picture done{*this, "done", "Ui|tick"};
  Picture locked{*this, "locked", "Ui|lock"};

  void Show(const WarriorrecordeventData& task, bool isChosen) {
    const RecordTask place{task.groupId, task.sort};
    const bool hasReward = OwnHeroRecord().HasReward(place), isDone = !hasReward && OwnHeroRecord().HasFinish(place);
    number.Set(std::to_string(task.sort));
    name.Set(Utility::GetLangValueByLine(task.nameText));
    items_ = RewardsOf(task);
    reward.Show(!items_.empty() && !isDone);
    if (!items_.empty()) reward.Set(items_.front());
    waiting.Show(hasReward);
    done.Show(isDone);
    locked.Show(OwnHeroRecord().HasLock(place) && items_.empty());
    chosen.Show(isChosen);
  }

 private:
  std::vector<Item> items_;
};
REGISTER_COMPONENT(RecordTaskItem);

// The warrior's records, one task at a time. Arguments: the record and the task to begin with, else the current one.
class HeroRecordView final : public View {
 public:
  Text title{*this, "title", Lang::Record::Title};
  Button back{*this, "back", &HeroRecordView::HideView};
  Text record{*this, "record"};
  RowList<RecordTaskItem> tasks{*this, "tasks", 124};
  Button all{*this, "all", Lang::Record::AllRecords, &HeroRecordView::OpenPreview};
  RedPoint allMark{*this, "all/mark", [] { return OwnHeroRecord().HasRewardTask(); }};
  Picture rank{*this, "rank"};
  PlainText player{*this, "player"};
  Text guardian{*this, "guardian"};

  Picture page{*this, "page", "Ui|inset"};
  Text name{*this, "page/name"};
  Text type{*this, "page/type"};
  Text info{*this, "page/info"};
  Text rewardLabel{*this, "page/rewardLabel", Lang::Record::Rewards};
  ItemCells rewards{*this, "page/rewards"};
  Text state{*this, "page/state"};
  Button go{*this, "page/go", Lang::Record::Go, &HeroRecordView::Go};
  Button claim{*this, "page/claim", Lang::Record::Claim, &HeroRecordView::Claim};
  Button next{*this, "page/next", Lang::Record::Next, &HeroRecordView::Next};
  On chosen{*this, &HeroRecordView::OnChosen};

  HeroRecordView() { showMode = ViewShowMode::WaitNetwork; }
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  void OnInfo(const GetWarriorRecordInfoResponse& reply);
  void OnChosen(const HeroRecordViewMsg::GotoRecordTask& message) { Choose({message.record, message.task}); }
  void Choose(RecordTask task);
  void ShowTask();
  std::string ProgressText(const WarriorrecordeventData& task) const;

  void Go();
  void Claim();
  void OnClaimed(const GetWarriorRecordRewardResponse& reply);
  void Next();
  void OpenPreview() { OpenScreen(Screens::RecordPreviewView()); }

  RecordTask task_;
  int leadsTo_ = 0;  // the task to which the list still has to scroll
};
REGISTER_VIEW(HeroRecordView);

void HeroRecordView::BeginShow(const Args& args) {
  const Screens::HeroRecordView opened = args;
  task_ = {opened.record, opened.task};
  OpenWith<GetWarriorRecordInfo>({}, &HeroRecordView::OnInfo);
}

void HeroRecordView::OnInfo(const GetWarriorRecordInfoResponse& reply) {
  OwnHeroRecord() = HeroRecordInfo(reply);
  if (task_ == RecordTask()) {
    task_ = OwnHeroRecord().current;
    // The record before has just ended, and its last reward may wait.
    if (task_.taskId <= 1 && task_.recordId > 1) {
      task_ = {task_.recordId - 1, HeroRecordInfo::GetRecordTaskCount(task_.recordId - 1)};
    }
  }
  // The first record hasn't begun yet, or the server has newer ones.
  if (!HeroRecordInfo::GetTaskConfigData(task_)) task_ = {1, 1};
  Choose(task_);
}

// A place without a task, as behind the last record, leaves all as it is.
void HeroRecordView::Choose(RecordTask task) {
  if (!HeroRecordInfo::GetTaskConfigData(task)) return;
  task_ = task;
  leadsTo_ = task.taskId;
  RenewSoon();
}

void HeroRecordView::Renew() {
  if (!HeroRecordInfo::GetTaskConfigData(task_)) return;
  const auto row = ConfigUtility::GetWarriorrecordData(task_.recordId);
  record.Set(Format(Lang::Record::Progress.Get(), Utility::GetLangValueByLine(row->nameText),
                    OwnHeroRecord().FinishedTasks(task_.recordId), HeroRecordInfo::GetRecordTaskCount(task_.recordId)));
  const UserInfoManager& user = User();
  const auto level = ConfigUtility::GetGuardianlevelData(user.guardianData.guardianLevel);
  player.Set(user.playerInfo.name);
  guardian.Set(Utility::GetLangValueByLine(level->nameText));
  rank.Set(GetApp().assets.LoadSprite(level->icon));

  const auto rows = TasksOf(task_.recordId);
  tasks.Renew(static_cast<int>(rows.size()), [this, rows](RecordTaskItem& item, int i) {
    const WarriorrecordeventData& each = *rows[i];
    item.Show(each, each.sort == task_.taskId);
    item.GetObject().GetOrAdd<ClickListener>().onClick = [this, id = each.sort](const PointerEvent&) {
      task_.taskId = id;
      RenewSoon();
    };
  });
  if (const int first = std::exchange(leadsTo_, 0)) tasks->JumpTo(first - 1);
  ShowTask();
}

void HeroRecordView::ShowTask() {
  const auto task = HeroRecordInfo::GetTaskConfigData(task_);
  name.Set(Utility::GetLangValueByLine(task->nameText));
  type.Set(Utility::GetLangValueByLine(task->typeText));
  info.Set(Utility::GetLangValueByLine(task->infoText));
  rewardLabel.Show(task->type != kEnd);
  rewards.Show(task->type != kEnd);
  if (task->type != kEnd) rewards.ShowItems(RewardsOf(*task));

  const bool isEnd = task->type == kEnd, hasReward = !isEnd && OwnHeroRecord().HasReward(task_);
  const bool isLocked = !hasReward && OwnHeroRecord().HasLock(task_),
             isDone = !hasReward && OwnHeroRecord().HasFinish(task_);
  const bool isLast = task_.taskId >= HeroRecordInfo::GetRecordTaskCount(task_.recordId);
  const bool isCurrent = !isEnd && !hasReward && task_ == OwnHeroRecord().current;
  const bool leadsOn = !isEnd && isDone && isLast && !TasksOf(task_.recordId + 1).empty();
  claim.Show(hasReward);
  go.Show(isCurrent && task->type == kBattle);
  next.Show(leadsOn);
  state.Show(!hasReward && !leadsOn);
  state.Set(isEnd       ? std::string(OwnHeroRecord().current < task_ ? Lang::Record::Locked : Lang::Record::Complete)
            : isLocked  ? std::string(Lang::Record::Locked)
            : isCurrent ? ProgressText(*task)
                        : std::string(Lang::Record::Done));
}

// The server tells of no progress within a task.
std::string HeroRecordView::ProgressText(const WarriorrecordeventData& task) const {
  if (task.type == kBattle) return Format(Lang::Record::WinBattle.Get(), 0, 1);
  if (task.type == kChallenge) return Format(Lang::Record::FinishChallenge.Get(), 0, 1);
  std::string_view parameters = task.typeArg;
  const int condition = Int(NextPart(parameters, '|'));
  return Format(Lang::Record::TaskProgress.Get(), GetTaskContentInfo(condition, parameters), 0, 1);
}

void HeroRecordView::Go() {
  const auto task = HeroRecordInfo::GetTaskConfigData(task_);
  std::string_view monsters = task->typeArg;
  BattleData battle;
  battle.battleType = BattleType::BT_WARRIOR_PVE;
  battle.battleId = Int(NextPart(monsters, '|'));
  battle.eventTplId = task->id;
  battle.specifyMonsterData = monsters;
  BattleManager::Instance().StartBattle({.data = std::move(battle)});
}

void HeroRecordView::Claim() {
  GetWarriorRecordRewardRequest request;
  request.set_tplid(static_cast<std::uint32_t>(HeroRecordInfo::GetTaskConfigData(task_)->id));
  Send<GetWarriorRecordReward>(std::move(request), &HeroRecordView::OnClaimed);
}

void HeroRecordView::OnClaimed(const GetWarriorRecordRewardResponse& reply) {
  OwnHeroRecord().GetReward(task_);
  LotteryRewardInfo won;
  AddKnown(won.extrItemDatas, reply.items());
  AddKnown(won.equipDatas, reply.equips());
  for (const Messages::ServantItem& record : reply.servants()) {
    LotteryRewardInfo::Servant& servant = won.servantDatas.emplace_back();
    servant.servant.tplId = static_cast<int>(record.tplid());
    servant.servant.level = 1;
    servant.isConvert = record.isconvert();
    AddKnown(won.extrItemDatas, record.servanttoitems());
  }
  RevealRewards(won);
}

// To where the player is in the next record.
void HeroRecordView::Next() {
  const int record = task_.recordId + 1;
  Choose(record == OwnHeroRecord().current.recordId ? OwnHeroRecord().current : RecordTask{record, 1});
}

// A record in the list of all.
class HeroRecordItem final : public UiPart {
 public:
  Picture chosen{*this, "chosen", "Ui|cardChosen"};
  Text name{*this, "name"};
  Picture locked{*this, "locked", "Ui|lock"};

  void InitItem(const WarriorrecordData& record, bool isChosen) {
    name.Set(Utility::GetLangValueByLine(record.nameText));
    locked.Show(OwnHeroRecord().HasLock({record.id, 1}));
    chosen.Show(isChosen);
  }
};
REGISTER_COMPONENT(HeroRecordItem);

// All records with their tasks; a touch on a task leads there.
class RecordPreviewView final : public View {
 public:
  Text title{*this, "title", Lang::Record::AllRecords};
  Button back{*this, "back", &RecordPreviewView::HideView};
  RowList<HeroRecordItem> records{*this, "records", 96};
  RowList<RecordTaskItem> tasks{*this, "tasks", 124};

  void Renew() override;

 private:
  void Choose(int record);

  int record_ = 1;
};
REGISTER_VIEW(RecordPreviewView);

void RecordPreviewView::Renew() {
  std::vector<const WarriorrecordData*> all;
  for (const WarriorrecordData& row : GetConfigDic<WarriorrecordData>()) {
    if (row.id >= 1) all.push_back(&row);
  }
  records.Renew(static_cast<int>(all.size()), [this, all](HeroRecordItem& item, int i) {
    const WarriorrecordData& row = *all[i];
    item.InitItem(row, row.id == record_);
    item.GetObject().GetOrAdd<ClickListener>().onClick = [this, id = row.id](const PointerEvent&) { Choose(id); };
  });
  const auto rows = TasksOf(record_);
  tasks.Renew(static_cast<int>(rows.size()), [this, rows](RecordTaskItem& item, int i) {
    const WarriorrecordeventData& task = *rows[i];
    item.Show(task, false);
    item.GetObject().GetOrAdd<ClickListener>().onClick = [this, &task](const PointerEvent&) {
      Tell(HeroRecordViewMsg::GotoRecordTask{.record = record_, .task = task.sort});
      HideView();
    };
  });
}

void RecordPreviewView::Choose(int record) {
  if (OwnHeroRecord().HasLock({record, 1})) return ScreenManager::Instance().ShowTip(Lang::Record::EarlierFirst.Get());
  record_ = record;
  tasks->ShowStart();
  RenewSoon();
}
