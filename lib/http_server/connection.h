#pragma once
// One client's connection, served from its first request to its last by a task of its own.
#include "lib/http_server/body.h"
#include "lib/http_server/buffer.h"
#include "lib/http_server/head.h"
#include "lib/runtime/client.h"

namespace http {

// What the connections of a server share.
struct Service {
  ServerSettings settings;
  Handler handler;
  std::atomic<bool> stopping = false;
};

enum class ReadFailure : uint8_t { Closed, TimedOut };

// How long a client may keep us waiting within one body or answer: no single pause is longer than `longest_pause`, and
// beyond that much waiting in all it must have moved a kibibyte a second.
class Pace {
 public:
  explicit Pace(runtime::Clock::duration longest_pause) : longest_pause_(longest_pause) {}
  void moved(size_t bytes) {
    bytes_ += bytes;
    pause_ends_.reset();
  }
  bool wait_for(runtime::Watch& socket, runtime::Event event);  // false: too slow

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

  // At least one byte of a body.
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
  bool may_have_more_ = true;      // the last read got all that it asked for
  bool has_begun_answer_ = false;  // with its first byte
  size_t received_since_pause_ = 0;
};

// The body of the request under way, freed of its framing.
class FramedBody : public Request::Source {
 public:
  FramedBody(Connection& connection, const Framing& framing);
  Result<size_t, BodyError> read(char* into, size_t room) override;
  uint64_t length() const override { return left_; }
  // Whether what is left is small enough to be read and dropped, so that the connection can serve another request.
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
  uint64_t left_;  // of the body or of the chunk
  bool is_in_chunk_ = false;
};

}  // namespace http
