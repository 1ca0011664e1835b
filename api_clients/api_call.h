#pragma once
// What the clients that fail with an ApiFailure do alike. Nothing is ever repeated; hold no database connection
// meanwhile.
#include "api_clients/api_failure.h"
#include "lib/http_client/http_client.h"
#include "lib/json/json.h"

inline constexpr std::chrono::milliseconds no_time_limit{0};

// Any answer is a success here, its body valid UTF-8. Only the request's own timeout counts, for providers think long
// without a word. Redirects are not followed: they would take keys and cookies elsewhere.
Result<http::ClientResponse, ApiFailure> call_api(http::ClientRequest request);

ApiFailure unreadable_answer(const http::ClientResponse& answer, const json::ReadError& error, ApiFailure::Kind kind);

template <class T>
Result<T, ApiFailure> read_answer(const http::ClientResponse& answer,
                                  ApiFailure::Kind kind = ApiFailure::Kind::ResponseParseErrorWithBody) {
  auto record = json::read<T>(answer.body);
  if (!record) return fail(unreadable_answer(answer, record.error(), kind));
  return *std::move(record);
}

// The text in {"error": {"message": "..."}}.
std::optional<std::string> extract_error_message(std::string_view body);

// For logs: whoever knows the query of a signed address can replace the file.
std::string_view without_signature(std::string_view signed_url);
