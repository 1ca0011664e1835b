#pragma once
// What ffmpeg and ffprobe read. They tell a file's format by its content, and some formats are lists of other files to
// open (DASH, HLS, concat), so no input goes without the formats that it may have. Every call of either begins here.
#include <filesystem>

#include "lib/process/process.h"

namespace ffmpeg_utils {

inline constexpr std::string_view video_containers = "mov,matroska,ogg,gif,avi,flv,asf,mpeg,mpegts,mxf,nut,ivf";
inline constexpr std::string_view audio_containers = "aac,mp3,wav,flac,ogg,mov,matroska";

struct Input {
  Input(std::filesystem::path file, std::string_view formats, std::vector<std::string> options = {})
      : file(std::move(file)), formats(formats), options(std::move(options)) {}

  std::filesystem::path file;
  std::string formats;                           // as ffmpeg calls its demuxers, with commas between them
  std::vector<std::string> options;              // those that stand before "-i"
  uint64_t most_pixels = uint64_t{8192} * 6720;  // of a frame that is decoded; 8K fits, also in a sensor's full height
};

process::Command command_reading(std::string program, const Input& input, const std::vector<std::string>& further);

// How a file is named on a command line: ffmpeg takes "-y" for an option and "http:x" for an address.
std::string file_argument(const std::filesystem::path& file);

}  // namespace ffmpeg_utils
