/*
 * Finds an ffmpeg that can encode animated WebP, by searching the list of encoders that the
 * program prints.
 */
#include "lib/ffmpeg_utils/ffmpeg/webp_ffmpeg_binary.h"

#include <iterator>
#include <sstream>

#include "lib/log/log.h"
#include "lib/process/process.h"

namespace ffmpeg_utils {

static bool has_webp_encoder(const std::string& program) {
  auto ended = process::run({.arguments = {program, "-hide_banner", "-encoders"}});
  if (!ended) return false;
  std::istringstream list(ended->output);
  std::istream_iterator<std::string> words(list), end;
  // Compares whole words, so an encoder called just "libwebp" isn't enough.
  return std::find(words, end, "libwebp_anim") != end;
}

static Result<std::string> choose_webp_ffmpeg() {
  if (has_webp_encoder("ffmpeg")) {
    log_info("Using the ffmpeg on the PATH for webp previews.");
    return "ffmpeg";
  }
  auto reason = "the ffmpeg on the PATH has no libwebp_anim encoder, which animated webp thumbnails need";
  log_warn("No ffmpeg can encode webp previews: {}", reason);
  return fail(reason);
}

Result<std::string> resolve_webp_ffmpeg() {
  // Runs ffmpeg only on the first call, and concurrent callers wait for it. A failure is kept too,
  // until the process ends.
  static const auto chosen = choose_webp_ffmpeg();
  return chosen;
}

}  // namespace ffmpeg_utils
