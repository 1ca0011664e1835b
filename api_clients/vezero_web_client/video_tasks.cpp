/*
 * Builds the JSON that orders a video, sends it, and calculates what the order costs. Both parts
 * look the model up in one table and take the resolution from ordered_resolution(), so the price
 * fits what is ordered. workflow_run_task() and generate_video() share api_params(), which decides
 * by model and mode which fields are sent; they differ in how they state the size of the picture.
 */
#include "api_clients/vezero_web_client/video_tasks.h"

#include "lib/json/json.h"
#include "lib/log/log.h"

using enum VezeroModelType;
using reflect::OmitEmpty;

namespace {

// Hundredths of a credit per second of one video, by resolution. 0 if the model doesn't offer the resolution.
using Rates = std::array<uint64_t, 4>;
// A model that lists one set of rates charges the same with and without reference videos.
// calculate_costs() recognizes this by comparing the two sets.
struct Prices {
  Rates plain;
  Rates with_reference_videos = plain;
};

struct VideoModel {
  std::string_view business_type;
  Prices standard;
  // Without a value, the standard prices apply even if the alternate ones are asked for.
  std::optional<Prices> alternate = {};
};

// Indexed by the enum's value, so a new model must go in at the same position in both; a mismatch
// compiles but orders and bills the wrong model. Rates left out at the end of a list are 0, which
// means not offered. The 720p rate must not be 0, because ordered_resolution() falls back to it.
constexpr VideoModel models[] = {
    // in the order of VezeroModelType
    {"wan22-video-generation",
     {{1500, 3790, 9000, 20000}, {1900, 4548, 10800, 24000}},
     Prices{{1500, 4000, 9000, 20000}, {1900, 4800, 10800, 24000}}},
    {"wan22-video-generation", {{1050, 2100}, {1350, 2550}}, Prices{{1400, 2800}, {1800, 3400}}},
    {"seedance20-mini-video-generation", {{300, 800}, {380, 960}}, Prices{{750, 2000}, {950, 2400}}},
    {"seedance25-preview-video-generation", {{4213, 8426}}},
    {"seedance25-preview-video-generation",
     {{2600, 5900, 13623}, {1600, 3500, 8140}},
     Prices{{2600, 5900, 14340}, {1600, 3500, 8568}}},
    {"happyhorse-video-generation", {{0, 3300, 6600}}},
};

const VideoModel& model_of(const WorkflowRunTaskRequest& request) {
  return models[std::to_underlying(request.model_type)];
}

VezeroOutputResolution ordered_resolution(const WorkflowRunTaskRequest& request) {
  // Looks at the standard rates alone, so a model's other lists must cover the same resolutions. A
  // 0 there would make the order free of charge in calculate_costs().
  bool is_offered = model_of(request).standard.plain[std::to_underlying(request.output_resolution)] != 0;
  return is_offered ? request.output_resolution : VezeroOutputResolution::SevenTwentyP;
}

bool is_seedance_2p5(VezeroModelType model) { return model == Seedance2p5 || model == Seedance2p5Preview; }

// Decides which of the request's files are sent. A request with just a prompt is in reference mode
// for Seedance2p5 but in keyframe mode for the older models, which need at least one reference or
// character.
bool is_in_reference_mode(const WorkflowRunTaskRequest& request) {
  if (request.model_type == Seedance2p5Preview) return true;
  if (request.model_type == Seedance2p5) return !request.start_frame_url && !request.end_frame_url;
  return !request.reference_image_urls.empty() || !request.reference_video_urls.empty() ||
         !request.reference_audio_urls.empty() || (request.character_ids && !request.character_ids->empty());
}

std::string mode_of(const WorkflowRunTaskRequest& request) {
  return is_in_reference_mode(request) ? "reference" : "keyframe";
}

// The fields are written in this order, and the tests compare the whole body, so moving one breaks
// them. An OmitEmpty without a value is left out of the JSON.
struct ApiParams {
  std::string prompt;
  OmitEmpty<std::string> resolution;
  OmitEmpty<VezeroAspectRatio> aspect_ratio;
  std::string content_mode = "normal";
  VezeroModelType model;
  std::string duration;
  OmitEmpty<std::string> mode, happyhorse_mode;
  VezeroOutputResolution output_resolution;
  OmitEmpty<std::string> face_blur_mode;
  OmitEmpty<std::vector<std::string>> character_ids;
  OmitEmpty<VezeroUrls> image_urls, video_urls, uploaded_urls, audio_urls;
  OmitEmpty<uint8_t> batch_count;
  // Vezero expects the last three names in snake case.
  OmitEmpty<std::string> bitrate_mode;
  OmitEmpty<VezeroOutputFormat> output_format;
  OmitEmpty<bool> generate_audio;
  static constexpr reflect::Spelling spellings[] = {
      {"aspect_ratio", "aspectRatio"},       {"content_mode", "contentMode"},
      {"happyhorse_mode", "happyhorseMode"}, {"output_resolution", "outputResolution"},
      {"face_blur_mode", "faceBlurMode"},    {"character_ids", "characterIds"},
      {"image_urls", "imageUrls"},           {"video_urls", "videoUrls"},
      {"uploaded_urls", "uploadedUrls"},     {"audio_urls", "audioUrls"},
      {"batch_count", "batchCount"}};
};

void add_media(ApiParams& params, const WorkflowRunTaskRequest& request) {
  bool has_lists_by_kind = is_seedance_2p5(request.model_type);
  auto uploaded = request.reference_image_urls;
  const auto& videos = request.reference_video_urls;
  // Keyframe mode replaces the reference images by the frames. In reference mode, videos go to a
  // list of their own or in front of the images: video v and image i become ["v","i"].
  if (!is_in_reference_mode(request)) uploaded = frames_of(request.start_frame_url, request.end_frame_url);
  else if (has_lists_by_kind) params.video_urls = unless_empty(videos);
  else uploaded.insert(uploaded.begin(), videos.begin(), videos.end());
  params.uploaded_urls = unless_empty(std::move(uploaded));
  // These models get the same list under two names, so this must follow the assignment of
  // uploaded_urls.
  if (has_lists_by_kind) params.image_urls = params.uploaded_urls;
  params.audio_urls = unless_empty(request.reference_audio_urls);
  params.character_ids = request.character_ids;
}

ApiParams api_params(const WorkflowRunTaskRequest& request) {
  auto model = request.model_type;
  ApiParams params{.prompt = request.prompt,
                   .model = model,
                   .duration = fmt::format("{}s", request.duration_seconds),
                   .output_resolution = ordered_resolution(request),
                   .batch_count = unless_single(request.batch_count)};
  // Must run before the HappyHorse mode is chosen below, which depends on whether anything was
  // uploaded.
  add_media(params, request);

  // Two models take the ratio, such as "16:9", in the field `resolution`. Seedance2p5 gets no
  // ratio when it starts or ends with a given frame.
  if (model == Seedance2Pro || model == Seedance2Fast) params.resolution = std::string(to_str(request.aspect_ratio));
  else if (model != Seedance2p5 || is_in_reference_mode(request)) params.aspect_ratio.emplace(request.aspect_ratio);

  if (model == HappyHorse1p0) params.happyhorse_mode = params.uploaded_urls ? "i2v" : "t2v";
  else params.mode = mode_of(request);

  // Tests whether the option is set, not whether it is true: an explicit false sends "off" to the
  // other models too, while an unset one sends nothing to them.
  if (request.use_face_blur_hack || is_seedance_2p5(model) || model == HappyHorse1p0)
    params.face_blur_mode = request.use_face_blur_hack.value_or(false) ? "on" : "off";
  if (request.high_bitrate) params.bitrate_mode = "high";
  if (model == Seedance2p5) params.output_format = request.maybe_output_format;
  // For these two models the caller's choice is dropped without an error.
  if (model != Seedance2p5Preview && model != HappyHorse1p0) params.generate_audio = request.maybe_generate_audio;
  return params;
}

std::string pixels_of(VezeroAspectRatio ratio) {
  switch (ratio) {
    case VezeroAspectRatio::UltraWide21x9: return "1280x540";
    case VezeroAspectRatio::Portrait9x16: return "720x1280";
    case VezeroAspectRatio::Square1x1: return "720x720";
    case VezeroAspectRatio::Landscape4x3: return "960x720";
    case VezeroAspectRatio::Portrait3x4: return "720x960";
    // Covers 16:9 as well as the ratios not listed above.
    default: return "1280x720";
  }
}

// Returns how many seconds of reference videos are billed, because Seedance 2.5 charges for them as well. If their
// length is unknown, the maximum is billed.
uint64_t billed_reference_seconds(std::optional<uint8_t> total) {
  // A total of 0 counts as unknown and bills 30 seconds. Otherwise 2 becomes 4, and 40 becomes 30.
  return total.value_or(0) == 0 ? 30 : std::clamp<uint64_t>(*total, 4, 30);
}

}  // namespace

