/*
 * Builds the argument list for a program that reads one file, from the Input's options, fixed
 * restrictions, the file and the caller's further arguments.
 */
#include "lib/ffmpeg_utils/input.h"

namespace ffmpeg_utils {

// A few bytes of a header can request a table of any size.
static constexpr size_t largest_allocation = 256 << 20;

process::Command command_reading(std::string program, const Input& input, const std::vector<std::string>& further) {
  process::Command command{.arguments = {std::move(program)}};
  auto add = [&](const std::vector<std::string>& more) {
    command.arguments.insert(command.arguments.end(), more.begin(), more.end());
  };
  add(input.options);
  // ffmpeg applies an option to the next file named, so these restrictions must stand before "-i".
  add({"-protocol_whitelist", "file", "-format_whitelist", input.formats});
  add({"-max_pixels", std::to_string(input.most_pixels), "-max_alloc", std::to_string(largest_allocation)});
  add({"-i", file_argument(input.file)});
  add(further);
  return command;
}

std::string file_argument(const std::filesystem::path& file) {
  return file.is_absolute() ? file.string() : "./" + file.string();
}

}  // namespace ffmpeg_utils
