/*
 * Reads request bodies, undoes their Content-Encoding and enforces size limits on the way.
 * BodyReader::open chooses a decoder; an encoded body is first received whole into a Received,
 * which then replaces the request as the reader's source. From there, read pulls sent bytes
 * through decode, or directly if there is no decoder, and counts what comes out. A count of 0
 * means the end of the body, which is what read_body waits for while it grows its string.
 */
#include "lib/http_server/body.h"

#include <brotli/decode.h>
#include <zlib.h>
#include <zstd.h>

#include <fstream>

#include "lib/encoding/unpacked_size.h"
#include "lib/http_server/buffer.h"
#include "lib/http_server/head.h"
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"

namespace http {

namespace {

class ZlibDecoder : public Decoder {  // gzip and deflate
 public:
  ZlibDecoder() {
    // Adding 32 makes zlib detect from the header whether the data is in gzip or zlib format, so
    // one class serves both encodings.
    constexpr int largest_window = 15, either_header = 32;
    inflateInit2(&stream_, largest_window + either_header);
  }
  ~ZlibDecoder() override { inflateEnd(&stream_); }

  std::optional<size_t> decode(std::string_view& input, char* into, size_t room) override {
    if (is_complete_) {
      // Resetting without new input would begin another stream that never ends, and a complete
      // body would look cut off.
      if (input.empty()) return 0;
      inflateReset(&stream_);  // the input may consist of several gzip files
    }
    stream_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data()));
    stream_.avail_in = static_cast<uInt>(input.size());
    stream_.next_out = reinterpret_cast<Bytef*>(into);
    stream_.avail_out = static_cast<uInt>(room);
    int status = inflate(&stream_, Z_NO_FLUSH);
    // Z_BUF_ERROR only means that no progress was possible with this input and room, so it is not
    // a failure.
    if (status != Z_OK && status != Z_STREAM_END && status != Z_BUF_ERROR) return std::nullopt;
    is_complete_ = status == Z_STREAM_END;
    input.remove_prefix(input.size() - stream_.avail_in);
    return room - stream_.avail_out;
  }

 private:
  z_stream stream_{};
};

class BrotliDecoder : public Decoder {
 public:
  ~BrotliDecoder() override { BrotliDecoderDestroyInstance(state_); }

  std::optional<size_t> decode(std::string_view& input, char* into, size_t room) override {
    // A brotli body is a single stream, so bytes after its end are an error. has_begun_ keeps this
    // rule from applying before the first call has decoded anything.
    if (is_complete_ && (input.empty() || has_begun_)) return input.empty() ? std::optional(size_t(0)) : std::nullopt;
    has_begun_ = true;
    auto* next_in = reinterpret_cast<const uint8_t*>(input.data());
    auto* next_out = reinterpret_cast<uint8_t*>(into);
    size_t left_in = input.size(), left_out = room;
    auto status = BrotliDecoderDecompressStream(state_, &left_in, &next_in, &left_out, &next_out, nullptr);
    if (status == BROTLI_DECODER_RESULT_ERROR) return std::nullopt;
    is_complete_ = status == BROTLI_DECODER_RESULT_SUCCESS;
    input.remove_prefix(input.size() - left_in);
    return room - left_out;
  }

 private:
  BrotliDecoderState* state_ = BrotliDecoderCreateInstance(nullptr, nullptr, nullptr);
  bool has_begun_ = false;
};

class ZstdDecoder : public Decoder {
 public:
  ZstdDecoder() {
    constexpr int largest_window = 23;  // 8 MiB, which every reader of this content encoding must support
    ZSTD_DCtx_setParameter(context_, ZSTD_d_windowLogMax, largest_window);
  }
  ~ZstdDecoder() override { ZSTD_freeDCtx(context_); }

  std::optional<size_t> decode(std::string_view& input, char* into, size_t room) override {
    // After a frame has ended, another call would expect the next frame and return a nonzero hint,
    // which would clear is_complete_ although nothing is missing.
    if (is_complete_ && input.empty()) return 0;
    ZSTD_inBuffer in{input.data(), input.size(), 0};
    ZSTD_outBuffer out{into, room, 0};
    size_t left = ZSTD_decompressStream(context_, &out, &in);
    if (ZSTD_isError(left)) return std::nullopt;
    // Zero means that a frame is fully decoded and its output handed over. More input after that
    // starts another frame.
    is_complete_ = left == 0;
    input.remove_prefix(in.pos);
    return out.pos;
  }

 private:
  ZSTD_DCtx* context_ = ZSTD_createDCtx();
};

