/*
 * Checks how videos are probed, trimmed, previewed and measured, partly on hand-made ProbeDocument
 * values and partly by running real ffmpeg and ffprobe programs, which must be installed. The
 * tests of real files get their bytes from make_media, store them in a temporary folder and read
 * the result back with ffprobe or search its bytes. Some patch fields of an MP4 in place with as
 * many bytes as before, so that the offsets inside the file stay valid. The VideoFiles fixture
 * reuses names such as film.mp4 and output.mp4, so a later step replaces what an earlier one
 * wrote.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <fstream>

#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_frames_to_mp4.h"
#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_previews.h"
#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_trim_and_resample.h"
#include "lib/ffmpeg_utils/ffmpeg/run_ffmpeg.h"
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/ffmpeg_utils/ffprobe/measure_film.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/files/temporary_file.h"
#include "lib/process/process.h"
#include "tests/testing/media.h"

using namespace ffmpeg_utils;
using namespace std::chrono_literals;
using namespace std::string_literals;
using Options = std::vector<std::string>;

// Builds what ffprobe would report for one video stream. The container's duration differs from
// those the tests pass in, so 8000 milliseconds in a result means that the stream's own duration
// was refused.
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
    // The text must be the one that the number came from, in its original spelling, including a
    // plus sign.
    EXPECT_EQ(duration->duration_text, kept);
  }
}

// A film can carry any text in its metadata, and ffmpeg prints that text. The log must neither let
// it begin a line of its own, where it would look like a separate log entry, nor grow with its
// length.
TEST(Ffmpeg, LogsTheReasonOfAFailureAndLittleOfWhatTheFileSays) {
  std::string lines;
  while (lines.size() < 100'000) lines += "\n[forged]";
  auto film = TemporaryFile::create(make_media(
      {"-f", "lavfi", "-i", "color=s=16x16:d=0.1", "-movflags", "use_metadata_tags", "-metadata", "key=" + lines},
      "mp4"));
  testing::internal::CaptureStderr();
  // The output path treats the film, a regular file, as a folder. This makes ffmpeg fail for a
  // known reason after it has read the metadata.
  EXPECT_FALSE(ffmpeg_trim_and_resample({.input_path = film->path(), .output_path = film->path() / "no_folder.mp4"}));
  auto log = testing::internal::GetCapturedStderr();
  EXPECT_THAT(log, testing::HasSubstr("[forged]"));
  EXPECT_THAT(log, testing::Not(testing::HasSubstr("\n[forged]")));
  // The reason comes after about 100,000 bytes of metadata, so a log that kept just the beginning
  // of the output would lose it.
  EXPECT_THAT(log, testing::HasSubstr("Not a directory"));
  EXPECT_LT(log.size(), 10'000);
}

TEST(Ffprobe, SkipsUnreadableValues) {
  // "0/0" divides to NaN and is refused, so the stream's other rate is used. If both are "0/0",
  // there is no frame rate at all.
  EXPECT_EQ(info_from_probe(video("1", "0/0", "25/1")).frame_rate->frame_rate_text, "25/1");
  EXPECT_FLOAT_EQ(info_from_probe(video("1", "30000/1001")).frame_rate->frames_per_second, 29.97003f);
  EXPECT_FALSE(info_from_probe(video("1", "0/0")).frame_rate);

  auto document = video("1");
  document.streams[0].width = 0;
  // A missing side removes the dimensions but must leave the other values alone.
  EXPECT_FALSE(info_from_probe(document).dimensions);
  EXPECT_TRUE(info_from_probe(document).duration);

  // Now the first of two streams is an attached picture, such as the cover of a song. The second
  // one has to be chosen, which its width of 99 shows.
  document.streams.push_back(document.streams[0]);
  document.streams[0].disposition.attached_pic = 1;
  document.streams[1].width = 99;
  EXPECT_EQ(info_from_probe(document).dimensions->width, 99);
  document.streams.pop_back();
  // With nothing but an attached picture left there is no video, so not even the container's
  // duration is reported.
  EXPECT_FALSE(info_from_probe(document).duration);
}

// Sets the rotation in the header of an MP4. Phones store upright videos like that.
static std::string turn_by_90_degrees(std::string film) {
  constexpr size_t matrix = 44;  // relative to the name of its box
  // The suffix s keeps all 20 bytes. Without it the text would end at its first zero byte.
  auto numbers = "\0\0\0\0\0\1\0\0\0\0\0\0\xff\xff\0\0\0\0\0\0"s;
  return film.replace(film.find("tkhd") + matrix, numbers.size(), numbers);
}

// Only an odd multiple of 90 degrees swaps the sides: 270 % 180 is 90 and -90 % 180 is -90, whose
// magnitude is 90, but 180 gives 0 and 45 stays 45.
TEST(Ffprobe, ReadsTheSidesAsTheyAreShown) {
  for (auto [rotation, width] :
       {std::pair(0, 640), {90, 360}, {-90, 360}, {270, 360}, {180, 640}, {-180, 640}, {45, 640}}) {
    auto document = video("1");
    // The empty first entry checks that the search goes on past side data that has no rotation.
    document.streams[0].side_data_list = {{}, {.rotation = rotation}};
    EXPECT_EQ(info_from_probe(document).dimensions->width, width) << rotation;
  }
  auto film = make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:duration=1"}, "mp4");
  EXPECT_EQ(ffprobe_get_info_from_bytes(turn_by_90_degrees(film))->dimensions->width, 48);
}

TEST(Ffmpeg, TrimsAndProbesARealVideo) {
  // The process ID keeps test processes that run at the same time out of each other's folder.
  auto folder = std::filesystem::path(testing::TempDir()) / fmt::format("ffmpeg_{}", getpid());
  std::filesystem::create_directories(folder);
  // The space in the name shows that paths reach ffmpeg as one argument each.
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
  // From 500 to 1500 milliseconds is one second, or 5 frames at the new rate of 5.
  EXPECT_EQ(info->duration->duration_millis, 1000);
  EXPECT_EQ(info->frame_rate->frames_per_second, 5);
  EXPECT_EQ((*ffprobe_get_dimensions(cut))->height, 48);

  // Without this, the next probe could read the first cut if the second call wrote nothing.
  std::filesystem::remove(cut);
  ASSERT_TRUE(ffmpeg_trim_and_resample({.end = 500ms, .input_path = source, .output_path = cut}));
  EXPECT_EQ(ffprobe_get_info(cut)->duration->duration_millis, 500);

  // The two failures are told apart by their texts: here ffmpeg can't open an output in a folder
  // that doesn't exist, and below ffprobe can't recognise the bytes.
  EXPECT_THAT(
      ffmpeg_trim_and_resample({.input_path = source, .output_path = folder / "none/cut.mp4"}).error().display(),
      testing::StartsWith("ffmpeg failed: \"exit status: "));
  EXPECT_TRUE(
      ffprobe_get_info_from_bytes("no video").error().display().starts_with("ffprobe exited with status code 1: "));
  std::filesystem::remove_all(folder);
}

// Gives each test a temporary folder of its own and short ways to write a film into it, trim it
// and try the previews.
class VideoFiles : public testing::Test {
 protected:
  ScopedTempDir folder = ScopedTempDirCreator::auto_setup().new_tempdir("videos").value();

  std::filesystem::path at(std::string_view name) const { return folder.path() / name; }
  std::filesystem::path put(std::string_view name, std::string_view bytes) const {
    // The stream is a temporary that is closed at the end of this statement, so the file is
    // complete before its path is returned. An older file of the same name is emptied first.
    std::ofstream(at(name)) << bytes;
    return at(name);
  }
  // Returns the names of those of the three previews that can be made.
  std::string previews_of(const std::filesystem::path& video) const {
    // Each name is followed by a space, so full success reads "jpg gif webp " and total failure
    // "". A question mark after a name means that the call reported success but left an empty file
    // or none.
    std::string made;
    for (auto [name, make] :
         {std::pair("jpg", &ffmpeg_video_first_frame_to_jpg_thumbnail), std::pair("gif", &ffmpeg_video_gif_preview),
          std::pair("webp", &ffmpeg_video_webp_preview)}) {
      auto preview = at(fmt::format("preview.{}", name));
      Work work;
      if (make(video, preview, work))
        made += fmt::format("{}{} ", name, filesys::file_size(preview).value_or(0) ? "" : "?");
      // Removes the result so that a later call in the same test can't mistake it for its own.
      std::filesystem::remove(preview);
    }
    return made;
  }
  // Takes the arguments by value to fill in the output path, which callers leave out. The old
  // output goes first, so after a failure no earlier film is found under that name.
  Result<void, FfmpegError> encode(FfmpegTrimAndResampleArgs arguments) const {
    arguments.output_path = at("output.mp4");
    std::filesystem::remove(arguments.output_path);
    return ffmpeg_trim_and_resample(arguments);
  }
};

static std::string make_film(std::string_view ending) {
  return make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=25:duration=0.2"}, ending);
}

// Every film is stored as film.mp4 whatever its container is, so the format has to be recognised
// by the content and not by the ending.
TEST_F(VideoFiles, AreReadOnlyFromRealContainers) {
  for (auto ending : {"mp4", "mov", "webm", "mkv", "ogv", "gif", "avi", "flv", "wmv", "ts"}) {
    auto film = put("film.mp4", make_film(ending));
    auto info = ffprobe_get_info(film);
    ASSERT_TRUE(info) << ending << info.error().display();
    EXPECT_EQ(info->dimensions->width, 64) << ending;
  }

  // The lists below name this file, which is a valid film. If one of them were followed, probing
  // would succeed, so a failure shows that the list itself was refused.
  auto secret = put("secret.mp4", make_film("mp4")).string();
  const std::string lists[] = {
      "ffconcat version 1.0\nfile secret.mp4\n",
      "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n" + secret + "\n#EXT-X-ENDLIST\n",
      R"(<MPD xmlns="urn:mpeg:dash:schema:mpd:2011" profiles="urn:mpeg:dash:profile:isoff-on-demand:2011" )"
      R"(type="static" mediaPresentationDuration="PT1S"><Period><AdaptationSet mimeType="video/mp4">)"
      R"(<Representation id="1" bandwidth="1"><BaseURL>file://)" +
          secret + "</BaseURL></Representation></AdaptationSet></Period></MPD>"};
  for (const auto& list : lists) {
    auto upload = put("upload.mp4", list);
    EXPECT_FALSE(ffprobe_get_info(upload)) << list;
    EXPECT_FALSE(encode({.input_path = upload})) << list;
    EXPECT_EQ(previews_of(upload), "") << list;
  }
}

// The first film has 8192 x 4320 = 35,389,440 pixels in a frame and passes, the second has
// 65,536,000 and doesn't.
TEST_F(VideoFiles, HaveFramesOf8KAtMost) {
  auto film_of = [&](const char* size) {
    return put("film.mov", make_media({"-f", "lavfi", "-i", fmt::format("color=size={},format=gray", size), "-frames:v",
                                       "1", "-c:v", "png"},
                                      "mov"));
  };
  auto film = film_of("8192x4320");
  EXPECT_EQ(ffprobe_get_info(film)->dimensions->width, 8192);
  Work work;
  EXPECT_TRUE(ffmpeg_video_gif_preview(film, at("a.gif"), work));

  film = film_of("8192x8000");
  // Probing still succeeds for a frame that is too large, but without dimensions. Callers have to
  // expect that value to be absent.
  EXPECT_FALSE(ffprobe_get_info(film).value().dimensions);
  EXPECT_EQ(previews_of(film), "");
  EXPECT_FALSE(encode({.input_path = film}));

  // These are 16,785,408 pixels, fewer than in the film accepted above, yet joining images into a
  // film refuses them.
  put("1.png", make_media({"-f", "lavfi", "-i", "color=size=4096x4098,format=gray", "-frames:v", "1"}, "png"));
  EXPECT_FALSE(ffmpeg_frames_to_mp4(folder.path(), ".png", 12, at("shot.mp4")));
}

TEST_F(VideoFiles, AreEncodedInLittleMemory) {
  for (auto size : {"1920x1080", "3840x2160"}) {
    auto film = put("film.mp4", make_media({"-threads", "1", "-f", "lavfi", "-i", fmt::format("color=size={}", size),
                                            "-frames:v", "50", "-c:v", "mpeg4", "-threads", "1"},
                                           "mp4"));
    // Runs in the child process that EXPECT_EXIT starts. The exit code is all that the test gets
    // back, so it has to carry both conditions: the film was made and no ffmpeg process grew too
    // large.
    auto encode_and_weigh = [&] {
      bool is_made = encode({.start = 0ms, .input_path = film}).has_value();
      rusage largest_child{};
      getrusage(RUSAGE_CHILDREN, &largest_child);
      // Linux counts ru_maxrss in kilobytes, so the limit is about 600 MB for both sizes of film.
      _exit(is_made && largest_child.ru_maxrss < 600'000 ? 0 : 1);
    };
    // Measures this in a new process, because the number covers all child processes that have ended so far.
    EXPECT_EXIT(encode_and_weigh(), testing::ExitedWithCode(0), "") << size;
  }
}

// A constant frame rate fills gaps by repeating frames, so a tiny file with long gaps can ask for
// hours of encoding. These films have three frames each and differ in the gaps between them.
TEST_F(VideoFiles, AreRejectedIfAFrameWouldRepeatForHours) {
  // Times are in hundredths of a second because the source has 100 frames per second. "N*3000"
  // puts the frames at 0, 30 and 60 seconds. The passthrough mode keeps ffmpeg from filling the
  // gaps already while it makes the film.
  auto three_frames = [&](std::string size, std::string times, std::string codec = "h264") {
    return put("film.mp4", make_media({"-f", "lavfi", "-i", "testsrc=rate=100:size=" + size, "-frames:v", "3", "-vf",
                                       "setpts=" + times, "-fps_mode", "passthrough", "-bf", "0", "-c:v", codec},
                                      "mov"));
  };
  auto slides = three_frames("64x48", "N*3000");
  ASSERT_TRUE(encode({.input_path = slides, .frame_rate = 24}));
  EXPECT_GE(ffprobe_get_info(at("output.mp4")).value().duration.value().duration_millis, 60'000);

  auto expect_rejection = [&](const FfmpegTrimAndResampleArgs& arguments) {
    auto made = encode(arguments);
    ASSERT_FALSE(made);
    EXPECT_THAT(made.error().display(),
                testing::ContainsRegex("^the video is too costly to process: its [0-9]+ bytes"));
  };
  // The third frame has N = 2 and gets the time 2 + 720,000 hundredths, which is two hours. The
  // first two are 0.01 seconds apart.
  auto two_hours_of_large_frames = three_frames("1920x1080", "N+floor(N/2)*720000", "rawvideo");
  expect_rejection({.input_path = two_hours_of_large_frames, .frame_rate = 24});

  // Here the third frame comes after 3,600,000 hundredths of a second, or ten hours.
  auto hours = three_frames("1920x1080", "N+floor(N/2)*3600000");
  expect_rejection({.input_path = hours, .frame_rate = 24});
  // Leaving out the frame rate must not avoid the check.
  expect_rejection({.start = 0ms, .input_path = hours});
  // The box announces 0x10000000 bytes, which is 256 << 20 and includes these 8. The next line
  // adds the remaining bytes. A larger file may be allowed more work, but padding that holds no
  // frames must not count for that.
  std::ofstream(hours, std::ios::app) << "\x10\0\0\0free"s;  // a box that readers skip
  std::filesystem::resize_file(hours, std::filesystem::file_size(hours) + (256 << 20) - 8);
  expect_rejection({.input_path = hours, .frame_rate = 24});
  // The same film is accepted when the cut ends before the long gap, so the cost is that of the
  // requested part and not of the whole file.
  EXPECT_TRUE(encode({.end = 2s, .input_path = hours, .frame_rate = 24}));

  // One frame a minute makes 60 frames in an hour, but 86,400 at 24 frames per second. The sound
  // adds 2000 bytes a second, about 7 MB, as in a song with a still picture.
  auto hour_of_music = put("film.mp4", make_media({"-f", "lavfi", "-i", "color=size=1920x1080:rate=1/60", "-f", "lavfi",
                                                   "-i", "anoisesrc=sample_rate=2000", "-t", "3600", "-c:a", "pcm_u8"},
                                                  "mov"));
  // The output folder doesn't exist, so ffmpeg fails at once. Its own error instead of the one
  // about the cost proves that the film passed the check, without encoding an hour of it.
  auto begun = ffmpeg_trim_and_resample(
      {.input_path = hour_of_music, .output_path = at("no folder/output.mp4"), .frame_rate = 24});
  EXPECT_THAT(begun.error().display(), testing::StartsWith("ffmpeg failed: \"exit status: "));

  // The frames are ten hours apart, yet previews must not be refused for that.
  EXPECT_EQ(previews_of(put("film.mp4", make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=1/36000", "-frames:v",
                                                    "3", "-video_track_timescale", "1000"},
                                                   "mp4"))),
            "jpg gif webp ");
}

// Starting to decode near the cut is quicker than from the beginning, but streams like these make
// it easy to lose or damage frames there. Each cut is compared with one for which ffmpeg decodes
// everything before it.
TEST_F(VideoFiles, AreTrimmedAsIfTheyWereReadFromTheBeginning) {
  const struct {
    const char *what, *size, *rate;
    Options options;
    std::optional<uint8_t> new_rate = {};
  } films[] = {
      {"open groups", "64x48", "25", {"-x264-params", "keyint=25:open-gop=1:bframes=3:b-adapt=0"}, 12},
      {"refreshed column by column", "1600x32", "25", {"-x264-params", "keyint=50:intra-refresh=1"}},
      {"slow", "64x48", "1", {"-x264-params", "keyint=4:bframes=2:b-adapt=0:open-gop=1"}},
      {"of changing rates", "64x48", "25", {"-g", "20", "-vf", "select=mod(floor(n/9)\\,2)", "-fps_mode", "vfr"}},
  };
  auto ffmpeg = [](Options options) {
    options.insert(options.begin(), {"ffmpeg", "-y", "-v", "error"});
    auto ended = process::run({.arguments = std::move(options)});
    EXPECT_TRUE(ended && ended->is_success()) << ended->error_output;
    return ended->output;
  };
  auto checksums = [&](const std::filesystem::path& film) {
    // Prints a line with the time and checksum of each decoded frame, picture and sound. The
    // passthrough mode keeps ffmpeg from repeating or dropping frames, which would hide
    // differences in time.
    return ffmpeg({"-i", film, "-fps_mode", "passthrough", "-f", "framemd5", "-"});
  };
  auto whole = at("whole.mov"), source = at("source.mov"), expected = at("expected.mp4");
  for (const auto& film : films) {
    // The sound begins later than the picture. Its codec decodes the same samples wherever decoding starts.
    Options options{"-f",         "lavfi",
                    "-i",         fmt::format("testsrc2=size={}:rate={}", film.size, film.rate),
                    "-itsoffset", "0.7",
                    "-f",         "lavfi",
                    "-i",         "aevalsrc=sin(t*t*99):s=48000",
                    "-t",         "14",
                    "-c:a",       "pcm_s16le",
                    "-pix_fmt",   "yuv420p"};
    options.insert(options.end(), film.options.begin(), film.options.end());
    options.push_back(whole);
    ffmpeg(options);
    ffmpeg({"-ss", "0.3", "-i", whole, "-c", "copy", source});  // an edit list hides its first frames

    // With -ss after the input, ffmpeg decodes from the beginning and drops what comes before 9.3
    // seconds. Both sides encode with loss, so the checksums match only if the encoder settings
    // agree too.
    Options cut{"-i", source, "-ss", "9.3", "-to", "11.1"};
    if (film.new_rate) cut.insert(cut.end(), {"-r", std::to_string(*film.new_rate)});
    cut.push_back(expected);
    ffmpeg(cut);
    ASSERT_TRUE(encode({.start = 9300ms, .end = 11100ms, .input_path = source, .frame_rate = film.new_rate}));
    EXPECT_EQ(checksums(at("output.mp4")), checksums(expected)) << film.what;
  }
}

// A new rate must not shorten a film. The last frame counts in full, so a length is rounded up to
// whole frames: 3.5 seconds at 5 frames per second are 17.5 frames, which become 18, or 3600
// milliseconds.
TEST_F(VideoFiles, KeepTheirLengthWhenFramesAreRemoved) {
  auto whole = make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=25:duration=5", "-g", "25"}, "mp4");
  auto trimmed = whole;  // by an edit list, to 2.5 seconds
  // The length in the edit list starts 12 bytes after the start of the box's name, with the high
  // byte first: 2500 is 9 * 256 + 196.
  trimmed.replace(trimmed.find("elst") + 12, 4, {0, 0, char(2500 >> 8), char(2500 & 0xff)});
  const struct {
    const std::string& film;
    std::optional<std::chrono::milliseconds> start, end;
    uint8_t rate;
    int millis;
  } cuts[] = {
      {whole, {}, {}, 24, 5000},   {whole, 2s, 6s, 24, 3000},      {whole, 4960ms, {}, 10, 100},
      {trimmed, {}, {}, 24, 2500}, {trimmed, 2480ms, {}, 10, 100}, {whole, 1500ms, {}, 5, 3600},
  };
  for (const auto& [film, start, end, rate, millis] : cuts) {
    SCOPED_TRACE(fmt::format("{} of {}", millis, film == whole ? "whole" : "trimmed"));
    ASSERT_TRUE(encode({.start = start, .end = end, .input_path = put("film.mp4", film), .frame_rate = rate}));
    EXPECT_EQ(measure_film(at("output.mp4"))->millis, millis);
    EXPECT_NEAR(ffprobe_get_extent(at("output.mp4"))->seconds, millis / 1000., 0.01) << "it begins late";
  }
}

// At 1.010 seconds the frame on screen is number 30, which began at 1.000 and is black. Number 31
// begins at 1.033 and is the first white one. A change of rate could fill the start with the
// earlier frame.
TEST_F(VideoFiles, DontBeginWithAFrameFromBeforeTheStart) {
  auto turns_white =
      "color=size=64x48:rate=30:duration=2,geq=if(lt(N\\,31)\\,16\\,235):128:128";  // after 1.033 seconds
  auto film = put("film.mp4", make_media({"-f", "lavfi", "-i", turns_white}, "mp4"));
  ASSERT_TRUE(encode({.start = 1010ms, .input_path = film, .frame_rate = 24}));
  auto first = process::run({.arguments = {"ffmpeg", "-v", "error", "-i", at("output.mp4"), "-frames:v", "1",
                                           "-pix_fmt", "gray", "-f", "rawvideo", "-"}});
  // One byte is one grey pixel. Black is near 16 and white near 235 or above, so 200 lies clearly
  // between them.
  EXPECT_GT(static_cast<uint8_t>(first->output.at(0)), 200);
}

// The result has to be 8-bit 4:2:0 video, which needs even sides: 65x49 becomes 64x48, and a
// single pixel grows to 2x2.
TEST_F(VideoFiles, CanBePlayedEverywhereAfterTrimming) {
  const struct {
    const char *size, *codec, *pixels;
    std::string_view trimmed;
  } films[] = {
      {"64:48", "libx265", "yuv420p10le", "48,64,yuv420p\n"},
      {"64:48", "libx264", "yuvj420p", "48,64,yuvj420p\n"},  // has the full range of colours
      {"65:49", "libx264", "yuv444p", "48,64,yuv420p\n"},
      {"65:48", "prores_ks", "yuva444p10le", "48,64,yuv420p\n"},
      {"1:1", "png", "rgb24", "2,2,yuv420p\n"},
  };
  for (const auto& [size, codec, pixels, trimmed] : films) {
    auto film =
        make_media({"-f", "lavfi", "-i", fmt::format("testsrc=size=70x50:duration=0.2,format=gbrp,crop={}", size),
                    "-c:v", codec, "-pix_fmt", pixels},
                   "mov");
    // The rotation makes 64x48 upright. The probe below prints the stored sides, so "48,64" means
    // that the pixels themselves were turned and not just marked as turned.
    ASSERT_TRUE(encode({.start = 0ms, .input_path = put("film.mov", turn_by_90_degrees(film))})) << codec;
    auto probed = run_ffprobe({"-v", "error", "-show_entries", "stream=width,height,pix_fmt", "-of", "csv=p=0"},
                              {at("output.mp4"), video_containers});
    EXPECT_EQ(probed->output, trimmed) << codec;
  }
}

// A place can hide in the location tag, in the name of a track or in the title of a chapter, and
// this film has all three.
TEST_F(VideoFiles, DontTellTheirPlaceAfterTrimming) {
  auto chapters = put("chapters.txt", ";FFMETADATA1\n[CHAPTER]\nSTART=0\nEND=1\ntitle=Rome\n");
  auto film = put("film.mp4", make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:duration=1", "-i", chapters,
                                          "-metadata", "location=+41.9+012.5/", "-metadata:s:v", "handler_name=Rome"},
                                         "mp4"));
  ASSERT_TRUE(encode({.start = 0ms, .input_path = film}));
  auto trimmed = *filesys::file_read_bytes(at("output.mp4"));
  for (auto told : {"Rome", "loci", "chap"}) {
    // Makes sure that the source has the mark, or its absence from the result would prove nothing.
    EXPECT_TRUE(filesys::file_read_bytes(film)->contains(told)) << told;
    EXPECT_FALSE(trimmed.contains(told)) << told;
  }
}

// A picture remains if a frame begins within the cut. Frames begin every 40 milliseconds, the last
// at 2960, so neither 2990 to 3000 nor 1005 to 1010 has one. With sound that lasts 4 seconds, a
// cut from 2990 is still worth making.
TEST_F(VideoFiles, AreOnlyTrimmedIfPicturesOrSoundRemain) {
  const Options pictures = {"-f", "lavfi", "-i", "testsrc=size=64x48:rate=25:duration=3"},
                sound = {"-f", "lavfi", "-i", "sine=duration=4"};
  auto both = pictures;
  both.insert(both.end(), sound.begin(), sound.end());
  const struct {
    const Options& film;
    std::chrono::milliseconds start, end;
    bool remains;
  } cuts[] = {
      {pictures, 2990ms, 3000ms, false},
      {pictures, 10s, 11s, false},
      {pictures, 1005ms, 1010ms, false},
      {pictures, 2960ms, 3000ms, true},
      {both, 2990ms, 4000ms, true},
      {both, 10s, 11s, false},
      {sound, 1s, 2s, true},
      {sound, 10s, 11s, false},
  };
  for (const auto& [film, start, end, remains] : cuts) {
    auto made = encode({.start = start, .end = end, .input_path = put("film.mp4", make_media(film, "mp4"))});
    EXPECT_EQ(made.has_value(), remains) << start.count();
    // The flag tells a cut without content from other failures, such as the damaged film in a
    // later test.
    EXPECT_TRUE(made || made.error().is_output_empty) << start.count();
  }
}

// With a key frame every second, a cut at 1200 milliseconds hides less than a second and is
// believed. With one every 250 frames it hides 2.8 seconds, and the whole 4000 count.
TEST_F(VideoFiles, AreMeasuredByTheirFrames) {
  // Phones trim a video with an edit list, which hides the frames from the new end to the next key frame.
  struct {
    const char *rate, *seconds, *frames_between_key_frames;
    int millis;           // of the whole video
    uint16_t trimmed_to;  // by the edit list
    int trimmed_millis;
  } films[] = {
      {"25", "4", "25", 4000, 1200, 1200},
      {"25", "4", "250", 4000, 1200, 4000},  // the hidden rest is long, and some players may show it
      {"25", "4.04", "250", 4040, 4020, 4020},
      {"30000/1001", "7", "30", 7000, 5500, 5500},  // their last frames end a bit later
      {"24000/1001", "5", "24", 5000, 4000, 4000},
      {"2", "8", "250", 8000, 7800, 8000},  // a long last frame counts in full
  };
  for (const auto& [rate, seconds, frames_between_key_frames, millis, trimmed_to, trimmed_millis] : films) {
    // The sound runs on past the pictures, for instance 4.3 seconds beside 4, and must not add to
    // the length.
    auto film = make_media({"-f", "lavfi", "-i", fmt::format("testsrc=size=64x48:rate={}:duration={}", rate, seconds),
                            "-f", "lavfi", "-i", fmt::format("sine=duration={}.3", seconds[0]), "-g",
                            frames_between_key_frames, "-keyint_min", frames_between_key_frames},
                           "mp4");
    EXPECT_EQ(measure_film(put("whole.mp4", film))->millis, millis) << rate;
    film.replace(film.find("elst") + 12, 4, {0, 0, char(trimmed_to >> 8), char(trimmed_to)});
    EXPECT_EQ(measure_film(put("trimmed.mp4", film))->millis, trimmed_millis) << rate;
  }

  auto in_fragments = make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=25:duration=4", "-movflags",
                                  "frag_keyframe+empty_moov+delay_moov"},
                                 "mp4");
  // This is the field after the length, the time in the track at which playing starts. 38,400
  // units for 3 seconds mean 12,800 units a second, and 38,400 is 150 * 256, so the low byte is 0.
  in_fragments.replace(in_fragments.find("elst") + 16, 4,
                       {0, 0, char(38'400 >> 8), 0});  // the edit list skips the first 3 seconds
  EXPECT_EQ(measure_film(put("film.mp4", in_fragments))->millis, 4000) << "players show all of it";
}

// Overwrites the frames between the first and the last tenth of the data. A cut at 59 seconds can
// succeed only if decoding starts in the intact last tenth, about 6 seconds long, where there is a
// key frame every second.
TEST_F(VideoFiles, AreNotDecodedFromTheBeginningToKeepTheirEnd) {
  auto bytes = make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=25:duration=60", "-g", "25"}, "mp4");
  // Counts on the index, moov, coming after the frames in mdat, as ffmpeg writes it by default.
  // The index stays intact, so the file still opens.
  size_t frames = bytes.find("mdat"), size = bytes.find("moov") - frames;
  bytes.replace(frames + size / 10, size * 8 / 10, size * 8 / 10, 'x');
  auto film = put("film.mp4", bytes);
  auto whole = encode({.input_path = film});
  ASSERT_FALSE(whole) << "ffmpeg should fail if it decodes mostly damaged frames";
  EXPECT_FALSE(whole.error().is_output_empty);
  EXPECT_TRUE(encode({.start = 59s, .input_path = film}));
}

// The bounds must exceed what these films really take, or ordinary uploads would fail halfway.
TEST(Ffmpeg, AllowsWhatAnOrdinaryVideoNeeds) {
  constexpr double full_hd = 1920 * 1080, uhd = 4 * full_hd;
  struct {
    Workload film;
    double seconds, output;  // the CPU time and the bytes that encoding it takes
  } films[] = {{{.frames = 570 * 25, .pixels = full_hd, .input_size = 70'000}, 180, 5e6},      // slides
               {{.frames = 3600 * 25, .pixels = full_hd, .input_size = 60 << 20}, 1100, 9e7},  // a song's still picture
               {{.frames = 250, .pixels = uhd, .input_size = 2'500'000}, 250, 2e8},            // with film grain
               {{.frames = 75, .pixels = uhd, .input_size = 285 << 20}, 110, 1e8}};            // from a camera
  for (const auto& [film, seconds, output] : films) {
    auto bounds = bounds_of(film);
    ASSERT_TRUE(bounds) << film.frames;
    EXPECT_GT(bounds->cpu_time, std::chrono::duration<double>(seconds)) << film.frames;
    EXPECT_GT(bounds->file_size, output) << film.frames;
  }
  // A tiny input must not get a large allowance of output, even at this frame size.
  EXPECT_LT(bounds_of({.frames = 500, .pixels = uhd, .input_size = 4500}).value().file_size, 64 << 20);
  // The first count is that of the song above, which passes with 60 MiB of input but not with
  // 70,000 bytes. NaN makes every ordinary comparison false, so a plain test for too many frames
  // would let it through.
  for (double frames : {3600 * 25.0, 1e300, double(INFINITY), double(NAN)})
    EXPECT_FALSE(bounds_of({.frames = frames, .pixels = full_hd, .input_size = 70'000})) << frames;
}

// The sound goes on for 3 seconds after the last picture, so a preview that samples the film's
// whole length meets times without a frame.
TEST_F(VideoFiles, HavePreviewsIfTheyHaveAFrame) {
  auto film = put("film.mp4", make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=5:duration=2", "-f", "lavfi",
                                          "-i", "sine=duration=5"},
                                         "mp4"));
  EXPECT_EQ(previews_of(film), "jpg gif webp ") << "the last second has no frame";
  Work work;
  ASSERT_TRUE(ffmpeg_video_first_frame_to_jpg_thumbnail(film, at("preview.jpg"), work));
  // ffmpeg writes this mark if a JPEG has the smaller range of colours. Browsers ignore it and would show pale colours.
  EXPECT_FALSE(filesys::file_read_bytes(at("preview.jpg")).value().contains("CS=ITU601"));
  EXPECT_EQ(
      previews_of(put("film.mp4", make_media({"-f", "lavfi", "-i", "testsrc=size=64x48", "-frames:v", "1"}, "mp4"))),
      "jpg gif webp ");

  // The filter drops each video packet on its way into the file. The film then announces a video
  // stream that has no frame, and no preview may be reported as made.
  auto without_frames = make_media({"-f", "lavfi", "-i", "testsrc=size=64x48", "-f", "lavfi", "-i", "sine", "-t", "2",
                                    "-c:v", "rawvideo", "-pix_fmt", "yuv420p", "-bsf:v", "noise=drop=1"},
                                   "avi");
  EXPECT_EQ(previews_of(put("film.mp4", without_frames)), "");
}

TEST(Ffmpeg, WritesTimesAsClockTexts) {
  EXPECT_EQ(format_clock_text(0s), "00:00:00");
  EXPECT_EQ(format_clock_text(1500ms), "00:00:01.500");
  // 3,725,042 milliseconds are 3600 seconds, 2 minutes and 5.042 seconds. The fraction has three
  // digits, with leading zeros, and is left out when it is zero.
  EXPECT_EQ(format_clock_text(3725042ms), "01:02:05.042");
}
