/*
 * Tests the stick, the tabs and the item cell on a real page, and the colour of a server's sign by
 * itself. The page writes what its widgets report to `told`; the tests feed in touches, keys or
 * taps, let the app step, and compare that log. Cells report nothing, so Look turns their visible
 * parts into a string instead.
 */
#include <gmock/gmock.h>

#include "config/packed_config.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "player/changes.h"
#include "ui/framework/tab_group.h"
#include "ui/login/login_server_view.h"
#include "ui/parts/joystick.h"
#include "ui/parts/props_item.h"
#include "ui_world.h"

namespace {
using testing::ElementsAre;

struct Page final : Component, Widgets {
  Stick stick{*this, "stick"};
  Tabs tabs{*this, "tabs", &Page::OnTab};
  ItemCell cell{*this, "cell"};

  void OnCreate() override { BindWidgets(GetObject()); }
  void OnTab(int tab) { told.push_back("tab " + std::to_string(tab)); }
  std::vector<std::string> told;
};

// A page on a canvas, in the packed sample data.
class WidgetsTest : public testing::Test {
 protected:
  // Configuration and language are set before the page exists, so its widgets find both from the
  // start. The page fills the canvas.
  Page& MakePage() {
    ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
    LanguageManager::Instance().SetCurrentLanguage(LanguageTypeEnum::EN);
    Object& canvas = world.app.scenes.New("canvas");
    canvas.Add<Canvas>();
    Object& object = canvas.NewChild("page");
    object.area = Area::Fill();
    return object.Add<Page>();
  }

  // The order of these members matters: MakePage needs the world, and `told` refers into the page.
  UiWorld world;
  Page& page = MakePage();
  std::vector<std::string>& told = page.told;
};

class StickTest : public WidgetsTest {
 protected:
  StickTest() {
    page.stick->onJoystickEnter = [this] { told.push_back("enter"); };
    page.stick->onJoystickExit = [this] { told.push_back("exit"); };
    // The direction is cut to whole numbers, so only drags along an axis read clearly; the
    // strength is rounded to a percentage.
    page.stick->onJoystickMove = [this](Vec2f direction, float strength) {
      told.push_back(Format("{0},{1}:{2}", int(direction.x), int(direction.y), int(strength * 100 + 0.5f)));
    };
    // The layout has to run before the circle can be measured.
    world.app.Steps(2);
    const Rect circle = Interface::ScreenRectangle(*page.stick->area);
    center = circle.Center();
    radius = circle.width / 2;
  }

  // The points of `way` are counted in radii from `from`, not from the point before. A step after
  // each event lets the stick handle them one by one.
  void Drag(Vec2f from, std::initializer_list<Vec2f> way) {
    Input& input = world.app.input;
    input.TouchDown(0, from);
    world.app.Steps(1);
    Vec2f at = from;
    for (const Vec2f by : way) {
      at = from + by * radius;
      input.TouchMove(0, at);
      world.app.Steps(1);
    }
    input.TouchUp(0, at);
    world.app.Steps(1);
  }

