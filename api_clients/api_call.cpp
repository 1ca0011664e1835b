/*
 * Sends requests for the provider clients and turns transport errors and unreadable bodies into
 * ApiFailure records, while judging the response's status is left to the caller.
 */
#include "api_clients/api_call.h"

#include "lib/text/utf8.h"

namespace {

struct ErrorDetails {
  std::string message;
};
struct ErrorAnswer {
  ErrorDetails error;
};

}  // namespace

Result<http::ClientResponse, ApiFailure> call_api(http::ClientRequest request) {
  using enum ApiFailure::Kind;
  if (request.timeout != no_time_limit) request.idle_timeout = no_time_limit;
  request.redirects = 0;
  auto answer = http::fetch(request);
  if (!answer) {
    // A File error is a local problem, so it gets a kind from the Client group. Every other
    // transport error becomes HttpError.
    bool is_local = answer.error().kind == http::ClientError::Kind::File;
    return fail(ApiFailure::of_text(is_local ? CannotReadLocalFileForUpload : HttpError, answer.error().message));
  }
  answer->body = to_valid_utf8(answer->body);
  return *std::move(answer);
}

ApiFailure unreadable_answer(const http::ClientResponse& answer, const json::ReadError& error, ApiFailure::Kind kind) {
  return {kind, answer.status, answer.body, error.display(),
          fmt::format("({}, {})", quoted_text(error.display()), quoted_in_full(answer.body))};
}

std::optional<std::string> extract_error_message(std::string_view body) {
  auto answer = json::read<ErrorAnswer>(body);
  // A body of another shape is no error here: callers can fall back on their own wording with
  // value_or.
  if (!answer) return std::nullopt;
  return std::move(answer->error.message);
}

// Without a '?', find returns npos and substr keeps the whole URL.
std::string_view without_signature(std::string_view signed_url) { return signed_url.substr(0, signed_url.find('?')); }
