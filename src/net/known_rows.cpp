#include "net/known_rows.h"

#include <google/protobuf/message.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "config/tables/activity.h"
#include "config/tables/battlearenatask.h"
#include "config/tables/battlepasstask.h"
#include "config/tables/buildmanager.h"
#include "config/tables/dailytask.h"
#include "config/tables/dailytaskscore.h"
#include "config/tables/framehead.h"
#include "config/tables/gacha.h"
#include "config/tables/gachalimittask.h"
#include "config/tables/growthability.h"
#include "config/tables/guildstagegroup.h"
#include "config/tables/head.h"
#include "config/tables/hero.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/idlesmelter.h"
#include "config/tables/item.h"
#include "config/tables/mainroguetask.h"
#include "config/tables/randombeaconmain.h"
#include "config/tables/roguecontrol.h"
#include "config/tables/runelist.h"
#include "config/tables/scheduletips.h"
#include "config/tables/showboard.h"
#include "config/tables/soulhostels.h"
#include "config/tables/soulstorytask.h"
#include "config/tables/stagetaskgroup.h"
#include "config/tables/surviveroguesubtask.h"
#include "config/tables/themeracetask.h"
#include "config/tables/weaponparts.h"
#include "config/tables/worldhuntreward.h"
#include "config/tables/worldhuntstar.h"

using google::protobuf::FieldDescriptor;
using google::protobuf::Message;

