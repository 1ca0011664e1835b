#pragma once
// A client's connection. One task serves all of its requests.
#include "lib/http_server/body.h"
#include "lib/http_server/buffer.h"
#include "lib/http_server/head.h"
#include "lib/runtime/client.h"

namespace http {

// The state that all connections of a server share.
struct Service {
  ServerSettings settings;
  Handler handler;
  std::atomic<bool> stopping = false;
};

enum class ReadFailure : uint8_t { Closed, TimedOut };

// Limits how long a client may pause while it sends a body or receives a response. A single pause may last
// `longest_pause`. All pauses together may last that long plus one second per KiB transferred.
class Pace {
 public:
  explicit Pace(runtime::Clock::duration longest_pause) : longest_pause_(longest_pause) {}
  void moved(size_t bytes) {
    bytes_ += bytes;
    pause_ends_.reset();
  }
  bool wait_for(runtime::Watch& socket, runtime::Event event);  // returns false if the client is too slow

 private:
  runtime::Clock::duration longest_pause_, waited_{};
  std::optional<runtime::Deadline> pause_ends_;
  uint64_t bytes_ = 0;
};

class Connection : public runtime::Client {
 public:
  Connection(const Service& service, int socket, std::string peer_address)
      : service_(service), socket_(socket), watch_(socket), peer_address_(std::move(peer_address)) {
    runtime::unpark_on_peer_shutdown(socket, status_changed);
  }
  void serve();
  bool has_disconnected() override;

  // Reads at least one byte of a body.
  std::expected<size_t, ReadFailure> read(char* into, size_t room, Pace& pace);
  bool write(std::string_view first, std::string_view second = {});
  const ServerSettings& settings() const { return service_.settings; }

 private:
  std::optional<size_t> receive_into(char* into, size_t room);
  std::optional<size_t> receive();
  bool wait_for_request();
  bool serve_request();
  std::expected<size_t, int> receive_head();
  Response handle(Request& request) const;
  bool answer(const Request& request, const Response& response, const Framing& framing, bool keep_alive);
  bool send_file(int file, uint64_t size);
  bool refuse(int status);
  void linger();

  const Service& service_;
  int socket_;
  runtime::Watch watch_;
  std::string peer_address_;
  Buffer buffer_;
  bool may_have_more_ = true;      // the last read filled the whole buffer
  bool has_begun_answer_ = false;  // the first byte of the response was already sent
  size_t received_since_pause_ = 0;
};

// The body of the current request, without the framing (its length or its chunks).
class FramedBody : public Request::Source {
 public:
  FramedBody(Connection& connection, const Framing& framing);
  Result<size_t, BodyError> read(char* into, size_t room) override;
  uint64_t length() const override { return left_; }
  // Returns whether the rest is small enough to be read and discarded, so that the connection can serve another
  // request.
  bool is_worth_finishing() const;
  bool has_ended() const { return ended_; }
  bool finish();

 private:
  Result<size_t, BodyError> receive(char* into, size_t room);
  Result<std::string, BodyError> read_line();
  Result<void, BodyError> begin_chunk();
  Result<void, BodyError> end_chunk();
  Result<void, BodyError> skip_trailers();

  Connection& connection_;
  Pace pace_;
  bool chunked_, expects_continue_, ended_ = false;
  uint64_t left_;  // bytes that remain of the body, or of the current chunk
  bool is_in_chunk_ = false;
};

}  // namespace http
