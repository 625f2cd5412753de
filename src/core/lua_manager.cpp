#include "core/lua_manager.h"

#include <array>
#include <cstdlib>
#include <exception>
#include <lua.hpp>
#include <string>
#include <utility>

#include "base/log.h"
#include "base/message_bus.h"
#include "base/replacements.h"
#include "config/config_manager.h"
#include "config/text_reference.h"
#include "engine/app.h"

namespace {
constexpr float kLuaGCTime = 30;
constexpr const char* kLuaScriptsFolder = "Common/LuaScripts/";
constexpr const char* kHotfixMain = "Hotfix.HotfixMain";
constexpr int kCountedSteps = 10'000, kMostSteps = 50'000'000;  // instructions: the latter take about half a second
constexpr std::size_t kMostMemory = 256 << 20;
// Smaller ones are also what the client itself needs to call a script, where nothing would catch a refusal.
constexpr std::size_t kLargeBlock = 16 << 10;

// Bytecode isn't checked: a damaged byte of it would reach into the client's memory. And nobody counts the steps of
// what handles an error on its spot, or ends a table: such a handler runs afterwards, and tables end by themselves.
constexpr const char* kLimits = R"(
  local load, pcall, setmetatable = load, pcall, setmetatable
  local function handled(handler, isDone, ...)
    if isDone then return true, ... end
    return false, (select(2, pcall(handler, ...)))
  end
  function _G.xpcall(run, handler, ...) return handled(handler, pcall(run, ...)) end
  function _G.setmetatable(table, meta)
    if type(meta) == "table" and rawget(meta, "__gc") ~= nil then error("a table can't have __gc", 2) end
    return setmetatable(table, meta)
  end
  function _G.load(chunk, name, mode, ...) return load(chunk, name, "t", ...) end
  string.dump = nil)";

// ---------------------------------------------------------------------------------------------------------------------
// Values between the client and its scripts

void Push(lua_State* lua, std::string_view text) { lua_pushlstring(lua, text.data(), text.size()); }

void Push(lua_State* lua, const Boxed& value) {
  if (value.Is<bool>()) {
    lua_pushboolean(lua, value.As<bool>());
  } else if (value.Is<std::int64_t>()) {
    lua_pushinteger(lua, value.As<std::int64_t>());
  } else if (value.Is<float>()) {
    lua_pushnumber(lua, value.As<float>());
  } else if (value.Is<Fixed>()) {
    lua_pushnumber(lua, value.As<Fixed>().ToDouble());
  } else if (value.Is<std::string_view>()) {
    Push(lua, value.As<std::string_view>());
  } else {
    lua_pushnil(lua);  // objects stay the client's
  }
}

std::string_view TextAt(lua_State* lua, int place) {
  size_t length = 0;
  const char* text = luaL_checklstring(lua, place, &length);
  return {text, length};
}

Boxed BoxedAt(lua_State* lua, int place) {
  switch (lua_type(lua, place)) {
    case LUA_TBOOLEAN:
      return lua_toboolean(lua, place) != 0;
    case LUA_TNUMBER:
      return lua_isinteger(lua, place) ? Boxed(std::int64_t(lua_tointeger(lua, place)))
                                       : Boxed(lua_tonumber(lua, place));
    case LUA_TSTRING:
      return TextAt(lua, place);
    default:
      return {};
  }
}

JsonValue JsonAt(lua_State* lua, int place) {
  const Boxed value = BoxedAt(lua, place);
  if (value.Is<bool>()) return value.As<bool>();
  if (value.Is<std::int64_t>()) return value.As<std::int64_t>();
  if (value.Is<float>()) return lua_tonumber(lua, place);
  if (value.Is<std::string_view>()) return value.As<std::string_view>();
  return {};
}

// A function of the client that scripts call. Lua leaves a failing function by a jump that runs no destructors: the
// client's error becomes Lua's only when nothing of the client's is left, and arguments are read before anything is
// made that would need one.
template <int (*kFunction)(lua_State*)>
int Guarded(lua_State* lua) {
  try {
    return kFunction(lua);
  } catch (const std::exception& error) {
    lua_pushstring(lua, error.what());
  }
  return lua_error(lua);
}

