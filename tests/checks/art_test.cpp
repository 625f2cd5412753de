#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "base/files.h"
#include "base/text.h"
#include "temporary_folder.h"

namespace {
// What the program says of descriptions, by their file names. The art from before is to stay where something is wrong.
std::string Draw(const std::map<std::string, std::string>& files) {
  const TemporaryFolder folder;
  WriteFile(folder / "art/Common/Atlas/Old.png", "old");
  for (const auto& [name, text] : files) WriteFile(folder / ("in/" + name), text);
  const std::string command = Format("{0} {1} {2} 2> {3}", ARTIST, folder / "in", folder / "art", folder / "said");
  EXPECT_EQ(std::system(command.c_str()), 0);
  const std::string said = ReadFile(folder / "said").value();
  EXPECT_EQ(FileExists(folder / "art/Common/Atlas/Old.png"), !said.empty());
  EXPECT_EQ(FileExists(folder / "art.made"), said.empty());
  return said;
}

TEST(Art, WhatTwoFilesDefineIsRefusedWithBoth) {
  const std::string sheet = "sheet Dunes size 8\n";
  EXPECT_EQ(Draw({{"a.art", "color sand #ffe0a0\n"}, {"b.art", "\ncolor sand #a0a0a0\n"}}),
            "b.art:2: the colour \"sand\" is defined already, in a.art:1\n");
  EXPECT_EQ(Draw({{"a.art", "part rock\n  circle 0 0 4 #aaaaaa\n"}, {"b.art", "part rock\n"}}),
            "b.art:1: there is a part \"rock\" already, in a.art:1\n");
  EXPECT_EQ(Draw({{"a.art", sheet + "sprite rock\n"}, {"b.art", sheet + "sprite rock\n"}}),
            "b.art:2: the sheet has such a sprite, in a.art:2\n");
  EXPECT_EQ(Draw({{"a.art", "color sand #ffe0a0\n" + sheet + "sprite rock\n  circle 0 0 4 sand\n"}}), "");
}
}  // namespace
