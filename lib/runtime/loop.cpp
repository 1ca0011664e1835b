/*
 * Runs tasks as fibers, each on its own stack, on the thread that calls Loop::run(). A task that
 * has to wait records what it waits for and switches back to the loop. Events from epoll, timers
 * and other tasks put it on the ready list, from which run() resumes it. Other threads hand in
 * work through post(), which wakes epoll_wait() with an eventfd; the rest of the loop's state has
 * no lock and belongs to the loop's thread. With the address sanitizer, tasks are threads instead,
 * and this_task() is null in them.
 */
#include "lib/runtime/loop.h"

#include <cxxabi.h>
#include <sys/eventfd.h>
#include <sys/mman.h>
#include <unistd.h>

#include <system_error>
#include <thread>

namespace runtime {

thread_local Loop::Inner* this_loop = nullptr;
thread_local Loop::Inner* loop_of_thread = nullptr;

namespace {

// Allocates stacks with a guard page below them. Only touched pages use memory. The stacks of finished tasks are
// reused.
class StackAllocator {
 public:
  explicit StackAllocator(Task* task) : task_(task) {}
  static inline const size_t page = getpagesize(), stack_size = 256 * 1024 + page;  // including the guard page
  static constexpr size_t most_kept = 256;

  boost::context::stack_context allocate() {
    void* base;
    if (!kept().empty()) {
      base = kept().back();
      kept().pop_back();
    } else {
      base = mmap(nullptr, stack_size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK | MAP_NORESERVE,
                  -1, 0);
      if (base == MAP_FAILED) throw std::bad_alloc();
      // Running off the stack faults on this page instead of overwriting other memory. A reused
      // stack still has it.
      mprotect(base, page, PROT_NONE);
    }
    task_->stack = static_cast<char*>(base) + page;
    boost::context::stack_context context;
    context.size = stack_size;
    context.sp = static_cast<char*>(base) + stack_size;
    return context;
  }

  void deallocate(boost::context::stack_context& context) noexcept {
    void* base = static_cast<char*>(context.sp) - context.size;
    if (kept().size() < most_kept) kept().push_back(base);
    else munmap(base, stack_size);
  }

 private:
  static std::vector<void*>& kept() {
    struct Kept : std::vector<void*> {
      // With this room set aside, push_back() in deallocate(), which is noexcept, doesn't have to
      // allocate.
      Kept() { reserve(most_kept); }
      ~Kept() {
        for (void* base : *this) munmap(base, stack_size);
      }
    };
    static thread_local Kept stacks;
    return stacks;
  }

