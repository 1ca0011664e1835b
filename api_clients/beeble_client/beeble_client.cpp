/*
 * Talks to Beeble in two steps and reads what it reports back. An upload first asks for an upload
 * URL and then sends the file there with a PUT. The beeble_uri it returns can be used as a source
 * in the request that start_generation posts. Failed responses are sorted into kinds of ApiFailure
 * by status and by codes in the body. The webhook functions take the secret out of the callback
 * address and read the payload that arrives later.
 */
#include "api_clients/beeble_client/beeble_client.h"

#include "lib/log/log.h"
#include "lib/text/replace_all.h"
#include "lib/text/text.h"

using enum ApiFailure::Kind;

namespace {

struct CreateUploadUrlRequestBody {
  std::string filename;
};
// The status is read as plain text, so that a word that BeebleWebhookStatus doesn't know can't
// make the whole payload unreadable.
struct RawWebhookPayload {
  std::string id, status;
  std::optional<BeebleOutput> output;
  std::optional<std::string> error, completed_at;
};

// The timeout limits the whole request, so call_api switches the idle timeout off. That suits
// these small JSON bodies, but not the upload of a file.
Result<http::ClientResponse, ApiFailure> post(const ProviderSettings& beeble, std::string_view path, std::string body,
                                              std::chrono::milliseconds timeout) {
  return call_api({.method = "POST",
                   .url = fmt::format("{}/v1/{}", beeble.base_url, path),
                   .headers = {{"x-api-key", beeble.api_key}, {"Content-Type", "application/json"}},
                   .body = std::move(body),
                   .timeout = timeout});
}

Result<CreateUploadUrlResponseBody, ApiFailure> create_upload_url(const ProviderSettings& beeble,
                                                                  const std::string& file_name,
                                                                  std::chrono::milliseconds timeout) {
  log_info("Creating Beeble upload URL for filename: {}", file_name);
  auto answer = TRY(post(beeble, "uploads", json::write(CreateUploadUrlRequestBody{file_name}), timeout));
  log_info("Beeble create upload URL response: status={}", answer.status);
  // Needs its own check because this step doesn't go through handle_error_response, and
  // uncategorized would hide that the key was refused.
  if (answer.status == 401) return fail(ApiFailure{Unauthorized, answer.status, answer.body});
  if (!answer.is_success()) return fail(ApiFailure::uncategorized(answer.status, answer.body));
  auto upload = TRY(read_answer<CreateUploadUrlResponseBody>(answer, ResponseParseError));
  log_info("Beeble upload URL obtained: {}", without_signature(upload.upload_url));
  return upload;
}

// Looks for the two codes in the raw text, so they are recognized even if the body isn't JSON, and
// then the fixed messages apply. If a body contains both codes, the callback URL wins because it
// is checked first. A 400 with neither code ends up as uncategorized.
ApiFailure handle_error_response(int status, const std::string& body, const std::string& callback_url) {
  if (status == 400 && body.contains("INVALID_CALLBACK_URL")) {
    auto message = extract_error_message(body).value_or("callback_url must be a valid, publicly-reachable HTTPS URL");
    // The address is shown without its query, because the query holds the webhook secret.
    return ApiFailure{BadWebhookUrl, status, body, message}.showing(
        {{"message", quoted_in_full(message)}, {"webhook_url", debug(without_signature(callback_url))}});
  }
  if (status == 400 && body.contains("VIDEO_TOO_MANY_FRAMES")) {
    auto message = extract_error_message(body).value_or("Video has too many frames");
    // The counts come from the message and not from separate fields, so with the fallback message
    // both are 0.
    auto [detected, most] = extract_frame_counts(message);
    return ApiFailure{VideoHasTooManyFrames, status, body, message}.showing(
        {{"max_frames", debug(most)}, {"detected_frames", debug(detected)}, {"message", quoted_in_full(message)}});
  }
  switch (status) {
    case 401: return {Unauthorized, status, body};
    case 402: return {InsufficientCredits, status, body};
    case 409: return {IdempotencyConflict, status, body};
    case 429: return {RateLimited, status, body};
    default: return ApiFailure::uncategorized(status, body);
  }
}

}  // namespace

