/*
 * Creates directories with random names below a base folder, and removes each one when the object
 * that owns it is destroyed.
 */
#include "lib/files/scoped_temp_dir.h"

#include <sys/stat.h>

#include "lib/files/temporary_folder.h"
#include "lib/random/random.h"
#include "lib/runtime/runtime.h"

static constexpr std::string_view alphanumeric = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

ScopedTempDir::~ScopedTempDir() {
  // The path is empty after a move, and then another object owns the directory.
  if (path_.empty()) return;
  std::error_code ignored;
  runtime::offload([&] { std::filesystem::remove_all(path_, ignored); });
}

ScopedTempDirCreator ScopedTempDirCreator::auto_setup() { return ScopedTempDirCreator(temporary_folder()); }

Result<ScopedTempDir> ScopedTempDirCreator::new_tempdir(std::string_view prefix) const {
  std::error_code error;
  auto base = std::filesystem::absolute(base_, error);
  if (error) return fail("can't determine the current directory: " + error.message());
  for (uint32_t attempt = 0; attempt < 1u << 31; ++attempt) {
    auto name = fmt::format("{}{}{}", prefix, prefix.empty() ? "" : ".", random_characters(alphanumeric, 12));
    auto path = base / name;
    // Checks and claims the name in one step, so two processes can't get the same directory. Only
    // a name that is taken leads to another attempt; other errors, such as a missing base folder,
    // are returned at once.
    if (mkdir(path.c_str(), 0777) == 0) return ScopedTempDir(std::move(path));
    if (errno != EEXIST) return fail(fmt::format("{}: {}", path.string(), strerror(errno)));
  }
  return fail("too many temporary directories already exist");
}
