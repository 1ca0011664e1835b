#pragma once
// What strangers send is taken apart by programs of their own, for a small file can ask for gigabytes and hours. They
// all start here: few at once, and each within bounds that its caller derives from the size of the input.
//
//   auto ended = TRY(decoders::run(decoders::Kind::Look, {.arguments = {"ffprobe", path}}, bounds));
//
// Nobody knows beforehand who will need long. So everybody begins among the quick ones, and who turns out to be slow
// must find a place among the slow ones, or begin again when it is his turn there.
#include "lib/process/process.h"

namespace decoders {

struct Bounds {
  size_t memory;
  std::chrono::milliseconds cpu_time;  // of all cores together
};

enum class Kind : uint8_t {
  Look,      // reads a file, or decodes a picture
  Encoding,  // makes a film or a preview
};

// The program may be started twice, so it must not mind what its first attempt has left.
Result<process::Ended> run(Kind kind, process::Command command, const Bounds& bounds);

// The same for a program that is not started anew each time. `attempt` asks `may_go_on` now and then, as process::run
// does, and ends early at a "no".
using MayGoOn = std::function<bool(const process::Usage&)>;
void within_bounds(Kind kind, const Bounds& bounds, const std::function<void(const MayGoOn& may_go_on)>& attempt);

}  // namespace decoders
