#pragma once
// The input file of ffmpeg or ffprobe. Both detect a file's format by its content, and some formats (DASH, HLS, concat)
// are lists of other files to open. So an Input also says which formats are allowed, and every command that reads a
// file is built with command_reading().
#include <filesystem>

#include "lib/process/process.h"

namespace ffmpeg_utils {

inline constexpr std::string_view video_containers = "mov,matroska,ogg,gif,avi,flv,asf,mpeg,mpegts,mxf,nut,ivf";
inline constexpr std::string_view audio_containers = "aac,mp3,wav,flac,ogg,mov,matroska";

struct Input {
  Input(std::filesystem::path file, std::string_view formats, std::vector<std::string> options = {})
      : file(std::move(file)), formats(formats), options(std::move(options)) {}

  std::filesystem::path file;
  std::string formats;                           // names of ffmpeg's demuxers, separated by commas
  std::vector<std::string> options;              // placed before "-i"
  uint64_t most_pixels = uint64_t{8192} * 6720;  // per decoded frame; allows 8K, even in a sensor's full height
};

process::Command command_reading(std::string program, const Input& input, const std::vector<std::string>& further);

// Returns the file's name for the command line. ffmpeg would take "-y" for an option and "http:x" for a URL, so
// relative names get a "./" in front.
std::string file_argument(const std::filesystem::path& file);

}  // namespace ffmpeg_utils