int WithTrace(lua_State* lua) {
  luaL_traceback(lua, lua, lua_tostring(lua, 1), 1);
  return 1;
}

LuaManager& ManagerOf(lua_State* lua) { return **static_cast<LuaManager**>(lua_getextraspace(lua)); }
}  // namespace

// Lua first tidies up and asks again, which takes its time, too.
void* LuaManager::Allocate(void* manager, void* block, std::size_t size, std::size_t newSize) {
  auto& [memory, steps] = static_cast<LuaManager*>(manager)->used_;
  if (!block) size = 0;  // it was the kind of the new object
  if (newSize > kLargeBlock && newSize > size && memory + newSize - size > kMostMemory) {
    steps += kMostSteps / 100;
    return nullptr;
  }
  void* moved = newSize ? std::realloc(block, newSize) : nullptr;
  if (!newSize) std::free(block);
  if (moved || !newSize) memory += newSize - size;
  return moved;
}

// A script that doesn't end would hold up the client for good. Whatever it catches, and in whatever coroutine it goes
// on, it gets no further than the next instruction.
void LuaManager::CountSteps(lua_State* lua, lua_Debug*) {
  auto& [memory, steps] = ManagerOf(lua).used_;
  steps += kCountedSteps;
  if (memory > kMostMemory) lua_gc(lua, LUA_GCCOLLECT);
  if (memory > kMostMemory) steps = kMostSteps;
  if (steps < kMostSteps) return;
  lua_rawgeti(lua, LUA_REGISTRYINDEX, LUA_RIDX_MAINTHREAD);
  for (lua_State* state : {lua, lua_tothread(lua, -1)}) lua_sethook(state, &CountSteps, LUA_MASKCOUNT, 1);
  luaL_error(lua, "the script takes too long, or too much memory");
}

void LuaManager::Leave() {
  if (--running_ > 0) return;
  ending_.clear();
  used_.steps = 0;
  if (lua_) lua_sethook(lua_.get(), &CountSteps, LUA_MASKCOUNT, kCountedSteps);
}

// ---------------------------------------------------------------------------------------------------------------------

struct LuaManager::Functions {
  static int Log(lua_State* lua) {
    const std::string_view text = TextAt(lua, 1);
    Log::Info("lua: {0}", text);
    return 0;
  }

  static int Replace(lua_State* lua) {
    const std::string_view operation = TextAt(lua, 1);
    luaL_checktype(lua, 2, LUA_TFUNCTION);
    lua_settop(lua, 2);
    const int function = luaL_ref(lua, LUA_REGISTRYINDEX);
    ManagerOf(lua).Replace(operation, function);
    return 0;
  }

  static int Restore(lua_State* lua) {
    Replacements::Remove(TextAt(lua, 1));
    return 0;
  }

  static int CheckText(lua_State* lua) {
    const std::string_view text = TextAt(lua, 1);
    const int textType = int(luaL_checkinteger(lua, 2));
    luaL_checktype(lua, 3, LUA_TFUNCTION);
    lua_settop(lua, 3);
    const int function = luaL_ref(lua, LUA_REGISTRYINDEX);
    ManagerOf(lua).CheckText(std::string(text), textType, function);
    return 0;
  }

  static int Send(lua_State* lua) {
    const std::string_view id = TextAt(lua, 1);
    std::array<Boxed, 8> values;
    const int count = std::min(lua_gettop(lua) - 1, int(values.size()));
    for (int i = 0; i < count; ++i) values[size_t(i)] = BoxedAt(lua, i + 2);
    MessageManager::Instance().DispatchMsgByType(MsgId(id), Args(std::span(values).first(size_t(count))));
    return 0;
  }

  static int Text(lua_State* lua) {
    Push(lua, Utility::GetLangValueByLine(TextAt(lua, 1)));
    return 1;
  }

