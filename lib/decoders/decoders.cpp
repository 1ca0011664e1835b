#include "lib/decoders/decoders.h"

#include "lib/log/log.h"
#include "lib/runtime/places.h"

namespace decoders {

using namespace std::chrono_literals;
using runtime::Places;

namespace {

struct Queues {
  Bounds quick_bounds;
  Places quick, slow;
};

Queues& queues_of(Kind kind) {
  static auto& looks = *new Queues{{64 << 20, 1s}, Places(3), Places(2)};
  static auto& encodings = *new Queues{{400 << 20, 20s}, Places(3), Places(2)};
  return kind == Kind::Look ? looks : encodings;
}

bool exceeds(const process::Usage& usage, const Bounds& bounds) {
  return usage.memory > bounds.memory || usage.cpu_time > bounds.cpu_time;
}

}  // namespace

void within_bounds(Kind kind, const Bounds& bounds, const std::function<void(const MayGoOn&)>& attempt) {
  Queues& queues = queues_of(kind);
  std::optional place = queues.quick.take();
  bool is_slow = false, must_begin_again = false;
  auto may_go_on = [&](const process::Usage& usage) {
    if (exceeds(usage, bounds)) {
      log_warn("A decoder is ended: {} MiB, {} ms", usage.memory >> 20, usage.cpu_time.count());
      return false;
    }
    if (is_slow || !exceeds(usage, queues.quick_bounds)) return true;
    auto slow_place = queues.slow.take_if_free();
    must_begin_again = !slow_place;
    if (slow_place) place = std::move(slow_place), is_slow = true;
    return is_slow;
  };
  attempt(may_go_on);
  if (!must_begin_again) return;
  place.reset();
  place = queues.slow.take();
  is_slow = true;
  attempt(may_go_on);
}

Result<process::Ended> run(Kind kind, process::Command command, const Bounds& bounds) {
  std::optional<Result<process::Ended>> ended;
  within_bounds(kind, bounds, [&](const MayGoOn& may_go_on) {
    command.may_go_on = may_go_on;
    ended = process::run(command);
  });
  return *std::move(ended);
}

}  // namespace decoders
