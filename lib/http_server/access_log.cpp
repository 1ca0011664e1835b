/*
 * Turns a log format into a list of functions once, then runs them for each request to build its
 * log line. take_piece cuts the format into codes and literal text, and each resulting Piece
 * produces its part of the line from a Served. The middleware calls the next handler first, so the
 * pieces see the finished response.
 */
#include "lib/http_server/access_log.h"

#include "lib/log/log.h"
#include "lib/runtime/runtime.h"

namespace http {

namespace {

struct Served {
  const Request& request;
  const Response& response;
  std::chrono::duration<double> time;
};
using Piece = std::function<std::string(const Served&)>;

std::string or_dash(std::optional<std::string_view> text) { return std::string(text.value_or("-")); }

uint64_t body_size(const Response& response) {
  std::error_code error;
  return response.file ? std::filesystem::file_size(*response.file, error) : response.body.size();
}

Piece plain_code(char code) {
  switch (code) {
    case 'a': return [](auto& served) { return served.request.peer_address; };
    case 'r':
      return [](auto& served) { return fmt::format("{} {} HTTP/1.1", served.request.method, served.request.target); };
    case 's': return [](auto& served) { return std::to_string(served.response.status); };
    case 'b': return [](auto& served) { return std::to_string(body_size(served.response)); };
    case 'T': return [](auto& served) { return fmt::format("{:.6f}", served.time.count()); };
    default: return [code](auto&) { return std::string{'%', code}; };
  }
}

Piece named_code(std::string name, std::string_view kind) {
  if (kind == "i") return [name](auto& served) { return or_dash(served.request.header(name)); };
  if (kind == "xi") return [](auto&) { return runtime::task_values().trace_id; };
  // The environment is read while the format is parsed, so later changes to the variable don't
  // show in the log.
  const char* value = std::getenv(name.c_str());
  return [text = or_dash(value ? std::optional<std::string_view>(value) : std::nullopt)](auto&) { return text; };
}

// Removes one code, or the text up to the next code, from the start of the format.
Piece take_piece(std::string_view& format) {
  // A single % at the end of the format counts as text. Otherwise text runs up to the next %, or
  // to the end if there is none: "in %T" gives "in " first.
  if (format[0] != '%' || format.size() == 1) {
    auto length = std::min(format.find('%', 1), format.size());
    auto text = format.substr(0, length);
    format.remove_prefix(length);
    return [text = std::string(text)](auto&) { return text; };
  }
  if (format[1] != '{') {
    char code = format[1];
    format.remove_prefix(2);
    return plain_code(code);
  }
  // For "%{Referer}i", end is 9, the name is the 7 characters from index 2, the kind is "i", and
  // 11 characters are removed.
  auto end = format.find('}');
  auto name = format.substr(2, end - 2);
  auto kind = format.substr(end + 1, format.substr(end + 1).starts_with("xi") ? 2 : 1);
  format.remove_prefix(end + 1 + kind.size());
  return named_code(std::string(name), kind);
}

}  // namespace

// The pieces keep copies of what they need from the format, but silent_paths are views, so their
// text must outlive the middleware.
Middleware access_log(std::string_view format, std::vector<std::string_view> silent_paths) {
  std::vector<Piece> pieces;
  while (!format.empty()) pieces.push_back(take_piece(format));
  return [pieces = std::move(pieces), silent_paths = std::move(silent_paths)](Request& request, const Handler& next) {
    auto start = runtime::Clock::now();
    auto response = next(request);
    if (std::ranges::find(silent_paths, request.path) != silent_paths.end()) return response;
    std::string line;
    // The time is taken again for each piece, so it includes the formatting of the pieces before
    // it.
    for (auto& piece : pieces) line += piece({request, response, runtime::Clock::now() - start});
    // The line is passed as an argument because it may contain braces from the request, which must
    // not be read as a format.
    log_info("{}", line);
    return response;
  };
}

}  // namespace http
