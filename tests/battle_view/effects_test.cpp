#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <set>

#include "core_world.h"
#include "engine/object.h"

// What the simulation names is shown under that name, and missed by nobody but the player.
TEST(Effects, AllThatTheBattleNamesHaveATemplate) {
  const std::regex path(R"re("(Common/(?:Effect|Battle/Common)/[^"{]+)")re");
  std::set<std::string> named;
  for (const auto& file : std::filesystem::recursive_directory_iterator(TEST_DATA "/../../src/battle")) {
    if (!file.is_regular_file()) continue;
    std::ifstream source(file.path());
    const std::string text(std::istreambuf_iterator<char>(source), {});
    for (std::sregex_iterator found(text.begin(), text.end(), path), end; found != end; ++found) {
      named.insert((*found)[1]);
    }
  }
  EXPECT_GT(named.size(), 50u);
  CoreWorld core{GAME_DATA};
  for (const std::string& name : named) EXPECT_TRUE(core.app.assets.Load<Template>(name)) << name;
}
