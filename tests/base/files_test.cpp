/*
 * Exercises file helpers, path joining, folder locks, preferences and zip archives on a real disk.
 * Each test works in its own TemporaryFolder, and several list it at the end to show that a failed
 * step left nothing extra. The zip tests build archives in memory with ZipWriter and read them
 * back through ZipReader or Unzip, damaging the bytes in between where a failure is wanted.
 */
#include "base/files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "base/preferences.h"
#include "base/zip.h"
#include "temporary_folder.h"

using testing::ElementsAre;

namespace {
std::string Pack(std::initializer_list<std::pair<const char*, std::string>> files) {
  ZipWriter zip;
  for (const auto& [name, bytes] : files) zip.Add(name, bytes);
  return zip.Finish();
}
}  // namespace

TEST(Files, AreWrittenListedAndRemoved) {
  const TemporaryFolder folder;
  WriteFile(folder / "b/c.txt", "one");
  WriteFile(folder / "b/c.txt", "two");
  AppendFile(folder / "a/log.txt", "1");
  AppendFile(folder / "a/log.txt", "2");
  EXPECT_EQ(ReadFile(folder / "b/c.txt"), "two");
  EXPECT_EQ(ReadFile(folder / "a/log.txt"), "12");
  EXPECT_THAT(ListFiles(folder.path), ElementsAre("a/log.txt", "b/c.txt"));
  EXPECT_GT(FreeSpace(folder / "not/yet"), 0u);

  RemoveFile(folder / "b/c.txt");
  // Removing a file that is already gone is no error.
  RemoveFile(folder / "b/c.txt");
  RemoveFolder(folder / "a");
  EXPECT_EQ(ReadFile(folder / "b/c.txt"), std::nullopt);
  EXPECT_THAT(ListFiles(folder.path), ElementsAre());
}

TEST(Files, WhatCannotBeDoneIsToldAndLeavesNothingBehind) {
  const TemporaryFolder folder;
  WriteFile(folder / "file", "");
  MakeFolders(folder / "folder/below");
  EXPECT_THROW(WriteFile(folder / "file/below", "x"), FileError);
  EXPECT_THROW(WriteFile(folder / "folder", "x"), FileError);
  EXPECT_THROW(ReadFile(folder / "folder"), FileError);
  // /dev/full can be opened but refuses the bytes for lack of space, so this failure comes from
  // writing and not from opening.
  EXPECT_THROW(AppendFile("/dev/full", "x"), FileError);
  // The empty folders made above don't show, since only files are listed.
  EXPECT_THAT(ListFiles(folder.path), ElementsAre("file"));
}

