#include "ui/framework/renewal.h"

#include <algorithm>
#include <utility>

#include "base/guard.h"
#include "base/messages/itemmsg.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/replacements.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "player/changes.h"

namespace {
// Of this process, in no order.
std::vector<Renewed*>& All() {
  static std::vector<Renewed*>& all = *new std::vector<Renewed*>;
  return all;
}

// What scripts hear and send when something may have changed.
constexpr MsgId kLookAgain[] = {LobbyViewMsg::CheckRedPoint::kId, ItemMsg::UpdateBag::kId,
                                ItemMsg::CoinTypeUpdate::kId};
}  // namespace

Renewed::Renewed() : place_(All().size()) { All().push_back(this); }

Renewed::~Renewed() {
  All().back()->place_ = place_;
  All()[place_] = All().back();
  All().pop_back();
}

void Renewed::RenewNow() {
  const std::uint32_t now = PlayerState::changes;
  Guard(Class().name + ".Renew", [this] {
    if (const auto* replaced = Replacements::Find(Class().name, "Renew")) {
      (*replaced)(Args(), [this] { Renew(); });
    } else {
      Renew();
    }
  });
  shownAt_ = now;
  // Or two parts could wake each other for ever.
  if (std::exchange(PlayerState::changes, now) != now) Log::Error("{0}.Renew changes what it shows", Class().name);
}

// ---------------------------------------------------------------------------------------------------------------------

namespace {
// How deep it lies; below 0 where one around it, or it itself, holds back.
int DepthOf(const Object& object, const std::vector<const Object*>& waiting) {
  int depth = 0;
  for (const Object* around = &object; around; around = around->Parent().get(), ++depth) {
    if (std::ranges::find(waiting, around) != waiting.end()) return -1;
  }
  return depth;
}
}  // namespace

Renewal::Renewal(App& app) : app_(app) {
  for (const MsgId message : kLookAgain) {
    subscriptions_.emplace_back(MessageManager::Instance(), message, Bind<&Renewal::OnLookAgain>(this));
  }
}

void Renewal::OnLookAgain(const Args&) {
  if (!isTelling_) PlayerState::Changed();
}

void Renewal::Round() {
  TimeManager& time = TimeManager::Instance();
  const std::int64_t minute = time.GetCurrentTime() / 60;
  if (std::exchange(minute_, minute) != minute || time.HasSomethingEnded()) PlayerState::Changed();
  if (told_ != PlayerState::changes) TellOthers();
  RenewAll(app_, nullptr);
}

void Renewal::TellOthers() {
  isTelling_ = true;
  for (const MsgId message : kLookAgain) MessageManager::Instance().Dispatch(message);
  isTelling_ = false;
  told_ = PlayerState::changes;
}

void Renewal::Open(Object& screen) {
  for (Renewed* each : screen.GetInChildren<Renewed>(true)) each->RenewSoon();
  RenewAll(screen.GetApp(), &screen);
}

// What a Renew brings or shows again follows in the same round.
void Renewal::RenewAll(const App& app, const Object* below) {
  constexpr int kPasses = 8;  // parts in parts in parts
  for (int pass = 0; pass < kPasses; ++pass) {
    const std::vector<Weak<Renewed>> due = Due(app, below);
    if (due.empty()) return;
    for (const Weak<Renewed>& part : due) {
      if (part && part->Running() && part->shownAt_ != PlayerState::changes) part->RenewNow();
    }
  }
  for (const Weak<Renewed>& part : Due(app, below)) Log::Error("{0} is renewed without end", part->Class().name);
}

// A page drops a panel before that looks for its piece.
std::vector<Weak<Renewed>> Renewal::Due(const App& app, const Object* below) {
  std::vector<Renewed*> behind;
  std::vector<const Object*> waiting;
  for (Renewed* each : All()) {
    if (!each->Running()) {
      each->shownAt_ = 0;  // its screen may want something else of it when it comes back
      continue;
    }
    if (each->holdsBack_) waiting.push_back(&each->GetObject());
    if (each->shownAt_ != PlayerState::changes) behind.push_back(each);
  }
  std::vector<std::pair<int, Weak<Renewed>>> found;
  for (Renewed* each : behind) {
    const Object& object = each->GetObject();
    if (object.Ending() || &object.GetApp() != &app || (below && !object.IsBelow(*below))) continue;
    if (const int depth = DepthOf(object, waiting); depth >= 0) found.emplace_back(depth, each);
  }
  std::ranges::stable_sort(found, {}, [](const auto& each) { return each.first; });
  std::vector<Weak<Renewed>> due;
  for (const auto& each : found) due.push_back(each.second);
  return due;
}
