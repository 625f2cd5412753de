#include "battle/bus.h"

#include <gtest/gtest.h>

namespace {
struct Heard {
  std::string order;
};

struct Listener {
  Listener(BattleBus& bus, Heard& heard, char name)
      : bus(bus), heard(heard), name(name), subscription(bus.Listen(MessageId::kRoomEnd, this, &Listener::Hear)) {}
  void Hear(const RoomFlowMsg&) {
    heard.order += name;
    if (ends) ends->subscription.End();
    if (!adds) return;
    adds = false;
    added = std::make_unique<Listener>(bus, heard, '+');
  }

  BattleBus& bus;
  Heard& heard;
  char name;
  Listener* ends = nullptr;
  bool adds = false;
  std::unique_ptr<Listener> added;
  Subscription subscription;
};

TEST(BattleBus, TellsTheNewestFirstAndEachOnceWhoeverComesAndGoes) {
  BattleBus bus;
  Heard heard;
  Listener a(bus, heard, 'a'), b(bus, heard, 'b'), c(bus, heard, 'c'), d(bus, heard, 'd');
  d.ends = &b;
  c.ends = &c;
  c.adds = true;
  const RoomFlowMsg message{.id = MessageId::kRoomEnd};
  bus.Send(message);
  EXPECT_EQ(heard.order, "dca");
  bus.Send(message);
  EXPECT_EQ(heard.order, "dca+da");
}

TEST(BattleBus, KnowsTheNamesOfData) {
  BattleBus bus;
  EXPECT_EQ(bus.FindId("Msg.MapTriggerMsg.kEnterRoom"), MessageId::kEnterRoom);
  const MessageId own = bus.FindId("Yard.Bell");
  EXPECT_NE(own, bus.FindId("Yard.Door"));
  EXPECT_EQ(own, bus.FindId("Yard.Bell"));
  EXPECT_EQ(bus.NameOf(own), "Yard.Bell");
}
}  // namespace
