// Says what is wrong with layouts, templates and guides: screen_checker <build folder> <data folder>...
//
// The file "screens.checked" says that there was nothing: without it the next build tells it again.

#include <iostream>

#include "base/files.h"
#include "screens/screen_check.h"

int main(int count, char** arguments) {
  if (count < 3) {
    std::cerr << "usage: screen_checker <build folder> <data folder>...\n";
    return 2;
  }
  const std::string build = arguments[1], stamp = build + "/screens.checked";
  RemoveFile(stamp);
  GameData data;
  for (int i = 2; i < count; i++) data.ReadFolder(arguments[i]);
  const std::vector<std::string> faults = CheckScreens(data, build + "/game");
  for (const std::string& fault : faults) std::cerr << fault << "\n";
  if (faults.empty()) WriteFile(stamp, "", FileSync::Later);
}
