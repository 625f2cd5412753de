// The client. Everything that it is made of lives in the libraries below; here it is told how to run.

#include <SDL.h>
#include <pwd.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "app/client.h"
#include "app/gallery.h"
#include "base/files.h"
#include "base/http.h"
#include "base/log.h"
#include "core/patch_mgr.h"
#include "engine/app.h"
#include "engine/play_script.h"
#include "engine/sound/recording.h"
#include "servers/game/game_server.h"
#include "servers/resource/resource_server.h"

namespace {
constexpr const char* kName = "Duskward";
constexpr const char* kHelp = R"(usage: ./play [options]
  --headless       draws into memory: needs no display, graphics card or speaker
  --sound FILE     beside --headless: keeps what would be heard as a WAV file
  --size 1600x720  draws, or opens the window, in that size instead of 1280x720
  --data DIR       where settings, patches and the local server's players are kept (~/.local/share/duskward)
  --script FILE    does what the play script says, then ends; fails at the first expectation that isn't met.
                   It begins with nothing kept, unless --data names a folder. If FILE is a pipe, each line is done as
                   soon as it is written, and the game stands still between them: so a person can play step by step
  --pictures DIR   where the script's screenshots go (the current folder)
  --tutorial       leads a script's new players through their first steps, as all others
  --fault NAME     the local resource server does something wrong once: {0}
  --queue N        the local game server lets a player wait behind so many others
  --servers URL    plays with those who use the servers of another client; its log names the address. On the same
                   machine it also needs --data
  --battle MAP     fights at once, on that map of the table "map" (1), without servers; the battle is recorded in the
                   folder BattleRecord below --data, and the hash of each frame in Log
  --battle T:ROW   the same for another type of battle, by a row of its table: 8:1 is a survive run
  --battle         opens a room to try monsters, weapons and skills in
  --weapon ID      puts that weapon of the table "item" into the hand of the hero of --battle
  --replay FILE    shows a recorded battle again
  --gallery        shows everything that screens and scenes are made of
  --help           shows this
)";

struct Arguments {
  bool headless = false, gallery = false, help = false, tutorial = false;
  std::string script, pictures = ".", size = "1280x720", data, fault = "none", queue, servers, battle, weapon, replay,
                      sound, wrong;
  int width = 0, height = 0;
};

Arguments Read(const std::vector<std::string>& words) {
  Arguments arguments;
  const std::pair<const char*, bool*> switches[] = {{"--headless", &arguments.headless},
                                                    {"--gallery", &arguments.gallery},
                                                    {"--tutorial", &arguments.tutorial},
                                                    {"--help", &arguments.help}};
  const std::pair<const char*, std::string*> values[] = {
      {"--script", &arguments.script}, {"--pictures", &arguments.pictures}, {"--data", &arguments.data},
      {"--fault", &arguments.fault},   {"--queue", &arguments.queue},       {"--servers", &arguments.servers},
      {"--battle", &arguments.battle}, {"--weapon", &arguments.weapon},     {"--replay", &arguments.replay},
      {"--size", &arguments.size},     {"--sound", &arguments.sound}};
  for (size_t i = 0; i < words.size(); ++i) {
    if (words[i] == "--battle" && (i + 1 == words.size() || words[i + 1].starts_with("--"))) {
      arguments.battle = "0";
      continue;
    }
    bool known = false;
    for (const auto& [name, value] : switches) {
      if (words[i] == name) known = *value = true;
    }
    for (const auto& [name, value] : values) {
      if (words[i] != name || i + 1 == words.size()) continue;
      *value = words[++i];
      known = true;
      break;
    }
    if (!known) arguments.wrong = words[i];
  }
  if (std::sscanf(arguments.size.c_str(), "%dx%d", &arguments.width, &arguments.height) != 2) {
    arguments.wrong = "--size " + arguments.size;
  }
  if (!arguments.sound.empty() && !arguments.headless) arguments.wrong = "--sound without --headless";
  return arguments;
}

bool HasDisplay() {
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) {
    if (const char* value = std::getenv(name); value && *value) return true;
  }
  return false;
}