TEST(Files, AProcessKilledWhileItWritesLeavesAWholeFile) {
  const TemporaryFolder folder;
  const std::string path = folder / "save";
  WriteFile(path, std::string(200'000, 'a'));
  for (int round = 0; round < 20; ++round) {
    const pid_t writer = fork();
    if (writer == 0) {
      // The loop has no condition, so the child keeps rewriting the file until the signal comes
      // instead of going on to the parent's checks.
      for (char c = 'a';; c = c == 'z' ? 'a' : static_cast<char>(c + 1)) WriteFile(path, std::string(200'000, c));
    }
    // The wait grows from 2000 to 9049 microseconds over the rounds, so that the kill meets
    // different moments of a write.
    std::this_thread::sleep_for(std::chrono::microseconds(2000 + 371 * round));
    kill(writer, SIGKILL);
    // Once the child is reaped it can't write any more, so the file holds still while it is read.
    waitpid(writer, nullptr, 0);
    const std::string save = ReadFile(path).value();
    EXPECT_EQ(save, std::string(200'000, save.at(0)));
  }
}

TEST(Files, ANameFromOutsideStaysInItsFolder) {
  const TemporaryFolder folder;
  const std::string root = folder / "packages";
  MakeFolders(root);
  // The name link/x looks harmless but leads out of the folder through this link.
  ASSERT_EQ(symlink("/tmp", (root + "/link").c_str()), 0);
  EXPECT_EQ(SafeJoin(root, "a/..b/c"), root + "/a/..b/c");
  // "../packages2/x" would pass a check that only compares the start of the path, because
  // packages2 begins with packages. The explicit length of 3 keeps the zero byte inside the last
  // name.
  const std::string cases[] = {
      "", "/etc/passwd", "..", "../packages2/x", "a/../../x", "a\\..\\..\\x", "a/..", "link/x", std::string("a\0b", 3)};
  for (const std::string& name : cases) EXPECT_THROW(SafeJoin(root, name), FileError) << name;
}

TEST(Files, ALockedFolderIsFreeAgainWhenItsHolderEnds) {
  const TemporaryFolder folder;
  {
    const FolderLock lock(folder / "a");
    // The lock also holds against its own process, while a different folder can be locked beside
    // it.
    EXPECT_THROW(FolderLock(folder / "a"), FileError);
    const FolderLock other(folder / "b");
    struct stat info;
    ASSERT_EQ(stat((folder / "b").c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0700u) << "other users could hold it";
  }
  EXPECT_NO_THROW(FolderLock(folder / "a"));
}

TEST(Preferences, LoseNothingOfADamagedFile) {
  const TemporaryFolder folder;
  for (const char* damaged : {"{\"JoystickMove\":1", "", "[1]", "\xff\xfe"}) {
    WriteFile(folder / "p.json", damaged);
    Preferences preferences(folder / "p.json");
    preferences.SetInt("a", 1);
    preferences.Save();
    // The unreadable content is kept beside the new file; each round replaces the copy of the
    // round before.
    EXPECT_EQ(ReadFile(folder / "p.json.damaged"), damaged);
    EXPECT_EQ(Preferences(folder / "p.json").GetInt("a"), 1);
  }
}

TEST(Zip, KeepsEntriesByNameAndInOrder) {
  const TemporaryFolder folder;
  const std::string large(3'000'000, 'x');
  ZipWriter writer;
  writer.Add("b/名.txt", large);
  writer.Add("a", "plain", ZipWriter::Method::Store);
  const std::string archive = writer.Finish();
  // Three million equal letters fit below 10,000 bytes only if the default method compresses. The
  // next check finds "plain" as it is because Store leaves the bytes alone.
  EXPECT_LT(archive.size(), 10'000u);
  EXPECT_NE(archive.find("plain"), archive.npos);
  WriteFile(folder / "pack.zip", archive);

  const ZipReader zip(folder / "pack.zip");
  ASSERT_EQ(zip.Count(), 2);
  EXPECT_EQ(zip.Name(0), "b/名.txt");
  EXPECT_EQ(zip.Read(0), large);
  EXPECT_EQ(zip.Read("a"), "plain");
  EXPECT_EQ(zip.Read("c"), std::nullopt);
}

TEST(Zip, UnzipsBelowTheFolder) {
  const TemporaryFolder folder;
  // A name that ends in a slash is a folder: it counts as one of the three steps but yields no
  // file.
  const std::string archive = Pack({{"a/", ""}, {"a/b", "new"}, {"c", ""}});
  WriteFile(folder / "a/b", "old");
  std::string steps;
  Unzip(ZipReader::FromMemory(archive), folder.path,
        [&](int done, int count) { steps += std::to_string(done) + "/" + std::to_string(count) + " "; });
  EXPECT_EQ(steps, "1/3 2/3 3/3 ");
  EXPECT_THAT(ListFiles(folder.path), ElementsAre("a/b", "c"));
  EXPECT_EQ(ReadFile(folder / "a/b"), "new");
}

TEST(Zip, RefusesNamesThatLeaveTheFolder) {
  const TemporaryFolder folder;
  for (const char* name : {"../out", "/tmp/client_zip_test_out", "a/../../out"}) {
    const std::string archive = Pack({{name, "bad"}});
    EXPECT_THROW(Unzip(ZipReader::FromMemory(archive), folder / "in"), FileError) << name;
  }
  // Both "../out" and "a/../../out" would land here, beside "in", which is why the parent is
  // listed.
  EXPECT_THAT(ListFiles(folder.path), ElementsAre());
  EXPECT_FALSE(FileExists("/tmp/client_zip_test_out"));
}

// Large enough to come in several pieces, so that some were written before the damage shows.
TEST(Zip, ADamagedArchiveTakesNoFileAway) {
  const TemporaryFolder folder;
  std::string bytes(3'000'000, '\0');
  // The pattern repeats every 251 bytes, so bytes shifted by another distance would show in the
  // last comparison.
  for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<char>(i * i % 251);
  ZipWriter writer;
  // Stored bytes pass through no decompressor, so a flipped bit shows only in the checksum over
  // the whole file.
  writer.Add("a", bytes, ZipWriter::Method::Store);
  const std::string archive = writer.Finish();

  WriteFile(folder / "a", "old");
  std::string flipped = archive;
  flipped[archive.size() - 200] ^= 1;  // near the end of the file's bytes
  std::string cut = archive;
  cut.erase(1'000'000, 1'500'000);  // the middle is missing, the list of entries is there
  // The third archive is only the first half, so it lacks the list of entries that a zip file has
  // at its end.
  for (const std::string& damaged : {flipped, cut, archive.substr(0, archive.size() / 2)}) {
    EXPECT_THROW(Unzip(ZipReader::FromMemory(damaged), folder.path), ZipError);
    EXPECT_THAT(ListFiles(folder.path), ElementsAre("a"));
    EXPECT_EQ(ReadFile(folder / "a"), "old");
  }
  // The undamaged archive does replace the file, so "old" survived above because of the damage.
  Unzip(ZipReader::FromMemory(archive), folder.path);
  EXPECT_EQ(ReadFile(folder / "a"), bytes);
}

TEST(Zip, TellsWhatIsDamaged) {
  const TemporaryFolder folder;
  std::string bytes;
  // The product stays within int: 19,999 squared is 399,960,001.
  for (int i = 0; i < 20'000; ++i) bytes += static_cast<char>(i * i % 251);
  const std::string archive = Pack({{"a", bytes}});
  const auto open = [](std::string_view damaged) { return ZipReader::FromMemory(damaged).Read("a"); };
  EXPECT_EQ(open(archive), bytes);

  std::string flipped = archive;
  flipped[archive.size() / 2] ^= 1;
  EXPECT_THROW(open(flipped), ZipError);
  // The record that closes a zip archive has at least 22 bytes, so losing 10 leaves it incomplete.
  EXPECT_THROW(open(std::string_view(archive).substr(0, archive.size() - 10)), ZipError);
  EXPECT_THROW(open(""), ZipError);
  EXPECT_THROW(open("<html>"), ZipError);
  EXPECT_THROW(ZipReader(folder / "none.zip"), ZipError);
}
