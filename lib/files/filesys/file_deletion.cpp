/*
 * Removes temporary files and directories, and reports the outcome only in the log.
 */
#include <unistd.h>

#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"
#include "lib/reflect/words.h"

namespace filesys {

void safe_delete_file(const std::filesystem::path& path) {
  auto name = path_to_string(path);
  if (unlink(path.c_str()) == 0) return log_info("Temp file deleted: {}", name);
  // Read before logging, which could change `errno`.
  auto reason = strerror(errno);
  log_warn("Could not delete temp file {} (not a fatal error): {}", quoted_text(name), reason);
}

void safe_delete_directory(const std::filesystem::path& path) {
  auto name = path_to_string(path);
  std::error_code error;
  // Reports errors through `error` instead of throwing. A directory that is already gone counts as
  // deleted.
  std::filesystem::remove_all(path, error);
  if (!error) return log_info("Temp directory deleted: {}", name);
  log_warn("Could not delete temp directory{} (not a fatal error): {}", quoted_text(name), error.message());
}

}  // namespace filesys
