/*
 * Polls Grok once for a video and reduces the answer to pending, done or failed. In a successful
 * response the status word decides; other responses are searched for signs of moderation and
 * otherwise go to the shared classifier. A video that failed or was rejected is therefore a normal
 * result, whereas an error means that the poll gave no usable answer.
 */
#include "api_clients/grok_api_client/video_status.h"

#include "api_clients/api_call.h"
#include "lib/log/log.h"
#include "lib/text/replace_all.h"

namespace grok {
namespace {

struct VideoStatusError {
  std::optional<std::string> code, message;
};
struct VideoStatusUsage {
  std::optional<uint64_t> cost_in_usd_ticks;
};
struct VideoStatusResponseBody {
  std::string status;
  std::optional<uint8_t> progress;
  std::optional<std::string> model;
  std::optional<VideoStatusVideo> video;
  std::optional<VideoStatusError> error;
  std::optional<VideoStatusUsage> usage;
};

// Ignores the rest of the response, because that has a field "respect_moderation" whatever the reason.
bool indicates_moderation(const VideoStatusError& error) {
  return body_indicates_moderation(error.code.value_or("")) || body_indicates_moderation(error.message.value_or(""));
}

// Grok reports a video that violates its rules as done, but withholds its URL.
bool is_withheld(const std::optional<VideoStatusVideo>& video) {
  // A missing URL and an empty one count alike. If there is a URL, the video isn't withheld,
  // whatever the flag says.
  return video && video->respect_moderation == false && video->url.value_or("").empty();
}

Result<VideoStatusOutcome, GrokError> classify_status_field(const VideoStatusResponseBody& answer,
                                                            const std::string& body) {
  // Compares the status with each of the given words, exactly and with regard to case.
  auto is = [&](auto... statuses) { return ((answer.status == statuses) || ...); };
  // Read before the branches, because a failed video may have a cost too.
  auto cost = answer.usage.value_or(VideoStatusUsage{}).cost_in_usd_ticks;
  if (is("queued", "pending", "processing", "in_progress")) return VideoPending{answer.progress};
  if (is("done", "completed", "succeeded")) {
    // Without this check the caller would get a finished video that has no URL.
    if (is_withheld(answer.video)) return VideoFailed{.cost_in_usd_ticks = cost, .raw_body = body, .moderated = true};
    return VideoDone{cost, answer.model, answer.video};
  }
  if (is("expired")) return VideoFailed{cost, "expired", "video job expired", body};
  // Only "failed" goes on from here. A word that isn't listed becomes an error that quotes it, so
  // it is taken neither for progress nor for a failure.
  if (!is("failed")) return fail(ApiFailure::uncategorized(200, "unknown video status: " + quoted_text(answer.status)));
  auto error = answer.error.value_or(VideoStatusError{});
  return VideoFailed{cost, error.code, error.message, body, indicates_moderation(error) || is_withheld(answer.video)};
}

// Returns the value of a key in a JSON object. Returns nullopt if the text isn't an object, or the value isn't a T.
template <class T>
std::optional<T> member(std::string_view object, const std::string& key) {
  // Reads the members as raw JSON first, so that a sibling of an unexpected type doesn't spoil the
  // one that is wanted.
  auto members = json::read<std::map<std::string, json::Raw>>(object);
  if (!members || !members->contains(key)) return std::nullopt;
  auto value = json::read<T>(members->at(key).text);
  return value ? std::optional(*std::move(value)) : std::nullopt;
}

// Error responses come in several shapes.
VideoFailed build_moderated_failed_response(const std::string& body) {
  auto part = [&](const char* key) { return member<json::Raw>(body, key).value_or(json::Raw{}).text; };
  auto in_error = [&](const char* key) { return member<std::string>(part("error"), key); };
  // Handles two shapes. In {"code":"c","error":"text"} both values are found at the top. In
  // {"error":{"code":"c","message":"text"}} the top has no code, and its error isn't a text, so
  // both values are taken from inside the error.
  return {.cost_in_usd_ticks = member<uint64_t>(part("usage"), "cost_in_usd_ticks"),
          .code = member<std::string>(body, "code").or_else([&] { return in_error("code"); }),
          .message = member<std::string>(body, "error").or_else([&] { return in_error("message"); }),
          .raw_body = body,
          .moderated = true};
}

}  // namespace

Result<VideoStatusOutcome, GrokError> video_status(const ProviderSettings& grok, std::string_view request_id,
                                                   std::chrono::milliseconds timeout) {
  log_info("Grok video_status: request_id={}", request_id);
  auto answer = TRY(call_api({.url = fmt::format("{}/v1/videos/{}", grok.base_url, request_id),
                              .headers = {{"Authorization", "Bearer " + grok.api_key}},
                              .timeout = timeout}));
  log_info("Grok video_status response: http_status={} {}", answer.status, http::reason_phrase(answer.status));
  if (answer.is_success()) {
    auto status = read_answer<VideoStatusResponseBody>(answer);
    // Must come before TRY, which would return the parse error. With another success status, an
    // unreadable body is an error.
    if (!status && answer.status == 202) return VideoPending{};  // its body may be empty
    return classify_status_field(TRY(std::move(status)), answer.body);
  }
  // A copy, so that the result still carries the unchanged body. If the field's name stayed in, it
  // would match the stem "moderat" and make unrelated errors look like moderation.
  auto searched = answer.body;
  replace_all(searched, "respect_moderation", "");  // a field that is there whatever the reason
  // Applies to every status that isn't a success, whereas the classifier looks for moderation only
  // at 400 and 403.
  if (body_indicates_moderation(searched)) return build_moderated_failed_response(answer.body);
  return fail(*classify_grok_http_error(answer.status, answer.body));
}

}  // namespace grok
