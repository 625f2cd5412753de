#include "base/text.h"
#include "config/arguments.h"
#include "config/rules/smithy.h"
#include "config/tables/basictransform.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "servers/game/behaviours.h"

// Things that become others: pieces are put together, and the material hall works by its recipes.

namespace {
constexpr std::int64_t kMostAtOnce = 9999;

// So many times the cell.
std::string Times(std::string_view items, std::int64_t count) {
  std::string all;
  for (const ItemCount& each : ItemList(items)) {
    all += Format("{0}{1},{2}", all.empty() ? "" : "|", each.item, each.count * count);
  }
  return all;
}

ErrorCodeEnum PutTogether(Player& player, const ItemMergeRequest& request, ItemMergeResponse& reply) {
  const auto row = GetConfigDic<ItemData>().Find(static_cast<int>(request.tplid()));
  const std::int64_t pieces = row ? PiecesNeeded(*row) : 0, count = request.count();
  if (pieces < 1) return ERR_ITEM_TYPE;
  if (count < 1 || count > kMostAtOnce) return ERR_ITEM_INSUFFICIENT;
  if (!Pay(player, {row->id, pieces * count})) return ERR_ITEM_INSUFFICIENT;
  GiveReward(player, Format("{0},{1}", WholeOf(*row), count), *reply.mutable_reward());
  return SUCCESSED;
}

ErrorCodeEnum Transform(Player& player, const ItemTransformRequest& request, ItemTransformResponse& reply) {
  const auto recipe = GetConfigDic<BasictransformData>().Find(request.tplid());
  const std::int64_t count = request.count();
  if (!recipe) return ERR_ITEM_TYPE;
  if (recipe->needLevel > BuildingLevel(player, BuildingType::MaterialTransformHall)) return ERR_BUILD_LEVEL_NOT_ENOUGH;
  if (count < 1 || count > Int(Arg(ItemArg::kTransformMax))) return ERR_ITEM_INSUFFICIENT;
  if (!Pay(player, Times(recipe->inItem, count))) return ERR_ITEM_INSUFFICIENT;
  GiveReward(player, Times(recipe->outItemShow, count), *reply.mutable_reward());
  return SUCCESSED;
}
}  // namespace

static const Feature materials([](Behaviours& on) {
  on.Command<ItemMerge>(&PutTogether);
  on.Command<ItemTransform>(&Transform);
});
