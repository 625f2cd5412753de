#include "ui/battle/hero_controls.h"

#include <gmock/gmock.h>

#include "battle/arg_helper.h"
#include "engine/ui/canvas.h"
#include "spell_world.h"
#include "ui_world.h"

namespace {
// A hero far from the middle of the map, whose skills are aimed along a lane and at a place.
class HeroControlsTest : public SpellWorld {
 protected:
  HeroControlsTest() {
    reader.SetupPosition({40, 0});
    for (const int id : {31, 32}) reader.spellMgr->GetSkillById(id)->charges.Fill();
    for (int i = 0; i < battle.argHelper->multipleSpellCd; ++i) battle.Step();
    ui.app.scenes.New("Canvas").Add<Canvas>();
    Object& object = ui.app.scenes.New("Controls");
    object.SetParent(ui.app.scenes.Find("Canvas").get(), false);
    controls = &object.Add<HeroControls>();
    controls->hero = [this] { return &reader; };
    controls->input = [this](const BattleInput& input) { sent = input; };
    ui.app.Steps(1);
  }

  Hero& AddAimingHero() {
    assets.documents["Strike"] =
        R"({"spellStorageTimes":1,"spellRangeType":2,"spellRangeParam1":500,"spellRangeParam2":4000})";
    assets.documents["Bolt"] =
        R"({"spellStorageTimes":1,"spellRangeType":1,"spellRangeParam1":500,"spellRangeTips":6000})";
    return AddReader();
  }

  UiWorld ui;
  Hero& reader = AddAimingHero();
  Weak<HeroControls> controls;
  BattleInput sent;
};
}  // namespace

TEST_F(HeroControlsTest, OnlyASkillForAPlaceIsToldOne) {
  controls->firstSkill->onUp({0, 1});
  EXPECT_EQ(sent.id, 31);
  EXPECT_EQ(sent.direction, Vec2()) << "it starts from the hero";
  EXPECT_EQ(sent.target, (Vec2{0, 1}));
  controls->secondSkill->onUp({});
  EXPECT_EQ(sent.id, 32);
  EXPECT_EQ(sent.direction, (Vec2{Fixed(42.5), 0})) << "a little ahead of whoever has no target";
}

TEST_F(HeroControlsTest, TheMouseDragsTheStickAndNothingBesideIt) {
  std::vector<InputKind> kinds;
  controls->input = [&](const BattleInput& input) { kinds.push_back(input.kind); };
  const auto drag = [&](Vec2f from) {
    kinds.clear();
    for (const Vec2f place : {from, from + Vec2f{60, 0}}) {
      ui.app.input.MouseMove(place);
      place == from ? ui.app.input.TouchDown(Input::kMouse, place) : ui.app.input.TouchMove(Input::kMouse, place);
      ui.app.Steps(1);
    }
    ui.app.input.TouchUp(Input::kMouse, from);
    ui.app.Steps(2);
    return kinds;
  };
  const Rect circle = Interface::ScreenRectangle(*controls->stick->area);
  EXPECT_THAT(drag(circle.Center()), testing::Contains(InputKind::kStickMove));
  EXPECT_EQ(kinds.back(), InputKind::kStickExit);
  EXPECT_THAT(drag({circle.x - 40, circle.Center().y}), testing::IsEmpty());
}

TEST_F(HeroControlsTest, ATouchThatSomebodyElseTakesDoesNothing) {
  controls->dodge.GetObject().area.position = {400, 0};  // beside the others
  const Vec2f place = Interface::ScreenRectangle(controls->dodge.GetObject()).Center();
  const auto touch = [&](auto end) {
    sent = {};
    ui.app.input.TouchDown(1, place);
    ui.app.Steps(1);
    end(ui.app.input);
    ui.app.Steps(1);
    return sent.kind;
  };
  EXPECT_NE(touch([](Input& input) { input.TouchCancel(1); }), InputKind::kDodge);
  EXPECT_EQ(touch([&](Input& input) { input.TouchUp(1, place); }), InputKind::kDodge);
}

TEST_F(HeroControlsTest, AClosedButtonHasNoKey) {
  controls->firstSkill.GetObject().area.position = {400, 0};  // beside the others
  CanvasGroup& group = controls->firstSkill.GetObject().Add<CanvasGroup>();
  const auto press = [this] {
    sent = {};
    ui.app.input.KeyDown('G');
    ui.app.input.KeyUp('G');
    ui.app.Steps(2);
    return sent.id;
  };
  group.touchable = false;
  EXPECT_NE(press(), 31);
  group.touchable = true;
  EXPECT_EQ(press(), 31);
}

TEST_F(HeroControlsTest, ARollGoesWhereTheStickPointsAndAheadWhileItRests) {
  const auto roll = [this] {
    controls->dodge->onUp({});
    return sent.direction;
  };
  controls->stick->onJoystickMove({0, 1}, 1);
  EXPECT_EQ(roll(), (Vec2{0, 1}));
  controls->stick->onJoystickExit();
  EXPECT_EQ(roll(), Vec2()) << "the battle knows where the hero looks";
}
