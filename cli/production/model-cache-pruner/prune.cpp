#include "cli/production/model-cache-pruner/prune.h"

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <ranges>

#include "lib/log/log.h"
#include "lib/reflect/words.h"
#include "lib/runtime/runtime.h"
#include "lib/text/utf8.h"

namespace fs = std::filesystem;

using AccessTime = std::pair<time_t, long>;  // seconds and nanoseconds

// Treats a symbolic link like its target, wherever that is.
static void add_if_model_file(const fs::path& path, std::vector<fs::path>& found) {
  std::error_code error;
  auto target = fs::canonical(path, error);
  auto name = target.filename().string();
  if (!error && is_utf8(name) && (name.starts_with("TM:") || name.starts_with("VM:"))) found.push_back(target);
}

// Doesn't use std::filesystem::recursive_directory_iterator, because that stops at the first folder that it can't read.
static void add_model_files_below(const fs::path& directory, std::vector<fs::path>& found) {
  std::error_code error, ignored;
  for (fs::directory_iterator entry(directory, error), end; !error && entry != end; entry.increment(error)) {
    if (fs::is_directory(entry->symlink_status(ignored))) add_model_files_below(entry->path(), found);
    else add_if_model_file(entry->path(), found);
  }
}

static std::vector<fs::path> find_model_files(const fs::path& root) {
  std::vector<fs::path> found;
  std::error_code ignored;
  if (fs::is_directory(root, ignored)) add_model_files_below(root, found);
  else add_if_model_file(root, found);
  return found;
}

// Returns the files by access time. If several have the same time, returns only one of them, so that a file and a link
// to it count as one. The others are skipped, not deleted.
static std::map<AccessTime, fs::path> file_metadata_map(const std::vector<fs::path>& files) {
  std::map<AccessTime, fs::path> by_time;
  for (const auto& file : files) {
    struct stat metadata;
    auto time = stat(file.c_str(), &metadata) == 0 ? metadata.st_atim : timespec{};
    by_time[{time.tv_sec, time.tv_nsec}] = file;
  }
  return by_time;
}

static void remove_file(const fs::path& file) {
  log_info("removing file: {}", quoted_text(file.string()));
  if (unlink(file.c_str()) != 0) log_error("Error removing file: {}", strerror(errno));
}

void prune(const CliArgs& args) {
  auto files = find_model_files(args.directory);
  auto by_time = file_metadata_map(files);
  auto surplus = by_time.size() - std::min(by_time.size(), args.keep);
  log_info("Files total: {} ; to delete: {}", files.size(), surplus);

  for (const auto& file : by_time | std::views::values | std::views::take(surplus)) {
    if (args.confirm) remove_file(file);
    else log_info("would have removed file (use --confirm to delete): {}", quoted_text(file.string()));
    runtime::sleep_for(std::chrono::milliseconds(100));
  }
}