namespace {
template <class Row>
bool Has(int id) {
  return bool(GetConfigDic<Row>().Find(id));
}
bool HasBeacon(int id) { return Has<ItemData>(id) && Has<RandombeaconmainData>(id); }
bool HasRune(int id) { return Has<ItemData>(id) && Has<RunelistData>(id); }
// A change may name just the bag's entry, and no row.
template <bool (*isKnown)(int)>
bool OrNone(int id) {
  return id == 0 || isKnown(id);
}

struct Rows {
  std::string_view record, list;  // none: in all lists of the record
  bool (*isKnown)(int id);
  std::string_view id = "tplId", flag = {};  // without its flag, an id says nothing
};
// The first that fits counts.
constexpr Rows kRows[] = {
    {"Item", "PlayerAttrUpdate.itemList", &OrNone<Has<ItemData>>},
    {"EquipItem", "PlayerAttrUpdate.equipItemList", &OrNone<Has<ItemData>>},
    {"Beacon", "PlayerAttrUpdate.updateBeaconList", &OrNone<HasBeacon>},
    {"Item", {}, &Has<ItemData>},
    {"EquipItem", {}, &Has<ItemData>},
    {"SkillBook", {}, &Has<ItemData>},
    {"Beacon", {}, &HasBeacon},
    {"Rune", {}, &HasRune},
    {"WeaponParts", {}, &Has<WeaponpartsData>},
    {"Hero", {}, &Has<HeroData>},
    {"Servant", {}, &Has<HeroicsoulData>},
    {"ServantItem", {}, &Has<HeroicsoulData>},
    {"ServantItemDrop", {}, &Has<HeroicsoulData>},
    {"ServantHostel", {}, &Has<SoulhostelsData>},
    {"Lottery", {}, &Has<HeroicsoulData>, "tplId", "isServant"},
    {"LotteryInfo", {}, &Has<GachaData>},
    {"headPic", "picList", &Has<HeadData>},
    {"headPic", "addPicList", &Has<HeadData>},
    {"headPic", "headFrameList", &Has<FrameheadData>},
    {"headPic", "addHeadFrameList", &Has<FrameheadData>},
    {"headPic", "dressList", &Has<ItemData>},
    {"headPic", "addDressList", &Has<ItemData>},

    {"Task", "taskList", &Has<DailytaskData>},
    {"DailyTaskReward", {}, &Has<DailytaskscoreData>},
    {"StageTask", "stageTaskList", &Has<StagetaskgroupData>},
    {"StageTask", "GetMainRogueTaskResponse.taskList", &Has<MainroguetaskData>},
    {"StageTask", "GetMainRogueTaskResponse.storyTaskList", &Has<SoulstorytaskData>},
    {"StageTask", "GetSoulStoryTaskResponse.taskList", &Has<SoulstorytaskData>},
    {"StageTask", "ThemeRaceGetTaskInfoResponse.taskList", &Has<ThemeracetaskData>},
    {"StageTask", "BattleArenaGetTaskInfoResponse.taskList", &Has<BattlearenataskData>},
    {"StageTask", "BattlePassGetTaskRewardResponse.taskList", &Has<BattlepasstaskData>},
    {"StageTask", "dailyTaskList", &Has<BattlepasstaskData>},
    {"StageTask", "weekTaskList", &Has<BattlepasstaskData>},
    {"StageTask", "seasonTaskList", &Has<BattlepasstaskData>},
    {"StageTask", "gachaLimitTask", &Has<GachalimittaskData>},
    {"StageTask", "gradeTask", &Has<SurviveroguesubtaskData>},

    {"Ability", {}, &Has<GrowthabilityData>},
    {"ActivityInfo", {}, &Has<ActivityData>},
    {"BuildLevel", {}, &Has<BuildmanagerData>, "buildId"},
    {"IdleSmeter", {}, &Has<IdlesmelterData>},
    {"Notice", {}, &Has<ShowboardData>},
    {"PveItem", {}, &Has<GuildstagegroupData>},
    {"RogueControl", {}, &Has<RoguecontrolData>},
    {"ScheduleTips", {}, &Has<ScheduletipsData>},
    {"WorldHuntCell", "starInfoList", &Has<WorldhuntstarData>},
    {"WorldHuntCell", "winCountList", &Has<WorldhuntrewardData>},
};

// "taskList", or with the message that it stands in.
bool IsCalled(const FieldDescriptor& list, std::string_view name) {
  const std::size_t point = name.find('.');
  if (point == name.npos) return list.name() == name;
  return list.containing_type()->name() == name.substr(0, point) && list.name() == name.substr(point + 1);
}

const Rows* RowsOf(const FieldDescriptor& list) {
  const auto rows = std::ranges::find_if(kRows, [&](const Rows& each) {
    return list.message_type()->name() == each.record && (each.list.empty() || IsCalled(list, each.list));
  });
  return rows == std::end(kRows) ? nullptr : rows;
}

bool IsKnown(const Message& record, const Rows& rows) {
  const google::protobuf::Reflection& fields = *record.GetReflection();
  const auto field = [&](std::string_view name) { return record.GetDescriptor()->FindFieldByName(std::string(name)); };
  if (!rows.flag.empty() && !fields.GetBool(record, field(rows.flag))) return true;
  const FieldDescriptor* id = field(rows.id);
  const bool isSigned = id->cpp_type() == FieldDescriptor::CPPTYPE_INT32;
  return rows.isKnown(isSigned ? fields.GetInt32(record, id) : int(fields.GetUInt32(record, id)));
}

void DropUnknownIn(Message& message, const FieldDescriptor& list) {
  const google::protobuf::Reflection& fields = *message.GetReflection();
  const Rows* rows = RowsOf(list);
  const int count = fields.FieldSize(message, &list);
  int kept = 0;
  for (int i = 0; i < count; ++i) {
    Message& record = *fields.MutableRepeatedMessage(&message, &list, i);
    if (rows && !IsKnown(record, *rows)) continue;
    DropUnknownRows(record);
    if (kept != i) fields.SwapElements(&message, &list, kept, i);
    ++kept;
  }
  for (int i = kept; i < count; ++i) fields.RemoveLast(&message, &list);
}
}  // namespace

void DropUnknownRows(Message& reply) {
  const google::protobuf::Reflection& fields = *reply.GetReflection();
  std::vector<const FieldDescriptor*> told;
  fields.ListFields(reply, &told);
  for (const FieldDescriptor* field : told) {
    if (field->cpp_type() != FieldDescriptor::CPPTYPE_MESSAGE) continue;
    field->is_repeated() ? DropUnknownIn(reply, *field) : DropUnknownRows(*fields.MutableMessage(&reply, field));
  }
}
