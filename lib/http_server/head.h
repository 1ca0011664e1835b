#pragma once
// Parses the head of a request: the request line and the header fields. It is strict, and rejects everything that
// another server or proxy could interpret differently, such as repeated lengths, bare line feeds or folded lines.
#include "lib/http_server/http_server.h"

namespace http {

struct Framing {
  std::optional<uint64_t> length;  // of the body
  bool chunked = false;
  bool keep_alive = true;
  bool is_http_1_0 = false;
  bool expects_continue = false;

  bool has_body() const { return chunked || length.value_or(0) > 0; }
};

// Parses a head, which must include the empty line at its end, into `request`. On failure, returns the HTTP status to
// reject the request with.
std::expected<Framing, int> parse_head(std::string_view head, Request& request);

bool is_token(std::string_view text);  // returns whether the text is valid as a method or a header's name
// Calls visit(word) for each word of a comma-separated header value.
template <class Visit>
void each_word(std::string_view value, Visit&& visit) {
  while (!value.empty()) {
    auto word = value.substr(0, value.find(','));
    value.remove_prefix(std::min(word.size() + 1, value.size()));
    if (word = trim_blanks(word); !word.empty()) visit(word);
  }
}

}  // namespace http
