#pragma once
// Reads the body of a request and undoes its content encoding.
#include "lib/files/temporary_file.h"
#include "lib/http_server/held_memory.h"
#include "lib/http_server/http_server.h"
#include "lib/runtime/fair_semaphore.h"

namespace http {

struct Request::Source {
  virtual ~Source() = default;
  // Reads the next bytes as they were sent. Returns 0 at the end.
  virtual Result<size_t, BodyError> read(char* into, size_t room) = 0;
  virtual uint64_t length() const = 0;  // the number of bytes that are known to follow, or 0 if it is unknown

  HeldMemory memory;           // the part of the body that is kept until the request has ended
  bool is_over_limit = false;  // see record_body_usage()
};

// Undoes one content encoding piece by piece, so that the caller limits how much is decoded at a time.
class Decoder {
 public:
  virtual ~Decoder() = default;
  // Removes the bytes that it uses from `input`. Returns the number of decoded bytes, or nullopt if the input is
  // invalid.
  virtual std::optional<size_t> decode(std::string_view& input, char* into, size_t room) = 0;
  bool is_complete() const { return is_complete_; }  // returns whether the input may end here

 protected:
  bool is_complete_ = true;
};

// Records how much of a body is in memory now, and which file contains the rest. Fails if the client's address uses too
// much. The client then gets 429, whatever the handler returns.
Result<void, BodyError> record_body_usage(Request::Source* body, uint64_t in_memory,
                                          const TemporaryFile* file = nullptr);
inline bool is_over_limit(const Request& request) { return request.source && request.source->is_over_limit; }

// Appends to a temporary file, and creates it first if `into` is null.
Result<void, BodyError> spool(std::string_view bytes, std::shared_ptr<TemporaryFile>& into);

class BodyReader {
 public:
  // Prepares to read a body. This and read() fail as soon as the body is known to be larger than `largest`. If the body
  // is encoded, this waits until all of it has arrived: a decoder can use megabytes, and a client that stops sending
  // must not occupy more memory than it has sent.
  static Result<BodyReader, BodyError> open(Request& request, uint64_t largest);
  Result<size_t, BodyError> read(char* into, size_t room);  // returns 0 at the end
  uint64_t packed_size() const;                             // the size before decoding, UINT64_MAX if it isn't encoded

 private:
  class Received;
  BodyReader(Request& request, uint64_t largest)
      : source_(request.source.get()), given_(request.given_body), largest_(largest) {}
  Result<size_t, BodyError> read_sent(char* into, size_t room);
  Result<size_t, BodyError> decode(char* into, size_t room);

  Request::Source* source_;
  std::string_view given_;  // the rest of request.given_body
  uint64_t largest_;
  std::shared_ptr<Received> received_;
  std::optional<runtime::FairSemaphore::Permit> permit_;
  std::unique_ptr<Decoder> decoder_;
  std::string sent_;            // the piece that is being decoded
  std::string_view undecoded_;  // the rest of that piece
  bool has_more_output_ = false;
  size_t made_since_pause_ = 0;
  uint64_t made_ = 0;  // the number of bytes that read() has returned so far
};

}  // namespace http