using MakeDecoder = std::unique_ptr<Decoder> (*)();
template <class T>
std::unique_ptr<Decoder> make() {
  return std::make_unique<T>();
}

constexpr std::pair<std::string_view, MakeDecoder> decoders[] = {{"gzip", make<ZlibDecoder>},
                                                                 {"x-gzip", make<ZlibDecoder>},
                                                                 {"deflate", make<ZlibDecoder>},
                                                                 {"br", make<BrotliDecoder>},
                                                                 {"zstd", make<ZstdDecoder>}};

// Returns null if the body is not encoded.
Result<MakeDecoder, BodyError> find_decoder(const Headers& headers) {
  MakeDecoder found = nullptr;
  for (auto value : headers.all("Content-Encoding")) {
    bool is_known = true;
    each_word(value, [&](std::string_view encoding) {
      if (equals_ignoring_case(encoding, "identity")) return;
      auto known = std::ranges::find_if(decoders, [&](auto& d) { return equals_ignoring_case(encoding, d.first); });
      // Only one real encoding is accepted, also across several headers: "identity, gzip" gives
      // the gzip decoder, while "gzip, br" fails at "br" because found is already set.
      is_known = is_known && !found && known != std::end(decoders);
      if (is_known) found = known->second;
    });
    if (!is_known)
      return fail(BodyError{BodyError::Kind::BadEncoding, fmt::format("Unsupported content encoding: {}", value)});
  }
  return found;
}

std::unexpected<BodyError> too_large(size_t limit) {
  return fail(BodyError{BodyError::Kind::TooLarge, fmt::format("The body is larger than {} bytes", limit)});
}

}  // namespace

// Callers pass the whole amount they now hold in memory, not the increase. Without a source there
// is nothing to account to, and the call succeeds.
Result<void, BodyError> record_body_usage(Request::Source* body, uint64_t in_memory, const TemporaryFile* file) {
  if (!body) return {};
  body->is_over_limit = !body->memory.set(in_memory) || (file && !file->leaves_room_for_others());
  if (!body->is_over_limit) return {};
  return fail(BodyError{BodyError::Kind::TooLarge, "Too many large requests from this address are in progress"});
}

Result<void, BodyError> spool(std::string_view bytes, std::shared_ptr<TemporaryFile>& into) {
  auto write = [&]() -> Result<void> {
    // The file is created on the first call, so bodies that never need one don't touch the disk.
    if (!into) into = std::make_shared<TemporaryFile>(TRY(TemporaryFile::create()));
    return into->append(bytes);
  };
  auto written = write();
  if (written) return {};
  log_error("Can't write a request body to a temporary file: {}", written.error().message());
  return fail(BodyError{BodyError::Kind::Storage, written.error().message()});
}

// An encoded body as it was sent. If it is large, its beginning is in a file.
class BodyReader::Received : public Request::Source {
 public:
  Result<void, BodyError> receive(BodyReader& from) {
    constexpr size_t most_in_memory = 64 << 10;
    for (;;) {
      // The room grows with the body. If each read fills it, the reads are 4, 4, 8, 16 and 32 KiB,
      // which add up to the 64 KiB that go to the file.
      size_t room = std::clamp<size_t>(size_, 4096, most_in_memory);
      auto count = from.read_sent(end_.make_room(room), room);
      end_.added(count.value_or(0));
      if (!count) return std::unexpected(count.error());
      if (*count == 0) return {};
      // This counts bytes as sent, so an encoded body must fit the limit even before it is
      // decoded.
      if ((size_ += *count) > from.largest_) return too_large(from.largest_);
      if (end_.view().size() < most_in_memory) continue;
      TRY(spool(end_.view(), file_));
      TRY(record_body_usage(from.source_, 0, file_.get()));
      // From here on, the file holds the earlier bytes and end_ only those that came later, an
      // order that read depends on.
      end_.clear();
    }
  }

  Result<size_t, BodyError> read(char* into, size_t room) override {
    if (file_ && !beginning_.is_open()) beginning_.open(file_->path(), std::ios::binary);
    // The file is read to its end first. Then gcount stays 0, and the rest comes from end_, from
    // which bytes are removed as they are copied.
    size_t count = file_ ? runtime::offload([&] { return beginning_.read(into, room).gcount(); }) : 0;
    if (count > 0) return count;
    count = end_.view().copy(into, room);
    end_.take(count);
    return count;
  }
  uint64_t length() const override { return size_; }

