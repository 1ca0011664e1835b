/*
 * Finds and reads the videos for both kinds of report, and turns system errors into a text with
 * their number.
 */
#include "lib/video_info/video_meta_scan/files.h"

#include <unistd.h>

#include "lib/files/filesys/filesys.h"
#include "lib/text/text.h"

namespace fs = std::filesystem;

static auto os_error(std::error_code code) {
  return fail(fmt::format("{} (os error {})", code.message(), code.value()));
}

Result<std::string> read_video(const fs::path& file) {
  // Asked before reading because errno then tells the reason. It must be used at once, before
  // another call can change it.
  if (access(file.c_str(), R_OK) != 0) return os_error({errno, std::generic_category()});
  return filesys::file_read_bytes(file);
}

Result<std::vector<fs::path>> list_videos(const fs::path& directory) {
  std::vector<fs::path> videos;
  std::error_code error, ignored;
  // Stepping with an error code instead of an exception ends the loop on failure, and the check
  // below then discards the partial list. A file named just ".mp4" has no extension for
  // std::filesystem, so it is skipped, as is a folder named "x.mp4".
  for (fs::directory_iterator entry(directory, error), end; !error && entry != end; entry.increment(error))
    if (to_ascii_lower(entry->path().extension().string()) == ".mp4" && entry->is_regular_file(ignored))
      videos.push_back(entry->path());
  if (error) return os_error(error);
  // The order of a directory listing is unspecified, so sorting keeps the output stable. Capitals
  // sort before small letters.
  std::ranges::sort(videos);
  return videos;
}
