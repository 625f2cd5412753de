/*
 * Checks how messages reach their listeners: the order, changes in the middle of a dispatch,
 * nested messages, owners that vanish, and the conversion of arguments. The Bus fixture registers
 * a, b and c, and Hear appends the listener's letter to heard, so one text tells who was called
 * and when. The hook then lets a listener act while the dispatch is still running. Later tests
 * send messages as structs and as lists of Boxed values.
 */
#include "base/message_bus.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/messages/globalmsg.h"
#include "base/text.h"

namespace {

const MsgId kLogin("login");

struct Bus : testing::Test {
  struct Listener : Owner {
    Listener(Bus& test, char name) : test(test), name(name) {}
    void Hear(const Args&) {
      test.heard += name;
      // The letter is noted first, so a listener whose hook throws or removes it still counts as
      // called.
      if (then) then();
    }
    void Join() { test.bus.RegisterActionByMsgType(kLogin, Bind<&Listener::Hear>(this)); }
    // The callback is built anew, so the removal relies on two callbacks being equal when they
    // name the same method and object.
    void Leave() { test.bus.RemoveActionByMsgType(kLogin, Bind<&Listener::Hear>(this)); }

    Bus& test;
    char name;
    std::function<void()> then;
  };

  Bus() {
    for (Listener* listener : {&a, &b, &c}) listener->Join();
  }
  std::string Send() {
    heard.clear();
    bus.Dispatch(kLogin);
    return heard;
  }

  MessageManager bus;
  std::string heard;
  // Declared after bus and heard, the listeners are destroyed before both. d is left out of the
  // constructor, so it hears nothing until a test lets it join.
  Listener a{*this, 'a'}, b{*this, 'b'}, c{*this, 'c'}, d{*this, 'd'};
};

}  // namespace

TEST_F(Bus, CallsTheListenerRegisteredLastFirst) {
  EXPECT_EQ(Send(), "cba");
  b.Leave();
  b.Join();
  // Joining twice changes nothing: b is called once and keeps its place.
  b.Join();
  EXPECT_EQ(Send(), "bca");
}

TEST_F(Bus, CallsEachListenerOnceHoweverOthersComeAndGo) {
  // What b does when it is called, who hears that message, and who the next one.
  const struct {
    const char* what;
    std::function<void()> then;
    const char* now;
    const char* next;
  } cases[] = {
      {"leaves", [&] { b.Leave(); }, "cba", "ca"},
      {"removes one that was called", [&] { c.Leave(); }, "cba", "ba"},
      {"removes one whose turn comes", [&] { a.Leave(); }, "cb", "cb"},
      {"adds one", [&] { d.Join(); }, "cba", "dcba"},
      {"leaves and comes back", [&] { b.Leave(), b.Join(); }, "cba", "bca"},
      {"fails", [&] { throw std::runtime_error("b fails"); }, "cba", "cba"},
  };
  for (const auto& test : cases) {
    // All four leave first, so each case starts from the same order whatever the last one did.
    for (Listener* listener : {&a, &b, &c, &d}) listener->Leave();
    for (Listener* listener : {&a, &b, &c}) listener->Join();
    b.then = test.then;
    EXPECT_EQ(Send(), test.now) << test.what;
    b.then = nullptr;
    EXPECT_EQ(Send(), test.next) << test.what;
  }
}

TEST_F(Bus, DeliversANestedMessageWhollyFirst) {
  b.then = [&] {
    // Without this the nested message would call the hook again, and so on without end.
    b.then = nullptr;
    a.Leave();
    d.Join();
    bus.Dispatch(kLogin);
  };
  // c and b hear the outer message, then d, c and b the nested one. After that the outer one has
  // nobody left, because a is gone.
  EXPECT_EQ(Send(), "cbdcb");
  EXPECT_EQ(Send(), "dcb");
}

TEST_F(Bus, TellsWhichMessageWasSentLast) {
  bus.Dispatch(GlobalMsg::EnterLobby::kId);
  EXPECT_EQ(bus.CurDispatchMsg(), MsgId("Msg.GlobalMsg.enterLobby"));
  bus.Dispatch(MsgId(""));
  EXPECT_EQ(bus.CurDispatchMsg().Text(), "Msg.GlobalMsg.enterLobby");
}

TEST_F(Bus, ForgetsListenersThatAreGone) {
  auto short_lived = std::make_unique<Listener>(*this, 'x');
  short_lived->Join();
  // x has already been called when c destroys it, and the dispatch still goes on to b and a.
  c.then = [&] { short_lived.reset(); };
  EXPECT_EQ(Send(), "xcba");
  EXPECT_EQ(Send(), "cba");
}

