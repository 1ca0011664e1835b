#include "lib/http_server/body.h"

#include <brotli/decode.h>
#include <zlib.h>
#include <zstd.h>

#include "lib/http_server/head.h"
#include "lib/runtime/runtime.h"

namespace http {

namespace {

class ZlibDecoder : public Decoder {  // gzip and deflate
 public:
  ZlibDecoder() {
    constexpr int largest_window = 15, either_header = 32;
    inflateInit2(&stream_, largest_window + either_header);
  }
  ~ZlibDecoder() override { inflateEnd(&stream_); }

  std::optional<size_t> decode(std::string_view& input, char* into, size_t room) override {
    if (is_complete_) {
      if (input.empty()) return 0;
      inflateReset(&stream_);  // gzip files may follow one another
    }
    stream_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data()));
    stream_.avail_in = static_cast<uInt>(input.size());
    stream_.next_out = reinterpret_cast<Bytef*>(into);
    stream_.avail_out = static_cast<uInt>(room);
    int status = inflate(&stream_, Z_NO_FLUSH);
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
    constexpr int largest_window = 23;  // 8 MiB, what the content encoding asks a reader to support
    ZSTD_DCtx_setParameter(context_, ZSTD_d_windowLogMax, largest_window);
  }
  ~ZstdDecoder() override { ZSTD_freeDCtx(context_); }

  std::optional<size_t> decode(std::string_view& input, char* into, size_t room) override {
    if (is_complete_ && input.empty()) return 0;
    ZSTD_inBuffer in{input.data(), input.size(), 0};
    ZSTD_outBuffer out{into, room, 0};
    size_t left = ZSTD_decompressStream(context_, &out, &in);
    if (ZSTD_isError(left)) return std::nullopt;
    is_complete_ = left == 0;
    input.remove_prefix(in.pos);
    return out.pos;
  }

 private:
  ZSTD_DCtx* context_ = ZSTD_createDCtx();
};

}  // namespace

std::unique_ptr<Decoder> make_decoder(std::string_view encoding) {
  for (auto name : {"gzip", "x-gzip", "deflate"})
    if (equals_ignoring_case(encoding, name)) return std::make_unique<ZlibDecoder>();
  if (equals_ignoring_case(encoding, "br")) return std::make_unique<BrotliDecoder>();
  if (equals_ignoring_case(encoding, "zstd")) return std::make_unique<ZstdDecoder>();
  return nullptr;
}

Result<BodyReader, BodyError> BodyReader::open(Request& request) {
  BodyReader reader(request);
  for (auto value : request.headers.all("Content-Encoding")) {
    bool is_known = true;
    each_word(value, [&](std::string_view encoding) {
      if (equals_ignoring_case(encoding, "identity")) return;
      is_known = is_known && !reader.decoder_ && (reader.decoder_ = make_decoder(encoding));
    });
    if (!is_known)
      return fail(BodyError{BodyError::Kind::BadEncoding, fmt::format("Unsupported content encoding: {}", value)});
  }
  return reader;
}

uint64_t BodyReader::length() const {
  if (decoder_) return 0;
  return source_ ? source_->length() : given_.size();
}

bool BodyReader::has_grown_too_much() const {
  constexpr uint64_t always_allowed = 4 << 20, largest_ratio = 100;
  return made_ > always_allowed + largest_ratio * received_;
}

Result<size_t, BodyError> BodyReader::read_sent(char* into, size_t room) {
  if (source_) return source_->read(into, room);
  size_t count = given_.copy(into, room);
  given_.remove_prefix(count);
  return count;
}

Result<size_t, BodyError> BodyReader::read(char* into, size_t room) {
  if (!decoder_) return read_sent(into, room);
  constexpr size_t piece = 16 * 1024, most_without_pause = 1 << 20;
  for (;;) {
    if (undecoded_.empty() && !has_more_output_) {
      sent_.resize(piece);
      size_t count = TRY(read_sent(sent_.data(), piece));
      if (count == 0 && !decoder_->is_complete())
        return fail(BodyError{BodyError::Kind::BadEncoding, "The encoded body is cut short"});
      if (count == 0) return 0;
      received_ += count;
      undecoded_ = std::string_view(sent_).substr(0, count);
    }
    auto made = decoder_->decode(undecoded_, into, room);
    if (!made) return fail(BodyError{BodyError::Kind::BadEncoding, "The body is not in the encoding that it claims"});
    has_more_output_ = *made == room;
    if (*made == 0) continue;
    made_ += *made;
    if ((made_since_pause_ += *made) > most_without_pause) {
      made_since_pause_ = 0;
      runtime::sleep_for({});  // a small body can make much work: let others have their turn
    }
    return *made;
  }
}

static std::unexpected<BodyError> too_large(size_t limit) {
  return fail(BodyError{BodyError::Kind::TooLarge, fmt::format("The body is larger than {} bytes", limit)});
}

Result<std::string, BodyError> Request::read_body(size_t limit) {
  auto reader = TRY(BodyReader::open(*this));
  if (reader.length() > limit) return too_large(limit);
  std::string body;
  for (size_t size = 0;;) {
    body.resize(std::min(std::max<size_t>(size * 2, 4096), limit + 1));
    size_t count = TRY(reader.read(body.data() + size, body.size() - size));
    size += count;
    if (size > limit) return too_large(limit);
    if (count > 0) continue;
    body.resize(size);
    return body;
  }
}

}  // namespace http
