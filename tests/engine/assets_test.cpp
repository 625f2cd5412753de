#include "engine/assets.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "engine/animator.h"
#include "engine/ui/graphics.h"
#include "temporary_folder.h"
#include "test_app.h"

namespace {
TEST(Bundles, AnAssetsPathTellsItsBundleAndName) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"Common/Music/BattleNormal/Dodge", "common/music/battlenormal.asset", "Dodge"},
      {"Chinese/Config/Hero", "chinese/config.asset", "Hero"},
      {"Chinese/Config@", "chinese/config.asset", "Config@"}};
  for (const auto& [path, bundle, name] : cases) {
    EXPECT_EQ(LowerCase(BundlePath(path)), bundle);
    EXPECT_EQ(AssetName(path), name);
  }
}

struct Loading : testing::Test {
  Loading() : app({.screen = Screen::None, .assets = folder.path}) {}
  void Write(const std::string& bundle, const BundleContent& content) { WriteBundle(folder / bundle, content); }
  TemporaryFolder folder;
  App app;
};

TEST_F(Loading, AssetsAreWhatTheirContentSays) {
  Write("common/test.asset", {{"Row", R"({ "template": {"name": "Row", "children": [{"name": "Icon"}]} })"},
                              {"Table", R"({"dataList": []})"},
                              {"Jump", R"({"clip": {"name": "Jump", "length": 2}})"},
                              {"Door", R"({"animator": {"states": [{"name": "open"}]}})"}});
  EXPECT_TRUE(app.assets.Load<Template>("Common/Test/Row"));
  EXPECT_EQ(app.assets.Load<TextAsset>("Common/Test/Table")->content, R"({"dataList": []})");
  EXPECT_EQ(app.assets.Load<Clip>("Common/Test/Jump")->length, 2);
  EXPECT_TRUE(app.assets.Load<AnimatorGraph>("Common/Test/Door"));
  EXPECT_TRUE(app.scenes.Instantiate("Common/Test/Row").Find("Icon"));

  EXPECT_FALSE(app.assets.Load<Template>("Common/Test/Table"));
  EXPECT_EQ(app.scenes.Instantiate("Common/Test/None").name, "None");  // an empty object, and a line in the log
  EXPECT_EQ(app.assets.Load<Clip>("Common/Test/Jump"), app.assets.Load<Clip>("Common/Test/Jump"));
}

TEST_F(Loading, ADamagedBundleIsReportedAndReadsAsMissing) {
  WriteFile(folder / "common/broken.asset", "this is no archive");
  EXPECT_FALSE(app.assets.Open(folder / "common/broken.asset"));
  EXPECT_FALSE(app.assets.Load<Template>("Common/Broken/Row"));
}

TEST_F(Loading, PreferencesSurviveARestartWithTheirKinds) {
  const std::string file = folder / "settings.json";
  {
    Preferences preferences(file);
    preferences.SetInt("MusicSwitch", 1);
    preferences.SetFloat("Volume", 2);
    preferences.SetText("Name", "安 \"Ann\"");
    preferences.SetInt("Old", 5);
    preferences.Delete("Old");
    preferences.Save();
  }
  const Preferences preferences(file);
  EXPECT_EQ(preferences.GetInt("MusicSwitch"), 1);
  EXPECT_EQ(preferences.GetFloat("Volume"), 2);
  EXPECT_EQ(preferences.GetText("Name"), "安 \"Ann\"");
  EXPECT_FALSE(preferences.Has("Old"));
  EXPECT_EQ(preferences.GetInt("Volume", 9), 9);  // of another kind
  WriteFile(file, "{broken");
  EXPECT_FALSE(Preferences(file).Has("Name"));
}

TEST_F(Loading, AChangedPreferenceOutlivesAClientThatIsKilled) {
  const std::string file = folder / "settings.json";
  App app({.screen = Screen::None, .preferences = file});
  app.preferences.SetInt("Volume", 9);
  for (int i = 0; i < 61; ++i) app.Step(1.0f / 60);
  EXPECT_EQ(Preferences(file).GetInt("Volume"), 9);
}

