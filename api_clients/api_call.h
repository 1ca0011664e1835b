#pragma once
// Shared functions of the clients that return an ApiFailure. Requests are never repeated. Hold no database connection
// while you call them.
#include "api_clients/api_failure.h"
#include "lib/http_client/http_client.h"
#include "lib/json/json.h"

inline constexpr std::chrono::milliseconds no_time_limit{0};
// The longest time to wait for the response to an order. Providers respond as soon as they have queued the job.
inline constexpr std::chrono::milliseconds order_timeout = std::chrono::minutes(2);

// Sends a request. Any response counts as a success, whatever its status, and its body is converted to valid UTF-8.
// The idle timeout applies only to requests without a time limit, because providers may be silent for long. Redirects
// are not followed, because they would take API keys and cookies to another host.
Result<http::ClientResponse, ApiFailure> call_api(http::ClientRequest request);

ApiFailure unreadable_answer(const http::ClientResponse& answer, const json::ReadError& error, ApiFailure::Kind kind);

template <class T>
Result<T, ApiFailure> read_answer(const http::ClientResponse& answer,
                                  ApiFailure::Kind kind = ApiFailure::Kind::ResponseParseErrorWithBody) {
  auto record = json::read<T>(answer.body);
  if (!record) return fail(unreadable_answer(answer, record.error(), kind));
  return *std::move(record);
}

// Returns the text in {"error": {"message": "..."}}.
std::optional<std::string> extract_error_message(std::string_view body);

// Removes the query of a signed URL, for logs: anyone who knows the signature can replace the file.
std::string_view without_signature(std::string_view signed_url);
