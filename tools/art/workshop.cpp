#include "workshop.h"

#include <iostream>

#include "base/files.h"
#include "reader.h"

namespace {
std::map<std::string, std::string> MakeAll(const Craft& craft, const std::string& input) {
  for (const std::string& path : ListFiles(input)) {
    if (path.ends_with(craft.ending)) craft.read(path, ReadFile(input + "/" + path).value());
  }
  Assets assets = craft.make();
  std::map<std::string, std::string> made;
  for (auto& [path, bytes] : assets) made[path] = bytes.get();
  return made;
}
}  // namespace

int Practise(const Craft& craft, int count, char** arguments) {
  if (count != 3) {
    std::cerr << "usage: " << arguments[0] << " <folder of descriptions> <output folder>\n";
    return 2;
  }
  const std::string output = arguments[2], stamp = output + ".made";
  RemoveFile(stamp);
  try {
    const std::map<std::string, std::string> files = MakeAll(craft, arguments[1]);
    RemoveFolder(output);
    for (const auto& [path, bytes] : files) WriteFile(output + "/" + path, bytes, FileSync::Later);
    WriteFile(stamp, "", FileSync::Later);
    return 0;
  } catch (const ArtError& error) {
    std::cerr << error.message << "\n";
    return ListFiles(output).empty() ? 1 : 0;
  }
}
