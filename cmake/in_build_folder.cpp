// Tests and measurements work in the folder of the build, from wherever they are started, and name their data from
// there: a path of this checkout in them would keep the compiler's cache from serving others.
#include <filesystem>

static const bool started = [] {
  std::filesystem::current_path(std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path());
  return true;
}();
