#pragma once
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

// An empty folder that goes with the test.
struct TemporaryFolder {
  std::string path = std::filesystem::temp_directory_path() / "client_test_XXXXXX";

  TemporaryFolder() {
    if (!mkdtemp(path.data())) throw std::runtime_error("no temporary folder");
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;
  ~TemporaryFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path, ignored);
  }

  std::string operator/(const std::string& name) const { return path + '/' + name; }
};
