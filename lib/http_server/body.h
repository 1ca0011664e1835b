#pragma once
// Where a request's body comes from, and its bytes with the content encoding undone.
#include "lib/files/temporary_file.h"
#include "lib/http_server/held_memory.h"
#include "lib/http_server/http_server.h"
#include "lib/runtime/fair_semaphore.h"

namespace http {

struct Request::Source {
  virtual ~Source() = default;
  // The next bytes as they were sent, 0 at the end.
  virtual Result<size_t, BodyError> read(char* into, size_t room) = 0;
  virtual uint64_t length() const = 0;  // what is known to come, 0 otherwise

  HeldMemory memory;           // what is kept of it until the request has ended
  bool is_over_limit = false;  // see record_body_usage()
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

// Says how much of a body is in memory now, and in which file the rest is. Fails when its address has too much under
// way: then the answer is 429, whatever the handler makes of it.
Result<void, BodyError> record_body_usage(Request::Source* body, uint64_t in_memory,
                                          const TemporaryFile* file = nullptr);
inline bool is_over_limit(const Request& request) { return request.source && request.source->is_over_limit; }

// Adds to a temporary file, which is made when there is none yet.
Result<void, BodyError> spool(std::string_view bytes, std::shared_ptr<TemporaryFile>& into);

class BodyReader {
 public:
  // Of a body that is or becomes larger, the rest isn't read. Waits for the whole of an encoded one: a decoder can take
  // megabytes, and a client who falls silent is to hold no more than he has sent.
  static Result<BodyReader, BodyError> open(Request& request, uint64_t largest);
  Result<size_t, BodyError> read(char* into, size_t room);  // 0 at the end
  uint64_t packed_size() const;                             // as it was sent; UINT64_MAX when it is not encoded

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
  std::string sent_;            // received, to be decoded
  std::string_view undecoded_;  // the rest of it
  bool has_more_output_ = false;
  size_t made_since_pause_ = 0;
  uint64_t made_ = 0;  // handed over so far
};

}  // namespace http