VezeroVideoCosts calculate_costs(const WorkflowRunTaskRequest& request, VezeroPricing pricing) {
  const auto& model = model_of(request);
  // Must come before the prices are chosen: it keeps the code from reading an empty `alternate`,
  // and cost() then converts at the rate that fits these prices.
  if (!model.alternate) pricing = VezeroPricing::Standard;
  const auto& prices = pricing == VezeroPricing::Standard ? model.standard : *model.alternate;
  auto hundredths = [&](const Rates& rates, uint64_t further_seconds = 0) {
    auto rate = rates[std::to_underlying(ordered_resolution(request))];
    return rate * (request.duration_seconds + further_seconds) * request.batch_count;
  };
  auto cost = [&](uint64_t amount) {
    // The division loses nothing, because this model's rates are whole credits: 6600 * 5 / 100 is
    // 330.
    if (request.model_type == HappyHorse1p0) return VezeroCostAmount::of_whole_credits(amount / 100);
    return VezeroCostAmount::of_hundredths(amount, pricing);
  };

  auto base = hundredths(prices.plain);
  bool has_videos = is_in_reference_mode(request) && !request.reference_video_urls.empty();
  if (!has_videos || prices.with_reference_videos == prices.plain) return {cost(base), cost(base)};
  // The rate with videos is lower here but also covers the seconds of the videos, so no surcharge
  // is split off. The total can even be below the base: at 720p, 30 + 4 seconds at 3500 are 119000
  // against 177000, and the unsigned difference would wrap around.
  if (request.model_type == Seedance2p5) {
    auto total = cost(hundredths(prices.with_reference_videos, billed_reference_seconds(request.total_input_seconds)));
    return {total, total};
  }
  auto total = hundredths(prices.with_reference_videos);
  // Two videos of 5 seconds at 4548 instead of 3790 give a total of 45480, a base of 37900 and a
  // difference of 7580 hundredths.
  return {cost(total), cost(base), cost(total - base)};
}

