/*
 * Orders videos from Grok, computes the cost of an order and sorts failed HTTP responses into
 * error kinds. An order is checked locally and posted as JSON; the status of the answer goes
 * through the classifier before the body is read for the request id. The classifier and the search
 * for signs of moderation also serve the polling in video_status.cpp, so a change to them affects
 * both.
 */
#include "api_clients/grok_api_client/grok_api_client.h"

#include "lib/log/log.h"
#include "lib/text/text.h"

using enum ApiFailure::Kind;

bool body_indicates_moderation(std::string_view body) {
  // Must be in lower case, like the text they are compared with. The stem "moderat" covers
  // "moderation" and "moderated", but it also matches names of JSON fields, which a caller has to
  // remove beforehand.
  constexpr auto phrases = words("moderat", "safety", "content_policy", "content policy", "blocked by", "disallowed");
  auto lower = to_lower(body);
  return std::ranges::any_of(phrases, [&](auto phrase) { return lower.contains(phrase); });
}

std::optional<GrokError> classify_grok_http_error(int status, const std::string& body) {
  if (status >= 200 && status < 300) return std::nullopt;
  // The optional makes the body print as Some("...").
  auto raw_body = debug_in_full(std::optional(body));
  auto with_body = [&](auto kind) { return ApiFailure{kind, status, body}.showing({{"raw_http_body", raw_body}}); };
  auto with_reason = [&](auto kind) {
    auto reason = extract_error_message(body).value_or(body);
    return ApiFailure{kind, status, body, reason}.showing(
        {{"reason", quoted_in_full(reason)}, {"raw_http_body", raw_body}});
  };
  // Must come before the switch, which would report these as BadRequest or Forbidden. Other
  // statuses keep their kind whatever the body says: a 404 with "safety" stays NotFound.
  if ((status == 400 || status == 403) && body_indicates_moderation(body)) return with_reason(PromptModerated);
  switch (status) {
    case 400: return with_reason(BadRequest);
    case 401: return with_body(Unauthorized);
    case 402: return with_body(InsufficientCredits);
    case 403: return with_body(Forbidden);
    case 404: return with_body(NotFound);
    case 429: return with_body(RateLimited);
    default: return ApiFailure::uncategorized(status, body);
  }
}

namespace grok {
namespace {

struct VideoGenerationResponseBody {
  std::string request_id;
};

// Prices in thousandths of a dollar. The values of VideoResolution serve as indexes into
// per_second, so both must keep the same order and length.
struct Mills {
  std::array<uint64_t, 3> per_second;  // by resolution
  uint64_t per_image;
};

Mills prices_of(std::string_view model) {
  constexpr auto newer =
      words(grok_imagine_video_1p5, "grok-imagine-video-1.5-preview", "grok-imagine-video-1.5-2026-05-30");
  // Only exact names get the newer prices; an unknown model is charged like the older one.
  return std::ranges::count(newer, model) ? Mills{{80, 140, 250}, 10} : Mills{{50, 70, 70}, 2};
}

size_t count_references(const VideoGenerationRequest& request) {
  return request.reference_images ? request.reference_images->size() : 0;
}

}  // namespace

// Without a resolution it counts 720p, and without a duration 8 seconds. An order with the default
// model and nothing else costs 70 * 8 = 560.
uint64_t calculate_cost_in_mills(const VideoGenerationRequest& request) {
  auto prices = prices_of(request.model);
  auto resolution = request.resolution.value_or(VideoResolution::SevenTwentyP);
  return prices.per_second[std::to_underlying(resolution)] * request.duration.value_or(8) +
         prices.per_image * (request.image.has_value() + count_references(request));
}

Result<std::string, GrokError> video_generation(const ProviderSettings& grok, const VideoGenerationRequest& request,
                                                std::chrono::milliseconds timeout) {
  // Refused before anything is sent. An empty list of reference images counts as none.
  if (request.image && count_references(request) > 0)
    return fail(ApiFailure::of_text(InvalidRequest,
                                    "video_generation cannot combine `image` (image-to-video) with `reference_images` "
                                    "(reference-to-video) in the same request"));
  auto url = grok.base_url + "/v1/videos/generations";
  log_info("Grok video_generation request: POST {} (model={})", url, request.model);
  auto answer =
      TRY(call_api({.method = "POST",
                    .url = url,
                    .headers = {{"Authorization", "Bearer " + grok.api_key}, {"Content-Type", "application/json"}},
                    .body = json::write(request),
                    .timeout = timeout}));
  log_info("Grok video_generation response: status={}", answer.status);
  if (auto error = classify_grok_http_error(answer.status, answer.body)) return fail(*std::move(error));
  return TRY(read_answer<VideoGenerationResponseBody>(answer)).request_id;
}

}  // namespace grok
