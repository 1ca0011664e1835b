#include "lib/http_server/connection.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/sendfile.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <unistd.h>

#include <charconv>

#include "lib/log/log.h"

namespace http {

using runtime::Clock;
using runtime::Event;

bool Pace::wait_for(runtime::Watch& socket, Event event) {
  auto start = Clock::now();
  if (!pause_ends_) pause_ends_ = start + longest_pause_;
  auto patience_left = longest_pause_ + std::chrono::milliseconds(bytes_ * 1000 / 1024) - waited_;
  bool in_time = socket.wait_for(event, std::min(*pause_ends_, start + patience_left));
  waited_ += Clock::now() - start;
  return in_time;
}

static constexpr std::string_view beginning_of_answers = "HTTP/1.1 ";

static bool would_block() { return errno == EAGAIN || errno == EINTR; }

void Connection::serve() {
  constexpr unsigned fair_share = 64;
  for (unsigned served = 1; wait_for_request() && serve_request(); ++served)
    if (served % fair_share == 0) runtime::sleep_for({});  // yields, so that a busy client doesn't block the others
}

// Reads what has arrived. Returns the number of bytes, 0 if the client has disconnected, or nullopt if the caller must
// wait for the socket before the next call.
std::optional<size_t> Connection::receive_into(char* into, size_t room) {
  // The last read didn't fill its buffer, so it took everything that had arrived. This saves a system call that would
  // only confirm that.
  if (!std::exchange(may_have_more_, true)) return std::nullopt;
  constexpr size_t most_without_pause = 256 * 1024;
  if (received_since_pause_ > most_without_pause) {
    received_since_pause_ = 0;
    runtime::sleep_for({});  // yields, so that a client that sends faster than we read doesn't block the others
  }
  ssize_t count = recv(socket_, into, room, 0);
  if (count < 0 && would_block()) return std::nullopt;
  may_have_more_ = count <= 0 || static_cast<size_t>(count) == room;
  received_since_pause_ += std::max<ssize_t>(count, 0);
  return std::max<ssize_t>(count, 0);
}

std::optional<size_t> Connection::receive() {
  constexpr size_t room = 4096;
  auto count = receive_into(buffer_.make_room(room), room);
  buffer_.added(count.value_or(0));
  return count;
}

// Returns false if no more requests will come. Uses little memory while waiting, because most connections are idle most
// of the time.
bool Connection::wait_for_request() {
  // When the server stops, a connection whose last response came before that is still open, and a busy client may
  // already have sent its next request. So the connection stays open until `likely_pause` after that response. Later
  // responses close their connections.
  constexpr auto likely_pause = std::chrono::milliseconds(100), busy = std::chrono::milliseconds(1000);
  auto start = Clock::now(), deadline = start + service_.settings.keep_alive, soon = start + busy;
  while (buffer_.empty()) {
    if (auto count = receive()) return *count > 0;
    if (service_.stopping) deadline = std::min(deadline, start + likely_pause);
    auto now = Clock::now();
    if (now >= deadline) return false;
    buffer_.release();
    if (now >= soon) runtime::release_unused_stack();
    watch_.wait_for(Event::Readable, now < soon ? std::min(soon, deadline) : deadline);
  }
  return true;
}

// Returns the length of the request head at the start of the buffer. On failure, returns the HTTP status to reject the
// request with, or 0 if the client has disconnected.
std::expected<size_t, int> Connection::receive_head() {
  auto deadline = runtime::after(service_.settings.head_timeout);
  bool is_late = false;
  for (size_t searched = 0;;) {
    while (buffer_.view().starts_with("\r\n")) buffer_.take(2);  // some clients send an extra line break after a body
    auto bytes = buffer_.view();
    auto end = bytes.find("\r\n\r\n", searched);
    if (std::min(end, bytes.size()) > service_.settings.largest_head) return std::unexpected(431);
    if (end != bytes.npos) return end + 4;
    if (bytes.find("\n\n", searched) != bytes.npos) return std::unexpected(400);
    searched = bytes.size() < 3 ? 0 : bytes.size() - 3;

    if (is_late) return std::unexpected(408);
    auto count = receive();
    if (count == 0) return std::unexpected(0);
    is_late = Clock::now() >= deadline;  // what has arrived by then still counts
    if (!count && !is_late) watch_.wait_for(Event::Readable, deadline);
  }
}

// Returns true if the connection can serve another request.
bool Connection::serve_request() {
  Request request;  // records the current time, because its first byte has arrived
  auto head_size = receive_head();
  if (!head_size) return refuse(head_size.error());
  request.peer_address = peer_address_;
  request.stopping = &service_.stopping;
  auto framing = parse_head(buffer_.view().substr(0, *head_size), request);
  if (!framing) return refuse(framing.error());
  buffer_.take(*head_size);

  std::optional<FramedBody> body;
  if (framing->has_body())
    request.source = std::shared_ptr<Request::Source>(std::shared_ptr<void>(), &body.emplace(*this, *framing));
  runtime::task_values() = {};
  runtime::client_context() = {.client = this};
  auto response = handle(request);
  bool keep_alive = framing->keep_alive && !service_.stopping && (!body || body->is_worth_finishing());
  if (!answer(request, response, *framing, keep_alive)) return false;
  if (keep_alive) return !body || body->finish();
  if (!buffer_.empty() || (body && !body->has_ended())) linger();
  return false;
}

// A client that has only stopped sending may still read the response, but looks like one that has closed the
// connection, until something is sent to it. So this sends the first byte of the response, which is always the same. If
// the client is gone, its system then resets the connection.
bool Connection::has_disconnected() {
  pollfd state{socket_, POLLRDHUP, 0};
  poll(&state, 1, 0);
  if (state.revents & (POLLHUP | POLLERR)) return true;
  if (state.revents & POLLRDHUP && !has_begun_answer_)
    has_begun_answer_ = send(socket_, beginning_of_answers.data(), 1, MSG_NOSIGNAL) == 1;
  return false;
}

Response Connection::handle(Request& request) const {
  try {
    return service_.handler(request);
  } catch (const std::exception& error) {
    log_error("{} {} ended with an exception: {}", request.method, request.path, error.what());
  } catch (...) { log_error("{} {} ended with an unknown exception", request.method, request.path); }
  return Response{.status = 500};
}

static std::string_view date_header() {
  static thread_local time_t second = 0;
  static thread_local char text[48];
  static thread_local size_t size;
  timespec now;
  clock_gettime(CLOCK_REALTIME_COARSE, &now);
  if (now.tv_sec != second) {
    tm parts;
    second = now.tv_sec;
    size = strftime(text, sizeof text, "Date: %a, %d %b %Y %H:%M:%S GMT\r\n", gmtime_r(&second, &parts));
  }
  return {text, size};
}

static bool is_of_the_connection(std::string_view name) {
  return equals_ignoring_case(name, "Content-Length") || equals_ignoring_case(name, "Transfer-Encoding") ||
         equals_ignoring_case(name, "Connection");
}

static std::string head_of(const Response& response, std::optional<uint64_t> length, const Framing& framing,
                           bool keep_alive) {
  std::string head;
  head.reserve(512);
  head.append(beginning_of_answers).append(std::to_string(response.status)).append(" ");
  head.append(reason_phrase(response.status)).append("\r\n");
  for (const Header& header : response.headers) {
    if (is_of_the_connection(header.name)) continue;
    head.append(header.name).append(": ");
    // A line break inside a value would begin another header.
    for (char c : header.value) head += c == '\r' || c == '\n' || c == '\0' ? ' ' : c;
    head += "\r\n";
  }
  if (length) head.append("Content-Length: ").append(std::to_string(*length)).append("\r\n");
  head += date_header();
  if (!keep_alive) head += "Connection: close\r\n";
  else if (framing.is_http_1_0) head += "Connection: keep-alive\r\n";
  return head += "\r\n";
}

namespace {
struct OpenFile {
  explicit OpenFile(const std::filesystem::path& path) : descriptor(open(path.c_str(), O_RDONLY | O_CLOEXEC)) {
    struct stat status;
    if (descriptor >= 0 && fstat(descriptor, &status) == 0) size = status.st_size;
  }
  ~OpenFile() { close(descriptor); }
  OpenFile(const OpenFile&) = delete;
  int descriptor;
  uint64_t size = 0;
};
}  // namespace

bool Connection::answer(const Request& request, const Response& response, const Framing& framing, bool keep_alive) {
  std::optional<OpenFile> file;
  if (response.file && file.emplace(*response.file).descriptor < 0) {
    log_error("Can't open {} to send it: {}", response.file->string(), strerror(errno));
    return answer(request, Response{.status = 500}, framing, keep_alive);
  }
  bool has_no_body = response.status < 200 || response.status == 204 || response.status == 304;
  std::optional<uint64_t> length;
  if (!has_no_body) length = file ? file->size : response.body.size();
  if (has_no_body || request.method == "HEAD") {
    // A handler may know the length of the body without creating it.
    auto known = response.headers.get("Content-Length");
    uint64_t announced;
    if (known && !has_no_body && length == 0 &&
        std::from_chars(known->begin(), known->end(), announced).ec == std::errc())
      length = announced;
    return write(head_of(response, length, framing, keep_alive));
  }
  auto head = head_of(response, length, framing, keep_alive);
  if (file) return write(head) && send_file(file->descriptor, file->size);
  return write(head, response.body);
}

// Rejects a request that could not be parsed, and closes the connection, because the start of the next request is
// unknown.
bool Connection::refuse(int status) {
  if (status == 0) return false;
  if (write(head_of(Response{.status = status}, 0, Framing{}, false))) linger();
  return false;
}

// Waits until the client has finished sending. Otherwise, closing the connection with unread bytes would reset it, and
// the client could lose the response.
void Connection::linger() {
  constexpr auto longest = std::chrono::seconds(5);
  shutdown(socket_, SHUT_WR);
  auto deadline = runtime::after(std::min<Clock::duration>(longest, service_.settings.idle_timeout));
  while (Clock::now() < deadline) {
    buffer_.clear();
    auto count = receive();
    if (count == 0) return;
    if (!count) watch_.wait_for(Event::Readable, deadline);
  }
}

std::expected<size_t, ReadFailure> Connection::read(char* into, size_t room, Pace& pace) {
  constexpr size_t worth_a_call = 4096;
  for (;;) {
    if (!buffer_.empty()) {
      size_t count = buffer_.view().copy(into, room);
      buffer_.take(count);
      return count;
    }
    auto count = room < worth_a_call ? receive() : receive_into(into, room);
    if (count) pace.moved(*count);
    if (count == 0) return std::unexpected(ReadFailure::Closed);
    if (count && room >= worth_a_call) return *count;
    if (!count && !pace.wait_for(watch_, Event::Readable)) return std::unexpected(ReadFailure::TimedOut);
  }
}

bool Connection::write(std::string_view first, std::string_view second) {
  Pace pace(service_.settings.idle_timeout);
  if (std::exchange(has_begun_answer_, false)) first.remove_prefix(1);
  const size_t size = first.size() + second.size();
  HeldMemory memory;
  while (!first.empty() || !second.empty()) {
    iovec pieces[] = {{const_cast<char*>(first.data()), first.size()},
                      {const_cast<char*>(second.data()), second.size()}};
    msghdr message{.msg_iov = pieces, .msg_iovlen = 2};
    ssize_t count = sendmsg(socket_, &message, MSG_NOSIGNAL);
    if (count < 0 && !would_block()) return false;
    if (count < 0 && !memory.set(size)) return false;
    if (count < 0 && !pace.wait_for(watch_, Event::Writable)) return false;
    if (count <= 0) continue;
    pace.moved(count);
    size_t of_first = std::min<size_t>(count, first.size());
    first.remove_prefix(of_first);
    second.remove_prefix(count - of_first);
  }
  return true;
}

bool Connection::send_file(int file, uint64_t size) {
  Pace pace(service_.settings.idle_timeout);
  for (off_t sent = 0; static_cast<uint64_t>(sent) < size;) {
    // Reading the file may block, and must not delay the other connections.
    int error = 0;
    ssize_t count = runtime::offload([&] {
      ssize_t count = sendfile(socket_, file, &sent, std::min<uint64_t>(size - sent, 1 << 20));
      error = errno;
      return count;
    });
    if (count > 0) pace.moved(count);
    else if (count == 0 || (error != EAGAIN && error != EINTR))
      return false;  // the file was truncated, or the client has disconnected
    else if (!pace.wait_for(watch_, Event::Writable)) return false;
  }
  return true;
}

}  // namespace http
