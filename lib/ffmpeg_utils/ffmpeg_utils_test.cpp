#include <gtest/gtest.h>

#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_trim_and_resample.h"
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/temporary_file.h"
#include "lib/process/process.h"

using namespace ffmpeg_utils;
using namespace std::chrono_literals;

static ProbeDocument video(std::optional<std::string> duration, std::string average_rate = "25/1",
                           std::string real_rate = "0/0") {
  ProbeStream stream{.codec_type = "video",
                     .width = 640,
                     .height = 360,
                     .r_frame_rate = real_rate,
                     .avg_frame_rate = average_rate,
                     .duration = duration};
  return {.streams = {stream}, .format = {.duration = "8.000000"}};
}

TEST(Ffprobe, ReadsDurationsAsMilliseconds) {
  for (auto [text, millis, kept] :
       std::vector<std::tuple<const char*, uint32_t, const char*>>{{"12.345678", 12346, "12.345678"},
                                                                   {"5", 5000, "5"},
                                                                   {"0.5", 500, "0.5"},
                                                                   {"+1.0", 1000, "+1.0"},
                                                                   {".5", 8000, "8.000000"},
                                                                   {"N/A", 8000, "8.000000"},
                                                                   {"-1.0", 8000, "8.000000"},
                                                                   {"4294967295.9", UINT32_MAX, "4294967295.9"},
                                                                   {"4294967296", 8000, "8.000000"}}) {
    auto duration = info_from_probe(video(text)).duration;
    ASSERT_TRUE(duration) << text;
    EXPECT_EQ(duration->duration_millis, millis) << text;
    EXPECT_EQ(duration->duration_text, kept);
  }
}

TEST(Ffprobe, TakesWhatIsReadable) {
  EXPECT_EQ(info_from_probe(video("1", "0/0", "25/1")).frame_rate->frame_rate_text, "25/1");
  EXPECT_FLOAT_EQ(info_from_probe(video("1", "30000/1001")).frame_rate->frames_per_second, 29.97003f);
  EXPECT_FALSE(info_from_probe(video("1", "0/0")).frame_rate);

  auto document = video("1");
  document.streams[0].width = 0;
  EXPECT_FALSE(info_from_probe(document).dimensions);
  EXPECT_TRUE(info_from_probe(document).duration);

  document.streams.push_back(document.streams[0]);
  document.streams[0].disposition.attached_pic = 1;
  document.streams[1].width = 99;
  EXPECT_EQ(info_from_probe(document).dimensions->width, 99);
  document.streams.pop_back();
  EXPECT_FALSE(info_from_probe(document).duration);
}

TEST(Ffmpeg, TrimsAndProbesARealVideo) {
  auto folder = std::filesystem::path(testing::TempDir()) / fmt::format("ffmpeg_{}", getpid());
  std::filesystem::create_directories(folder);
  auto source = folder / "a b.mp4", cut = folder / "cut.mp4";
  auto made = process::run(
      {.arguments = {"ffmpeg", "-y", "-f", "lavfi", "-i", "testsrc=size=64x48:rate=10:duration=2", source}});
  ASSERT_TRUE(made && made->is_success()) << made->error_output;

  ASSERT_TRUE(ffmpeg_trim_and_resample(
      {.start = 500ms, .end = 1500ms, .input_path = source, .output_path = cut, .frame_rate = 5}));
  auto info = ffprobe_get_info_from_bytes(*filesys::file_read_bytes(cut));
  ASSERT_TRUE(info) << info.error().display();
  EXPECT_EQ(info->dimensions->width, 64);
  EXPECT_EQ(info->dimensions->height, 48);
  EXPECT_EQ(info->duration->duration_millis, 1000);
  EXPECT_EQ(info->frame_rate->frames_per_second, 5);
  EXPECT_EQ((*ffprobe_get_dimensions(cut))->height, 48);

  std::filesystem::remove(cut);
  ASSERT_TRUE(ffmpeg_trim_and_resample({.end = 500ms, .input_path = source, .output_path = cut}));
  EXPECT_EQ(ffprobe_get_info(cut)->duration->duration_millis, 500);

  EXPECT_EQ(ffmpeg_trim_and_resample({.input_path = folder / "none", .output_path = cut}).error().display(),
            "ffmpeg failed: \"exit status: 1\"");
  EXPECT_TRUE(
      ffprobe_get_info_from_bytes("no video").error().display().starts_with("ffprobe exited with status code 1: "));
  std::filesystem::remove_all(folder);
}

TEST(Ffmpeg, WritesTimesAsClockTexts) {
  EXPECT_EQ(format_clock_text(0s), "00:00:00");
  EXPECT_EQ(format_clock_text(1500ms), "00:00:01.500");
  EXPECT_EQ(format_clock_text(3725042ms), "01:02:05.042");
}
