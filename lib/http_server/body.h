#pragma once
// Where a request's body comes from, and its bytes with the content encoding undone.
#include "lib/http_server/http_server.h"

namespace http {

struct Request::Source {
  virtual ~Source() = default;
  // The next bytes as they were sent, 0 at the end.
  virtual Result<size_t, BodyError> read(char* into, size_t room) = 0;
  virtual uint64_t length() const = 0;  // what is known to come, 0 otherwise
};

// Undoes one content encoding piece by piece, so that nobody holds more than he asked for.
class Decoder {
 public:
  virtual ~Decoder() = default;
  // Takes from the input what it uses and gives the bytes made; nothing on broken input.
  virtual std::optional<size_t> decode(std::string_view& input, char* into, size_t room) = 0;
  bool is_complete() const { return is_complete_; }  // the input may end here

 protected:
  bool is_complete_ = true;
};
std::unique_ptr<Decoder> make_decoder(std::string_view encoding);  // null when it is unknown

class BodyReader {
 public:
  static Result<BodyReader, BodyError> open(Request& request);
  Result<size_t, BodyError> read(char* into, size_t room);  // 0 at the end
  uint64_t length() const;                                  // what is known to come, 0 otherwise
  // Whether decoding has made far more of the bytes received than honest content gives.
  bool has_grown_too_much() const;

 private:
  explicit BodyReader(Request& request) : source_(request.source.get()), given_(request.given_body) {}
  Result<size_t, BodyError> read_sent(char* into, size_t room);

  Request::Source* source_;
  std::string_view given_;  // the rest of request.given_body
  std::unique_ptr<Decoder> decoder_;
  std::string sent_;            // received, to be decoded
  std::string_view undecoded_;  // the rest of it
  bool has_more_output_ = false;
  size_t made_since_pause_ = 0;
  uint64_t received_ = 0, made_ = 0;  // of an encoded body
};

}  // namespace http