TEST_F(Bus, SubscriptionsEndWithTheirOwnerAndOutliveTheBus) {
  auto second = std::make_unique<MessageManager>();
  const MessageManager::Subscription kept(*second, kLogin, Bind<&Listener::Hear>(&d));
  {
    MessageManager::Subscription subscription(bus, kLogin, Bind<&Listener::Hear>(&d));
    // Moving hands the registration over, so d is called once, and the end of the moved-to object
    // removes it.
    const MessageManager::Subscription moved = std::move(subscription);
    EXPECT_EQ(Send(), "dcba");
  }
  EXPECT_EQ(Send(), "cba");
  second->Dispatch(kLogin);
  // Send wasn't used, so heard still begins with the letters of the message before.
  EXPECT_EQ(heard, "cbad");
  // The bus ends before kept does, whose destructor then has to manage without it.
  second.reset();
}

TEST(Boxed, GivesBackWhatWasSentAndNothingElse) {
  struct Hero {
  } hero;
  const Boxed boxed[] = {5, "text", 2.5F, Fixed(3), true, &hero, nullptr, static_cast<const Hero*>(&hero)};
  const Args args(boxed);
  EXPECT_EQ(args[0].As<int>(), 5);
  // A whole number may be read as another integer type if its value fits, which is why 300 as an
  // 8-bit number throws below.
  EXPECT_EQ(args[0].As<std::uint64_t>(), 5U);
  EXPECT_EQ(args[1].As<std::string_view>(), "text");
  EXPECT_EQ(args[2].As<float>(), 2.5F);
  EXPECT_EQ(args[3].As<Fixed>(), Fixed(3));
  EXPECT_TRUE(args[4].As<bool>());
  EXPECT_EQ(args[5].As<Hero*>(), &hero);
  // Reading may add const but not take it away: args[7] was sent as const and refuses the plain
  // pointer.
  EXPECT_EQ(args[5].As<const Hero*>(), &hero);
  EXPECT_EQ(args[6].As<Hero*>(), nullptr);

  EXPECT_THROW(args[0].As<float>(), std::invalid_argument);
  EXPECT_THROW(args[1].As<int>(), std::invalid_argument);
  EXPECT_THROW(args[5].As<std::string*>(), std::invalid_argument);
  EXPECT_THROW(args[7].As<Hero*>(), std::invalid_argument);
  EXPECT_THROW(Boxed(300).As<std::uint8_t>(), std::invalid_argument);
  EXPECT_THROW(args[8], std::out_of_range);
}

// Senders and listeners may know the struct or only the order of its fields.
TEST(Message, TheStructIsItsArgumentsInOrder) {
  struct Ears : Owner {
    void Hear(const GlobalMsg::AdOver& over) { heard += Format("{0}:{1} ", over.advert, int(over.seen)); }
    void HearArgs(const Args& args) { heard += Format("{0}:{1} ", args[0].As<std::string>(), int(args[1].As<bool>())); }
    std::string heard;
  } typed, plain;
  // Tell names no bus, so the test listens on the shared one. The subscriptions keep its listeners
  // from staying there after the test.
  MessageManager& bus = MessageManager::Instance();
  // No message is named here; it follows from the struct that Hear takes.
  const MessageManager::Subscription first(bus, Bind<&Ears::Hear>(&typed));
  const MessageManager::Subscription second(bus, GlobalMsg::AdOver::kId, Bind<&Ears::HearArgs>(&plain));

  Tell(GlobalMsg::AdOver{.advert = "7", .seen = true});
  EXPECT_EQ(typed.heard, "7:1 ");
  EXPECT_EQ(plain.heard, "7:1 ");
  const struct {
    const char* what;
    std::vector<Boxed> sent;
    const char* heard;
  } cases[] = {
      {"fields that weren't sent have their defaults", {"8"}, "8:0 "},
      {"data has numbers and texts for truth values", {"8", 1}, "8:1 "},
      {"guides have texts", {"8", "1"}, "8:1 "},
      {"what is no number is refused", {"8", "yes"}, ""},
      {"so is what is no text", {8, true}, ""},
  };
  for (const auto& test : cases) {
    typed.heard.clear();
    bus.DispatchMsgByType(MsgId("Msg.GlobalMsg.adOver"), Args(test.sent));
    // A refused message never calls the typed listener, hence the empty text. plain isn't checked
    // here, since it reads args[1] itself and that throws when just one argument was sent.
    EXPECT_EQ(typed.heard, test.heard) << test.what;
  }
}

TEST(MsgId, KeepsConstantsAndTextsOfDataTogether) {
  // An id built from text equals the constant with the same text, and upper and lower case count
  // as different.
  EXPECT_EQ(MsgId("Msg.GlobalMsg.updatePatchInfo"), GlobalMsg::PatchInfoUpdated::kId);
  EXPECT_NE(MsgId("Msg.GlobalMsg.UpdatePatchInfo"), GlobalMsg::PatchInfoUpdated::kId);
  EXPECT_EQ(MsgId("of some document").Text(), "of some document");
}
