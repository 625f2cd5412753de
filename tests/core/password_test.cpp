#include <gmock/gmock.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>

#include "core/password_store.h"
#include "temporary_folder.h"

// The store of the system, which this test starts for itself: never the player's own.
TEST(SystemPasswords, KeepsThemByTheAccount) {
  if (std::system("command -v dbus-run-session && command -v gnome-keyring-daemon") != 0) {
    GTEST_SKIP() << "there is no dbus-run-session or no gnome-keyring-daemon here";
  }
  if (!std::getenv("PASSWORD_TEST_STORE")) {
    const TemporaryFolder home;
    std::string again = "env -u GNOME_KEYRING_CONTROL PASSWORD_TEST_STORE=1";
    for (const char* place : {"HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"}) {
      again += " " + std::string(place) + "=" + home.path;
    }
    again +=
        " dbus-run-session -- sh -c 'echo | gnome-keyring-daemon --unlock --components=secrets >/dev/null 2>&1; "
        "exec \"" +
        std::filesystem::read_symlink("/proc/self/exe").string() + "\" --gtest_filter=SystemPasswords.*'";
    EXPECT_EQ(std::system(again.c_str()), 0);
    return;
  }
  const std::unique_ptr<PasswordStore> store = MakeSystemPasswords();
  const auto ask = [&](const std::string& account) { return store->Ask(account).get(); };
  EXPECT_EQ(ask("Ann"), "");
  store->Keep("Ann", "a secret");
  store->Keep("Bob", "another");
  const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
  while ((ask("Ann").empty() || ask("Bob").empty()) && std::chrono::steady_clock::now() < end) continue;
  EXPECT_EQ(ask("Ann"), "a secret");
  EXPECT_EQ(ask("Bob"), "another");
}
