// The video models that run at Grok. Options that Grok doesn't support are not rejected, but replaced, clamped or
// dropped.
#include "api_clients/grok_api_client/grok_api_client.h"
#include "api_clients/zentile/zentile_router/orders/order.h"
#include "api_clients/zentile/zentile_router/video/video_model.h"
#include "lib/log/log.h"

namespace zentile_router {
namespace {

using enum CommonAspectRatio;
using enum CommonResolution;
using enum CommonVideoModel;

// Keeps only a start frame or reference images, and only if they are URLs.
RouterResult<void> drop_unusable_media(VideoPlan& plan) {
  auto& wanted = plan.wanted;
  // These three are only logged and stay set in the plan. They still don't reach Grok, because
  // order() never reads them. It does read the start frame and the reference images, so those have
  // to be reset.
  if (wanted.end_frame) log_info("{}: dropping end_frame — Grok doesn't support end-frame keyframes.", wanted.model);
  if (wanted.reference_videos)
    log_info("{}: dropping {} reference video(s) — Grok doesn't accept reference videos.", wanted.model,
             wanted.reference_videos->size());
  if (wanted.reference_audio)
    log_info("{}: dropping {} reference audio clip(s) — Grok doesn't accept reference audio.", wanted.model,
             wanted.reference_audio->size());
  // order() dereferences url() without a test, so a start frame given as a token must be gone by
  // then.
  if (wanted.start_frame && wanted.start_frame->token()) {
    log_info(
        "{}: dropping MediaFileToken {} for start_frame — Grok only accepts public URLs. Resolve the token to a URL "
        "upstream if needed.",
        wanted.model, *wanted.start_frame->token());
    wanted.start_frame.reset();
  }

  auto& images = wanted.reference_images;
  if (!images) return {};
  // The start frame is tested after a token has been removed from it. A request with a token as
  // start frame and two image URLs therefore keeps both images, while one with a URL as start
  // frame loses them.
  if (wanted.start_frame)
    log_info(
        "{}: both start_frame and reference_images supplied — preferring start_frame (image-to-video). Dropping {} "
        "reference {}.",
        wanted.model, images->size(), wanted.model == GrokImagineVideo ? "images" : "image(s)");
  else if (images->tokens())
    log_info(
        "{}: dropping {} MediaFileToken reference image(s) — Grok only accepts public URLs. Resolve tokens to URLs "
        "upstream if needed.",
        wanted.model, images->size());
  if (wanted.start_frame || images->tokens()) images.reset();
  return {};
}

// Has to run after drop_unusable_media(). Any images left by then are URLs, so urls() can be
// dereferenced, and there is no start frame that the assignment could overwrite. Of three images,
// the first is kept and the log counts two as dropped.
RouterResult<void> promote_first_image(VideoPlan& plan) {
  auto& wanted = plan.wanted;
  size_t images = count_of(wanted.reference_images);
  if (images == 0) return {};
  if (images == 1)
    log_info(
        "{}: v1.5 doesn't accept reference_images; promoting the single reference image to start_frame "
        "(image-to-video).",
        wanted.model);
  else
    log_info(
        "{}: v1.5 doesn't accept reference_images; promoting the first reference image to start_frame "
        "(image-to-video). Dropping {} additional reference image(s).",
        wanted.model, images - 1);
  wanted.start_frame = wanted.reference_images->urls()->front();
  wanted.reference_images.reset();
  return {};
}

// Comes last in checks_1p5, so it judges what the earlier steps have left: a request whose only
// images were tokens is refused, even though it came with images. An empty list counts as no
// image. The in-house offer of the same model uses this test too, as before_sending.
RouterResult<void> has_image(VideoPlan& plan) {
  if (plan.wanted.start_frame || count_of(plan.wanted.reference_images)) return {};
  return unsupported(
      "image_inputs",
      "text-to-video isn't supported by grok-imagine-video-1.5; supply a start_frame or at least one reference image");
}

constexpr auto ratios = seven_ratios.offer(left_out, any_auto)
                            .offer("16:9", {WideFiveByFour, WideTwentyOneByNine})
                            .offer("9:16", {TallFourByFive, TallNineByTwentyOne});
constexpr Resolutions::Values large = {TenEightyP, TwoK, ThreeK, FourK};
constexpr auto small =
    Resolutions().offer("480p", {HalfK, FourEightyP, OneK}).offer("720p", {SevenTwentyP}).if_absent("720p");
// The two differ only in what the large resolutions become: a request for 4K gets 720p from
// to_720p and 1080p from to_1080p.
constexpr auto to_720p = small.offer("720p", large), to_1080p = small.offer("1080p", large);
constexpr VideoChecks checks = {pick::aspect_ratio, pick::resolution, pick::seconds_leniently, drop_unusable_media},
                      checks_1p5 = {pick::aspect_ratio,  pick::resolution,    pick::seconds_leniently,
                                    drop_unusable_media, promote_first_image, has_image};

// clang-format off
constexpr VideoModel models[] = {
    {.model = GrokImagineVideo,
     .offer = {.ratios = &ratios, .resolutions = &to_720p, .seconds = Seconds::between(1, 15),
               .seconds_from_images = Seconds::between(1, 10)},
     .checks = checks,
     .in_house = {.resolutions = &up_to_720p},
     .price = {.rates = {6.5, 9.1}, .usual_seconds = 8, .start_frame = 0.26, .reference_image = 0.26}},
    {.model = GrokImagineVideo1p5, .offer = {&ratios, &to_1080p, Seconds::between(1, 15)}, .checks = checks_1p5,
     .in_house = {.before_sending = has_image},
     .price = {.rates = {8, 14, 25}, .usual_seconds = 8, .start_frame = 1, .reference_image = 1, .percent = 105}},
};
// clang-format on

class GrokOrder : public Order {
 public:
  explicit GrokOrder(grok::VideoGenerationRequest request) : request_(std::move(request)) {}