  Task* task_;
};

// Swaps the thread's stack of caught exceptions and its count of uncaught ones. Otherwise, a task
// that waits inside a catch block would leave its exception to whichever task runs next.
void swap_exception_state(void* (&other)[2]) {
  auto* mine = reinterpret_cast<void**>(abi::__cxa_get_globals());
  std::swap(mine[0], other[0]);
  std::swap(mine[1], other[1]);
}

}  // namespace

void Loop::Inner::post(std::function<void()> work) {
  // Held until the end, because the loop may be destroyed as soon as it has run this work.
  std::lock_guard lock(mutex);
  posted.push_back(std::move(work));
  uint64_t one = 1;
  // The result can be ignored: if the counter is too full for another write, the eventfd is
  // readable anyway and the loop wakes up.
  [[maybe_unused]] auto written = write(wakeup, &one, sizeof one);
}

void Loop::Inner::start(std::function<void()> work, TaskValues values) {
  auto* task = new Task{std::move(work), std::move(values)};
  task->self = boost::context::fiber(std::allocator_arg, StackAllocator(task), [task](boost::context::fiber&& loop) {
    task->loop = std::move(loop);
    task->work();
    // Destroys what the work captured while the task is still current and has its stack, so that
    // destructors may wait too.
    task->work = nullptr;
    return std::move(task->loop);
  });
  ++tasks;
  resume(task);
}

void Loop::Inner::resume(Task* task) {
  auto* before = std::exchange(current, task);
  swap_exception_state(task->exception_state);
  task->self = std::move(task->self).resume();
  swap_exception_state(task->exception_state);
  current = before;
  // An empty fiber means that the work has returned. The timer must go before the task, because it
  // holds a plain pointer to it.
  if (task->self) return;
  remove_timer(task);
  delete task;
  --tasks;
}

void Loop::Inner::wake(Task* task) {
  // The flag stays set until the next suspend(), so several wake-ups during one wait queue the
  // task only once.
  if (std::exchange(task->woken, true)) return;
  ready.push_back(task);
}

// Most waits end long before their deadline, and the next wait has a later one. So an earlier timer is kept, and moved
// to the current deadline when it fires.
void Loop::Inner::set_timer(Task* task, Deadline deadline) {
  if (deadline == never || (task->timer && (*task->timer)->first <= deadline)) return;
  remove_timer(task);
  task->timer = timers.emplace(deadline, task);
}

void Loop::Inner::remove_timer(Task* task) {
  if (task->timer) timers.erase(*task->timer);
  task->timer.reset();
}

void Loop::Inner::fire_timers() {
  if (timers.empty()) return;
  auto now = Clock::now();
  while (!timers.empty() && timers.begin()->first <= now) {
    Task* task = timers.begin()->second;
    remove_timer(task);
    // An event that was noted in the same round wins over the deadline.
    if (task->woken) continue;
    // Say a wait until second 5 ended early and the next one lasts until second 8. The timer still
    // fires at 5 and is moved to 8 here.
    if (task->deadline > now) {
      set_timer(task, task->deadline);
      continue;
    }
    task->timed_out = true;
    wake(task);
  }
}

bool Loop::Inner::suspend(Deadline deadline) {
  Task* task = current;
  ++task->wait;
  task->woken = task->timed_out = false;
  task->deadline = deadline;
  set_timer(task, deadline);
  // Returns once resume() continues this task. Whatever is to wake it must be registered before
  // this switch.
  task->loop = std::move(task->loop).resume();
  return !task->timed_out;
}

void Loop::Inner::yield() {
  Task* task = current;
  ++task->wait;
  // The task is already on the ready list, so wake() must not add it again.
  task->woken = true;
  task->deadline = never;
  ready.push_back(task);
  task->loop = std::move(task->loop).resume();
}

uint64_t Loop::Inner::next_number() {
  static std::atomic<uint64_t> last = 0;
  return ++last;
}

Descriptor& Loop::Inner::at(int descriptor) {
  // Growing moves the elements, so a reference from at() must not be kept across a suspend(). For
  // descriptor 100, the size becomes 264.
  if (descriptors.size() <= static_cast<size_t>(descriptor)) descriptors.resize(descriptor * 2 + 64);
  return descriptors[descriptor];
}

// Each watch gets a new number, which its events contain. A closed file stays in the epoll set while a child process
// that hasn't called exec yet holds a copy of its descriptor. The number identifies its late events, so that they don't
// count for a new file with the same descriptor.
epoll_event Loop::Inner::begin_watch(int descriptor, uint32_t events) {
  at(descriptor) = {.watch = ++watches};
  // The watch number fills the upper 32 bits and the descriptor the lower ones. Numbers start at
  // 1, which sets these values apart from the bare descriptor that stands for the wakeup eventfd.
  return {.events = events, .data = {.u64 = uint64_t{watches} << 32 | static_cast<uint32_t>(descriptor)}};
}

bool Loop::Inner::wait_for(int descriptor, Event event, Deadline deadline) {
  // One event disarms the descriptor, so it can't keep waking the loop while no task waits for it.
  uint32_t events = EPOLLONESHOT;
  if (int(event) & 1) events |= EPOLLIN | EPOLLRDHUP;
  if (int(event) & 2) events |= EPOLLOUT;
  auto wanted = begin_watch(descriptor, events);
  if (epoll_ctl(epoll, EPOLL_CTL_MOD, descriptor, &wanted) < 0 &&
      epoll_ctl(epoll, EPOLL_CTL_ADD, descriptor, &wanted) < 0)
    return true;  // a regular file is always ready, and a bad descriptor fails at its next use
  at(descriptor).task = current;
  at(descriptor).wanted = int(Event::Either);
  bool in_time = suspend(deadline);
  at(descriptor).task = nullptr;
  return in_time;
}

bool Loop::Inner::wait_for_watched(int descriptor, Event event, Deadline deadline) {
  bool in_time = true;
  if (!((at(descriptor).seen | at(descriptor).is_final) & int(event))) {
    at(descriptor).task = current;
    at(descriptor).wanted = int(event);
    in_time = suspend(deadline);
    at(descriptor).task = nullptr;
  }
  // A Watch is edge-triggered: epoll doesn't repeat an event that is cleared here. The caller must
  // therefore read or write until that would block before it waits again. What is_final holds
  // stays, so later waits for it return at once.
  if (in_time) at(descriptor).seen &= ~int(event);
  return in_time;
}

void Loop::Inner::note(const epoll_event& event) {
  Descriptor& known = at(static_cast<int>(event.data.u64 & UINT32_MAX));
  if (known.watch != event.data.u64 >> 32) return;
  if (event.events & EPOLLIN) known.seen |= int(Event::Readable);
  if (event.events & EPOLLOUT) known.seen |= int(Event::Writable);
  if (event.events & EPOLLRDHUP) known.is_final |= int(Event::Readable);  // the peer may still read
  if (event.events & (EPOLLHUP | EPOLLERR)) known.is_final = int(Event::Either);
  if (known.is_final && known.on_peer_shutdown) known.on_peer_shutdown->unpark();
  if (known.task && ((known.seen | known.is_final) & known.wanted)) wake(known.task);
}

int Loop::Inner::until_next_timer() const {
  if (!ready.empty()) return 0;
  if (timers.empty()) return -1;
  // Rounded up, because with 0.4 ms left, a timeout of 0 would make the loop spin until the timer
  // is due.
  auto left = std::chrono::ceil<std::chrono::milliseconds>(timers.begin()->first - Clock::now()).count();
  return static_cast<int>(std::clamp<int64_t>(left, 0, 60'000));
}

void Loop::Inner::run_posted() {
  std::vector<std::function<void()>> work;
  {
    // The work runs without the mutex, since it may call post() itself.
    std::lock_guard lock(mutex);
    work.swap(posted);
  }
  for (auto& step : work) step();
}

void Loop::Inner::run() {
  epoll_event events[256];
  std::vector<Task*> now_ready;
  for (;;) {
    int count = epoll_wait(epoll, events, std::size(events), until_next_timer());
    bool has_posted = false;
    for (int i = 0; i < count; ++i) {
      if (events[i].data.u64 == static_cast<uint64_t>(wakeup)) has_posted = true;
      else note(events[i]);
    }
    fire_timers();
    if (has_posted) {
      uint64_t ignored;
      // The counter is reset before the work is taken. In the opposite order, work posted in
      // between would lose its wake-up.
      [[maybe_unused]] auto got = read(wakeup, &ignored, sizeof ignored);
      run_posted();
    }
    // Tasks that become ready from here on run in the next round, so a task that keeps yielding
    // can't hold up events and timers.
    now_ready.swap(ready);
    for (Task* task : now_ready) resume(task);
    now_ready.clear();
    if (abandoned) {
      while (busy_threads > 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
      return;
    }
    if (tasks > 0 || !stopping) continue;
    // Also waits for a post() that is just finishing to let go of the mutex, because the loop may
    // be destroyed after the return.
    std::lock_guard lock(mutex);
    if (posted.empty()) return;
  }
}

Loop::Loop() : inner_(std::make_unique<Inner>()) {
  inner_->epoll = epoll_create1(EPOLL_CLOEXEC);
  inner_->wakeup = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
  epoll_event event{.events = EPOLLIN, .data = {.u64 = static_cast<uint64_t>(inner_->wakeup)}};
  if (inner_->epoll < 0 || inner_->wakeup < 0 || epoll_ctl(inner_->epoll, EPOLL_CTL_ADD, inner_->wakeup, &event) < 0)
    throw std::system_error(errno, std::system_category(), "can't create an event loop");
}

Loop::~Loop() {
  close(inner_->epoll);
  close(inner_->wakeup);
}

void Loop::run() {
  this_loop = inner_.get();
  inner_->run();
  this_loop = nullptr;
}

void Loop::stop() {
  inner_->post([this] { inner_->stopping = true; });
}

void release_unused_stack() {
  constexpr uintptr_t of_this_call = 512;
  Task* task = this_task();
  if (!task) return;
  // Leaves 512 bytes below this frame for the call itself, then rounds down to a page boundary.
  // The pages below that are given back, and read as zeros when the stack grows into them again.
  auto here = reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) - of_this_call;
  auto* used = reinterpret_cast<char*>(here & ~(StackAllocator::page - 1));
  if (used > task->stack) madvise(task->stack, used - task->stack, MADV_DONTNEED);
}

Watch::Watch(int descriptor) : descriptor_(descriptor) {
  if (!this_task()) return;
  // Registered once for both directions, so that later waits need no epoll_ctl(). Outside a task,
  // wait_for() takes the general route instead.
  auto everything = this_loop->begin_watch(descriptor, EPOLLIN | EPOLLOUT | EPOLLRDHUP | EPOLLET);
  if (epoll_ctl(this_loop->epoll, EPOLL_CTL_ADD, descriptor, &everything) < 0)
    throw std::system_error(errno, std::system_category(), "can't watch a file descriptor");
}

void unpark_on_peer_shutdown(int descriptor, const Parker& parker) {
  // begin_watch() resets the whole Descriptor, so a Watch created after this call would drop the
  // parker.
  if (this_task()) this_loop->at(descriptor).on_peer_shutdown = parker;
}

bool Watch::wait_for(Event event, Deadline deadline) {
  return this_task() ? this_loop->wait_for_watched(descriptor_, event, deadline)
                     : runtime::wait_for(descriptor_, event, deadline);
}

void Loop::abandon() {
  inner_->post([inner = inner_.get()] { inner->abandoned = true; });
}

void Loop::interrupt_waits() {
  inner_->post([inner = inner_.get()] {
    // Reaches only tasks that wait for a descriptor, not those that sleep or are parked. As
    // timed_out stays false, their wait returns true, as if the descriptor were ready.
    for (const Descriptor& descriptor : inner->descriptors)
      if (descriptor.task) inner->wake(descriptor.task);
  });
}

#ifdef __SANITIZE_ADDRESS__
// The sanitizers can't follow a switch of stacks, so with them, each task is a thread.
void Loop::spawn(std::function<void()> task) {
  inner_->post([inner = inner_.get(), task = std::move(task), values = task_values()]() mutable {
    ++inner->tasks;
    ++inner->busy_threads;
    std::thread([inner, task = std::move(task), values = std::move(values)] {
      loop_of_thread = inner;
      task_values() = values;
      task();
      --inner->busy_threads;
      // The count isn't atomic, so the loop's thread lowers it, as it raised it.
      inner->post([inner] { --inner->tasks; });
    }).detach();
  });
}
#else
void Loop::spawn(std::function<void()> task) {
  // The values are copied from the spawning task now, not when the loop gets to start the new one.
  inner_->post([inner = inner_.get(), task = std::move(task), values = task_values()]() mutable {
    inner->start(std::move(task), std::move(values));
  });
}
#endif

}  // namespace runtime
