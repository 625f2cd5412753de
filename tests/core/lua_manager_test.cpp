#include "core/lua_manager.h"

#include <gmock/gmock.h>

#include "base/log.h"
#include "base/messages/globalmsg.h"
#include "core_world.h"
#include "engine/ui/widgets.h"

namespace {
using testing::AnyOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

class Door : public Owner {
 public:
  void Open(const Args& args) { calls.push_back("opened by " + args[0].As<std::string>()); }
  std::vector<std::string> calls;
};

class LuaManagerTest : public testing::Test, protected CoreWorld {
 protected:
  void Script(const std::string& hotfix) {
    AddBundle("common/luascripts/hotfix.asset", {{"HotfixMain.lua", hotfix}});
    resources.ClearAllAsset();
    lua.Init();
    lua.StartHotfix(true);
  }
  void Knock() { MessageManager::Instance().Dispatch(GlobalMsg::EnterLobby::kId, "Ann", 5); }

  std::vector<std::string> log;
  Log::Listener listener{[this](Log::Level, std::string_view line) { log.emplace_back(line); }};
  struct Host final : ScriptHost {
    std::vector<std::function<void(int)>> answers;
    void CheckText(std::string, int, std::function<void(int)> answer) override { answers.push_back(std::move(answer)); }
  } host;
  LuaManager lua{app, host};
  Door door;
  MessageManager::Subscription opens{MessageManager::Instance(), GlobalMsg::EnterLobby::kId, Bind<&Door::Open>(&door)};
};

TEST_F(LuaManagerTest, AScriptReplacesAnOperationAndCanCallTheClientsOwn) {
  Script(R"(HotfixMain = {}
    function HotfixMain.Start()
      client.replace("Door.Open", function(original, name, number)
        client.log(name .. " knocks " .. number)
        if name == "Ann" then original() end
      end)
    end
    function HotfixMain.Stop() client.restore("Door.Open") end)");
  Knock();
  MessageManager::Instance().Dispatch(GlobalMsg::EnterLobby::kId, "Bob", 1);
  EXPECT_THAT(door.calls, ElementsAre("opened by Ann"));
  EXPECT_THAT(log, Contains("lua: Bob knocks 1"));

  lua.StopHotfix();
  MessageManager::Instance().Dispatch(GlobalMsg::EnterLobby::kId, "Bob", 1);
  EXPECT_THAT(door.calls, ElementsAre("opened by Ann", "opened by Bob"));
}

TEST_F(LuaManagerTest, NamesThatMatchNothingAreTold) {
  struct Panel : Component, Widgets {
    Button open{*this, "open", &Panel::Open};
    void Open() {}
  };
  ClassOf<Panel>();
  Script(R"(HotfixMain = {Stop = function() end}
    function HotfixMain.Start()
      for _, name in ipairs {"Door.Open", "Panel.open", "Panel.OnStart",
                             "Door.Opne", "Dor.Open", "Panel.opne", "Panel.OnSart", "Panel"} do
        client.replace(name, function(original) original() end)
      end
    end)");
  std::vector<std::string> told;
  for (const std::string& line : log) {
    if (line.starts_with("A script replaces ")) told.push_back(line.substr(18, line.find(',') - 18));
  }
  EXPECT_THAT(told, ElementsAre("Door.Opne", "Dor.Open", "Panel.opne", "Panel.OnSart", "Panel"));
}

TEST_F(LuaManagerTest, AnErrorEndsTheScriptAndNothingElse) {
  Script("HotfixMain = {Start = function() nothing.here() end, Stop = function() end}");
  EXPECT_THAT(log, Contains(HasSubstr("HotfixMain.lua:1")));
  lua.SafeDoString("this is no Lua");
  lua.SafeDoString("client.config('nothing', 1, 'id')");
  lua.LoadScript("Not.There");
  EXPECT_THAT(log, Contains(HasSubstr("Common/LuaScripts/Not/There.lua")));
  lua.SafeDoString("client.log('goes on')");
  EXPECT_EQ(log.back(), "lua: goes on");
}

TEST_F(LuaManagerTest, ReturningToTheLoginFromAReplacedOperationIsSafe) {
  Script(R"(HotfixMain = {Stop = function() end}
    function HotfixMain.Start()
      client.replace("Door.Open", function(original) original() client.log("still here") end)
    end)");
  struct Leaver : Owner {
    explicit Leaver(LuaManager& lua) : lua(lua) {}
    void Leave() { lua.Dispose(); }
    LuaManager& lua;
  } leaver(lua);
  const MessageManager::Subscription leaves(MessageManager::Instance(), GlobalMsg::StartLogin::kId,
                                            Bind<&Leaver::Leave>(&leaver));
  lua.SafeDoString(R"(client.replace("Door.Open", function()
    client.send("Msg.GlobalMsg.startLogin") client.log("still here") end))");
  Knock();
  EXPECT_THAT(log, Contains("lua: still here"));
  Knock();
  EXPECT_THAT(door.calls, ElementsAre("opened by Ann"));
  lua.SafeDoString("client.log('after the end')");
  EXPECT_THAT(log, testing::Not(Contains("lua: after the end")));
}

