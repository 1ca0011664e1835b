#pragma once
// The head of a request: request line and header fields, read strictly. What two readers could understand differently,
// such as doubled lengths, bare line feeds or folded lines, is refused.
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

// Takes everything up to and including the empty line. A failure is the status to answer.
std::expected<Framing, int> parse_head(std::string_view head, Request& request);

bool is_token(std::string_view text);  // a header's name or a method
// Calls visit(word) for each word of a comma-separated header value.
template <class Visit>
void each_word(std::string_view value, Visit&& visit) {
  while (!value.empty()) {
    auto word = value.substr(0, value.find(','));
    value.remove_prefix(std::min(word.size() + 1, value.size()));
    auto first = word.find_first_not_of(" \t");
    if (first == word.npos) continue;
    visit(word.substr(first, word.find_last_not_of(" \t") - first + 1));
  }
}

}  // namespace http
