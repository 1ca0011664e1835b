#include "lib/decoders/decoders.h"

#include "lib/decoders/within_bounds.h"
#include "lib/log/log.h"
#include "lib/runtime/client.h"

namespace decoders {

using namespace std::chrono_literals;
using runtime::FairSemaphore;

namespace {

// The permits for programs that need no more than `most`.
struct Rank {
  Bounds most;
  FairSemaphore semaphore;
};

constexpr size_t any_memory = SIZE_MAX;
constexpr auto any_time = std::chrono::milliseconds::max();

std::atomic<bool> limits_concurrency = true;

// Even if all permits are taken and each program uses as much as it may, there must be enough memory left for
// everything else.
std::span<Rank> ranks_of(Kind kind) {
  static auto& decodings = *new std::array{Rank{{64 << 20, 500ms}, FairSemaphore({.shared = 3})},
                                           Rank{{64 << 20, any_time}, FairSemaphore({.shared = 2})},
                                           Rank{{any_memory, any_time}, FairSemaphore({.shared = 1})}};
  // 4K videos fit into the second rank, even with ten bits per colour. A single 8K video needs more than all the others
  // together.
  static auto& encodings = *new std::array{Rank{{400 << 20, 30s}, FairSemaphore({.shared = 2})},
                                           Rank{{850 << 20, any_time}, FairSemaphore({.shared = 2})},
                                           Rank{{any_memory, any_time}, FairSemaphore({.shared = 1})}};
  static auto& unlimited = *new std::array{Rank{{any_memory, any_time}, FairSemaphore({.shared = UINT32_MAX})}};
  if (!limits_concurrency) return unlimited;
  if (kind == Kind::Decoding) return decodings;
  return encodings;
}

bool exceeds(const process::Usage& usage, const Bounds& bounds) {
  return usage.memory > bounds.memory || usage.cpu_time > bounds.cpu_time;
}

// Returns the first rank that is sufficient. If none is, returns the last one.
Rank* rank_for(std::span<Rank> ranks, const process::Usage& usage) {
  Rank *first = ranks.data(), *last = first + ranks.size() - 1;
  return std::find_if(first, last, [&](const Rank& rank) { return !exceeds(usage, rank.most); });
}

}  // namespace

void disable_concurrency_limit() { limits_concurrency = false; }

Result<void> run_within_bounds(Kind kind, const Bounds& bounds, const std::function<void(const MayGoOn&)>& attempt,
                               const process::Usage& expected) {
  auto ranks = ranks_of(kind);
  Rank* rank = rank_for(ranks, expected);
  std::optional permit = TRY(rank->semaphore.acquire());
  bool must_wait;
  auto may_go_on = [&](const process::Usage& usage) {
    if (!runtime::check_client_connected()) return false;
    if (exceeds(usage, bounds)) {
      log_warn("Killed a decoder that exceeded its limits: {} MiB, {} ms", usage.memory >> 20, usage.cpu_time.count());
      return false;
    }
    Rank* needed = rank_for(ranks, usage);
    if (needed <= rank) return true;
    rank = needed;
    auto next_permit = rank->semaphore.try_acquire();
    must_wait = !next_permit;
    if (next_permit) permit = std::move(next_permit);
    return !must_wait;
  };
  for (;;) {
    must_wait = false;
    attempt(may_go_on);
    TRY(runtime::check_no_work_was_skipped());
    if (!must_wait) return {};
    permit.reset();
    permit = TRY(rank->semaphore.acquire());
  }
}

Result<process::ExitResult> run(Kind kind, process::Command command, const Bounds& bounds,
                                const process::Usage& expected) {
  std::optional<Result<process::ExitResult>> ended;
  command.limits = {bounds.cpu_time, bounds.file_size};
  auto attempt = [&](const MayGoOn& may_go_on) {
    command.may_go_on = may_go_on;
    ended = process::run(command);
  };
  TRY(run_within_bounds(kind, bounds, attempt, expected));
  return *std::move(ended);
}

}  // namespace decoders