  std::string debug() const override { return debug_in_full(request_); }

  RouterResult<GenerationResponse> send(const RouterClient& client) const override {
    // Each TRY returns its error at once, so without a Grok account no video is requested.
    const auto& account = *TRY(require_account(client.grok_api, RouterProvider::GrokApi));
    auto id = TRY(from_provider("Grok", grok::video_generation(account, request_)));
    return GenerationResponse{.provider = RouterProvider::GrokApi, .id = std::move(id)};
  }

 private:
  grok::VideoGenerationRequest request_;
};

GenerationRequest order(const VideoPlan& plan) {
  const auto& wanted = plan.wanted;
  grok::VideoGenerationRequest request{.prompt = wanted.prompt.value_or("")};
  // Only 1.5 is set here. For GrokImagineVideo the request keeps its default model.
  if (wanted.model == GrokImagineVideo1p5) request.model = grok::grok_imagine_video_1p5;
  if (wanted.start_frame) request.image = grok::VideoImageRef{.url = *wanted.start_frame->url()};
  // The list is created only if there is something to put in it, so an empty list is treated like
  // a missing one. The loop below dereferences the optional and relies on this.
  if (count_of(wanted.reference_images)) request.reference_images.emplace();
  for (const auto& image : entries_of(wanted.reference_images))
    request.reference_images->push_back({.url = *image.url()});
  if (plan.aspect_ratio) request.aspect_ratio = find_str<grok::VideoAspectRatio>(*plan.aspect_ratio);
  if (plan.resolution) request.resolution = find_str<grok::VideoResolution>(*plan.resolution);
  request.duration = plan.seconds;
  // Rounds up to whole cents: 81 mills become (81 + 9) / 10 = 9 cents, and 80 become 8. This has
  // to happen before the request is moved into the order below.
  GenerationCostEstimate cost{.cost_in_usd_cents = (grok::calculate_cost_in_mills(request) + 9) / 10};
  return {RouterProvider::GrokApi, cost, std::make_shared<GrokOrder>(std::move(request))};
}

}  // namespace

const VideoProvider grok_videos{RouterProvider::GrokApi, models, order};

}  // namespace zentile_router
