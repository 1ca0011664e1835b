/*
 * Delivers the bare content of a request's body from the connection, whether its length was
 * announced or it comes in chunks. read() is driven by left_, the bytes still due in the chunk or
 * the whole body, and by is_in_chunk_ and ended_. What it takes from the connection goes through
 * receive(), which turns failures into errors.
 */
#include <charconv>

#include "lib/http_server/connection.h"

namespace http {

FramedBody::FramedBody(Connection& connection, const Framing& framing)
    : connection_(connection),
      pace_(connection.settings().idle_timeout),
      chunked_(framing.chunked),
      expects_continue_(framing.expects_continue),
      left_(framing.length.value_or(0)) {}

Result<size_t, BodyError> FramedBody::receive(char* into, size_t room) {
  // Sent once, just before the first read, so a body that nobody reads isn't asked for.
  if (std::exchange(expects_continue_, false)) connection_.write("HTTP/1.1 100 Continue\r\n\r\n");
  auto count = connection_.read(into, room, pace_);
  if (!count && count.error() == ReadFailure::TimedOut)
    return fail(BodyError{BodyError::Kind::TimedOut, "The body was sent too slowly"});
  if (!count)
    return fail(BodyError{BodyError::Kind::Incomplete, "The connection was lost before the whole body arrived"});
  return *count;
}

Result<size_t, BodyError> FramedBody::read(char* into, size_t room) {
  if (ended_) return 0;
  // For "5\r\nhello\r\n0\r\n\r\n", left_ becomes 5, "hello" is returned and end_chunk() takes its
  // line break. The next call finds size 0, so it goes on to the trailers and ends.
  if (chunked_ && !is_in_chunk_) TRY(begin_chunk());
  if (left_ > 0) {
    size_t count = TRY(receive(into, std::min<uint64_t>(room, left_)));
    left_ -= count;
    if (chunked_ && left_ == 0) TRY(end_chunk());
    return count;
  }
  if (chunked_) TRY(skip_trailers());
  ended_ = true;
  return 0;
}

static std::unexpected<BodyError> bad_chunk() {
  return fail(BodyError{BodyError::Kind::Incomplete, "The chunked encoding of the body is malformed"});
}

// Reads byte by byte from the connection's buffer, which is fast enough because the heads of chunks are short.
Result<std::string, BodyError> FramedBody::read_line() {
  constexpr size_t longest = 4096;
  std::string line;
  while (!line.ends_with("\r\n")) {
    char c;
    TRY(receive(&c, 1));
    if (line.size() == longest || (c == '\n' && !line.ends_with('\r'))) return bad_chunk();
    line += c;
  }
  line.resize(line.size() - 2);
  return line;
}

Result<void, BodyError> FramedBody::begin_chunk() {
  auto line = TRY(read_line());
  auto [end, error] = std::from_chars(line.data(), line.data() + line.size(), left_, 16);
  // Text after the size is ignored if set off by a semicolon or blank: "1a;x" is 26. "0x5" is
  // refused, as parsing stops at the x.
  bool has_only_size = end == line.data() + line.size() || *end == ';' || *end == ' ' || *end == '\t';
  if (error != std::errc() || !has_only_size || line.find('\r') != line.npos) return bad_chunk();
  is_in_chunk_ = true;
  return {};
}

Result<void, BodyError> FramedBody::end_chunk() {
  if (!TRY(read_line()).empty()) return bad_chunk();
  is_in_chunk_ = false;
  return {};
}

Result<void, BodyError> FramedBody::skip_trailers() {
  for (size_t size = 0; size < connection_.settings().largest_head;) {
    auto line = TRY(read_line());
    if (line.empty()) return {};
    size += line.size();
  }
  return bad_chunk();
}

bool FramedBody::is_worth_finishing() const {
  constexpr uint64_t most = 256 * 1024;
  // While expects_continue_ is set, reading would first ask the client for a body that is then
  // dropped, and a chunked body doesn't tell how much is left.
  return ended_ || (!expects_continue_ && !chunked_ && left_ <= most);
}

bool FramedBody::finish() {
  char dropped[4096];
  for (;;) {
    auto count = read(dropped, sizeof dropped);
    if (!count) return false;
    if (*count == 0) return true;
  }
}

}  // namespace http