  Vec2f center;
  float radius = 1;
};

TEST_F(StickTest, AFixedOneTellsOfTouchesAndAMovingOneOfDrags) {
  // At 2.5 radii the strength stops at 100, at 0.04 the stick counts as centred, and at 0.5 the
  // direction is still whole while the strength is 50.
  Drag(center, {{2.5f, 0}, {0.04f, 0}, {0.5f, 0}});
  EXPECT_THAT(told, ElementsAre("enter", "0,0:0", "1,0:100", "0,0:0", "1,0:50", "exit"));
  told.clear();
  page.stick->type = Joystick::Type::Move;
  const Vec2f aside = center + Vec2f{radius, 0};
  // A touch without a drag must stay silent for this type, even a full radius beside the middle.
  Drag(aside, {});
  EXPECT_THAT(told, ElementsAre());
  Drag(aside, {{1, 0}});
  EXPECT_THAT(told, ElementsAre("enter", "1,0:100", "exit"));
  world.app.Steps(1);
  EXPECT_EQ(Interface::ScreenRectangle(*page.stick->area).Center(), center) << "released, it goes back";
}

TEST_F(StickTest, OneThatIsHiddenUnderTheFingerIsLetGo) {
  world.app.input.TouchDown(0, center);
  world.app.Steps(1);
  told.clear();
  // No step follows, so the exit has to come from within SetActive itself.
  page.stick->GetObject().SetActive(false);
  EXPECT_THAT(told, ElementsAre("exit"));
}

TEST_F(StickTest, AKeyLetsItGoWhileSomethingLiesOverItAndActsAgainAfterwards) {
  // The key stays down to the end of the test. That is why the stick enters again by itself once
  // the veil is gone.
  world.app.input.KeyDown('D');
  world.app.Steps(1);
  EXPECT_THAT(told, ElementsAre("enter", "1,0:100"));
  told.clear();
  Object& veil = Kit::AddImage(page.GetObject(), "veil");
  veil.area = Area::Fill();
  world.app.Steps(3);
  EXPECT_THAT(told, ElementsAre("exit"));
  told.clear();
  veil.SetActive(false);
  world.app.Steps(1);
  EXPECT_THAT(told, ElementsAre("enter", "1,0:100"));
}

TEST_F(WidgetsTest, TabsTellOfEachChoiceOnceAndSomeCannotBeChosen) {
  page.tabs->InitTabGroup({"Weapons", "Armour", "Closed"}, 1, {2});
  EXPECT_THAT(told, ElementsAre("tab 1"));
  // The tap on tab 1 adds nothing, as it is chosen already. The one on tab 2, listed as closed, is
  // still told.
  for (const int tab : {1, 2, 0}) page.tabs->GetTab(tab)->OnPointer({});
  EXPECT_THAT(told, ElementsAre("tab 1", "tab 2", "tab 0"));
  EXPECT_EQ(page.tabs->Selected(), 0);
  // With false the choice changes silently, so the log keeps its three entries.
  page.tabs->SwitchToTab(1, false);
  EXPECT_EQ(page.tabs->Selected(), 1);
  EXPECT_EQ(told.size(), 3u);
}

// What a cell shows, part by part.
std::string Look(PropsItem& cell) {
  // The order of the parts is fixed and each ends with a space, hence the space at the end of the
  // expected strings. A text counts only if it is shown and not empty.
  std::string look;
  const auto add = [&look](std::string_view name, const Text& text) {
    if (text.Shown() && !text->text.empty()) look += Format("{0}={1} ", name, text->text);
  };
  add("level", cell.level);
  add("count", cell.count);
  add("name", cell.name);
  add("limit", cell.levelLimit);
  for (const auto& [name, picture] : {std::pair{"star", &cell.star},
                                      {"element", &cell.property},
                                      {"slot", &cell.weaponSign},
                                      {"new", &cell.newSign},
                                      {"check", &cell.checkSign}}) {
    if (picture->Shown()) look += std::string(name) + " ";
  }
  return look;
}

TEST_F(WidgetsTest, ACellShowsWhatMattersForItsKindOfItem) {
  constexpr int kRifle = 101010000, kHelmet = 102041001;
  PropsItem& cell = *page.cell;
  // All items go through the same cell, so a part left over from the item before would turn up in
  // the result. The item is filled in here, which is why callers leave it empty.
  const auto look = [&](Item& item, PropsItemData data = {}) {
    data.item = &item;
    cell.SetData(data);
    return Look(cell);
  };
  Item coins(kCoinId, 12345), none(kCoinId, 0), rifle(kRifle, 1, {.level = 3}), helmet(kHelmet, 1);
  EXPECT_EQ(look(rifle), "level=LV.3 star element slot ");
  EXPECT_EQ(look(helmet), "star ") << "nothing stays of the item before";
  EXPECT_EQ(look(coins), "count=12K ");
  EXPECT_EQ(look(none), "");
  EXPECT_EQ(look(coins, {.item = {}, .showOwnCostNum = true}), "count=<color=red>0</color>/12345 ");
  EXPECT_EQ(look(coins, {.item = {}, .showName = true, .showItemNum = false}), "name=Coins ");

  coins.isNew = true;
  EXPECT_EQ(look(coins, {.item = {}, .showItemNum = false}), "");
  EXPECT_EQ(look(coins, {.item = {}, .showItemNum = false, .canShowNewSign = true}), "new ");
  // No SetData follows: the cell must notice the change by itself, after the player's state is
  // reported as changed and a step has run.
  coins.isNew = false;
  PlayerState::Changed();
  world.app.Steps(1);
  EXPECT_EQ(Look(cell), "");

  constexpr int kRoar = 101025001;  // for slots of level 5 and more
  // Refers into the hero just added, so the slot's level can be changed between looks. The level
  // shown is the slot's, and the limit appears at 4 but not at 5.
  AvatarData::EquipPosLevelData& slot = User().playerInfo.ownHeroList.emplace_back().equipPosLevels[1];
  Item roar(kRoar, 1);
  slot.level = 4;
  EXPECT_EQ(look(roar, {.item = {}, .showLevelLimit = true}), "level=LV.4 limit=Requires Lv.5 star element slot ");
  EXPECT_EQ(look(roar), "level=LV.4 star element slot ") << "only where it is asked for";
  slot.level = 5;
  EXPECT_EQ(look(roar, {.item = {}, .showLevelLimit = true}), "level=LV.5 star element slot ");
}

TEST_F(WidgetsTest, AServersSignTellsHowFullItIs) {
  Messages::LoginAccountResponse::Server server;
  const auto colorOf = [&server](int status) {
    server.set_status(std::uint32_t(status));
    return ServerStateColor(server);
  };
  EXPECT_EQ(colorOf(0), colorOf(4)) << "closed";
  EXPECT_EQ(colorOf(1), colorOf(2)) << "busy";
  std::vector<Color> seen;
  // Each colour is compared with those before it, so all four have to differ from one another.
  for (const int status : {0, 1, 3, 9}) {
    EXPECT_EQ(std::ranges::find(seen, colorOf(status)), seen.end()) << status;
    seen.push_back(colorOf(status));
  }
}
}  // namespace
