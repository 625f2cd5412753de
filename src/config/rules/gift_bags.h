#pragma once

// What the numbers in the tables of gift bags mean. Replies to purchases name the price by the same ones.

// Bags of the shop (groupShopBag).
namespace ShopBag {
enum Cost { kFree = 1, kMoney = 2, kItems = 3 };
enum Kind { kSingle = 1, kManyDays = 2 };
enum Refresh { kEachDay = 1, kEachWeek = 2, kLasting = 3, kForDays = 4 };
}  // namespace ShopBag

// Bags of activities (giftBag).
namespace ActivityBag {
enum Cost { kMoney = 1, kItems = 2, kFree = 3 };
}
