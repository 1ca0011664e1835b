/*
 * Has ffmpeg decode one frame of a picture and write it as a PNG, within the caller's bounds. If
 * ffmpeg fails, its status and error output become the error.
 */
#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_picture_to_png.h"

#include "lib/text/text.h"
#include "lib/text/utf8.h"

namespace ffmpeg_utils {

Result<void> ffmpeg_picture_to_png(const Input& picture, const std::filesystem::path& png,
                                   const decoders::Bounds& bounds) {
  // "-xerror" makes ffmpeg stop with a failure at an error, and "image2pipe" doesn't treat a "%d"
  // in the file name as a pattern.
  auto command = command_reading("ffmpeg", picture,
                                 {"-v", "error", "-xerror", "-frames:v", "1", "-c:v", "png", "-compression_level", "1",
                                  "-f", "image2pipe", "-y", file_argument(png)});
  command.largest_output = 1024;
  auto ended = TRY(decoders::run(decoders::Kind::Decoding, std::move(command), bounds));
  if (ended.is_success()) return {};
  return fail(fmt::format("ffmpeg, {}: {}", ended.status(), trim(to_valid_utf8(ended.error_output))));
}

}  // namespace ffmpeg_utils
