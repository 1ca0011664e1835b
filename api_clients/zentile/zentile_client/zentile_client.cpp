/*
 * Sends a generation request as a JSON POST to the deployment at `client.origin`, with the
 * credentials as cookies, and returns a typed response or a LumoraError. `omni_gen_generate` picks
 * the route and the response type, and `basic_json_post_request` does the exchange. A failure is
 * classified by the stage at which it occurs: `transport_error` if no answer arrived, `refusal` if
 * the status isn't a success, and DeserializationError if a successful answer has an unreadable
 * body.
 */
#include "api_clients/zentile/zentile_client/zentile_client.h"

#include "lib/cloudflare_errors/cloudflare_error.h"
#include "lib/http_client/http_client.h"
#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"

using Kind = LumoraErrorKind;

std::string LumoraError::display() const {
  if (kind == Kind::InternalServerError)
    return fmt::format("Lumora API error: {} {{ body: {}, backend_hostname: {} }}", kind, quoted_text(message),
                       debug(backend_hostname));
  // A Cloudflare message is a name that `refusal` got from `to_str`, so it's printed bare, while
  // other messages can hold arbitrary body text and are quoted.
  return fmt::format("Lumora API error: {}({})", kind, kind == Kind::CloudflareError ? message : quoted_text(message));
}

static http::Headers headers_for(const LumoraCredentialSet& credentials) {
  http::Headers headers{
      {"User-Agent", "lumora-client/1.0"}, {"Accept", "application/json"}, {"Content-Type", "application/json"}};
  std::vector<std::string> cookies;
  if (credentials.visitor_cookie) cookies.push_back("visitor=" + *credentials.visitor_cookie);
  if (credentials.session_cookie) cookies.push_back("session=" + *credentials.session_cookie);
  // Both cookies share one header, such as `visitor=a; session=b`, because HTTP expects a client
  // to send a single Cookie header. Without credentials the header is left out.
  if (!cookies.empty()) headers.add("Cookie", fmt::to_string(fmt::join(cookies, "; ")));
  return headers;
}

static LumoraError transport_error(const http::ClientError& error) {
  switch (error.kind) {
    case http::ClientError::Kind::TimedOut: return {Kind::Timeout, error.message};
    case http::ClientError::Kind::Connect:
    case http::ClientError::Kind::Tls: return {Kind::NetworkError, error.message};
    default: return {Kind::OtherHttpClientError, error.message};
  }
}

static std::optional<std::string> backend_hostname(const http::Headers& headers) {
  auto name = headers.get("x-backend-hostname");
  if (!name) return std::nullopt;
  // Bytes from 128 up fail this test whether `char` is signed or not: as negative numbers they are
  // below 32, otherwise they are above 126.
  if (std::ranges::all_of(*name, [](char c) { return c == '\t' || (c >= 32 && c <= 126); })) return std::string(*name);
  log_error("Failed to parse x-backend-hostname header: {}", "not visible ASCII");
  return "unknown";
}

static LumoraError refusal(const http::ClientResponse& answer) {
  auto body = to_valid_utf8(answer.body);
  // This has to come before the switch, or an error page of the proxy with status 403 or 500 would
  // be reported as the backend's own answer.
  if (auto proxy_error = filter_cloudflare_errors(answer.status, body))
    return {Kind::CloudflareError, std::string(to_str(*proxy_error))};
  switch (answer.status) {
    case 400: return {Kind::InvalidRequest, body};
    case 401: return {Kind::Unauthorized, body};
    case 402: return {Kind::PaymentRequired, body};
    case 403: return {Kind::Forbidden, body};
    case 404: return {Kind::NotFound, body};
    case 429: return {Kind::TooManyRequests, body};
    case 500: return {Kind::InternalServerError, body, backend_hostname(answer.headers)};
  }
  // No kind stands for these statuses, so the number goes into the message.
  return {Kind::Other, fmt::format("Bad status code: {} {}; message: {}", answer.status,
                                   http::reason_phrase(answer.status), quoted_text(body))};
}

template <class Response>
static Result<Response, LumoraError> basic_json_post_request(const ZentileClient& client, std::string_view route,
                                                             std::string body) {
  auto url = client.origin + std::string(route);
  log_info("Requesting {}", quoted_text(url));
  auto answer = http::fetch({.method = "POST",
                             .url = std::move(url),
                             .headers = headers_for(client.credentials),
                             .body = std::move(body),
                             .connect_timeout = {},
                             .timeout = {},
                             .idle_timeout = {}});
  if (!answer) return fail(transport_error(answer.error()));
  if (!answer->is_success()) return fail(refusal(*answer));
  auto response = json::read<Response>(answer->body);
  if (!response) return fail(LumoraError{Kind::DeserializationError, response.error().display()});
  return *std::move(response);
}

Result<OmniGenGenerateResponse, LumoraError> omni_gen_generate(const ZentileClient& client, CommonModelClass medium,
                                                               std::string record) {
  auto route = "/v1/omni_gen/generate/" + to_ascii_lower(variant_name(medium));
  if (medium != CommonModelClass::Image)
    return basic_json_post_request<OmniGenGenerateResponse>(client, route, std::move(record));
  // Images are answered with a record of their own type, which is reduced here to the common
  // response.
  auto response = TRY(basic_json_post_request<OmniGenImageGenerateResponse>(client, route, std::move(record)));
  return OmniGenGenerateResponse{.success = response.success, .inference_job_token = response.inference_job_token};
}
