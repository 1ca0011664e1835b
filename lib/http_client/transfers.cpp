/*
 * Runs the HTTP requests of one thread's tasks through libcurl's socket interface. perform adds a
 * transfer to the multi handle and waits; libcurl tells watch_socket and set_timer which sockets
 * and timeout it needs, and both feed one epoll descriptor. A task that finds is_driven_ false
 * waits on that descriptor and passes its events back to libcurl, while ended transfers get their
 * result and a wake-up. The tasks share is_driven_ and under_way_ without a lock.
 */
#include "lib/http_client/transfers.h"

#include <sys/epoll.h>
#include <sys/timerfd.h>
#include <unistd.h>

#include "lib/log/log.h"
#include "lib/runtime/long_wait.h"

namespace http {

Transfers& Transfers::of_this_thread() {
  static thread_local Transfers transfers;
  return transfers;
}

bool Transfers::set_up() {
  if (multi_) return true;
  // A static local is initialized once per process, so all threads share this one outcome.
  static const CURLcode prepared = curl_global_init(CURL_GLOBAL_DEFAULT);
  epoll_ = epoll_create1(EPOLL_CLOEXEC);
  timer_ = timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC);
  epoll_event event{.events = EPOLLIN, .data = {.fd = timer_}};
  if (prepared == CURLE_OK && epoll_ctl(epoll_, EPOLL_CTL_ADD, timer_, &event) == 0) multi_ = curl_multi_init();
  if (!multi_) {
    log_error("Can't send HTTP requests: {}", strerror(errno));
    tear_down();
    return false;
  }
  curl_multi_setopt(multi_, CURLMOPT_SOCKETFUNCTION, watch_socket);
  curl_multi_setopt(multi_, CURLMOPT_SOCKETDATA, this);
  curl_multi_setopt(multi_, CURLMOPT_TIMERFUNCTION, set_timer);
  curl_multi_setopt(multi_, CURLMOPT_TIMERDATA, this);
  return true;
}

void Transfers::tear_down() {
  // The multi handle goes first, because its cleanup may still call watch_socket or set_timer,
  // which use the two descriptors.
  curl_multi_cleanup(std::exchange(multi_, nullptr));
  close(std::exchange(timer_, -1));
  close(std::exchange(epoll_, -1));
}

int Transfers::watch_socket(CURL*, curl_socket_t socket, int what, void* self, void* is_known) {
  auto& transfers = *static_cast<Transfers*>(self);
  if (what == CURL_POLL_REMOVE) {
    epoll_ctl(transfers.epoll_, EPOLL_CTL_DEL, socket, nullptr);
    return 0;
  }
  epoll_event event{};
  if (what & CURL_POLL_IN) event.events |= EPOLLIN;
  if (what & CURL_POLL_OUT) event.events |= EPOLLOUT;
  event.data.fd = socket;
  epoll_ctl(transfers.epoll_, is_known ? EPOLL_CTL_MOD : EPOLL_CTL_ADD, socket, &event);
  curl_multi_assign(transfers.multi_, socket, &transfers);  // passed as `is_known` from now on
  return 0;
}

int Transfers::set_timer(CURLM*, long milliseconds, void* self) {
  itimerspec time{};  // all zero stops the timer
  if (milliseconds >= 0) {
    time.it_value.tv_sec = milliseconds / 1000;
    // An all-zero time would stop the timer, so 1 ns is added: 0 ms becomes 1 ns, and 1500 ms
    // becomes 1 s and 500,000,001 ns.
    time.it_value.tv_nsec = milliseconds % 1000 * 1'000'000 + 1;
  }
  return timerfd_settime(static_cast<Transfers*>(self)->timer_, 0, &time, nullptr);
}

void Transfers::perform(Transfer& transfer) {
  runtime::assert_no_resource_held();
  curl_easy_setopt(transfer.easy, CURLOPT_PRIVATE, &transfer);
  if (!set_up() || curl_multi_add_handle(multi_, transfer.easy) != CURLM_OK) {
    transfer.result = CURLE_FAILED_INIT;
    return;
  }
  under_way_.push_back(&transfer);
  wait(transfer);
  // under_way_ and the multi handle lead to the caller's transfer by bare pointers, so both links
  // must end before perform returns, also after a timeout.
  std::erase(under_way_, &transfer);
  curl_multi_remove_handle(multi_, transfer.easy);
  // The woken task finds is_driven_ false in wait and starts to drive. If its own transfer is
  // already done, it leaves through this line as well and wakes the next one.
  if (!is_driven_ && !under_way_.empty()) under_way_.front()->parker.unpark();
}

void Transfers::wait(Transfer& transfer) {
  // The deadline is computed anew in each round because last_activity may have moved. With a
  // timeout of 30 s and activity at second 20, a task that wakes at second 30 waits on until
  // second 50.
  while (!transfer.is_done) {
    if (runtime::Clock::now() >= transfer.idle_deadline()) {
      transfer.result = CURLE_OPERATION_TIMEDOUT;
      return;
    }
    if (is_driven_) transfer.parker.park(transfer.idle_deadline());
    else drive_until_done(transfer);
  }
}

void Transfers::drive_until_done(Transfer& transfer) {
  is_driven_ = true;
  while (!transfer.is_done && runtime::Clock::now() < transfer.idle_deadline())
    if (runtime::wait_for(epoll_, runtime::Event::Readable, transfer.idle_deadline())) handle_events();
  is_driven_ = false;
}

void Transfers::handle_events() {
  epoll_event events[256];
  int count = epoll_wait(epoll_, events, std::size(events), 0), running;
  for (int i = 0; i < count; ++i) {
    int descriptor = events[i].data.fd;
    uint32_t happened = events[i].events;
    if (descriptor == timer_) {
      uint64_t ignored;
      // The timer stays readable until it is read. An earlier event of this batch may have set it
      // again, in which case the nonblocking read returns at once with nothing.
      [[maybe_unused]] auto got = read(timer_, &ignored, sizeof ignored);
      curl_multi_socket_action(multi_, CURL_SOCKET_TIMEOUT, 0, &running);
    } else {
      int action = (happened & EPOLLIN ? CURL_CSELECT_IN : 0) | (happened & EPOLLOUT ? CURL_CSELECT_OUT : 0) |
                   (happened & (EPOLLERR | EPOLLHUP) ? CURL_CSELECT_ERR : 0);
      curl_multi_socket_action(multi_, descriptor, action, &running);
    }
  }
  finish_ended_transfers();
}

void Transfers::finish_ended_transfers() {
  int left;
  while (CURLMsg* message = curl_multi_info_read(multi_, &left)) {
    Transfer* transfer = nullptr;
    curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
    transfer->result = message->data.result;
    transfer->is_done = true;
    transfer->parker.unpark();
  }
}

}  // namespace http
