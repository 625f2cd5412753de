/*
 * Checks a battle without content: its factories, its clock and its message bus. The fixture
 * builds the battle from an empty setup and assets, which are declared first because the battle is
 * constructed with them. The bus tests collect in one string which hearer was told, in order.
 */
#include "battle/battle.h"

#include <gtest/gtest.h>

#include <set>
#include <typeindex>

#include "battle/buff/buff_kinds.h"
#include "battle/effect/effect_kinds.h"

namespace {
class EmptyBattle : public testing::Test {
 protected:
  BattleAssets assets;
  Battle battle{BattleSetup(), assets};
};

// Makes one of each kind; the kinds are numbered without gaps, and behind the last comes the plain base again.
template <class Kind, class Make>
int CountKinds(Make make) {
  const std::type_index base = typeid(*make(Kind::None));
  std::set<std::type_index> classes;
  int count = 0;
  for (int kind = 1;; ++kind, ++count) {
    const std::type_index made = typeid(*make(Kind(kind)));
    // The base class marks the end, so a gap in the numbering would end the count early and miss
    // the expected total.
    if (made == base) return count;
    EXPECT_TRUE(classes.insert(made).second) << "kind " << kind;
  }
}

TEST_F(EmptyBattle, EachKindHasAClassOfItsOwn) {
  EXPECT_EQ(CountKinds<EffectKind>([&](EffectKind kind) { return MakeEffect(battle, kind); }), 38);
  EXPECT_EQ(CountKinds<BehaviourKind>([&](BehaviourKind kind) { return MakeBuff(battle, kind); }), 65);
}

TEST_F(EmptyBattle, RunsOnAndCountsItsFrames) {
  Battle other{BattleSetup(), assets};
  for (int i = 0; i < 15; ++i) {
    // Two battles with the same setup must stay equal in state after each step, not just at the
    // end.
    battle.Step();
    other.Step();
    EXPECT_EQ(battle.StateHash(), other.StateHash());
  }
  EXPECT_EQ(battle.frameCount(), 15);
  EXPECT_EQ(battle.curTotalTime().raw, 15 * 287762816LL);
}

struct Hearer {
  std::string* heard;
  char name;
  Subscriptions subscriptions = {};
  // Points at the subscriptions to drop on hearing a message, which may be another hearer's or its
  // own.
  Subscriptions* ends = nullptr;

  void OnHit(const BuffEndMsg&) {
    *heard += name;
    if (ends) ends->clear();
  }
  void OnNamed(IEntity*) { *heard += name; }
  void OnRoom(const RoomFlowMsg& message) { *heard += message.text; }
};

TEST_F(EmptyBattle, BusTellsTheNewestFirstAndNobodyWhoLeft) {
  std::string heard;
  Hearer a{&heard, 'a'}, b{&heard, 'b'}, c{&heard, 'c'};
  for (Hearer* hearer : {&a, &b, &c}) hearer->subscriptions.push_back(battle.bus.Listen(hearer, &Hearer::OnHit));
  // c hears first and ends b's subscription during the send, so b is skipped and a follows. Later
  // c ends its own and is heard once more: "ca", then "ca", then "a".
  c.ends = &b.subscriptions;
  battle.bus.Send(BuffEndMsg{});
  EXPECT_EQ(heard, "ca");
  c.ends = &c.subscriptions;
  battle.bus.Send(BuffEndMsg{});
  battle.bus.Send(BuffEndMsg{});
  EXPECT_EQ(heard, "cacaa");
}

TEST_F(EmptyBattle, DataNamesMessages) {
  std::string heard;
  Hearer a{&heard, 'a'}, b{&heard, 'b'};
  a.subscriptions.push_back(battle.bus.ListenByName("msg.TriggerMsg.kBuffEndMsg", &a, &Hearer::OnNamed));
  b.subscriptions.push_back(battle.bus.Listen(MessageId::kRoomMusic, &b, &Hearer::OnRoom));
  battle.bus.Send(BuffEndMsg{});
  battle.bus.Send(RoomFlowMsg{.id = battle.bus.FindId("Msg.MapTriggerMsg.kRoomMusicMsg"), .text = "!"});
  // An unknown name still gets an id, which reaches no hearer and can be turned back into the
  // name.
  battle.bus.Send(RoomFlowMsg{.id = battle.bus.FindId("nobody.knows.it")});
  EXPECT_EQ(heard, "a!");
  EXPECT_EQ(battle.bus.NameOf(battle.bus.FindId("nobody.knows.it")), "nobody.knows.it");
}
}  // namespace
