#include "lib/runtime/runtime.h"

#include <poll.h>
#include <unistd.h>

#include <condition_variable>
#include <deque>
#include <thread>

#include "lib/runtime/loop.h"
#include "lib/runtime/sharing.h"

namespace runtime {

// Returns the timeout for poll(), rounded up so that the deadline has passed when it ends.
static int milliseconds_until(Deadline deadline) {
  if (deadline == never) return -1;
  auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
  return static_cast<int>(std::clamp<int64_t>(left, 0, 1 << 30));
}

// Exists while a thread waits. If the thread is a task of a loop that has been abandoned, the wait never ends.
class ThreadWait {
 public:
  ThreadWait() {
    if (loop_of_thread) --loop_of_thread->busy_threads;
  }
  ~ThreadWait() {
    if (!loop_of_thread) return;
    ++loop_of_thread->busy_threads;
    if (!loop_of_thread->abandoned) return;
    --loop_of_thread->busy_threads;
    for (;;) pause();
  }
};

bool wait_for(int descriptor, Event event, Deadline deadline) {
  if (this_task()) return this_loop->wait_for(descriptor, event, deadline);
  pollfd wanted{descriptor, static_cast<short>((int(event) & 1 ? POLLIN : 0) | (int(event) & 2 ? POLLOUT : 0)), 0};
#ifdef __SANITIZE_ADDRESS__
  // With sanitizers, a loop's tasks are threads, which Loop::interrupt_waits() can't wake. So each wait returns early
  // after this time.
  constexpr auto until_interrupted = std::chrono::milliseconds(100);
  bool may_return_early = deadline > after(until_interrupted);
  if (may_return_early) deadline = after(until_interrupted);
#else
  constexpr bool may_return_early = false;
#endif
  ThreadWait wait;
  return poll(&wanted, 1, milliseconds_until(deadline)) != 0 || may_return_early;
}

void sleep_until(Deadline deadline) {
  if (this_task()) return void(this_loop->suspend(deadline));
  ThreadWait wait;
  std::this_thread::sleep_until(deadline);
}

void yield() {
  if (this_task()) this_loop->yield();
}

uint64_t loop_number() { return this_task() ? this_loop->number : 0; }

TaskValues& task_values() {
  static thread_local TaskValues of_thread;
  Task* task = this_task();
  return task ? task->values : of_thread;
}

ClientContext& client_context() {
  static thread_local ClientContext of_thread;
  Task* task = this_task();
  return task ? task->context : of_thread;
}

Result<void> check_client_connected() {
  Client* client = client_context().client;
  if (client && client->has_disconnected()) client->work_was_skipped = true;
  return check_no_work_was_skipped();
}

Result<void> check_no_work_was_skipped() {
  Client* client = client_context().client;
  if (client && client->work_was_skipped) return fail("the client has disconnected");
  return {};
}

struct Parker::State {
  std::mutex mutex;
  std::condition_variable condition;
  bool notified = false;
  Loop::Inner* loop = nullptr;
  Task* task = nullptr;
  uint64_t wait = 0;
};

Parker::Parker() : state_(std::make_shared<State>()) {}

bool Parker::park(Deadline deadline) {
  ThreadWait wait;
  State& state = *state_;
  std::unique_lock lock(state.mutex);
  if (Task* task = this_task()) {
    while (!state.notified) {
      state.loop = this_loop;
      state.task = task;
      state.wait = task->wait + 1;  // the number of the wait that suspend() begins
      lock.unlock();
      bool in_time = this_loop->suspend(deadline);
      lock.lock();
      state.task = nullptr;
      if (!in_time) break;
    }
  } else if (deadline == never) {
    state.condition.wait(lock, [&] { return state.notified; });
  } else {
    state.condition.wait_until(lock, deadline, [&] { return state.notified; });
  }
  return std::exchange(state.notified, false);
}

void Parker::unpark() {
  std::lock_guard lock(state_->mutex);
  state_->notified = true;
  state_->condition.notify_one();
  if (!state_->task) return;
  if (state_->loop == this_loop) return state_->loop->wake(std::exchange(state_->task, nullptr));
  state_->loop->post([state = state_, loop = state_->loop, wait = state_->wait] {
    Task* task;
    {
      std::lock_guard lock(state->mutex);
      task = state->task;
    }
    // This runs on the loop's thread, like the task, so the task can't continue between the check and the wake-up.
    if (task && task->wait == wait) loop->wake(task);
  });
}

namespace {

class Workers {
 public:
  explicit Workers(size_t threads) {
    for (size_t i = 0; i < threads; ++i) std::thread([this] { run(); }).detach();
  }

  void add(std::function<void()> work) {
    {
      std::lock_guard lock(mutex_);
      queue_.push_back(std::move(work));
    }
    condition_.notify_one();
  }

 private:
  void run() {
    for (;;) {
      std::unique_lock lock(mutex_);
      condition_.wait(lock, [&] { return !queue_.empty(); });
      auto work = std::move(queue_.front());
      queue_.pop_front();
      lock.unlock();
      work();
    }
  }

  std::mutex mutex_;
  std::condition_variable condition_;
  std::deque<std::function<void()>> queue_;
};

// There is one thread per permit, including the additional permit of each semaphore, so work never waits in the queue.
struct Pool {
  size_t cores = std::max(4u, std::thread::hardware_concurrency());
  FairSemaphore short_work{{.shared = cores}}, passwords{{.shared = cores / 2}}, long_work{{.shared = cores / 2}};
  Workers workers{cores + 1 + 2 * (cores / 2 + 1)};
};

Pool& pool() {
  static auto& pool = *new Pool;  // never destroyed, because its threads run until the process ends
  return pool;
}

FairSemaphore& semaphore_for(Effort effort) {
  if (effort == Effort::Short) return pool().short_work;
  return effort == Effort::Password ? pool().passwords : pool().long_work;
}

// Short work may be offloaded even while holding a connection.
std::optional<FairSemaphore::Permit> acquire_permit(Effort effort) {
  auto& semaphore = semaphore_for(effort);
  return effort == Effort::Short ? semaphore.acquire_resource(never) : semaphore.acquire_even_if_disconnected();
}

}  // namespace

Result<std::optional<FairSemaphore::Permit>> acquire_offload_permit(Effort effort) {
  if (!this_task()) return std::nullopt;
  return TRY(semaphore_for(effort).acquire());
}

void offload_work(Effort effort, const std::function<void()>& work) {
  if (!this_task()) return work();
  std::optional<FairSemaphore::Permit> permit;
  if (effort != Effort::HasPermit) permit = acquire_permit(effort);
  Parker done;
  pool().workers.add([&work, done, values = task_values(), context = client_context()]() mutable {
    task_values() = std::move(values);
    client_context() = context;
    work();
    done.unpark();
  });
  done.park();
}

void spawn(std::function<void()> task) {
  if (this_loop)
    return this_loop->post([loop = this_loop, task = std::move(task), values = task_values()]() mutable {
      loop->start(std::move(task), std::move(values));
    });
  std::thread([task = std::move(task), values = task_values()] {
    task_values() = values;
    task();
  }).detach();
}

}  // namespace runtime