std::string build_batch_request(const WorkflowRunTaskRequest& request) {
  auto params = api_params(request);
  log_info("Generating video (v2): mode={}, model={}, duration={}, batch={}", mode_of(request), params.model,
           params.duration, request.batch_count);
  return task_body(model_of(request).business_type, json::write(params));
}

VezeroTaskResult workflow_run_task(const VezeroWebClient& client, const WorkflowRunTaskRequest& request) {
  log_info("Requesting video from Seedance2Pro (v2): {}", debug(request));
  auto body = build_batch_request(request);
  log_info("VezeroWeb request (v2): {}", body);
  return send_run_task_request(client, std::move(body));
}

VezeroTaskResult generate_video(const VezeroWebClient& client, const WorkflowRunTaskRequest& request) {
  log_info("Requesting video from Seedance2Pro: {}", debug(request));
  auto params = api_params(request);
  // Overwrites the ratio that api_params() put here for two of the models, and adds the field for
  // the others. It must come before the log line, which dereferences it.
  params.resolution = pixels_of(request.aspect_ratio);
  log_info("Generating video: mode={}, resolution={}, duration={}, batch={}", mode_of(request), *params.resolution,
           params.duration, request.batch_count);
  return send_run_task_request(client, task_body(model_of(request).business_type, json::write(params)));
}