Result<CreateUploadUrlResponseBody, BeebleError> upload_file_to_beeble(const ProviderSettings& beeble,
                                                                       const std::string& file_name,
                                                                       const std::filesystem::path& file,
                                                                       const std::string& content_type,
                                                                       std::chrono::milliseconds timeout) {
  // With an error_code, file_size reports a missing file here instead of throwing, and this
  // happens before Beeble is asked for an upload URL.
  std::error_code error;
  auto size = std::filesystem::file_size(file, error);
  if (error) return fail(ApiFailure::of_text(CannotReadLocalFileForUpload, error.message()));
  log_info("Uploading {} bytes to Beeble as {}", size, file_name);
  auto upload = TRY(create_upload_url(beeble, file_name, timeout));
  // The file goes to the URL that Beeble returned, without the API key. The timeout is passed as
  // the idle timeout, which call_api keeps only because the time limit is no_time_limit.
  auto answer = TRY(call_api({.method = "PUT",
                              .url = upload.upload_url,
                              .headers = {{"Content-Type", content_type}},
                              .body_file = file,
                              .timeout = no_time_limit,
                              .idle_timeout = timeout}));
  if (!answer.is_success()) return fail(ApiFailure::uncategorized(answer.status, answer.body));
  log_info("Beeble upload PUT succeeded: {}", upload.beeble_uri);
  return upload;
}

Result<StartGenerationSuccess, BeebleError> start_generation(const ProviderSettings& beeble,
                                                             const StartGenerationRequestBody& request,
                                                             std::chrono::milliseconds timeout) {
  log_info("Starting Beeble generation: type={}, alpha_mode={}", debug(request.generation_type),
           debug(request.alpha_mode));
  auto answer = TRY(post(beeble, "switchx/generations", json::write(request), timeout));
  log_info("Beeble start generation response: status={}", answer.status);
  auto callback_url = request.callback_url.value_or("");
  // Errors contain the body, and end up in logs and alerts.
  replace_all(answer.body, beeble_webhook_secret(callback_url), "...");
  // Both outcomes must come after the replacement above, because a success that can't be parsed
  // also yields an error with the body in it.
  if (answer.is_success()) return read_answer<StartGenerationSuccess>(answer, ResponseParseError);
  return fail(handle_error_response(answer.status, answer.body, callback_url));
}

// Collects the runs of digits that fit into a number and takes the first as the detected count and
// the second as the maximum. From "1500 frames; 99999999999999999999 or 900" it gets 1500 and 900,
// because the number in the middle is too large and is skipped.
FrameCounts extract_frame_counts(std::string_view message) {
  constexpr std::string_view digits = "0123456789";
  std::vector<uint64_t> numbers;
  for (auto start = message.find_first_of(digits); start != message.npos;) {
    auto end = message.find_first_not_of(digits, start);
    if (auto number = try_str_to_num(message.substr(start, end - start))) numbers.push_back(*number);
    // If the message ends in a digit, end is npos, and so is the result of this search, which ends
    // the loop.
    start = message.find_first_of(digits, end);
  }
  // Fills up with zeros if fewer than two numbers were found, and drops any beyond the second. The
  // reads below rely on there being two.
  numbers.resize(2);
  return {numbers[0], numbers[1]};
}

std::string beeble_webhook_secret(std::string_view address) {
  constexpr size_t shortest = 16;
  // The parameter is an unsigned char because std::isalnum is undefined for negative values, which
  // a plain char can have for bytes outside ASCII.
  auto is_plain = [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_'; };
  // Without a '?', npos + 1 wraps around to 0 and the whole address is parsed as a query. A secret
  // that fails the test doesn't end the search, so a later one can still be returned.
  for (auto& [name, value] : http::parse_query(address.substr(address.find('?') + 1)))
    if (name == "secret" && value.size() >= shortest && std::ranges::all_of(value, is_plain)) return std::move(value);
  return "";
}

// A payload without a status is an error, but an unfamiliar one such as "processing" becomes
// Unknown, so callers must be ready for that value.
Result<BeebleWebhookPayload, json::ReadError> parse_beeble_webhook(std::string_view body) {
  auto raw = TRY(json::read<RawWebhookPayload>(body));
  auto status = find_str<BeebleWebhookStatus>(raw.status).value_or(BeebleWebhookStatus::Unknown);
  return BeebleWebhookPayload{std::move(raw.id), status, std::move(raw.output), std::move(raw.error)};
}
