// The client. Everything that it is made of lives in the libraries below; here it is told how to run.

#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <string>
#include <vector>

#include "app/gallery.h"
#include "base/files.h"
#include "engine/app.h"
#include "engine/play_script.h"

namespace {
constexpr const char* kHelp = R"(usage: ./play [options]
  --headless       draws into memory: needs no display, graphics card or speaker
  --script FILE    does what the play script says, then ends; fails at the first expectation that isn't met
  --pictures DIR   where the script's screenshots go (the current folder)
  --gallery        shows everything that screens and scenes are made of
  --help           shows this
)";

struct Arguments {
  bool headless = false, help = false;
  std::string script, pictures = ".", wrong;
};

Arguments Read(const std::vector<std::string>& words) {
  Arguments arguments;
  for (size_t i = 0; i < words.size(); ++i) {
    const bool hasValue = i + 1 < words.size();
    if (words[i] == "--headless") {
      arguments.headless = true;
    } else if (words[i] == "--help") {
      arguments.help = true;
    } else if (words[i] == "--script" && hasValue) {
      arguments.script = words[++i];
    } else if (words[i] == "--pictures" && hasValue) {
      arguments.pictures = words[++i];
    } else if (words[i] != "--gallery") {
      arguments.wrong = words[i];
    }
  }
  return arguments;
}

bool HasDisplay() {
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) {
    if (const char* value = std::getenv(name); value && *value) return true;
  }
  return false;
}

int Play(App& app, const Arguments& arguments) {
  if (arguments.script.empty()) {
    app.Run();
    return 0;
  }
  const std::optional<std::string> text = ReadFile(arguments.script);
  if (!text) {
    std::cerr << "there is no play script " << arguments.script << "\n";
    return 2;
  }
  PlayScript script(app, *text, arguments.pictures);
  if (script.Run()) return 0;
  std::cerr << arguments.script << ", " << script.Failure() << "\n";
  return 1;
}
}  // namespace

int main(int count, char** values) {
  const Arguments arguments = Read({values + 1, values + count});
  if (arguments.help || !arguments.wrong.empty()) {
    if (!arguments.wrong.empty()) std::cerr << "unknown option " << arguments.wrong << "\n";
    std::cout << kHelp;
    return arguments.help ? 0 : 2;
  }
  if (!arguments.headless && !HasDisplay()) {
    std::cerr << "There is no display to open a window on; ./play --headless does without.\n";
    return 1;
  }
  // The packed game data lies beside the folder of the program.
  const std::filesystem::path here = std::filesystem::canonical(values[0]).parent_path();
  try {
    App app({.screen = arguments.headless ? Screen::Offscreen : Screen::Window,
             .title = "Client",
             .assets = (here / "../game").lexically_normal().string()});
    OpenGallery(app);
    return Play(app, arguments);
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
