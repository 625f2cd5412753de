#include <gtest/gtest.h>

#include "config/packed_config.h"
#include "config/texts/battlepass.h"
#include "core/u_platform.h"
#include "core/u_resources.h"
#include "engine/ui/canvas.h"
#include "ui/framework/popup.h"
#include "ui/parts/count_chooser.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/time_left.h"
#include "ui_world.h"

TEST(TimeLeftTest, TheLargestUnitThatFitsIsSaid) {
  ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
  const LangText days = Lang::BattlePass::SeasonDaysHours, hours = Lang::BattlePass::SeasonHoursMinutes,
                 minutes = Lang::BattlePass::SeasonMinutesSeconds;
  const auto said = [&](TimeSpan left, TimeLeftRow::Rounding rounding) {
    const TimeLeftRow rows[] = {{kDay, days, rounding}, {kHour, hours, rounding}, {kMinute, minutes, rounding}};
    return TimeLeftText(left, rows);
  };
  const struct {
    TimeSpan left;
    TimeLeftRow::Rounding rounding;
    LangText text;
    int first, second;
  } kCases[] = {{TimeSpan::Of(2, 5, 9, 0), TimeLeftRow::Down, days, 2, 5},
                {TimeSpan::Of(0, 23, 59, 59), TimeLeftRow::Down, hours, 23, 59},
                {TimeSpan::Of(0, 0, 0, 30), TimeLeftRow::Down, minutes, 0, 30},
                {TimeSpan::Of(0, 0, 0, 30), TimeLeftRow::AtLeastOne, minutes, 1, 30},
                {TimeSpan::Of(0, 2, 0, 0), TimeLeftRow::Up, hours, 2, 0},
                {TimeSpan::Of(0, 2, 0, 1), TimeLeftRow::Up, hours, 3, 0},
                {TimeSpan::Of(0, 2, 0, 0), TimeLeftRow::Begun, hours, 3, 0},
                {TimeSpan{-5}, TimeLeftRow::Down, minutes, 0, 0}};
  for (const auto& row : kCases) {
    EXPECT_EQ(said(row.left, row.rounding), Format(row.text.Get(), row.first, row.second)) << row.left.seconds;
  }
}

namespace {
struct ShopPage final : UiPart {
  CountChooser count{*this, "count", &ShopPage::OnCount};
  ItemCells price{*this, "price", {75, 75}};
  Every tick{*this, 10, &ShopPage::OnTick};

  void OnCount(std::int64_t count) { told = count; }
  void OnTick() { ++ticks; }
  std::int64_t told = 0;
  int ticks = 0;
};

struct LongPopup final : UiPart {
  TouchToClose hint{*this, "hint", "Tap", [](LongPopup& popup) { popup.GetObject().SetActive(false); }};
  RowList<GridRow> rows{*this, "rows", 100};
};
REGISTER_COMPONENT(LongPopup);

class RewardWidgetsTest : public testing::Test {
 protected:
  RewardWidgetsTest() {
    ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
    resources.Init();
  }
  ShopPage& MakePage() {
    Object& canvas = world.app.scenes.New("Canvas");
    canvas.Add<Canvas>();
    Object& page = canvas.NewChild("Page");
    page.area = Area::Fill();
    return page.Add<ShopPage>();
  }
  UiWorld world;
  UPlatform folders{world.folder / "own", GAME_DATA};
  UResources resources{world.app, folders};
};
}  // namespace

TEST_F(RewardWidgetsTest, ACountStaysWithinItsBoundsHoweverLargeTheyAre) {
  ShopPage& page = MakePage();
  constexpr std::int64_t kMost = 9'007'199'254'740'993;
  page.count->Choose(1, kMost);
  page.count->less->Press();
  EXPECT_EQ(page.told, 1);
  page.count->most->Press();
  EXPECT_EQ(page.told, kMost);
  page.count->less->Press();
  EXPECT_EQ(page.told, kMost - 1);
  page.count->Choose(5, 0);
  EXPECT_EQ(page.told, 1);
  EXPECT_FALSE(page.count->more->interactable);
}

TEST_F(RewardWidgetsTest, ACountGoesOnWhilePlusIsHeld) {
  ShopPage& page = MakePage();
  page.count->Choose(1, 250);
  const auto touch = [&](std::initializer_list<PointerEvent::Kind> kinds) {
    for (const auto kind : kinds) world.app.interface.Send(page.count->more.GetObject(), {.kind = kind});
  };
  touch({PointerEvent::Down, PointerEvent::Up, PointerEvent::Click});
  EXPECT_EQ(page.told, 2);
  touch({PointerEvent::Down});
  world.app.Steps(60);
  const std::int64_t afterASecond = page.told - 2;
  EXPECT_GT(afterASecond, 3);
  world.app.Steps(60);
  const std::int64_t reached = page.told;
  EXPECT_GT(reached - 2, 2 * afterASecond);
  touch({PointerEvent::Up, PointerEvent::Click});
  EXPECT_EQ(page.told, reached) << "the end of a long touch is no step";
  world.app.Steps(1);
  touch({PointerEvent::Down, PointerEvent::Up, PointerEvent::Click});
  EXPECT_EQ(page.told, reached + 1);
}

TEST_F(RewardWidgetsTest, CellsScaleAsAWhole) {
  ShopPage& page = MakePage();
  page.price.ShowPrice({Item(kCoinId, 10)});
  const std::vector<PropsItem*> cells = page.price.GetObject().GetInChildren<PropsItem>();
  ASSERT_EQ(cells.size(), 1u);
  EXPECT_FLOAT_EQ(cells[0]->Find("Content")->scale.x, 0.5f);
}

TEST_F(RewardWidgetsTest, CallsAtIntervalsRestWhileTheirPageIsHidden) {
  ShopPage& page = MakePage();
  const auto wait = [this](float seconds) { world.app.Steps(static_cast<int>(seconds * 60)); };
  wait(25);
  EXPECT_EQ(page.ticks, 2);
  page.GetObject().SetActive(false);
  wait(25);
  EXPECT_EQ(page.ticks, 2);
  page.GetObject().SetActive(true);
  wait(11);
  EXPECT_EQ(page.ticks, 3);
}

TEST_F(RewardWidgetsTest, APopupIsAsHighAsItsListAndClosesByATouchOnItsCard) {
  Object& canvas = world.app.scenes.New("Canvas");
  canvas.Add<Canvas>();
  LongPopup& popup = ShowPopup<LongPopup>(canvas);
  const Weak<Object> card = popup.Find("Info/Panel");
  popup.rows.Show(3, [](GridRow&, int) {});
  world.app.Steps(2);
  const float low = card->Size().y;
  popup.rows.Show(5, [](GridRow&, int) {});
  world.app.Steps(2);
  EXPECT_NEAR(card->Size().y - low, 220, 1);  // two rows and their gaps
  popup.rows.Show(100, [](GridRow&, int) {});
  world.app.Steps(2);
  EXPECT_LT(card->Size().y, canvas.Size().y);

  world.app.Steps(30);  // the second half of a double tap is not for the pop-up
  world.app.interface.Send(*card, {.kind = PointerEvent::Click});
  EXPECT_FALSE(popup.GetObject().ActiveSelf());
}
