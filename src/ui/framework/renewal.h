#pragma once
#include <cstdint>
#include <vector>

#include "base/message_bus.h"
#include "engine/component.h"

class App;

// What shows something of the player's state. Its Renew is called soon after each change, without listening to anybody,
// and shows what the state says now. Ten changes in a frame are one, and what was hidden meanwhile catches up when it
// is shown again.
//
// Renew only shows: it sends, opens, plays and changes nothing. It leaves alone what is the same, so that a finger on a
// button, a tween and the place in a list go on.
class Renewed : public Component {
 public:
  Renewed();
  ~Renewed() override;

  virtual void Renew() {}
  void RenewSoon() { shownAt_ = 0; }  // still in this frame: the player chose something else to look at

 protected:
  bool holdsBack_ = false;  // it and all in it have nothing to show yet

 private:
  friend class Renewal;
  void RenewNow();

  std::uint32_t shownAt_ = 0;  // the number of changes that it last saw
  std::size_t place_;          // in the list of all
};

// The round that brings all up to date, once in a frame: when replies, touches, routines and tweens are done, and
// before lists lay out their rows and a screen that waited appears.
class Renewal : public Owner {
 public:
  explicit Renewal(App& app);
  void Round();

  // The same at once, for a screen that opens and all in it.
  static void Open(Object& screen);

 private:
  void TellOthers();
  void OnLookAgain(const Args&);
  static void RenewAll(const App& app, const Object* below);
  static std::vector<Weak<Renewed>> Due(const App& app, const Object* below);  // outer ones first

  App& app_;
  std::uint32_t told_ = 0;
  std::int64_t minute_ = 0;
  bool isTelling_ = false;
  std::vector<MessageManager::Subscription> subscriptions_;
};
