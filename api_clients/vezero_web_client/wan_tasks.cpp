/*
 * Builds, prices and orders Wan 3.0 video tasks. An order goes through build_api_params, which
 * first picks the media that belong to the task's kind, then checks the options and those media,
 * and fills in the JSON only after both checks pass, so a request that fails them is not sent.
 * Prices come from a separate path that checks nothing, so a price can be had for a request that
 * would be refused. Both paths take the resolution from ordered_resolution, which keeps the price
 * in step with what is ordered.
 */
#include "api_clients/vezero_web_client/wan_tasks.h"

#include "lib/json/json.h"
#include "lib/json/omit_empty.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"

using enum Wan3p0TaskKind;
using reflect::OmitEmpty;

namespace {

struct Wan3p0ApiParams {
  std::string model;
  std::string content_mode = "normal", face_blur_mode = "off";
  std::string prompt;
  // Stays unset for text-to-video, so the JSON then has no mode.
  OmitEmpty<std::string> mode;
  VezeroAspectRatio aspect_ratio;
  // Text with its unit, such as "5s" for 5 seconds.
  std::string duration;
  VezeroOutputResolution output_resolution;
  OmitEmpty<uint32_t> seed;
  OmitEmpty<bool> audio;
  OmitEmpty<VezeroUrls> uploaded_urls;
  OmitEmpty<std::string> video_url;
  OmitEmpty<VezeroUrls> video_urls, audio_urls;
  static constexpr reflect::Spelling spellings[] = {
      {"content_mode", "contentMode"},   {"face_blur_mode", "faceBlurMode"},
      {"aspect_ratio", "aspectRatio"},   {"output_resolution", "outputResolution"},
      {"uploaded_urls", "uploadedUrls"}, {"video_url", "videoUrl"},
      {"video_urls", "videoUrls"},       {"audio_urls", "audioUrls"}};
};

struct Media {
  VezeroUrls images, videos, audio;
};

// The media checks and the JSON use this result instead of the request's own lists. Reference URLs
// left over in a text-to-video request therefore neither fail a check nor reach the JSON. For
// image-to-video the frames count as images, and the videos and audio stay empty.
Media media_of(const GenerateWan3p0Request& request) {
  if (request.kind == TextToVideo) return {};
  if (request.kind == ImageToVideo) return {frames_of(request.maybe_start_frame_url, request.maybe_end_frame_url)};
  return {request.reference_image_urls, request.reference_video_urls, request.reference_audio_urls};
}

// Relies on the resolutions being declared from low to high, so that 4K becomes 1080p. The result
// is also an index into the price tables, so the cap must be applied before the lookup.
VezeroOutputResolution ordered_resolution(const GenerateWan3p0Request& request) {
  return std::min(request.output_resolution, VezeroOutputResolution::TenEightyP);
}

Result<void, VezeroWebError> validate_options(const GenerateWan3p0Request& request) {
  // The other kinds drop both frames, so a lone end frame is no error for them.
  if (request.kind == ImageToVideo && request.maybe_end_frame_url && !request.maybe_start_frame_url)
    return invalid_field("maybe_end_frame_url", "", "an end frame requires a start frame");
  if (request.duration_seconds < 2 || request.duration_seconds > 30)
    return invalid_field("duration_seconds", std::to_string(request.duration_seconds), "must be between 2 and 30");
  // An empty optional compares as less than any number, so a missing seed passes and is not
  // dereferenced. The limit is the largest signed 32-bit integer.
  if (request.maybe_seed > 2147483647u)
    return invalid_field("maybe_seed", std::to_string(*request.maybe_seed), "must be between 0 and 2147483647");
  // The error reports the length instead of repeating the long prompt.
  if (auto length = count_characters(request.prompt); length > 20000)
    return invalid_field("prompt", std::to_string(length), "must not exceed 20000 characters");
  return {};
}

Result<void, VezeroWebError> validate_count(std::string_view field, const VezeroUrls& urls, size_t limit) {
  if (urls.size() <= limit) return {};
  return invalid_field(field, std::to_string(urls.size()), fmt::format("at most {} items are supported", limit));
}

Result<void, VezeroWebError> validate_video_lengths(const GenerateWan3p0Request& request, uint32_t count) {
  // Each video counts as at least one second. Without a stated total, that minimum is assumed: 3
  // videos give 3000 ms. A stated total of 1500 ms for 2 videos is refused, because it is below
  // 2000.
  uint32_t least = count * 1000, total = request.maybe_total_reference_video_duration_millis.value_or(least);
  if (total < least || total > 15000)
    return invalid_field("maybe_total_reference_video_duration_millis", std::to_string(total),
                         "reference videos must each be 1-15s and total at most 15s");
  // Input and output share 30 seconds: 12000 ms of references leave room for 18 seconds of output,
  // while 19 would give 31000 and fail.
  if (total + request.duration_seconds * 1000 > 30000)
    return invalid_field("duration_seconds", std::to_string(request.duration_seconds),
                         "reference-video duration plus output duration must not exceed 30s");
  return {};
}

Result<void, VezeroWebError> validate_media(const GenerateWan3p0Request& request, const Media& media) {
  TRY(validate_count("maybe_reference_image_urls", media.images, 10));
  TRY(validate_count("maybe_reference_video_urls", media.videos, 5));
  TRY(validate_count("maybe_reference_audio_urls", media.audio, 5));
  if (request.kind == ImageToVideo && media.images.empty())
    return invalid_field("maybe_start_frame_url", "", "image-to-video requires a start frame");
  // Text-to-video has no media here, so it needs a prompt that is more than white space.
  if (trim(request.prompt).empty() && media.images.empty() && media.videos.empty() && media.audio.empty())
    return invalid_field("prompt", "", "a prompt is required when no media is supplied");
  for (const auto* urls : {&media.images, &media.videos, &media.audio})
    for (const auto& url : *urls)
      if (trim(url).empty()) return invalid_field("media_url", "", "media URLs must not be empty");
  // Without videos, a stated total length is ignored and the output may use the full 30 seconds.
  if (media.videos.empty()) return {};
  return validate_video_lengths(request, media.videos.size());
}

}  // namespace