std::string OwnFolder() {
  const char* data = std::getenv("XDG_DATA_HOME");
  if (data && *data == '/') return std::string(data) + "/duskward";  // others don't count, says its convention
  std::string home = std::filesystem::temp_directory_path();
  if (const passwd* user = getpwuid(getuid())) home = user->pw_dir;
  if (const char* named = std::getenv("HOME"); named && *named) home = named;
  return home + "/.local/share/duskward";
}

// A folder that goes when the client ends.
struct ScriptFolder {
  std::string path = std::filesystem::temp_directory_path() / ("duskward-" + std::to_string(getpid()));
  ~ScriptFolder() { RemoveFolder(path); }
};

int Play(App& app, const Arguments& arguments) {
  if (arguments.script.empty()) {
    app.Run();
    return 0;
  }
  const std::string scripts = std::filesystem::path(arguments.script).parent_path();
  if (std::filesystem::is_fifo(arguments.script)) {
    std::ifstream steps(arguments.script);
    for (std::string step; !app.Quitting() && std::getline(steps, step);) {
      PlayScript script(app, step, arguments.pictures, scripts);
      std::cout << (script.Run() ? "done" : script.Failure()) << std::endl;
    }
    return 0;
  }
  const std::optional<std::string> text = ReadFile(arguments.script);
  if (!text) {
    std::cerr << "there is no play script " << arguments.script << "\n";
    return 2;
  }
  PlayScript script(app, *text, arguments.pictures, scripts);
  if (script.Run()) return 0;
  std::cerr << arguments.script << ", " << script.Failure() << "\n";
  return 1;
}

// Whoever starts the client from an icon sees no terminal.
void ShowError(const Arguments& arguments, const std::string& text) {
  std::cerr << text << "\n";
  if (!arguments.headless) SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, kName, text.c_str(), nullptr);
}

// Two clients that write the same files would lose what the other's player won. One that was just closed may still be
// about it.
FolderLock LockFolder(const std::string& data) {
  // Older clients let others look into it. A drive that knows no rights stays as it is.
  std::error_code error;
  if (data == OwnFolder()) std::filesystem::permissions(data, std::filesystem::perms::owner_all, error);
  constexpr std::chrono::milliseconds kPatience(4000), kPause(50);
  for (const auto start = std::chrono::steady_clock::now();; std::this_thread::sleep_for(kPause)) {
    try {
      return FolderLock(data);
    } catch (const FileError& taken) {
      if (std::filesystem::is_directory(data, error) && std::chrono::steady_clock::now() - start < kPatience) continue;
      throw FileError(std::string(taken.what()) + ". With --data this client keeps them elsewhere.");
    }
  }
}

// On a full disk, or in a folder that may only be read, all that a player does would be refused without a reason.
void TryWriting(const std::string& data) {
  constexpr std::size_t kPlayer = 1 << 16;  // bytes, about what one takes
  const std::string file = data + "/room";
  WriteFile(file, std::string(kPlayer, ' '), FileSync::Later);
  RemoveFile(file);
}

// Task bars, volume controls and sound servers would name the program by its file.
void TellName() {
  for (const char* place : {"SDL_VIDEO_X11_WMCLASS", "SDL_VIDEO_WAYLAND_WMCLASS", "PULSE_PROP_application.name"}) {
    setenv(place, kName, 0);
  }
}

void ShowIcon(App& app) {
  const Sprite icon = app.renderer.Window() ? app.assets.LoadSprite("Window|icon") : Sprite();
  if (!icon) return;
  const Vec2f size = icon.pixels.Size();
  Renderer& renderer = app.renderer;
  const Texture drawn = renderer.NewRenderTexture(int(size.x), int(size.y));
  const bool waited = std::exchange(renderer.waitsForPictures, true);
  renderer.Begin({.target = drawn.Id(), .clear = Color{0, 0, 0, 0}});
  renderer.Draw(icon, Placement(), {0, 0, size.x, size.y});
  renderer.End();
  renderer.waitsForPictures = waited;
  Image image = renderer.Read(drawn.Id());
  const std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> surface(
      SDL_CreateRGBSurfaceWithFormatFrom(image.pixels.data(), image.width, image.height, 32, image.width * 4,
                                         SDL_PIXELFORMAT_RGBA32),
      SDL_FreeSurface);
  SDL_SetWindowIcon(renderer.Window(), surface.get());
}

