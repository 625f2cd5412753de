#pragma once
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/singleton.h"

struct lua_Debug;
struct lua_State;
class App;

// What scripts ask of the parts of the client above. app/ implements it.
class ScriptHost {
 public:
  virtual ~ScriptHost() = default;

  // Judges what somebody typed. The answer may come after the scripts' environment has ended.
  virtual void CheckText(std::string text, int textType, std::function<void(int verdict)> answer) = 0;
};

// Scripts come with the game data, so a patch can change them, and they can change the client while it runs. Module
// "Hotfix.HotfixMain" is the asset "Common/LuaScripts/Hotfix/HotfixMain.lua". They have Lua's own libraries but for
// files and programs, and a table "client":
//
//   client.replace("LoginScene.OnStart", function(original, ...)  -- see base/replacements.h for what can be named
//     original()                                                  -- what the client would have done
//     client.set("Background/Greeting", "TextWidget", "text", "Hello")
//   end)
//   client.restore("LoginScene.OnStart")
//   client.send("Msg.GlobalMsg.enterLobby", 5, "text")
//   client.config("hero", 1, "speed")                             -- a cell of a config table
//   client.checkText("a name", 1, function(verdict) ... end)      -- by the service for typed texts; 0 lets it pass
//   client.log("...")
//
// Each login run has an environment of its own, which ends with the return to login. An error in a script is logged and
// ends only what it did; so does a loop without an end, or one that fills the memory.
class LuaManager : public OwnedSingleton<LuaManager> {
 public:
  LuaManager(App& app, ScriptHost& host) : app_(app), host_(host) {}
  ~LuaManager() { Dispose(); }

  void Init();
  void LoadLuaBaseScripts();
  void StartHotfix(bool restart = false);  // the log then names what it replaces and the client doesn't have
  void StopHotfix();
  void Dispose();  // also from within a script, which then runs to its end

  void LoadScript(std::string_view module);
  void ReloadScript(std::string_view module);
  void SafeDoString(std::string_view code);

  void Update(float seconds);  // tidies up every half minute of the game

 private:
  struct Close {
    void operator()(lua_State* lua) const;
  };
  using Lua = std::unique_ptr<lua_State, Close>;

  struct Functions;  // of the table "client"

  void Call(lua_State* lua, int arguments);  // of the function below them on the stack
  void Leave();                              // one of the calls that are under way is over
  static void* Allocate(void* manager, void* block, std::size_t size, std::size_t newSize);
  static void CountSteps(lua_State* lua, lua_Debug*);
  void Replace(std::string_view operation, int function);
  void CheckText(std::string text, int textType, int function);

  App& app_;
  ScriptHost& host_;
  struct {
    std::size_t memory = 0;  // bytes
    std::int64_t steps = 0;  // instructions since the outermost call began
  } used_;
  Lua lua_;
  int environment_ = 0;      // counts them
  int running_ = 0;          // calls into scripts that are under way
  std::vector<Lua> ending_;  // as soon as there are none
  float sinceTidy_ = 0;
};
