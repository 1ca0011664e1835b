/*
 * Makes media for tests by running ffmpeg, whose temporary output file is read back and deleted;
 * the photo is a fixed string instead.
 */
#include "tests/testing/media.h"

#include <gtest/gtest.h>

#include "lib/files/filesys/filesys.h"
#include "lib/process/process.h"

std::string make_media(std::vector<std::string> inputs_and_options, std::string_view ending) {
  auto path = fmt::format("{}/media_{}.{}", testing::TempDir(), getpid(), ending);
  process::Command command{.arguments = {"ffmpeg", "-y", "-v", "error"}};
  for (auto& argument : inputs_and_options) command.arguments.push_back(std::move(argument));
  command.arguments.push_back(path);
  auto made = process::run(command);
  EXPECT_TRUE(made && made->is_success()) << made->error_output;
  auto bytes = filesys::file_read_bytes(path);
  std::filesystem::remove(path);
  return bytes.value_or("");
}

std::string make_picture(std::string_view ending) {
  return make_media({"-f", "lavfi", "-i", "testsrc=size=80x60:rate=1:duration=1", "-frames:v", "1"}, ending);
}

std::string make_geotagged_photo() {
  using namespace std::string_literals;
  // The suffix s keeps the zero bytes, at which a plain literal would end. The segment's length
  // 0x3d is 61: 2 bytes for itself, 29 for the identifier and 30 for the text.
  return "\xff\xd8\xff\xe1\0\x3dhttp://ns.adobe.com/xap/1.0/\0 exif:GPSLatitude=\"52,30.978N\""s;
}