VezeroCostAmount calculate_costs(const GenerateWan3p0Request& request, VezeroPricing pricing) {
  // The columns must follow the order of the resolutions. At the middle rate, 5 plain seconds give
  // 1996 * 5 = 9980 hundredths, and 5 prime seconds 3883 * 5 = 19415, before `pricing` is applied.
  constexpr uint64_t plain[] = {998, 1996, 3991}, prime[] = {1886, 3883, 7766};  // per second, by resolution
  auto rate = (request.is_prime ? prime : plain)[std::to_underlying(ordered_resolution(request))];
  return VezeroCostAmount::of_hundredths(rate * request.duration_seconds, pricing);
}

Result<std::string, VezeroWebError> build_api_params(const GenerateWan3p0Request& request) {
  auto media = media_of(request);
  TRY(validate_options(request));
  TRY(validate_media(request, media));
  // The kind is written with its words, which gives names such as "wan3.0-prime-image-to-video",
  // or "wan3.0-text-to-video" without prime.
  Wan3p0ApiParams params{.model = fmt::format("wan3.0-{}{}", request.is_prime ? "prime-" : "", request.kind),
                         .prompt = request.prompt,
                         .aspect_ratio = request.aspect_ratio,
                         .duration = fmt::format("{}s", request.duration_seconds),
                         .output_resolution = ordered_resolution(request),
                         .seed = omit_empty(request.maybe_seed),
                         .audio = omit_empty(request.maybe_generate_audio),
                         .uploaded_urls = unless_empty(media.images),
                         .video_urls = unless_empty(media.videos),
                         .audio_urls = unless_empty(media.audio)};
  if (request.kind != TextToVideo) params.mode = request.kind == ImageToVideo ? "keyframe" : "reference";
  // The first video is sent twice: here alone, and again at the head of `video_urls`.
  if (!media.videos.empty()) params.video_url = media.videos.front();
  return json::write(params);
}

VezeroTaskResult generate_wan_3p0(const VezeroWebClient& client, const GenerateWan3p0Request& request) {
  return workflow_run_task_custom(client, "wan3-video-generation", TRY(build_api_params(request)));
}
