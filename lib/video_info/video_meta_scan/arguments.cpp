/*
 * Reads the command line in one pass from left to right. A path given by flag replaces an earlier
 * one, but a bare path is accepted only while none is set, so the order matters: "a --filename=b"
 * works and "--filename=b a" fails. The first bad argument ends the pass with its error text.
 */
#include "lib/video_info/video_meta_scan/arguments.h"

#include "lib/reflect/words.h"

Result<Arguments> parse_arguments(const std::vector<std::string_view>& given) {
  constexpr std::string_view with_value = "--filename=";
  std::optional<std::string> path;
  bool truncate = false;
  for (auto next = given.begin(); next != given.end();) {
    auto argument = *next++;
    if (argument == "-h" || argument == "--help")
      return fail("video-meta-scan: print AI-generation provenance for a file or directory");
    if (argument == "-f" || argument == "--filename") {
      if (next == given.end()) return fail("error: --filename requires a value");
      // Takes the next argument whatever it looks like, so "--filename -b" means the path "-b" and
      // not an unknown flag.
      path = *next++;
    } else if (argument.starts_with(with_value)) {
      path = argument.substr(with_value.size());
    } else if (argument == "--truncate" || argument == "--truncate-names") {
      truncate = true;
    } else if (argument.starts_with('-')) {
      return fail("error: unknown flag " + quoted_text(argument));
    } else if (path) {
      return fail("error: unexpected extra argument " + quoted_text(argument));
    } else {
      path = argument;
    }
  }
  // An empty path from "--filename=" passes here, and the failure comes later, when it is read.
  if (!path) return fail("error: no path provided");
  return Arguments{*path, truncate};
}