TEST_F(LuaManagerTest, ScriptsReachNeitherFilesNorPrograms) {
  lua.Init();
  lua.SafeDoString("client.log(tostring(io) .. tostring(os) .. tostring(loadfile) .. tostring(package.loadlib))");
  EXPECT_EQ(log.back(), "lua: nilnilnilnil");
}

TEST_F(LuaManagerTest, AScriptThatDoesNotEndIsStopped) {
  const char* endless[] = {
      "while true do end",
      "while true do pcall(function() while true do end end) end",
      "while true do coroutine.wrap(function() while true do end end)() end",
      "while true do pcall(coroutine.wrap(function() while true do end end)) end",
      "xpcall(function() while true do end end, function() while true do end end) while true do end",
      "local text = 'a' while true do text = text .. text end",
      "local list = {} while true do list[#list + 1] = {} end",
      "while true do pcall(string.rep, 'a', 1 << 30) end",
  };
  for (const char* script : endless) {
    Script(std::string("HotfixMain = {Stop = function() end, Start = function() ") + script + " end}");
    EXPECT_THAT(log, Contains(AnyOf(HasSubstr("takes too long"), HasSubstr("not enough memory")))) << script;
    log.clear();
    lua.SafeDoString("for i = 1, 1000000 do end client.log('goes on')");
    EXPECT_THAT(log, ElementsAre("lua: goes on")) << script;
  }
}

TEST_F(LuaManagerTest, ScriptsLoadTextOnly) {
  lua.Init();
  lua.SafeDoString(
      "client.log(load('return 1 + 1')() .. tostring(string.dump) .. load('return x', 'c', 'b', {x = 3})())");
  EXPECT_EQ(log.back(), "lua: 2nil3");
  lua.SafeDoString(R"(client.log(select(2, load("\27Lua"))))");
  EXPECT_THAT(log.back(), HasSubstr("binary chunk"));
}

TEST_F(LuaManagerTest, AnAnswerAboutATextReachesOnlyTheScriptThatAsked) {
  const std::string script = R"(HotfixMain = {}
    function HotfixMain.Start() client.checkText("Ann", 1, function(verdict) client.log("verdict " .. verdict) end) end
    function HotfixMain.Stop() end)";
  Script(script);
  host.answers.at(0)(2);
  EXPECT_THAT(log, Contains("lua: verdict 2"));
  lua.Dispose();
  Script(script);
  log.clear();
  host.answers.at(0)(0);
  lua.Dispose();
  host.answers.at(1)(0);
  EXPECT_THAT(log, Not(Contains(HasSubstr("verdict"))));
}

}  // namespace
