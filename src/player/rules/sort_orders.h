#pragma once
#include <concepts>
#include <functional>
#include <tuple>
#include <utility>

#include "config/enums/quality.h"
#include "config/tables/item.h"
#include "player/chat_manager.h"
#include "player/item.h"
#include "player/models/mails.h"
#include "player/player_info.h"

// The orders of the lists that players see. Equal ones keep their places:
//
//   std::ranges::stable_sort(shown, kWarehouseOrder);    // of items, or of pointers to them
//   std::ranges::stable_sort(goods, OrderBy([](const Goods& each) { return each.row->sort; }));

namespace SortOrders {
template <class T>
const auto& Pointed(const T& element) {
  if constexpr (requires { *element; }) {
    return *element;
  } else {
    return element;
  }
}

template <class Key>
struct DownKey {
  Key key;
};

template <class Key, class T>
int Compare(const Key& key, const T& a, const T& b) {
  const auto left = std::invoke(key, a), right = std::invoke(key, b);
  return left < right ? -1 : right < left ? 1 : 0;
}
template <class Key, class T>
int Compare(const DownKey<Key>& down, const T& a, const T& b) {
  return Compare(down.key, b, a);
}
}  // namespace SortOrders

// The first key that differs decides. A key is a member or a function; Down turns one round.
template <class Key>
constexpr SortOrders::DownKey<Key> Down(Key key) {
  return {key};
}
template <class... Keys>
constexpr auto OrderBy(Keys... keys) {
  return [keys...](const auto& first, const auto& second) {
    const auto &a = SortOrders::Pointed(first), &b = SortOrders::Pointed(second);
    int result = 0;
    (void)((result = SortOrders::Compare(keys, a, b)) || ...);
    return result < 0;
  };
}

namespace SortOrders {
template <auto kMember>
constexpr auto kOfTemplate = [](const Item& item) { return (*item.tplConfig).*kMember; };

inline constexpr auto Type = kOfTemplate<&ItemData::type>;
inline constexpr auto Slot = kOfTemplate<&ItemData::equipPosType>;
inline constexpr auto Quality = kOfTemplate<&ItemData::quality>;
inline constexpr auto QualityTag = kOfTemplate<&ItemData::equipQualityTag>;
inline constexpr auto TplStar = kOfTemplate<&ItemData::star>;
inline constexpr auto Suit = kOfTemplate<&ItemData::suitId>;
inline constexpr auto TplId = kOfTemplate<&ItemData::id>;
}  // namespace SortOrders

// --- Items
inline constexpr auto kWarehouseOrder = OrderBy(Down(SortOrders::Type), SortOrders::Slot, Down(SortOrders::Quality),
                                                Down(SortOrders::TplStar), SortOrders::TplId, &Item::dataId);
inline constexpr auto kEquipSuitOrder = OrderBy(Down(SortOrders::Suit), Down(SortOrders::Quality), SortOrders::Slot,
                                                Down(SortOrders::QualityTag), SortOrders::TplId, &Item::dataId);
inline constexpr auto kEquipQualityOrder =
    OrderBy(Down(SortOrders::Quality), SortOrders::Slot, Down(&Item::tier), SortOrders::TplId, &Item::dataId);
inline constexpr auto kEquipStarOrder =
    OrderBy(Down(SortOrders::Quality), Down(&Item::star), SortOrders::Slot, SortOrders::TplId, &Item::dataId);
inline constexpr auto kEquipLevelOrder =
    OrderBy(Down(SortOrders::Quality), Down(SortOrders::TplStar), SortOrders::Slot, SortOrders::TplId, &Item::dataId);
inline constexpr auto kEquipTierOrder = OrderBy(Down(&Item::tier), &Item::dataId);
inline constexpr auto kBeaconOrder =
    OrderBy(Down(SortOrders::QualityTag), Down(SortOrders::Quality), Down(SortOrders::TplId));
inline constexpr auto kMailItemOrder = OrderBy(SortOrders::TplId);

// What a run brought: skill books, then gear, then all else.
inline constexpr auto kRunLootOrder = OrderBy(
    [](const Item& item) {
      const ItemType type = item.itemType();
      return type == ItemType::SkillBook ? -2 : type == ItemType::Equip ? -1 : int(type);
    },
    Down(SortOrders::Quality), SortOrders::TplId, &Item::dataId);

// --- People and what they write
inline constexpr auto kMailOrder = OrderBy(&MailInfo::hasRead, Down(&MailInfo::time), &MailInfo::dataId);
inline constexpr auto kFriendOrder =
    OrderBy([](const UserInfo& user) { return user.offlineTime != 0; }, Down(&UserInfo::offlineTime));
// Whoever writes has the own line first; all shall read those of one second in the same order. A team's lines come to
// all as the room server got them. The residents of a local server have the highest ids, and the last word is a
// player's.
inline constexpr auto kChatOrder =
    OrderBy(&ChatItemData::time,
            Down([](const ChatItemData& line) { return line.channel == ChatChannel::Team ? 0 : line.userInfo.id; }));
