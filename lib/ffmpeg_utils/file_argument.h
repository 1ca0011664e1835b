#pragma once
#include <filesystem>

namespace ffmpeg_utils {

// How a file is named on a command line: ffmpeg takes "-y" for an option and "http:x" for an address.
inline std::string file_argument(const std::filesystem::path& file) {
  return file.is_absolute() ? file.string() : "./" + file.string();
}

}  // namespace ffmpeg_utils