Clip Moving(bool loop) {
  JsonValue json;
  EXPECT_TRUE(ReadJson(R"({"name": "move", "length": 1,
      "tracks": [{"property": "X", "keys": [[0, 0], [1, 10]]}, {"path": "Icon", "property": "Active", "keys": [[0, 0], [0.5, 1]]}],
      "events": [{"time": 0, "call": "Tick"}, {"time": 0.75, "call": "Tick"}]})",
                       json));
  Clip clip = Clip::Read(json);
  clip.loop = loop;
  return clip;
}

class Counter final : public Component {
 public:
  int ticks = 0;
  void Tick() { ++ticks; }
};
REGISTER_COMPONENT(Counter, &Counter::Tick);

TEST_F(Loading, ClipsMoveObjectsAndCallOperations) {
  Object& object = app.scenes.New("Object");
  Object& icon = object.NewChild("Icon");
  Counter& counter = object.Add<Counter>();
  ClipPlayer& player = object.Add<ClipPlayer>();
  player.AddClip(std::make_shared<Clip>(Moving(false)));
  EXPECT_EQ(player.Length("move"), 1);
  player.SetSpeed("move", 2);
  player.Play();
  EXPECT_TRUE(player.IsPlaying());
  app.Step(0.2f);
  EXPECT_NEAR(object.LocalPosition().x, 4, 1e-4);
  EXPECT_FALSE(icon.ActiveSelf());
  EXPECT_EQ(counter.ticks, 1);
  app.Step(0.3f);
  EXPECT_FALSE(player.IsPlaying());
  EXPECT_NEAR(object.LocalPosition().x, 10, 1e-4);
  EXPECT_TRUE(icon.ActiveSelf());
  EXPECT_EQ(counter.ticks, 2);
}

TEST_F(Loading, BodiesPlayTheClipsThatTheirTemplateNames) {
  Write("common/test.asset", {{"Body", R"({"template": {"components": [
      {"class": "ClipPlayer", "clips": ["Common/Test/Move"]}]}})"},
                              {"Move", R"({"clip": {"name": "move", "length": 1, "tracks": [
      {"property": "X", "keys": [[0, 0], [1, 10]]}]}})"}});
  const Object& body = app.scenes.Instantiate("Common/Test/Body");
  app.Step(0.2f);
  EXPECT_NEAR(body.LocalPosition().x, 2, 1e-4);
}

TEST_F(Loading, AnimatorsTakeTransitionsOnTriggersAndAtTheEndOfClips) {
  Write("common/test.asset", {{"Hit", R"({"clip": {"name": "hit", "length": 0.25}})"},
                              {"Hero", R"({"animator": {"parameters": {"hurt": 0, "speed": 0}, "states": [
      {"name": "stand", "transitions": [{"to": "hit", "when": [{"parameter": "hurt"}]},
                                        {"to": "move", "seconds": 0.1, "when": [{"parameter": "speed", "greater": 1}]}]},
      {"name": "hit", "clip": "Common/Test/Hit", "transitions": [{"to": "stand"}]}, {"name": "move"}]}})"}});
  Animator& animator = app.scenes.New("Hero").Add<Animator>();
  animator.SetGraph(app.assets.Load<AnimatorGraph>("Common/Test/Hero"));
  EXPECT_EQ(animator.CurrentState(), "stand");
  animator.SetTrigger("hurt");
  app.Step(0.1f);
  EXPECT_EQ(animator.CurrentState(), "hit");
  EXPECT_EQ(animator.GetFloat("hurt"), 0);
  app.Step(0.15f);
  app.Step(0.15f);
  EXPECT_EQ(animator.CurrentState(), "stand");
  animator.SetFloat("speed", 2);
  app.Step(0.01f);
  EXPECT_TRUE(animator.InTransition());
  app.Step(0.1f);
  EXPECT_EQ(animator.CurrentState(), "move");
  animator.SetEnabled(false);
  animator.SetEnabled(true);
  EXPECT_EQ(animator.CurrentState(), "stand");  // begins anew
}
}  // namespace
