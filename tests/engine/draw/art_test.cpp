#include <gtest/gtest.h>

#include <regex>
#include <set>

#include "base/files.h"
#include "engine/draw/sprite_sheet.h"

namespace {

// Tables name pictures as "ItemIcon|coin", texts as "Itemnamelang|coin".
TEST(Art, HasEveryPictureThatTheTablesName) {
  const std::string data = TEST_DATA "/../../data/Chinese/Config";
  Renderer renderer({.screen = Screen::None});
  std::map<std::string, std::set<std::string>> sheets;
  std::set<std::string> missing;
  int found = 0;
  for (const std::string& table : ListFiles(data)) {
    const std::string text = ReadFile(data + "/" + table).value();
    const std::regex key("\"([A-Za-z0-9_]+)\\|([A-Za-z0-9_]+)\"");
    for (std::sregex_iterator match(text.begin(), text.end(), key), end; match != end; ++match) {
      const std::string sheet = (*match)[1], sprite = (*match)[2];
      if (sheet.ends_with("lang") || std::isdigit(sheet[0])) continue;
      if (!sheets.contains(sheet)) {
        const std::string file = ReadFile("art/Common/Atlas/" + sheet + ".png").value_or("");
        for (const Sprite& s : ReadSpriteSheet(renderer, file).sprites) sheets[sheet].insert(s.name);
      }
      sheets[sheet].contains(sprite) ? void(found++) : void(missing.insert(sheet + "|" + sprite));
    }
  }
  EXPECT_GT(found, 100);
  EXPECT_TRUE(missing.empty()) << testing::PrintToString(missing);
}

}  // namespace
