#pragma once
// Runs the programs that parse untrusted files. They are separate programs because even a small file can require
// gigabytes of memory and hours of CPU time. Only a few run at once, each within bounds that its caller derives from
// the size of the input.
//
//   auto ended = TRY(decoders::run(decoders::Kind::Decoding, {.arguments = {"ffprobe", path}}, bounds));
//   auto answer = TRY(decoders::ask({"look", path}, bounds));
//
// Usually, it is not known beforehand how much a program needs. So there are separate permits for programs that need
// little and for those that need more. A program starts with a permit for little, unless more is expected. If it turns
// out to need more, it must get a permit for that. If none is free, it is killed, and starts again when there is one.
#include "lib/process/process.h"

namespace decoders {

struct Bounds {
  size_t memory;                       // bytes
  std::chrono::milliseconds cpu_time;  // of all cores together
  uint64_t file_size = 16 << 20;       // bytes per file that it writes
};

enum class Kind : uint8_t {
  Decoding,  // reads a file, or decodes a picture
  Encoding,  // creates a video or a preview
};

// Runs a program. It may be started several times, so it must cope with the files that an earlier attempt has written.
Result<process::ExitResult> run(Kind kind, process::Command command, const Bounds& bounds,
                                const process::Usage& expected = {});

// Lets programs start without a permit. Their bounds still apply. Use this in a worker that limits by itself how much
// it does at once.
void disable_concurrency_limit();

// Sends a question to our program `decoder`, and returns its answer. That program is the only one that is linked with
// the libraries for images and archives, and must be in the same folder as the running program. Its main.cpp lists the
// questions. It takes long to start, so it keeps running for further questions, but the bounds apply to each question
// separately. As in run(), the question may be processed several times.
Result<std::string> ask(const std::vector<std::string>& question, const Bounds& bounds);

}  // namespace decoders
