#pragma once
// What strangers send is taken apart by programs of their own, for a small file can ask for gigabytes and hours. They
// all start here: few at once, and each within bounds that its caller derives from the size of the input.
//
//   auto ended = TRY(decoders::run(decoders::Kind::Decoding, {.arguments = {"ffprobe", path}}, bounds));
//   auto answer = TRY(decoders::ask({"look", path}, bounds));
//
// Hardly anybody knows beforehand who will need much. So everybody begins among those who need little, unless more is
// expected, and who turns out to need more must find a place among his like, or begin again when it is his turn there.
#include "lib/process/process.h"

namespace decoders {

struct Bounds {
  size_t memory;
  std::chrono::milliseconds cpu_time;  // of all cores together
  uint64_t file_size = 16 << 20;       // of each file that it writes
};

enum class Kind : uint8_t {
  Decoding,  // reads a file, or decodes a picture
  Encoding,  // makes a film or a preview
};

// The program may be started several times, so it must not mind what an earlier attempt has left.
Result<process::ExitResult> run(Kind kind, process::Command command, const Bounds& bounds,
                                const process::Usage& expected = {});

// For a worker that itself settles how much it does at once: what it starts keeps its bounds, but waits for no place.
void disable_concurrency_limit();

// Asks our own program `decoder`, which alone has the libraries for pictures and archives; its main.cpp lists the
// questions. It stands beside the running program and is kept for further questions, since it takes long to start. Its
// memory and time count from the question on, which may be asked several times.
Result<std::string> ask(const std::vector<std::string>& question, const Bounds& bounds);

}  // namespace decoders
