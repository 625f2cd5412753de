/*
 * Registers small managers with an UpdateMgr and reads from a string who ran in which order. A
 * manager adds its name when updated and may then call a function that changes the list in the
 * middle of a pass. Frame clears the string first, so its result covers one pass.
 */
#include "base/update_list.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>

namespace {

struct Updates : testing::Test {
  // Being an Owner lets the list notice that a manager is gone and skip its action.
  struct Manager : Owner {
    Manager(Updates& test, char name) : test(test), name(name) {}
    void Update() {
      test.ran += name;
      if (then) then();
    }
    UpdateAction Action() { return Bind<&Manager::Update>(this); }

    Updates& test;
    char name;
    std::function<void()> then;
  };

  std::string Frame() {
    ran.clear();
    updates.Update();
    return ran;
  }

  UpdateMgr updates;
  std::string ran;
  Manager a{*this, 'a'}, b{*this, 'b'}, c{*this, 'c'}, d{*this, 'd'};
};

}  // namespace

TEST_F(Updates, RunInOrderAndOnlyOneListRunsInAPause) {
  // Passing true puts c behind the plain actions although it registers first, and the second
  // registration of b adds nothing. The action that ignores the pause runs before both, which
  // gives "abc".
  updates.RegisterUpdateAction(c.Action(), true);
  updates.RegisterUpdateAction(b.Action());
  updates.RegisterUpdateAction(b.Action());
  updates.RegisterNoPauseUpdateAction(a.Action());
  updates.RegisterFixedUpdateAction(d.Action());
  updates.RegisterLateUpdateAction(d.Action());
  EXPECT_EQ(Frame(), "abc");
  updates.FixedUpdate();
  updates.LateUpdate();
  EXPECT_EQ(ran, "abcdd");
  EXPECT_EQ(updates.fixedFrameCount, 1);

  updates.pauseState = true;
  updates.FixedUpdate();
  updates.LateUpdate();
  EXPECT_EQ(Frame(), "a");
  EXPECT_EQ(updates.fixedFrameCount, 1);
}

TEST_F(Updates, TakeChangesOfTheListAtTheEndOfAPass) {
  // What b does when it runs, who runs in that pass, and who in the next.
  const struct {
    const char* what;
    std::function<void()> then;
    const char* now;
    const char* next;
  } cases[] = {
      {"removes itself", [&] { updates.RemoveUpdateAction(b.Action()); }, "abc", "ac"},
      {"removes one whose turn comes", [&] { updates.RemoveUpdateAction(c.Action()); }, "abc", "ab"},
      {"adds one", [&] { updates.RegisterUpdateAction(d.Action()); }, "abc", "abcd"},
      {"removes itself and comes back",
       [&] {
         updates.RemoveUpdateAction(b.Action());
         updates.RegisterUpdateAction(b.Action());
       },
       "abc", "ac"},
      {"clears the list", [&] { updates.ClearUpdateAction(); }, "ab", ""},
      {"fails after a removal",
       [&] {
         updates.RemoveUpdateAction(a.Action());
         throw std::runtime_error("b fails");
       },
       "abc", "bc"},
  };
  for (const auto& test : cases) {
    updates.ClearUpdateAction();
    for (Manager* manager : {&a, &b, &c}) updates.RegisterUpdateAction(manager->Action());
    b.then = test.then;
    EXPECT_EQ(Frame(), test.now) << test.what;
    b.then = nullptr;
    EXPECT_EQ(Frame(), test.next) << test.what;
  }
}

TEST_F(Updates, RunOnceMoreWhenRemovedBetweenPassesUnlessTheirObjectIsGone) {
  auto gone = std::make_unique<Manager>(*this, 'x');
  updates.RegisterUpdateAction(gone->Action());
  updates.RegisterUpdateAction(a.Action());
  // The plain and the late registration are separate entries, so a runs twice; one removal takes
  // away both.
  updates.RegisterUpdateAction(a.Action(), true);
  updates.RemoveUpdateAction(a.Action());
  updates.RemoveUpdateAction(gone->Action());
  gone.reset();
  EXPECT_EQ(Frame(), "aa");
  EXPECT_EQ(Frame(), "");
}
