/*
 * Several threads draw random batches from one shared store, delete them and mark them as tried. A
 * thread ends when its batch is empty, when a command can't be run, or when its allowance of short
 * or repeated rounds is used up. An error ends only the thread that met it.
 */
#include "cli/production/pod-reaper/delete_pods_threaded.h"

#include <thread>

#include "cli/production/pod-reaper/delete_pods.h"
#include "cli/production/pod-reaper/pod_store.h"
#include "lib/log/log.h"
#include "lib/time/stopwatch.h"

static constexpr size_t thread_count = 6, batch_size = 30, most_short_batches = 5;
static constexpr double quick_milliseconds = 500;

static void delete_pod_thread(const PodStore& store, std::chrono::milliseconds pause) {
  for (size_t short_batches = 0;;) {
    auto batch = store.grab_batch(batch_size);
    if (batch.empty()) return;
    // Limits the number of rounds. Otherwise, this loop would never end, because the store also returns names that were
    // tried before.
    if (batch.size() < batch_size || !store.has_untried_names()) ++short_batches;
    // Small jobs normally end here too: with fewer than 30 names each round is short, so a thread
    // deletes five times and stops in the sixth round.
    if (short_batches > most_short_batches) return log_error("Failure to make progress.");

    Stopwatch stopwatch;
    if (auto deleted = delete_pod_batch(batch); !deleted)
      return log_error("threading error: {}", deleted.error().debug());
    store.mark_tried(batch);
    if (stopwatch.milliseconds() < quick_milliseconds) std::this_thread::sleep_for(pause);
  }
}

void delete_pods_threaded(const std::vector<std::string>& names, std::chrono::milliseconds pause) {
  auto store = PodStore::from_names(names);
  std::vector<std::jthread> threads;
  // Each thread gets its own copy of the store, which shares the data. The destructors of the
  // jthreads join them, so this function returns after the last one has ended.
  for (size_t i = 0; i < thread_count; ++i) threads.emplace_back(delete_pod_thread, store, pause);
}
