#include "checks/table_check.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <regex>
#include <set>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/itemtype.h"
#include "config/packed_config.h"
#include "config/tables/herospellgrade.h"
#include "config/tables/herospellgroup.h"
#include "config/tables/item.h"

namespace {
using testing::HasSubstr;

std::vector<std::string> Check(const std::map<std::string, std::string>& tables) {
  GameData data;
  for (const auto& [table, rows] : tables) {
    data.Add("Chinese/Config/" + table + ".json", R"({"dataList":[)" + rows + "]}");
  }
  std::vector<std::string> problems = CheckTables(data);
  problems.insert(problems.end(), data.Faults().begin(), data.Faults().end());
  return problems;
}

// Each of these rows holds one mistake, and the report must say where it is and what is wrong.
TEST(TableCheck, NamesWhatIsWrong) {
  struct Mistake {
    const char* table;
    const char* rows;
    const char* report;
  };
  const Mistake mistakes[] = {
      {"item", R"({"id":1,"Quality":3})", "item 1: there is no column Quality"},
      {"mainRogue", R"({"id":1,"difIcon":"Ui|flag"})", "mainRogue 1: nothing reads the column difIcon"},
      {"item", R"({"id":1},{"id":1})", "item 1: stands there twice"},
      {"item", R"({"id":1,"quality":"x"})", "item 1 quality: a whole number of 32 bits is needed, not \"x\""},
      {"item", R"({"id":1,"weaponBulletDistance":[6]})", "item 1 weaponBulletDistance: a number is needed, not [6]"},
      {"item", R"({"id":1},{"id":"2"})", "item id: a whole number of 32 bits is needed, not \"2\""},
      {"item", R"({"id":1},{"id":2,"quality":})", "Chinese/Config/item.json:1: a value is needed, not }"},
      {"items", R"({"id":1})", "Chinese/Config/items.json: there is no such table"},
      {"item", R"({"id":1,"iconPath":"ItemIcon|axe"})", "item 1 iconPath: there is no picture \"ItemIcon|axe\""},
      {"item", R"({"id":1,"jsonMusic1":"Common/Music/Bang"})", "jsonMusic1: there is no asset \"Common/Music/Bang\""},
      {"item", R"({"id":1,"weaponJson":"Common/UnitData/Weapon/Axe"})",
       "item 1 weaponJson: there is no asset \"Common/UnitData/Weapon/Axe\""},
      {"spell", R"({"id":1,"json":"Common/UnitData/Skill/Axe"})", "spell 1 json: there is no asset"},
      {"item", R"({"id":1,"suitId":7})", "item 1 suitId: there is no suit 7"},
      {"item", R"({"id":1,"production":"0|8"})", "item 1 production: there is no production 8"},
      {"item", R"({"id":1,"starTextGroup":4})", "item 1 starTextGroup: there is no equipStarText.groupId 4"},
      {"item", R"({"id":1,"equipPosType":10})", "item 1 equipPosType: 10 is no EquipPos"},
      {"item", R"({"id":1,"spellEnergy":"1,1|2"})", "item 1 spellEnergy: \"2\" has too few fields"},
      {"item", R"({"id":1,"spellEnergy":"1,1,1"})", "item 1 spellEnergy: \"1,1,1\" has too many fields"},
      {"item", R"({"id":1,"ATKChangeRate":"1000,1o50"})", "item 1 ATKChangeRate: \"1o50\" is not a number"},
      {"item", R"({"id":1,"type":5,"subType":2,"forgeDrawArg":"3"})", "forgeDrawArg: there is no chooseBox.groupId 3"},
      {"giftBag", R"({"id":1,"reward":"0,-5"})", "giftBag 1 reward: -5 is below 0"},
      {"openTimeSet", R"({"id":1,"openTime":"25-13-1-5-0"})",
       "openTimeSet 1 openTime: there is no day \"25-13-1-5-0\""},
      {"item", R"({"id":1,"name":"Itemnamelang|axe"})", "item 1 name: there is no text \"Itemnamelang|axe\""},
      {"item", R"({"id":1,"name":"Axe"})", "item 1 name: there is no language table \"Axe\""},
      {"loginlang", R"({"id":1,"key":"A","value":"{0}x","value_tw":"{0:D2}x","value_en":"x","value_kr":"{0}x"})",
       "loginlang 1 in language 3: has other placeholders"},
      {"loginlang", R"({"id":1,"key":"A","value":"x","value_tw":"x","value_en":"x"})",
       "loginlang 1 in language 4: has no translation"},
      {"loginlang", R"({"id":1,"key":"A","value":"<color=red>x</colr>"})",
       "loginlang 1 in language 1: shows \"</colr>\""},
      {"loginlang", R"({"id":1,"key":"A"},{"id":2,"key":"A"})", "loginlang 2: has the key of another row"},
      {"gameArg", R"({"id":17,"arg":"many"})", "gameArg 17 arg: \"many\" is not a number"},
      {"battleArg", "", "battleArg 1 arg: is missing"},
      {"loginlang", "", "loginlang 1: is missing: Login::Account"},
  };
  for (const auto& [table, rows, report] : mistakes) {
    EXPECT_THAT(Check({{table, rows}}), testing::Contains(HasSubstr(report))) << rows;
  }
}

TEST(TableCheck, AcceptsWhatTheSyntaxAllows) {
  const std::string item =
      R"({"id":1,"name":"Itemnamelang|axe","suitId":0,"spellEnergy":"1,1|2,2","production":"1","quality":6},{"id":-1})";
  const auto problems =
      Check({{"item", item},
             {"production", R"({"id":1})"},
             {"itemNameLang", R"({"id":1,"key":"axe","value":"a","value_tw":"a","value_en":"a","value_kr":"a"})"}});
  for (const std::string& problem : problems) {
    EXPECT_THAT(problem, testing::AnyOf(HasSubstr("Arg "), HasSubstr("is missing"))) << "only rows that the code names";
  }
}

// Who looks for the mistake isn't led astray by what only follows from it.
TEST(TableCheck, AMistakeCostsNoMoreThanItself) {
  const std::map<std::string, std::string> tables = {{"item", R"({"id":1,"suitId":"x"},
                  {"id":2 "suitId":1},
                  {"id":3})"},
                                                     {"chooseBox", R"({"id":1,"reward":"1,1|2,1|3,1"})"}};
  EXPECT_THAT(Check(tables), testing::Not(testing::Contains(HasSubstr("there is no item"))));
}

TEST(TableCheck, NoTextIsLeftInEnglish) {
  const std::regex noWords(R"(<[^>]*>|\{[^}]*\}|.*\|.*|PName|English)");  // tags, places for values, pictures, names
  const std::regex word("[a-z]{3}");
  ConfigManager tables(PackedConfig(GAME_DATA));
  for (const ConfigInfo& info : ConfigTables()) {
    const ConfigTable& table = tables.GetConfigDicByType(info.id);
    for (int i = 0; info.isLanguage && i < table.Size(); ++i) {
      const auto& row = *static_cast<const LanguageRow*>(table.Row(i));
      for (const LanguageTypeEnum language : {LanguageTypeEnum::CN, LanguageTypeEnum::TW, LanguageTypeEnum::KR}) {
        tables.SetLanguage(language);
        const std::string text(tables.Text(row));
        EXPECT_FALSE(std::regex_search(std::regex_replace(text, noWords, ""), word))
            << info.fileName << " " << row.id << ": " << text;
      }
    }
  }
}

TEST(TableCheck, EverySkillBookTeachesASkillAtEachOfItsLevels) {
  ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
  std::set<std::pair<int, int>> taught;
  for (const HerospellgroupData& row : GetConfigDic<HerospellgroupData>()) taught.insert({row.groupId, row.level});
  const PairList grades(Arg(HeroArg::kSpellQualityGrade));
  for (const ItemData& item : GetConfigDic<ItemData>()) {
    if (item.type != static_cast<int>(ItemType::SkillBook)) continue;
    const auto grade =
        std::find_if(grades.begin(), grades.end(), [&](const auto& pair) { return pair[0] == item.quality; });
    ASSERT_NE(grade, grades.end()) << item.id;
    const int highest = ConfigUtility::GetHerospellgradeData((*grade)[1])->gradeLimit;
    for (int level = 1; level <= highest; ++level) {
      EXPECT_TRUE(taught.contains({item.spellLvSkill, level})) << item.id << " at level " << level;
    }
  }
  ConfigManager::Instance().SetSource({});
}
}  // namespace