  static int Config(lua_State* lua) {
    const std::string_view table = TextAt(lua, 1), column = TextAt(lua, 3);
    const int id = int(luaL_checkinteger(lua, 2));
    const Ref<const ConfigInfo> info = ConfigUtility::FindConfigInfo(table);
    const void* row = ConfigManager::Instance().GetConfig(info->id, id);
    if (!row) return 0;
    std::visit([&](auto value) { Push(lua, Boxed(value)); }, ReadField(row, *info->FindColumn(column)));
    return 1;
  }

  // Whether there was such an object, component and field.
  static int Set(lua_State* lua) {
    const std::string_view path = TextAt(lua, 1), component = TextAt(lua, 2), field = TextAt(lua, 3);
    const Weak<Object> object = ManagerOf(lua).app_.scenes.Find(path);
    bool found = false;
    if (object) {
      for (const auto& other : object->Components()) {
        if (other->Class().name == component) found = Fields::Set(*other, field, JsonAt(lua, 4)) || found;
      }
    }
    lua_pushboolean(lua, found);
    return 1;
  }

  // What a replaced operation would have done; empty once its call is over.
  static int Original(lua_State* lua) {
    const auto* original = *static_cast<const std::function<void()>**>(lua_touserdata(lua, lua_upvalueindex(1)));
    if (original) (*original)();
    return 0;
  }

  // Finds the modules of the game data: the only place that scripts come from.
  static int Search(lua_State* lua) {
    const std::string_view module = TextAt(lua, 1);
    std::string path = kLuaScriptsFolder;
    for (const char c : module) path += c == '.' ? '/' : c;
    path += ".lua";
    const auto script = std::dynamic_pointer_cast<TextAsset>(ManagerOf(lua).app_.assets.load(path));
    if (!script) {
      ::Log::Error("Load lua script failed : {0}, You should preload lua assetbundle first!!!", path);
      return 0;
    }
    const std::string& code = script->content;
    if (luaL_loadbufferx(lua, code.data(), code.size(), ("@" + path).c_str(), "t") == LUA_OK) return 1;
    throw std::runtime_error(lua_tostring(lua, -1));
  }
};

// ---------------------------------------------------------------------------------------------------------------------

void LuaManager::Close::operator()(lua_State* lua) const { lua_close(lua); }

void LuaManager::Init() {
  if (lua_) return;
  lua_.reset(lua_newstate(&Allocate, this));
  ++environment_;
  lua_State* lua = lua_.get();
  *static_cast<LuaManager**>(lua_getextraspace(lua)) = this;

  constexpr luaL_Reg kLibraries[] = {
      {"_G", luaopen_base},   {"package", luaopen_package}, {"table", luaopen_table},        {"string", luaopen_string},
      {"math", luaopen_math}, {"utf8", luaopen_utf8},       {"coroutine", luaopen_coroutine}};
  for (const luaL_Reg& library : kLibraries) {
    luaL_requiref(lua, library.name, library.func, 1);
    lua_pop(lua, 1);
  }
  constexpr luaL_Reg kFunctions[] = {{"log", Guarded<Functions::Log>},
                                     {"replace", Guarded<Functions::Replace>},
                                     {"restore", Guarded<Functions::Restore>},
                                     {"send", Guarded<Functions::Send>},
                                     {"text", Guarded<Functions::Text>},
                                     {"config", Guarded<Functions::Config>},
                                     {"set", Guarded<Functions::Set>},
                                     {"checkText", Guarded<Functions::CheckText>},
                                     {nullptr, nullptr}};
  luaL_newlib(lua, kFunctions);
  lua_setglobal(lua, "client");

  luaL_dostring(lua, kLimits);
  lua_sethook(lua, &CountSteps, LUA_MASKCOUNT, kCountedSteps);

  // Scripts neither read files nor load libraries of the machine.
  for (const char* name : {"dofile", "loadfile"}) {
    lua_pushnil(lua);
    lua_setglobal(lua, name);
  }
  lua_getglobal(lua, "package");
  lua_pushnil(lua);
  lua_setfield(lua, -2, "loadlib");
  lua_newtable(lua);
  lua_pushcfunction(lua, Guarded<Functions::Search>);
  lua_rawseti(lua, -2, 1);
  lua_setfield(lua, -2, "searchers");
  lua_pop(lua, 1);
}

