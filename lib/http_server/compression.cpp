// Compresses responses with the encoding that the client prefers.
#include <brotli/encode.h>
#include <zlib.h>
#include <zstd.h>

#include <charconv>

#include "lib/http_server/head.h"
#include "lib/runtime/client.h"

namespace http {

namespace {

struct Encoding {
  std::string_view name;
  std::optional<std::string> (*encode)(std::string_view body);
};

std::optional<std::string> encode_zstd(std::string_view body) {
  constexpr int level = 3;
  std::string encoded(ZSTD_compressBound(body.size()), '\0');
  size_t size = ZSTD_compress(encoded.data(), encoded.size(), body.data(), body.size(), level);
  if (ZSTD_isError(size)) return std::nullopt;
  encoded.resize(size);
  return encoded;
}

std::optional<std::string> encode_brotli(std::string_view body) {
  constexpr int quality = 4;
  // Passed in as the capacity of the output, then overwritten by the encoder with the encoded
  // length.
  size_t size = BrotliEncoderMaxCompressedSize(body.size());
  std::string encoded(size, '\0');
  if (!BrotliEncoderCompress(quality, BROTLI_DEFAULT_WINDOW, BROTLI_MODE_TEXT, body.size(),
                             reinterpret_cast<const uint8_t*>(body.data()), &size,
                             reinterpret_cast<uint8_t*>(encoded.data())))
    return std::nullopt;
  encoded.resize(size);
  return encoded;
}

std::optional<std::string> encode_gzip(std::string_view body) {
  // Adding 16 to the window bits makes zlib write a gzip header and trailer instead of its own
  // format, which the name "gzip" requires.
  constexpr int level = 5, window_with_gzip_header = 15 + 16, memory = 8;
  z_stream stream{};
  if (deflateInit2(&stream, level, Z_DEFLATED, window_with_gzip_header, memory, Z_DEFAULT_STRATEGY) != Z_OK)
    return std::nullopt;
  std::string encoded(deflateBound(&stream, body.size()), '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(body.data()));
  stream.avail_in = static_cast<uInt>(body.size());
  stream.next_out = reinterpret_cast<Bytef*>(encoded.data());
  stream.avail_out = static_cast<uInt>(encoded.size());
  // The result is kept until deflateEnd() has freed the stream, which must happen on failure too.
  bool is_done = deflate(&stream, Z_FINISH) == Z_STREAM_END;
  encoded.resize(stream.total_out);
  deflateEnd(&stream);
  return is_done ? std::optional(std::move(encoded)) : std::nullopt;
}

constexpr Encoding encodings[] = {{"zstd", encode_zstd}, {"br", encode_brotli}, {"gzip", encode_gzip}};  // best first

// Returns the quality of an accepted encoding such as "gzip;q=0.5", from 0 (not accepted) to 1000 (preferred).
int quality_of(std::string_view word) {
  auto parameter = word.find("q=");
  if (parameter == word.npos) return 1000;
  double quality = 0;
  // If no number can be read, `quality` stays 0, so a word such as "gzip;q=x" counts as not
  // accepted.
  std::from_chars(word.begin() + parameter + 2, word.end(), quality);
  return static_cast<int>(std::clamp(quality, 0.0, 1.0) * 1000);
}

// Returns null if nothing is accepted. A quality given by name beats that of "*" wherever the two
// stand, because `of_others` is applied only after the whole header is read. For "*;q=0.5,
// zstd;q=0", zstd gets 0 while br and gzip get 500, and br wins because it comes earlier in the
// table.
const Encoding* best_encoding(std::string_view accepted) {
  std::optional<int> qualities[std::size(encodings)];
  int of_others = 0;
  each_word(accepted, [&](std::string_view word) {
    auto name = word.substr(0, word.find_first_of("; \t"));
    if (name == "*") of_others = quality_of(word);
    for (size_t i = 0; i < std::size(encodings); ++i)
      if (equals_ignoring_case(name, encodings[i].name)) qualities[i] = quality_of(word);
  });
  const Encoding* best = nullptr;
  int highest = 0;
  for (size_t i = 0; i < std::size(encodings); ++i)
    if (int quality = qualities[i].value_or(of_others); quality > highest) {
      highest = quality;
      best = &encodings[i];
    }
  return best;
}

bool is_compressible(std::string_view type) {
  type = type.substr(0, type.find_first_of("; "));
  // substr(12) skips "application/" and would throw on a shorter type, so the prefix must be
  // tested first.
  for (std::string_view subtype :
       {"json", "javascript", "xml", "wasm", "x-ndjson", "manifest+json", "x-www-form-urlencoded"})
    if (type.starts_with("application/") && type.substr(12) == subtype) return true;
  return type.starts_with("text/") || type.ends_with("+json") || type.ends_with("+xml");
}

}  // namespace

Middleware compression() {
  return [](Request& request, const Handler& next) {
    constexpr size_t smallest = 860;  // smaller responses fit into one packet anyway
    constexpr size_t quickly_done = 16 * 1024, done_in_milliseconds = 1 << 20;
    auto response = next(request);
    if (response.file || response.body.size() < smallest || response.headers.get("Content-Encoding")) return response;
    if (!is_compressible(response.headers.get("Content-Type").value_or(""))) return response;
    // Added before an encoding is chosen, even if the body then stays as it is: another client
    // could get a different body for the same URL, and caches must know that.
    response.headers.add("Vary", "Accept-Encoding");
    auto* encoding = best_encoding(request.header("Accept-Encoding").value_or(""));
    if (!encoding || request.method == "HEAD") return response;
    auto encode = [&]() -> Result<std::string> {
      auto encoded = encoding->encode(response.body);
      if (!encoded) return fail("the body can't be encoded");
      return *std::move(encoded);
    };
    // Up to 16 KiB is encoded directly in this task. Larger bodies are offloaded so that they
    // don't hold up other tasks: 80 KB counts as short work, 2 MiB as long.
    auto effort = response.body.size() <= done_in_milliseconds ? runtime::Effort::Short : runtime::Effort::Long;
    auto encoded =
        response.body.size() <= quickly_done ? encode() : runtime::offload_unless_disconnected(effort, encode);
    // A failure isn't an error for the client, who gets the plain body, as when encoding saves
    // nothing.
    if (!encoded || encoded->size() >= response.body.size()) return response;
    // The connection computes Content-Length from the body when it sends the head, so the length
    // needs no update here.
    response.body = std::move(*encoded);
    response.headers.set("Content-Encoding", std::string(encoding->name));
    return response;
  };
}

}  // namespace http
