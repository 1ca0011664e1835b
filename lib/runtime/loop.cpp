#include "lib/runtime/loop.h"

#include <cxxabi.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/mman.h>
#include <unistd.h>

#include <system_error>
#include <thread>

namespace runtime {

thread_local Loop::Inner* this_loop = nullptr;

namespace {

// Stacks with a guard page below them. Only touched pages cost memory; finished ones are used again.
class StackAllocator {
 public:
  static constexpr size_t stack_size = 256 * 1024;
  static constexpr size_t most_kept = 256;

  boost::context::stack_context allocate() {
    void* base;
    if (!kept().empty()) {
      base = kept().back();
      kept().pop_back();
    } else {
      base = mmap(nullptr, stack_size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK | MAP_NORESERVE, -1, 0);
      if (base == MAP_FAILED) throw std::bad_alloc();
      mprotect(base, 4096, PROT_NONE);
    }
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
      Kept() { reserve(most_kept); }
      ~Kept() { for (void* base : *this) munmap(base, stack_size); }
    };
    static thread_local Kept stacks;
    return stacks;
  }
};

void swap_exception_state(void* (&other)[2]) {
  auto* mine = reinterpret_cast<void**>(abi::__cxa_get_globals());
  std::swap(mine[0], other[0]);
  std::swap(mine[1], other[1]);
}

}  // namespace

void Loop::Inner::post(std::function<void()> work) {
  {
    std::lock_guard lock(mutex);
    posted.push_back(std::move(work));
  }
  uint64_t one = 1;
  [[maybe_unused]] auto written = write(wakeup, &one, sizeof one);
}

void Loop::Inner::start(std::function<void()> work, TaskValues values) {
  auto* task = new Task{std::move(work), std::move(values)};
  task->self = boost::context::fiber(std::allocator_arg, StackAllocator(), [task](boost::context::fiber&& loop) {
    task->loop = std::move(loop);
    task->work();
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
  if (task->self) return;
  delete task;
  --tasks;
}

void Loop::Inner::wake(Task* task) {
  if (std::exchange(task->woken, true)) return;
  ready.push_back(task);
}

bool Loop::Inner::suspend(Deadline deadline) {
  Task* task = current;
  ++task->wait;
  task->woken = false;
  bool timed_out = false;
  auto timer = timers.end();
  if (deadline != never) timer = timers.emplace(deadline, task);
  task->loop = std::move(task->loop).resume();
  if (timer != timers.end()) {
    timed_out = timer->second == nullptr;
    timers.erase(timer);
  }
  return !timed_out;
}

bool Loop::Inner::wait_for(int descriptor, Event event, Deadline deadline) {
  epoll_event wanted{};
  wanted.events = EPOLLONESHOT;
  if (int(event) & 1) wanted.events |= EPOLLIN | EPOLLRDHUP;
  if (int(event) & 2) wanted.events |= EPOLLOUT;
  wanted.data.fd = descriptor;
  // Closed descriptors leave the set by themselves, so a number used again is simply not there.
  if (epoll_ctl(epoll, EPOLL_CTL_MOD, descriptor, &wanted) < 0 &&
      epoll_ctl(epoll, EPOLL_CTL_ADD, descriptor, &wanted) < 0)
    return true;  // a plain file is always ready; a bad descriptor fails at its next use
  if (waiting.size() <= static_cast<size_t>(descriptor)) waiting.resize(descriptor * 2 + 64);
  waiting[descriptor] = current;
  bool in_time = suspend(deadline);
  waiting[descriptor] = nullptr;
  if (!in_time) epoll_ctl(epoll, EPOLL_CTL_DEL, descriptor, nullptr);
  return in_time;
}

int Loop::Inner::until_next_timer() const {
  if (!ready.empty()) return 0;
  for (const auto& [deadline, task] : timers) {
    if (!task) continue;  // has fired already
    auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
    return static_cast<int>(std::clamp<int64_t>(left, 0, 60'000));
  }
  return -1;
}

void Loop::Inner::run_posted() {
  std::vector<std::function<void()>> work;
  {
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
      int descriptor = events[i].data.fd;
      if (descriptor == wakeup) has_posted = true;
      else if (Task* task = waiting[descriptor]) wake(task);
    }
    if (!timers.empty()) {
      auto now = Clock::now();
      for (auto timer = timers.begin(); timer != timers.end() && timer->first <= now; ++timer) {
        if (!timer->second || timer->second->woken) continue;
        wake(std::exchange(timer->second, nullptr));
      }
    }
    if (has_posted) {
      uint64_t ignored;
      [[maybe_unused]] auto got = read(wakeup, &ignored, sizeof ignored);
      run_posted();
    }
    now_ready.swap(ready);
    for (Task* task : now_ready) resume(task);
    now_ready.clear();
    if (tasks > 0 || !stopping) continue;
    std::lock_guard lock(mutex);
    if (posted.empty()) return;
  }
}

Loop::Loop() : inner_(std::make_unique<Inner>()) {
  inner_->epoll = epoll_create1(EPOLL_CLOEXEC);
  inner_->wakeup = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
  epoll_event event{.events = EPOLLIN, .data = {.fd = inner_->wakeup}};
  if (inner_->epoll < 0 || inner_->wakeup < 0 || epoll_ctl(inner_->epoll, EPOLL_CTL_ADD, inner_->wakeup, &event) < 0)
    throw std::system_error(errno, std::system_category(), "event loop");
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

void Loop::interrupt_waits() {
  inner_->post([inner = inner_.get()] {
    for (Task* task : inner->waiting)
      if (task) inner->wake(task);
  });
}

#ifdef __SANITIZE_ADDRESS__
// The sanitizers don't follow changes of stack: there every task is a thread.
void Loop::spawn(std::function<void()> task) {
  inner_->post([inner = inner_.get(), task = std::move(task), values = task_values()]() mutable {
    ++inner->tasks;
    std::thread([inner, task = std::move(task), values = std::move(values)] {
      task_values() = values;
      task();
      inner->post([inner] { --inner->tasks; });
    }).detach();
  });
}
#else
void Loop::spawn(std::function<void()> task) {
  inner_->post([inner = inner_.get(), task = std::move(task), values = task_values()]() mutable {
    inner->start(std::move(task), std::move(values));
  });
}
#endif

}  // namespace runtime
