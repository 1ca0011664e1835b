// Shows which generation service made a video, or each video of a folder.
#include "lib/bootstrap/bootstrap.h"
#include "lib/reflect/words.h"
#include "lib/video_info/video_meta_scan/arguments.h"
#include "lib/video_info/video_meta_scan/directory_table.h"
#include "lib/video_info/video_meta_scan/files.h"
#include "lib/video_info/video_meta_scan/report.h"

static Result<std::string> scan(const Arguments& arguments) {
  std::error_code ignored;  // reading it as a file then reports what is wrong
  if (std::filesystem::is_directory(arguments.path, ignored)) return run_directory(arguments.path, arguments.truncate);
  auto bytes = read_video(arguments.path);
  if (!bytes) return fail(fmt::format("cannot read {}: {}", quoted_text(arguments.path), bytes.error().message()));
  return single_file_report(arguments.path, *bytes);
}

int main(int argc, char** argv) {
  end_on_stop_signals();
  auto arguments = parse_arguments({argv + 1, argv + argc});
  if (!arguments) {
    fmt::print(stderr, "{}\n{}", arguments.error().message(), usage);
    return 2;
  }
  auto output = scan(*arguments);
  if (!output) {
    fmt::print(stderr, "error: {}\n", output.error().message());
    return 1;
  }
  fmt::print("{}", *output);
}
