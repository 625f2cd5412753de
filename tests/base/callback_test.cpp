/*
 * Checks that a bound method compares by object and method, drops arguments it doesn't take, and
 * does nothing once the owner it is tied to is gone. Door derives from Owner, so callbacks and
 * weak pointers can notice its end; Gate adds nothing, which shows that naming a method through a
 * derived class makes no difference.
 */
#include "base/callback.h"

#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace {

struct Door : Owner {
  void Open(int width) { opened += width; }
  void Close() { opened = 0; }
  int opened = 0;
};
struct Gate : Door {};

}  // namespace

TEST(Callback, IsEqualWhenItNamesTheSameMethodOfTheSameObject) {
  Gate gate, other;
  const Callback<int> open = Bind<&Door::Open>(&gate);
  EXPECT_EQ(open, Callback<int>(Bind<&Gate::Open>(&gate)));
  EXPECT_NE(open, Callback<int>(Bind<&Door::Open>(&other)));
  EXPECT_NE(open, Callback<int>(Bind<&Door::Close>(&gate)));
  EXPECT_EQ(open.Name(), "Door::Open");
}

TEST(Callback, CallsMethodsThatTakeItsParametersOrNone) {
  Door door;
  Callback<int>(Bind<&Door::Open>(&door))(3);
  EXPECT_EQ(door.opened, 3);
  Callback<int>(Bind<&Door::Close>(&door))(3);
  EXPECT_EQ(door.opened, 0);
}

TEST(Callback, DoesNothingOnceItsObjectIsGone) {
  std::vector<Callback<int>> callbacks;
  {
    Door door;
    const Door copy = door;
    callbacks.assign(3, Bind<&Door::Open>(&door));
    // Erasing the first moves the others forward, so the callbacks are also assigned over each
    // other before door ends.
    callbacks.erase(callbacks.begin());
    EXPECT_TRUE(callbacks[1]);
  }
  for (const auto& callback : callbacks) {
    EXPECT_FALSE(callback);
    callback(1);
  }
}

TEST(Callback, MayLiveAsLongAsAMemberOfItsObject) {
  struct Plain {
    void Count() { ++count; }
    int count = 0;
    std::optional<Owner> shown{std::in_place};
  } plain;
  // Plain is no Owner, so the callback is tied to shown instead; resetting that ends it while
  // plain still lives.
  const Callback<> callback = Bind<&Plain::Count>(&plain, *plain.shown);
  callback();
  plain.shown.reset();
  callback();
  EXPECT_EQ(plain.count, 1);
}

TEST(Weak, ReadsAsNullOnceTheObjectIsGone) {
  auto door = std::make_unique<Door>();
  Weak<Door> first(door.get()), second;
  second = first;
  first = nullptr;
  EXPECT_EQ(second.get(), door.get());
  door.reset();
  EXPECT_FALSE(second);
  EXPECT_THROW(second->Close(), MissingReference);
}
