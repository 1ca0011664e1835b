/*
 * Checks the argument parser and the single-file report directly, and the folder table and exit
 * codes by running the real program. The samples are short byte strings that hold only the marks
 * the parser looks for, not playable videos. They are shared between the tests, so changing one
 * changes several expected texts.
 */
#include <gmock/gmock.h>

#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/video_info/video_meta_scan/arguments.h"
#include "lib/video_info/video_meta_scan/report.h"
#include "tests/testing/running_program.h"
#include "tests/testing/test_database.h"

using testing::AllOf, testing::EndsWith, testing::HasSubstr, testing::StartsWith;

// Imitates an encoder tag in an MP4 file: its name, "data", eight bytes and then the text. The
// zero bytes need a std::string with a length, because a plain literal would end at the first one.
static std::string written_by(std::string_view encoder) {
  return fmt::format("\xa9toodata{}{}", std::string(8, '\0'), encoder);
}
// 0x78 begins a CBOR text, and its length follows.
static const std::string seedance =
    "Volcengine_Ark_CN model_name\x78\x21"
    "doubao-seedance-1-0-pro-fast-lite 2024-05-01T10:20:30Z \x07NTRCN-1\xa0\x03\x02\x01\x02\x02\x0a"
    "0123456789";
// The first has a watermark and a version but no producer data, so most of its fields are empty.
// The second names a platform but has no model_name, which makes it malformed rather than
// unrecognized.
static const std::string kling = "KLingMuse kling-v2.1 kling-ai", broken = "BytePlus_ModelArk";

TEST(VideoMetaScan, ReadsItsArguments) {
  // The second text is the path if parsing succeeds and the error otherwise, so one table covers
  // both.
  std::pair<std::vector<std::string_view>, std::string_view> cases[] = {
      {{"a", "--filename", "-b"}, "-b"},
      {{"--truncate-names", "-f", "a", "--filename="}, ""},
      {{"--filename=b", "a"}, R"(error: unexpected extra argument "a")"},
      {{"a", "--"}, R"(error: unknown flag "--")"},
      {{"-f"}, "error: --filename requires a value"},
      {{"--truncate"}, "error: no path provided"},
  };
  for (const auto& [given, expected] : cases) {
    auto arguments = parse_arguments(given);
    EXPECT_EQ(arguments ? arguments->path : arguments.error().message(), expected);
  }
}

// Compares the whole text, which fixes the order of the fields, the padding and the labels. The
// watermark uuid is the hex form of the 16 bytes after "KLing" in the sample, "Muse kling-v2.1 ".
TEST(VideoMetaScan, ReportsEveryFindingUnderItsLabel) {
  EXPECT_EQ(single_file_report("a b.mp4", kling), R"(Kling (Kuaishou) video provenance
                      file : a b.mp4
  ------------------------------------------------------------
             model version : 2.1
              ai-generated : no
                aigc label : (none)
          content producer : (none)
                produce id : (none)
        content propagator : (none)
              propagate id : (none)
           reserved code 1 : (none)
           reserved code 2 : (none)
          stream watermark : yes
            watermark uuid : 4d757365206b6c696e672d76322e3120
)");
}

TEST(VideoMetaScan, ReportsTheSpecialFieldsOfEachService) {
  // Fails the test if the report is an error, so the checks below see only texts.
  auto report = [](const std::string& bytes) { return must(single_file_report("a", bytes)); };
  EXPECT_THAT(report(seedance), AllOf(HasSubstr(" platform : volcengine\n"), HasSubstr(" fast variant : yes\n"),
                                      HasSubstr(" generated at (parsed) : 2024-05-01T10:20:30+00:00\n")));
  // Month 13 keeps the shape of a time but can't be parsed, so the field is shown as unparseable
  // and the report still succeeds.
  EXPECT_THAT(report(std::string(seedance).replace(seedance.find("-05-"), 4, "-13-")),
              HasSubstr(" generated at (parsed) : (unparseable)\n"));
  EXPECT_THAT(report(written_by("Google")), AllOf(HasSubstr(" c2pa manifest : no (encoder tag only)\n"),
                                                  EndsWith(" model name : (not embedded in metadata)\n")));
  EXPECT_THAT(report("jumbf OpenAI"), StartsWith("OpenAI Sora video provenance\n"));
  // The negative number shows that the sign survives both parsing and printing.
  EXPECT_THAT(report(R"("product":"dreamina","aigc_label_type":-2)"), HasSubstr(" aigc label type : -2\n"));
  EXPECT_THAT(report(""), EndsWith("Dreamina, or Kling)\n"));
  // The check for ffmpeg is case-sensitive: "lavf1" is just an encoder, while "Lavf59" below
  // counts as re-encoded.
  EXPECT_THAT(report(written_by("lavf1")), EndsWith("or Kling) — encoder: lavf1\n"));
  EXPECT_THAT(report(written_by("Lavf59")), EndsWith("through ffmpeg (encoder: Lavf59), which strips provenance\n"));
}

