#include "api_clients/vezero_web_client/image_tasks.h"

#include "lib/json/json.h"
#include "lib/json/omit_empty.h"
#include "lib/log/log.h"

using reflect::OmitEmpty;

namespace {

constexpr reflect::Spelling image_spellings[] = {
    {"aspect_ratio", "aspectRatio"}, {"batch_count", "batchCount"}, {"uploaded_urls", "uploadedUrls"}};

struct MidjourneyApiParams {
  std::string prompt;
  VezeroAspectRatio aspect_ratio;
  std::string resolution = "2k";
  VezeroMidjourneyModel model;
  OmitEmpty<uint16_t> stylize;
  OmitEmpty<uint8_t> chaos;
  OmitEmpty<uint16_t> weird;
  OmitEmpty<float> quality;
  OmitEmpty<std::string> style, no;
  OmitEmpty<uint8_t> batch_count;
  OmitEmpty<VezeroUrls> uploaded_urls;
  static constexpr auto& spellings = image_spellings;
};

struct Seedream5p0ProApiParams {
  std::string prompt;
  VezeroAspectRatio aspect_ratio;
  VezeroSeedream5p0ProResolution resolution;
  std::string model = "seedream-5.0-pro";
  OmitEmpty<uint8_t> batch_count;
  OmitEmpty<VezeroUrls> uploaded_urls;
  static constexpr auto& spellings = image_spellings;
};

}  // namespace

VezeroCostAmount calculate_costs(const VezeroGenerateImageRequest& request) {
  return VezeroCostAmount::of_whole_credits(12 * request.batch_count);
}

VezeroTaskResult generate_image(const VezeroWebClient& client, const VezeroGenerateImageRequest& request) {
  log_info("Requesting Midjourney image from Vezero: {}", debug(request));
  MidjourneyApiParams params{.prompt = request.prompt,
                             .aspect_ratio = request.aspect_ratio,
                             .model = request.model,
                             .stylize = omit_empty(request.stylize),
                             .chaos = omit_empty(request.chaos),
                             .weird = omit_empty(request.weird),
                             .no = omit_empty(request.negative_prompt),
                             .batch_count = unless_single(request.batch_count),
                             .uploaded_urls = unless_empty(request.reference_image_urls)};
  constexpr float qualities[] = {0.25, 0.5, 1};
  if (request.quality) params.quality.emplace(qualities[std::to_underlying(*request.quality)]);
  if (request.raw_mode) params.style = "raw";
  auto body = task_body("midjourney-image-generation", json::write(params));
  log_info("Vezero Midjourney request: {}", body);
  return send_run_task_request(client, std::move(body), OnViolationWarning::GoOn);
}

VezeroTaskResult generate_seedream_5p0_pro(const VezeroWebClient& client,
                                           const GenerateSeedream5p0ProRequest& request) {
  constexpr size_t most_references = 14;
  if (auto count = request.reference_image_urls.size(); count > most_references)
    return invalid_field("reference_image_urls", fmt::format("{} urls", count),
                         fmt::format("At most {} reference images are allowed", most_references));
  Seedream5p0ProApiParams params{.prompt = request.prompt,
                                 .aspect_ratio = request.aspect_ratio,
                                 .resolution = request.resolution,
                                 .batch_count = unless_single(request.batch_count),
                                 .uploaded_urls = unless_empty(request.reference_image_urls)};
  return workflow_run_task_custom(client, "seedream-5-pro-image-generation", json::write(params));
}