void LuaManager::Dispose() {
  if (!lua_) return;
  StopHotfix();
  Replacements::Clear();
  ending_.push_back(std::move(lua_));
  if (running_ == 0) ending_.clear();
}

void LuaManager::LoadLuaBaseScripts() {
  LoadScript("Common.Main");
  LoadScript("Global.Global");
}

void LuaManager::StartHotfix(bool restart) {
  if (restart) {
    StopHotfix();
    ReloadScript(kHotfixMain);
  } else {
    LoadScript(kHotfixMain);
  }
  SafeDoString("HotfixMain.Start()");
  for (const std::string& name : Replacements::Names()) {
    if (!HasOperation(name)) Log::Warning("A script replaces {0}, which the client doesn't have", name);
  }
}

void LuaManager::StopHotfix() { SafeDoString("if HotfixMain then HotfixMain.Stop() end"); }

void LuaManager::LoadScript(std::string_view module) { SafeDoString(Format("require('{0}')", module)); }

void LuaManager::ReloadScript(std::string_view module) {
  SafeDoString(Format("package.loaded['{0}'] = nil", module));
  LoadScript(module);
}

void LuaManager::SafeDoString(std::string_view code) {
  if (!lua_) return;
  lua_State* lua = lua_.get();
  if (luaL_loadbufferx(lua, code.data(), code.size(), "chunk", "t") == LUA_OK) {
    Call(lua, 0);
  } else {
    Log::Error("{0}", lua_tostring(lua, -1));
    lua_pop(lua, 1);
  }
}

void LuaManager::Call(lua_State* lua, int arguments) {
  const int function = lua_gettop(lua) - arguments;
  lua_pushcfunction(lua, WithTrace);
  lua_insert(lua, function);
  ++running_;
  const bool failed = lua_pcall(lua, arguments, 0, function) != LUA_OK;
  if (failed) {
    const char* error = lua_tostring(lua, -1);
    Log::Error("{0}", error ? error : "a script failed without a message");
  }
  lua_settop(lua, function - 1);
  Leave();
}

// Called later, on the environment's main state: the script may have asked from a coroutine, which is gone by then.
void LuaManager::Replace(std::string_view operation, int function) {
  Replacements::Set(
      operation, [this, lua = lua_.get(), function](const Args& args, const std::function<void()>& original) {
        const auto** known = static_cast<const std::function<void()>**>(lua_newuserdatauv(lua, sizeof(void*), 0));
        *known = &original;
        lua_rawgeti(lua, LUA_REGISTRYINDEX, function);
        lua_pushvalue(lua, -2);
        lua_pushcclosure(lua, Guarded<Functions::Original>, 1);
        for (const Boxed& value : args) Push(lua, value);
        ++running_;  // keeps the environment until the last line here
        Call(lua, 1 + int(args.size()));
        *known = nullptr;
        lua_pop(lua, 1);
        Leave();
      });
}

void LuaManager::CheckText(std::string text, int textType, int function) {
  host_.CheckText(std::move(text), textType, [this, lua = lua_.get(), function, asked = environment_](int verdict) {
    if (!lua_ || environment_ != asked) return;  // the player was back at the login
    lua_rawgeti(lua, LUA_REGISTRYINDEX, function);
    luaL_unref(lua, LUA_REGISTRYINDEX, function);
    lua_pushinteger(lua, verdict);
    Call(lua, 1);
  });
}

void LuaManager::Update(float seconds) {
  sinceTidy_ += seconds;
  if (!lua_ || sinceTidy_ <= kLuaGCTime) return;
  sinceTidy_ = 0;
  lua_gc(lua_.get(), LUA_GCCOLLECT);
}