  // Limits how many bodies are decoded at once, because each decoder may use megabytes. Small bodies don't wait for
  // large ones. A disconnected client gets a permit, too: it may be a worker, which doesn't wait for the response to
  // its report, and the sender isn't known yet.
  runtime::FairSemaphore::Permit acquire_permit() const {
    // The semaphores are static and thus shared by all requests. Whether a body is large is known
    // only after receive, which sets file_ once 64 KiB have gathered.
    static runtime::FairSemaphore for_small({.shared = 8}), for_large({.shared = 8});
    return (file_ ? for_large : for_small).acquire_even_if_disconnected();
  }

 private:
  uint64_t size_ = 0;
  std::shared_ptr<TemporaryFile> file_;
  std::ifstream beginning_;
  Buffer end_;
};

Result<BodyReader, BodyError> BodyReader::open(Request& request, uint64_t largest) {
  BodyReader reader(request, largest);
  auto make_decoder = TRY(find_decoder(request.headers));
  if ((request.source ? request.source->length() : request.given_body.size()) > largest) return too_large(largest);
  if (!make_decoder) return reader;
  auto received = std::make_shared<Received>();
  // Receiving comes before the permit, so a slow sender doesn't occupy one of the decoding places.
  // It also has to come before source_ is replaced, because receive reads through the reader's
  // original source.
  TRY(received->receive(reader));
  reader.permit_ = received->acquire_permit();
  reader.source_ = received.get();
  reader.received_ = std::move(received);
  // The decoder is created only once the permit is held, so waiting requests don't have its memory
  // allocated.
  reader.decoder_ = make_decoder();
  return reader;
}

uint64_t BodyReader::packed_size() const { return received_ ? received_->length() : UINT64_MAX; }

Result<size_t, BodyError> BodyReader::read_sent(char* into, size_t room) {
  if (source_) return source_->read(into, room);
  size_t count = given_.copy(into, room);
  given_.remove_prefix(count);
  return count;
}

// Both limits are checked after the bytes were written, so on an error the caller must discard
// what is in the buffer. The first limit depends on the packed size and catches extreme
// compression, the second is the caller's own.
Result<size_t, BodyError> BodyReader::read(char* into, size_t room) {
  size_t count = TRY(decoder_ ? decode(into, room) : read_sent(into, room));
  made_ += count;
  if (decoder_ && made_ > largest_unpacked_size(packed_size()))
    return fail(BodyError{BodyError::Kind::BadEncoding, "The body is too large after decompression"});
  if (made_ > largest_) return too_large(largest_);
  return count;
}

// The room must not be 0, because a result of 0 bytes would then count as a full buffer and the
// loop would not end.
Result<size_t, BodyError> BodyReader::decode(char* into, size_t room) {
  constexpr size_t piece = 16 * 1024, most_without_pause = 1 << 20;
  for (;;) {
    // undecoded_ is a view into sent_, so sent_ may be refilled only when the view is used up. If
    // the last output filled the room, the decoder may hold more and is called again without new
    // input.
    if (undecoded_.empty() && !has_more_output_) {
      sent_.resize(piece);
      size_t count = TRY(read_sent(sent_.data(), piece));
      if (count == 0 && !decoder_->is_complete())
        return fail(BodyError{BodyError::Kind::BadEncoding, "The compressed body is incomplete"});
      if (count == 0) return 0;
      undecoded_ = std::string_view(sent_).substr(0, count);
    }
    auto made = decoder_->decode(undecoded_, into, room);
    if (!made)
      return fail(BodyError{BodyError::Kind::BadEncoding, "The body does not match its Content-Encoding header"});
    has_more_output_ = *made == room;
    // The decoder may take input without producing output, for example from a header. Returning 0
    // here would signal the end of the body.
    if (*made == 0) continue;
    // With 64 KiB per call, the sum is exactly 1 MiB after 16 calls, and the 17th one pauses.
    if ((made_since_pause_ += *made) > most_without_pause) {
      made_since_pause_ = 0;
      runtime::sleep_for({});  // yields, because even a small body can take long to decode
    }
    return *made;
  }
}

Result<std::string, BodyError> Request::read_body(size_t limit) {
  auto reader = TRY(BodyReader::open(*this, limit));
  std::string body;
  for (size_t size = 0;;) {
    // The one byte above the limit lets the reader notice a body that is too large. With a limit
    // of 10,000 and full reads, the sizes are 4096, 8192 and 10,001; a body of exactly 10,000
    // bytes still has room for the last read that returns 0.
    body.resize(std::min(std::max<size_t>(size * 2, 4096), limit + 1));
    TRY(record_body_usage(source.get(), body.size()));
    size_t count = TRY(reader.read(body.data() + size, body.size() - size));
    size += count;
    if (count > 0) continue;
    body.resize(size);
    return body;
  }
}

}  // namespace http
