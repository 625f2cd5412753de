#pragma once
#include <algorithm>
#include <cstdint>
#include <functional>
#include <iterator>
#include <vector>

#include "base/message_bus.h"
#include "config/enums/element.h"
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

// What is chosen in a list that was `before` and is `now`: the same, or where it is gone its neighbour, the next one if
// there is one. `id` gives the id of an element. Without any: Id().
template <class Id, class Element, class IdOf = std::identity>
Id ChosenOrNeighbour(const Id& chosen, const std::vector<Element>& before, const std::vector<Element>& now,
                     IdOf id = {}) {
  const auto isThere = [&](const Id& each) { return std::ranges::find(now, each, id) != now.end(); };
  if (isThere(chosen)) return chosen;
  const auto place = std::ranges::find(before, chosen, id);
  if (place != before.end()) {
    const auto next = std::ranges::find_if(place, before.end(), isThere, id);
    if (next != before.end()) return std::invoke(id, *next);
    const auto previous = std::ranges::find_if(std::reverse_iterator(place), before.rend(), isThere, id);
    if (previous != before.rend()) return std::invoke(id, *previous);
  }
  return now.empty() ? Id() : std::invoke(id, now.front());
}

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