// `build` holds the packed game data and what the local servers offer.
int Run(const Arguments& arguments, const std::string& build) {
  std::optional<ScriptFolder> own;
  std::string data = arguments.data;
  if (data.empty()) data = arguments.script.empty() ? OwnFolder() : own.emplace().path;

  const FolderLock lock = LockFolder(data);
  TryWriting(data);
  TellName();
  App app({.screen = arguments.headless ? Screen::Offscreen : Screen::Window,
           .width = arguments.width,
           .height = arguments.height,
           .title = kName,
           .preferences = data + "/preferences.json",
           .assets = build + "/game"});
  ShowIcon(app);
  if (!arguments.sound.empty()) RecordSound(arguments.sound);
  app.drawsFrames = !arguments.headless;  // a script's pictures are drawn when it asks for them
  if (arguments.gallery) {
    OpenGallery(app, build + "/game");
    return Play(app, arguments);
  }

  ClientSettings settings;
  std::string errors;
  if (const auto text = ReadFile(build + "/settings.json")) ReadJson(*text, settings, &errors);
  if (!errors.empty()) ShowError(arguments, "Not all of " + build + "/settings.json can be read:\n" + errors);
  if (!arguments.script.empty()) settings.tutorial = arguments.tutorial;
  std::optional<GameServer> games;
  std::optional<ResourceServer> resources;
  const auto play = [&](auto start) {
    std::optional<Client> client;
    const auto open = [&] {
      std::unique_ptr<Platform> platform = MakeDesktopPlatform();
      if (arguments.script.empty()) platform->passwords = MakeSystemPasswords();
      client.emplace(app, std::move(platform), data, build + "/game", settings);
    };
    while (!client) {
      try {
        open();
      } catch (const std::exception& error) {
        // With this patch no client would ever get as far as to a better one.
        if (!RemovePatches(UPlatform(data, {}))) {
          throw std::runtime_error(Format("The game's files are damaged. Please install it again.\n{0}", error.what()));
        }
        Log::Error("the client begins anew without patches: {0}", error.what());
      }
    }
    start(*client);
    const int result = Play(app, arguments);
    if (!arguments.script.empty()) app.host->OnQuit();  // as when a player ends the client
    HttpClient::Instance().Close();                     // or the servers would wait for it
    // Before the client: they read its tables.
    resources.reset();
    games.reset();
    return result;
  };
  if (!arguments.battle.empty())
    return play([&](Client& client) { client.StartTestBattle(arguments.battle, ToInt(arguments.weapon)); });
  if (!arguments.replay.empty()) return play([&](Client& client) { client.ReplayBattle(arguments.replay); });
  // Without servers of its own the client plays against those that come with it.
  if (!arguments.servers.empty()) settings.resourceServers = {arguments.servers};
  if (settings.resourceServers.empty()) {
    games.emplace(data + "/players");
    games->SetQueue(ToInt(arguments.queue));
    resources.emplace(build + "/server", games->Url(), 0, ResourceServer::FaultNamed(arguments.fault));
    settings.resourceServers = {resources->Url()};
    Log::Info("Others play along with --servers {0}", resources->Url());
  }
  return play([](Client& client) { client.StartApp(); });
}
}  // namespace

int main(int count, char** values) {
  const Arguments arguments = Read({values + 1, values + count});
  if (arguments.help || !arguments.wrong.empty()) {
    if (!arguments.wrong.empty()) std::cerr << "unknown option " << arguments.wrong << "\n";
    std::cout << Format(kHelp, ResourceServer::FaultNames());
    return arguments.help ? 0 : 2;
  }
  if (!arguments.headless && !HasDisplay()) {
    std::cerr << "There is no display to open a window on; ./play --headless does without.\n";
    return 1;
  }
  try {
    // The program lies in build/<preset>/src.
    const std::filesystem::path here = std::filesystem::canonical("/proc/self/exe").parent_path();
    return Run(arguments, here.parent_path().string());
  } catch (const std::exception& error) {
    ShowError(arguments, error.what());
    return 1;
  }
}
