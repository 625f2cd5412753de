#include "battle/view/event_icon.h"

#include <algorithm>

#include "battle/mode/run/room_events.h"
#include "config/arguments.h"
#include "config/tables/item.h"

std::string EventIcon(RogueEventType type, std::string_view params) {
  constexpr int kLastSeries = 8;
  RoomEventData data;
  ReadJson(params, data);
  const auto icon = [](MainRogueArg arg) { return std::string(Arg(arg)); };
  switch (type) {
    case RogueEventType::RET_Coupon:
      return "RunIcon|coupon";
    case RogueEventType::RET_LifeBall:
      return icon(MainRogueArg::kLifeBallIcon);
    case RogueEventType::RET_SingleBuff: {
      const int series = std::clamp(data.big_type_id, 0, kLastSeries);
      return series ? icon(MainRogueArg(int(MainRogueArg::kBuffIcon1) + series - 1)) : icon(MainRogueArg::kBuffUpIcon);
    }
    case RogueEventType::RET_BuffUp:
      return icon(MainRogueArg::kBuffUpIcon);
    case RogueEventType::RET_WeaponUp:
      return icon(MainRogueArg::kWeaponUpIcon);
    case RogueEventType::RET_ItemReward: {
      const auto item = GetConfigDic<ItemData>().Find(data.item.id);
      return item ? std::string(item->iconPath) : icon(MainRogueArg::kEventIcon);
    }
    case RogueEventType::RET_DropReward:
    case RogueEventType::RET_EffectChange:
      return icon(MainRogueArg::kRewardIcon);
    case RogueEventType::RET_ResNpc:
      return icon(MainRogueArg::kSupplyIcon);
    case RogueEventType::RET_Shop:
      return icon(MainRogueArg::kShopIcon);
    case RogueEventType::RET_RestRoom:
      return icon(MainRogueArg::kRestRoomIcon);
    default:
      return icon(MainRogueArg::kEventIcon);
  }
}
