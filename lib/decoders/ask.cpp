/*
 * Puts questions to separate `decoder` processes and keeps these for later questions. The function
 * ask() takes a decoder from the pool or starts one, sends the question and collects the answer,
 * while the process's use of memory and time is checked against the bounds. `is_waiting_` records
 * whether the last answer was read to its end, and is_reusable() depends on it.
 */
#include <fcntl.h>
#include <sys/socket.h>

#include <filesystem>

#include "lib/decoders/within_bounds.h"
#include "lib/log/log.h"
#include "lib/pool/resource_pool.h"
#include "lib/runtime/runtime.h"

namespace decoders {

using namespace std::chrono_literals;

namespace {

// A running `decoder`. It accepts one question at a time, which consists of null-terminated texts, the last of them
// empty. Its answer is a null-terminated text.
class Decoder {
 public:
  static std::unique_ptr<Decoder> start() {
    std::error_code ignored;
    // The program is expected beside the running one: for "/opt/app/server" this gives
    // "/opt/app/decoder".
    auto path = std::filesystem::read_symlink("/proc/self/exe", ignored).replace_filename("decoder");
    auto program = process::ChildProcess::start({path.string()});
    auto decoder = program ? std::make_unique<Decoder>(*std::move(program)) : nullptr;
    // The decoder sends an empty answer as soon as it is ready.
    if (decoder && decoder->read_answer([](const process::Usage&) { return true; })) return decoder;
    log_error("Can't start {}, so images and archives can't be read", path.string());
    return nullptr;
  }
  explicit Decoder(process::ChildProcess program) : program_(std::move(program)) {}

  Result<std::string> ask(const std::vector<std::string>& question, const Bounds& bounds, const MayGoOn& may_go_on) {
    std::string text;
    // The parts "a" and "b" become "a\0b\0", and one more null is sent after them as the empty
    // text. An empty part would therefore end the question too early.
    for (const std::string& part : question) text += part + '\0';
    program_.set_limits({bounds.cpu_time, bounds.file_size});
    auto before = program_.usage();
    TRY(write(text + '\0'));
    return read_answer([&](process::Usage now) {
      // A decoder may have served other questions, so only what this one adds is counted: with 5
      // seconds of CPU time before and 7 now, it has used 2. The minimum keeps the memory at 0 if
      // the process has shrunk since.
      now.memory -= std::min(now.memory, before.memory);
      now.cpu_time -= before.cpu_time;
      return may_go_on(now);
    });
  }

  // A decoder that was given up in the middle of an answer would pass the rest of it to the next
  // question. One that has grown to 48 MiB or more isn't kept either.
  bool is_reusable() const { return is_waiting_ && program_.usage().memory < size_t{48} << 20; }
  bool is_alive(runtime::Clock::duration) const {
    char byte;
    // An idle decoder has nothing to say, so EAGAIN is the good case. If it has exited, recv
    // returns 0, and an unexpected byte also counts against it. MSG_PEEK leaves that byte in the
    // socket.
    return recv(program_.socket(), &byte, 1, MSG_PEEK) < 0 && errno == EAGAIN;
  }

 private:
  Result<void> write(std::string_view text) {
    // Cleared before the first byte is sent, so that a failure at any later point leaves the
    // decoder marked as not reusable.
    is_waiting_ = false;
    while (!text.empty()) {
      // May take only a part of the text. Without MSG_NOSIGNAL, writing to a decoder that has
      // exited would raise SIGPIPE, which by default ends this process.
      auto written = send(program_.socket(), text.data(), text.size(), MSG_NOSIGNAL);
      if (written > 0) text.remove_prefix(written);
      else if (errno != EAGAIN) return fail("the decoder process has exited unexpectedly");
      else runtime::wait_for(program_.socket(), runtime::Event::Writable);
    }
    return {};
  }

  Result<std::string> read_answer(const MayGoOn& may_go_on) {
    std::string answer;
    while (!answer.ends_with('\0')) {
      char piece[4096];
      auto count = recv(program_.socket(), piece, sizeof piece, 0);
      if (count > 0) answer.append(piece, count);
      else if (count == 0 || errno != EAGAIN) return fail("the decoder process has exited unexpectedly");
      else if (!runtime::wait_for(program_.socket(), runtime::Event::Readable, runtime::after(25ms)) &&
               !may_go_on(program_.usage()))
        return fail("decoding exceeded its memory or time limit");
    }
    // Set before looking for an error, because a decoder that reported one has also finished its
    // answer.
    is_waiting_ = true;
    answer.pop_back();
    // "!bad header" becomes the error "bad header".
    if (answer.starts_with(is_error)) return fail(answer.substr(1));
    return answer;
  }

  static constexpr char is_error = '!';
  process::ChildProcess program_;
  bool is_waiting_ = false;
};

}  // namespace

Result<std::string> ask(const std::vector<std::string>& question, const Bounds& bounds) {
  constexpr size_t most = 16, always_kept = 2;  // there are fewer permits for decoding than `most`
  // Never destroyed. The decoders exit when this process ends.
  static auto& decoders = *new ResourcePool<Decoder>(most, always_kept);
  std::optional<Result<std::string>> answer;
  TRY(run_within_bounds(Kind::Decoding, bounds, [&](const MayGoOn& may_go_on) {
    std::unique_ptr<Decoder> decoder;
    auto permit = decoders.acquire(decoder, runtime::never);
    if (!decoder) decoder = Decoder::start();
    answer = decoder ? decoder->ask(question, bounds, may_go_on) : fail("the decoder can't be started");
    // Given back after a failure too, in which case is_reusable() tells whether it can serve
    // again.
    if (decoder) decoders.release(std::move(decoder));
  }));
  // Relies on run_within_bounds having called the function whenever it reports success.
  return *std::move(answer);
}

}  // namespace decoders