// The same broken file is a row in the table of its folder but ends the program with an error when
// it is given alone.
TEST(VideoMetaScan, ShowsAFolderAsATableAndFailsOnlyForASingleFile) {
  auto folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("videos"));
  std::string root = folder.path();
  auto scan = [](const std::vector<std::string>& arguments) { return run_program("video_meta_scan", {}, arguments); };
  auto add = [&](auto name, std::string_view bytes) { must(filesys::file_write_bytes(folder.path() / name, bytes)); };
  // None of these three counts as a video: the first has no extension, the second has another one,
  // and the third is a folder. They stay in place, so the table below must leave them out too.
  add(".mp4", kling);
  add("a.mp4.part", kling);
  std::filesystem::create_directory(root + "/folder.mp4");
  EXPECT_EQ(scan({root}).output, "no .mp4 files found in " + root + "\n");

  // Added out of order to show the sorting by bytes: C, a, b, d and then é. The extension "MP4" is
  // accepted in capitals.
  add("b.MP4", kling);
  add("a.mp4", seedance);
  add("C.mp4", broken);
  add("d.mp4", written_by("Google"));
  // The name has 31 characters but 32 bytes, since é takes two. It is one over the limit, so 29
  // characters and "…" remain.
  add("é-name-of-thirty-one-charac.mp4", written_by("Lavf59"));
  // The run succeeds despite the broken file. The certificate's serial is ten bytes, shown as 20
  // hex digits and cut to 13 with "…".
  auto table = scan({root, "--truncate"});
  EXPECT_TRUE(table.is_success());
  // clang-format off
  EXPECT_EQ(table.output,
"FILE                            KIND      MODEL                           DETAIL              GENERATED             SIGNER\n"
"------------------------------  --------  ------------------------------  ------------------  --------------------  -----------------\n"
"C.mp4                           error     malformed manifest: missing m…\n"
"a.mp4                           Seedance  doubao-seedance-1-0-pro-fast-…  volcengine (fast)   2024-05-01T10:20:30Z  CN 3031323334353…\n"
"b.MP4                           Kling     Kling 2.1                       watermark-only\n"
"d.mp4                           Veo       Google Veo                      encoder=Google\n"
"é-name-of-thirty-one-charac.m…  —                                         re-encoded: Lavf59\n"
"\n"
"5 file(s) — Kling: 1, Seedance: 1, Veo: 1, error: 1, —: 1\n");
  // clang-format on
  EXPECT_THAT(scan({root}).output, HasSubstr("charac.mp4  —"));

  // Joins the exit code, the normal output and the error output. The expected texts have nothing
  // between the code and the error, so they also prove that the normal output is empty.
  auto failure = [&](const std::string& argument) {
    auto ended = scan({argument});
    return fmt::format("{} {}{}", ended.code, ended.output, ended.error_output);
  };
  EXPECT_EQ(failure(root + "/C.mp4"), "1 error: malformed manifest: missing model_name\n");
  // An empty path is not a folder, so it is read as a file, and that gives the error of the
  // system.
  EXPECT_EQ(failure("--filename="), "1 error: cannot read \"\": No such file or directory (os error 2)\n");
  // Help takes the same way out as a wrong argument, with code 2 and the usage, but without the
  // word "error".
  EXPECT_EQ(failure("-h"),
            fmt::format("2 video-meta-scan: print AI-generation provenance for a file or directory\n{}", usage));
}
