#pragma once
// Reads facts about a video with the program ffprobe.
#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "lib/ffmpeg_utils/input.h"
#include "lib/result/result.h"

namespace ffmpeg_utils {

// The output of ffprobe, which omits what it doesn't know.
struct ProbeDisposition {
  int64_t attached_pic = 0;  // 1: a cover picture, not the video
};
struct ProbeSideData {
  std::optional<int64_t> rotation;  // the degrees by which players turn the video
};
struct ProbeStream {
  int64_t index = 0;
  std::optional<std::string> codec_name, codec_type;
  std::string codec_tag_string, codec_tag;
  std::optional<int64_t> width, height;
  std::string r_frame_rate, avg_frame_rate, time_base;
  std::optional<int64_t> start_pts, duration_ts;
  std::optional<std::string> duration;
  ProbeDisposition disposition;
  std::optional<std::vector<ProbeSideData>> side_data_list;
};
struct ProbeFormat {
  std::string filename;
  int64_t nb_streams = 0, nb_programs = 0;
  std::string format_name, format_long_name;
  std::optional<std::string> start_time, duration;
  int64_t probe_score = 0;
};
struct ProbeDocument {
  std::vector<ProbeStream> streams;
  ProbeFormat format;
};
Result<ProbeDocument> ffprobe(const Input& input);
// Runs ffprobe with these options. Fails if its exit status isn't 0. Keeps only the end of a very long output.
Result<process::ExitResult> run_ffprobe(const std::vector<std::string>& options, const Input& input);

struct Dimensions {
  int64_t width = 0, height = 0;  // at least 1, after any rotation that the file asks for
};
struct Duration {
  std::string duration_text;  // as ffprobe prints it
  uint32_t duration_millis = 0;
};
struct FrameRate {
  std::string frame_rate_text;  // "30000/1001"
  float frames_per_second = 0;
};
// Each member is absent if ffprobe has no valid value for it.
struct VideoInfo {
  std::optional<Dimensions> dimensions;
  std::optional<Duration> duration;
  std::optional<FrameRate> frame_rate;
};
VideoInfo info_from_probe(const ProbeDocument& document);
Result<VideoInfo> ffprobe_get_info(const std::filesystem::path& file);
Result<VideoInfo> ffprobe_get_info_from_bytes(std::string_view bytes);

struct FfprobeDimensions {
  uint64_t width = 0, height = 0;
  uint64_t duration_ts = 0;  // in units of the stream's time base
};
// Returns nullopt if the size or the length of the video is unknown.
Result<std::optional<FfprobeDimensions>> ffprobe_get_dimensions(const std::filesystem::path& file);

struct KeyFrame {
  double shown_at = 0, decoded_at = 0;  // in seconds from the start of the video
};
// How much there is to encode. This is measured by the frames themselves, because a header may claim any length. If
// there are several video streams, `seconds`, `pixels` and `frames_per_second` are the largest of any stream.
struct VideoExtent {
  double seconds = 0;        // until the last frame ends; only the first 300,000 are read
  double shown_seconds = 0;  // the same without the frames that an edit list hides
  double pixels = 0;
  double frames_per_second = 0;  // the rate that ffmpeg chooses by default
  uint64_t bytes = 0;            // in these frames, without padding
  std::vector<KeyFrame> key_frames;
};
// Reads all these frames, which takes a second or more of CPU time per 100,000.
Result<VideoExtent> ffprobe_get_extent(const std::filesystem::path& file);
Result<uint64_t> ffprobe_get_bytes_of_sound(const std::filesystem::path& file);
// Returns true if the last key frame before this time is a complete picture. Some videos have only one such frame, at
// the beginning, and then refresh one column of the picture per frame.
bool ffprobe_finds_picture_at(const std::filesystem::path& file, std::chrono::seconds time);

}  // namespace ffmpeg_utils
