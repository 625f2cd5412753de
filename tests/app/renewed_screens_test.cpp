// The player's state changes below each screen, and the screen then shows what it would show if it were opened anew.

#include <gmock/gmock.h>

#include <set>
#include <span>

#include "base/log.h"
#include "core/common/time_manager.h"
#include "hall_world.h"

namespace {
// Here something is chosen, which stays as it was; opened anew, they suggest something else.
constexpr std::string_view kKeepsChoice[] = {"CurrencyExchangeView", "VipView"};

// Most of what a player has, in other numbers; the last ones of some lists are gone.
Player OtherState(Player player) {
  for (Messages::Item& item : *player.mutable_itemlist()) item.set_count(item.count() > 3 ? 3 : item.count() + 1);
  for (Messages::EquipItem& piece : *player.mutable_equipitemlist()) {
    piece.set_starlevel(piece.starlevel() + 1);
    piece.set_level(piece.level() + 1);
    piece.set_islock(!piece.islock());
  }
  player.mutable_equipitemlist()->RemoveLast();
  player.mutable_skillbooklist()->RemoveLast();
  for (Messages::Hero& hero : *player.mutable_herolist()) {
    for (Messages::EquipPos& slot : *hero.mutable_equipposlist()) slot.set_level(slot.level() + 1);
  }
  for (char& tip : *player.mutable_tips()) tip = !tip;
  player.set_viplevel(player.viplevel() + 1);
  return player;
}

class RenewedScreensTest : public testing::TestWithParam<std::size_t>, protected HallWorld {
 protected:
  using Sight = std::multiset<std::string>;
  static constexpr const char* kClosed = "it is closed";

  RenewedScreensTest() : HallWorld(Screen::None, "Veteran") {
    LeadGuild();
    Play("wait 200");  // the first lines of the chat are there
    const std::uint64_t id = UserInfoManager::Instance().playerInfo.id;
    states_[0] = *Players(folder / "players").Find(id);
    states_[1] = OtherState(states_[0]);
    // Both clocks stand still, or each count-down would differ.
    TimeManager& time = TimeManager::Instance();
    const auto now = static_cast<std::uint32_t>(time.GetCurrentTime());
    games.SetClock([now] { return now; });
    time.stopwatch = [] { return 0.0; };
    time.ResetSystemTime(now, time.timeZone, time.serverStartTimeZone);
  }
  ~RenewedScreensTest() override { TimeManager::Instance().stopwatch = {}; }

  void ChangeState() {
    Messages::PlayerAttrUpdate update;
    WriteChanges(states_[state_], states_[1 - state_], update);
    state_ = 1 - state_;
    UserInfoManager::Instance().SynchronizationServerData(update);
  }

  // All texts and pictures that are to be seen, once it has come to rest.
  Sight Look(ViewType type) {
    for (int i = 0; i < 15; ++i) app.Step(0.1f);
    const ViewBase* view = app.scenes.FindComponent<ViewManager>()->GetView(type);
    if (!view) return {kClosed};
    Sight seen;
    for (const Graphic* each : view->GetObject().GetInChildren<Graphic>()) {
      const auto* text = dynamic_cast<const TextWidget*>(each);
      const auto* image = dynamic_cast<const ImageWidget*>(each);
      const std::string& name = each->GetObject().name;
      if (name == "Eyes" || name == "Spark" || name == "Shine" || name == "ping" || name == "time" ||
          name == "Difference")
        continue;  // they come and go
      const std::string what = text ? text->text : image ? image->sprite.name : std::string();
      if (!what.empty()) seen.insert(each->GetObject().Path() + ": " + what);
    }
    return seen;
  }

  static std::string Difference(const Sight& a, const Sight& b) {
    std::string text;
    std::vector<std::string> only;
    std::ranges::set_difference(a, b, std::back_inserter(only));
    for (std::size_t i = 0; i < only.size() && i < 8; ++i) text += "\n    " + only[i];
    return text;
  }

 private:
  Player states_[2];
  int state_ = 0;
};

constexpr std::size_t kShares = 4;
INSTANTIATE_TEST_SUITE_P(All, RenewedScreensTest, testing::Range(std::size_t{0}, kShares));

TEST_P(RenewedScreensTest, ShowWhatTheStateSaysNow) {
  const std::size_t all = std::size(kScreens), first = all * GetParam() / kShares;
  for (const ScreenInfo& screen : std::span(kScreens).subspan(first, all * (GetParam() + 1) / kShares - first)) {
    if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
    if (std::ranges::find(kKeepsChoice, screen.view) != std::end(kKeepsChoice)) continue;
    for (int i = 0; i < 2; ++i) {
      Open(screen.type);
      const Sight before = Look(screen.type);
      if (before == Sight{kClosed} || before != Look(screen.type)) continue;  // it goes on by itself
      ChangeState();
      const Sight renewed = Look(screen.type);
      CloseAll();
      Open(screen.type);
      Look(screen.type);
      const Sight opened = Look(screen.type);
      CloseAll();
      EXPECT_TRUE(renewed == opened) << screen.view << " still shows" << Difference(renewed, opened) << "\n  and not"
                                     << Difference(opened, renewed);
    }
    ForgetScreens();
  }
}
}  // namespace
