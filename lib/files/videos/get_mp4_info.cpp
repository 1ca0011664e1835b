/*
 * Finds the duration, frame rate and picture size in the nested boxes of an MP4 file. The search
 * starts at the movie box, takes the total duration from its header and then examines track after
 * track, keeping the longest video. All boxes are views into the caller's bytes, which must
 * therefore stay in place until the result is returned. A box that is missing, too short or of
 * invalid size ends the search with an error, which TRY passes on to the caller.
 */
#include "lib/files/videos/get_mp4_info.h"

#include "lib/files/mapped_file.h"
#include "lib/log/log.h"
#include "lib/reflect/words.h"
#include "lib/runtime/client.h"
#include "lib/text/utf8.h"

namespace {

// Reads the big-endian number at this position.
Result<uint64_t> number(std::string_view bytes, size_t at, size_t size) {
  if (at + size > bytes.size()) return fail("MP4 box is too short");
  uint64_t value = 0;
  // Without the cast, a byte from 0x80 on could be negative and would set all higher bits. The
  // bytes 1 and 2 give 1 * 256 + 2 = 258.
  for (char byte : bytes.substr(at, size)) value = value << 8 | static_cast<uint8_t>(byte);
  return value;
}

struct Box {
  std::string_view type, content;
};

// Removes the first box from the bytes and returns it. Its size can't be trusted.
Result<Box> take_box(std::string_view& bytes) {
  uint64_t size = TRY(number(bytes, 0, 4)), head = 8;
  // Four bytes are known to exist, so substr() can't throw here. If the type itself is cut short,
  // the checks below fail.
  auto type = bytes.substr(4, 4);
  // A size of 1 means that the real one follows the type as a 64-bit number, which makes the head
  // 16 bytes long.
  if (size == 1) size = TRY(number(bytes, 8, 8)), head = 16;
  if (size == 0) size = bytes.size();  // the box extends to the end
  // A size of at least the head also guarantees that each call removes something, so loops over
  // boxes come to an end.
  if (size < head || size > bytes.size()) return fail("MP4 box " + quoted_text(type) + " has an invalid size");
  Box box{type, bytes.substr(head, size - head)};
  bytes.remove_prefix(size);
  return box;
}

// Searches one level only and returns the first match. A broken box before it makes the search
// fail.
Result<std::string_view> find_box(std::string_view bytes, std::string_view type) {
  while (!bytes.empty()) {
    Box box = TRY(take_box(bytes));
    if (box.type == type) return box.content;
  }
  return fail("MP4 box " + quoted_text(type) + " is missing");
}

struct Length {
  uint64_t duration, time_scale;
};

// Reads the length from a movie header or a media header, which begin alike. Version 1 has wider times.
Result<Length> read_length(std::string_view header) {
  // Four bytes of version and flags precede two times. These take 4 bytes each in version 0, so
  // the time scale is at 12, and 8 each in version 1, so it is at 20.
  bool is_wide = TRY(number(header, 0, 1)) == 1;
  auto duration = TRY(number(header, is_wide ? 24 : 16, is_wide ? 8 : 4));
  auto time_scale = TRY(number(header, is_wide ? 20 : 12, 4));
  return Length{.duration = duration, .time_scale = time_scale};
}

uint64_t in_units(uint64_t duration, uint64_t units_per_second, uint64_t time_scale) {
  if (time_scale == 0) return 0;
  // The product may exceed 64 bits. A duration of 90,090 at 30,000 units per second is 3003 ms; a
  // result that is too large becomes UINT64_MAX.
  auto units = static_cast<unsigned __int128>(duration) * units_per_second / time_scale;
  return static_cast<uint64_t>(std::min<unsigned __int128>(units, UINT64_MAX));
}

struct VideoTrack {
  uint64_t microseconds = 0;
  double frame_rate = 0;
  uint16_t width = 0, height = 0;
};

Result<void> read_size(std::string_view track, std::string_view samples, VideoTrack& into) {
  auto descriptions = TRY(find_box(samples, "stsd"));
  // Skips the version, the flags and the number of entries. The entries themselves are boxes,
  // named after their codec.
  descriptions.remove_prefix(std::min<size_t>(8, descriptions.size()));
  if (auto avc = find_box(descriptions, "avc1")) {
    into.width = TRY(number(*avc, 24, 2));
    into.height = TRY(number(*avc, 26, 2));
    return {};
  }
  auto header = TRY(find_box(track, "tkhd"));  // ends with width and height as 16.16 fixed-point numbers
  // Without this check, the subtractions below would wrap around.
  if (header.size() < 8) return fail("MP4 box is too short");
  // The first two of the four bytes are the whole part: 80 is stored as 0x00500000.
  into.width = TRY(number(header, header.size() - 8, 2));
  into.height = TRY(number(header, header.size() - 4, 2));
  return {};
}

// Returns nullopt if this isn't a video track.
Result<std::optional<VideoTrack>> read_video_track(std::string_view track) {
  auto media = TRY(find_box(track, "mdia"));
  auto handler = TRY(find_box(media, "hdlr")).substr(0, 12);
  if (handler.size() < 12) return fail("MP4 box is too short");
  handler.remove_prefix(8);
  if (handler != "vide") {
    if (handler != "soun" && handler != "sbtl")
      log_warn("Error determining track type: {}", quoted_text("unknown handler " + to_valid_utf8(handler)));
    return std::nullopt;
  }

  VideoTrack video;
  auto length = TRY(read_length(TRY(find_box(media, "mdhd"))));
  video.microseconds = in_units(length.duration, 1'000'000, length.time_scale);
  auto samples = TRY(find_box(TRY(find_box(media, "minf")), "stbl"));
  uint64_t sample_count = TRY(number(TRY(find_box(samples, "stsz")), 8, 4));
  // A track shorter than a millisecond keeps the rate 0, as the division would be by zero.
  if (uint64_t millis = video.microseconds / 1000) {
    uint64_t whole_frames_a_second = sample_count * 1000 / millis;  // 29.97 is reported as 29
    video.frame_rate = static_cast<double>(whole_frames_a_second);
  }
  TRY(read_size(track, samples, video));
  return video;
}

}  // namespace

Result<Mp4Info> get_mp4_info_for_bytes(std::string_view bytes) {
  auto movie = TRY(find_box(bytes, "moov"));
  auto length = TRY(read_length(TRY(find_box(movie, "mvhd"))));
  if (length.time_scale == 0) return fail("MP4 movie has no time scale");

  VideoTrack longest;
  // find_box() received a copy of the view, so this loop starts at the first box again.
  while (!movie.empty()) {
    Box box = TRY(take_box(movie));
    if (box.type != "trak") continue;
    auto video = TRY(read_video_track(box.content));
    // Of equally long tracks the first one wins. A video without a duration is never chosen.
    if (video && video->microseconds > longest.microseconds) longest = *video;
  }
  return Mp4Info{in_units(length.duration, 1000, length.time_scale), longest.frame_rate, longest.width, longest.height};
}

// Maps the file into memory, because the header may come after gigabytes of media.
Result<Mp4Info> get_mp4_info_for_file(const std::filesystem::path& file) {
  return runtime::offload_unless_disconnected(runtime::Effort::Long, [&]() -> Result<Mp4Info> {
    auto content = MappedFile::open(file);
    if (!content) return fail("Can't read " + content.error().message());
    return get_mp4_info_for_bytes(content->bytes());
  });
}
