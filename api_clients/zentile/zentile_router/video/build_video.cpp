/*
 * Builds video orders and quotes, either for our own API or directly for a provider. build2()
 * finds the model's row, puts the request in a VideoPlan and runs the row's rules. An in-house
 * request is then settled, recorded and priced here, while a direct one passes the row's checks
 * and goes to the provider's order function. Rules, checks and picks share the plan and write
 * their choices into it, so their order matters. as_served() redirects a request to the provider
 * that runs its model.
 */
#include "api_clients/zentile/zentile_router/orders/zentile_order.h"
#include "api_clients/zentile/zentile_router/video/video_model.h"

using namespace zentile_router;

namespace {

struct ServedModel {
  const VideoProvider& provider;
  const VideoModel& model;
};

// The first provider with a row for the model wins, in the order fal, grok, vezero.
std::optional<ServedModel> find_served(CommonVideoModel model) {
  for (const auto* provider : {&fal_videos, &grok_videos, &vezero_videos})
    if (const auto* row = find_model(provider->models, model)) return ServedModel{*provider, *row};
  return std::nullopt;
}

// Stops at the first refusal, so the order of a list decides which message the user sees if
// several things are wrong.
RouterResult<void> run(VideoChecks checks, VideoPlan& plan) {
  for (VideoCheck check : checks) TRY(check(plan));
  return {};
}

// Returns the resolution that the provider generates if this one is requested.
std::optional<CommonResolution> resolution_made(const VideoPlan& plan, std::optional<CommonResolution> asked) {
  // Also empty if no resolution was asked for or the model offers no choice of them.
  const auto* offered = plan.offer().resolutions;
  return asked && offered ? resolution_named(offered->word_for(asked, plan.strategy())) : std::nullopt;
}

// Returns true if only a price is requested: orders never use the strategy PayLessDowngrade. Such a price must not
// depend on how the provider downgrades options, for example from 4K to 480p, because it would be far too low.
bool is_mere_quote(const VideoPlan& plan) { return plan.strategy() == Strategy::PayLessDowngrade; }

// Returns the request with options that our own API offers. Length and resolution are those that the provider will
// generate, because we charge for them.
RouterResult<GenerateVideoRequestBuilder> settle_in_house(VideoPlan& plan) {
  const auto& [wanted, offer] = std::tie(plan.wanted, plan.model.in_house);
  auto settled = wanted;
  // Must come first, because it fills in plan.seconds, which is read below.
  TRY(pick::seconds(plan));
  // A quote for a model with quoted_seconds is rounded with PayMoreUpgrade instead of its own
  // strategy, so that it doesn't come out too low. A length that the media dictate is left to the
  // plan.
  settled.duration_seconds = is_mere_quote(plan) && offer.quoted_seconds && !plan.seconds_from_media()
                                 ? offer.quoted_seconds->made_for(wanted.duration_seconds, Strategy::PayMoreUpgrade)
                                 : plan.seconds;
  settled.aspect_ratio =
      aspect_ratio_named(TRY(offer.ratios->pick(wanted.aspect_ratio, plan.strategy(), "aspect_ratio")));
  settled.resolution = resolution_named(TRY(offer.resolutions->pick(wanted.resolution, plan.strategy(), "resolution")));
  auto made = resolution_made(plan, wanted.resolution);
  // The settled value stays if the provider would make the same from it as from the user's wish.
  // If the two differ, the order names what the wish would produce.
  if (!is_mere_quote(plan) && made != resolution_made(plan, settled.resolution)) settled.resolution = made;
  settled.video_batch_count =
      TRY(pick_count(wanted.video_batch_count, offer.most_videos, plan.strategy(), "video_batch_count"));
  // Options that our API doesn't take are dropped here, before both the record and the price are
  // derived from settled.
  if (!offer.takes_audio_flag) settled.generate_audio.reset();
  if (!offer.takes_output_format) settled.maybe_output_format.reset();
  return settled;
}

RouterResult<OmniGenVideoCostAndGenerateRequest> record_of(const GenerateVideoRequestBuilder& settled) {
  OmniGenVideoCostAndGenerateRequest record;
  record.idempotency_token = get_or_generate_idempotency_token(settled);
  record.model = settled.model;
  record.prompt = settled.prompt;
  record.start_frame_image_media_token = TRY(token_for_zentile(settled.start_frame));
  record.end_frame_image_media_token = TRY(token_for_zentile(settled.end_frame));
  record.reference_image_media_tokens = TRY(tokens_for_zentile(settled.reference_images));
  record.reference_video_media_tokens = TRY(tokens_for_zentile(settled.reference_videos));
  record.reference_audio_media_tokens = TRY(tokens_for_zentile(settled.reference_audio));
  record.reference_character_tokens = settled.reference_character_tokens;
  record.resolution = settled.resolution;
  record.aspect_ratio = settled.aspect_ratio;
  record.bitrate = settled.bitrate;
  record.output_format = settled.maybe_output_format;
  record.duration_seconds = settled.duration_seconds;
  record.video_batch_count = settled.video_batch_count;
  record.generate_audio = settled.generate_audio;
  return record;
}

// The record and the price use different copies: the record keeps the settled options, while the
// price is for what the provider makes.
RouterResult<GenerationRequest> build_in_house(VideoPlan& plan) {
  auto settled = TRY(settle_in_house(plan));
  auto record = TRY(record_of(settled));
  auto made = settled;
  if (!is_mere_quote(plan)) made.resolution = resolution_made(plan, settled.resolution);
  // With 4 videos settled and a most_videos of 1 in the provider's offer, the price is for 1.
  made.video_batch_count = std::min(*settled.video_batch_count, plan.offer().most_videos);
  VideoCheck before_sending = plan.model.in_house.before_sending;
  // The result of before_sending is handed over with the request instead of being returned at
  // once, so a refusal there doesn't prevent a price.
  return zentile_request(CommonModelClass::Video, json::write(record),
                         GenerationCostEstimate::of_cents(cost_in_cents(plan.model.price, made)),
                         before_sending ? before_sending(plan) : RouterResult<void>());
}

}  // namespace

RouterResult<GenerationRequest> build2(const GenerateVideoRequestBuilder& builder) {
  auto served = find_served(builder.model);
  bool is_in_house = builder.provider == RouterProvider::Zentile;
  // A model with made_as can be ordered only in-house. For its provider, as_served() first swaps
  // in the other model.
  if (!served || !(is_in_house || (builder.provider == served->provider.provider && !served->model.made_as)))
    return unsupported_pair("Video", variant_name(builder.model), builder.provider);

  VideoPlan plan{served->model, builder};
  // Rules hold for both paths. The checks below are for direct orders, so in-house requests aren't
  // held to a provider's demand for URLs.
  TRY(run(plan.model.rules, plan));
  if (is_in_house) return build_in_house(plan);
  TRY(run(plan.model.checks, plan));
  return served->provider.order(plan);
}

// Returns the length if the media dictate it, as reference images do for Veo 3.1, and otherwise
// nothing.
std::optional<uint16_t> seconds_set_by_media(const GenerateVideoRequestBuilder& builder) {
  auto served = find_served(builder.model);
  if (!served) return std::nullopt;
  VideoPlan plan{served->model, builder};
  auto offered = plan.seconds_from_media();
  return offered ? offered->made_for(builder.duration_seconds, plan.strategy()) : std::nullopt;
}

GenerateVideoRequestBuilder as_served(GenerateVideoRequestBuilder builder, const MediaUrls& urls) {
  auto served = find_served(builder.model);
  // A model without a row gets fal here, and build2() refuses it later.
  builder.provider = served ? served->provider.provider : RouterProvider::Fal;
  drop_empty_lists(builder.reference_images, builder.reference_videos, builder.reference_audio,
                   builder.reference_character_tokens);
  if (builder.provider != RouterProvider::VezeroWeb)
    resolve_media_tokens_to_urls(urls, builder.start_frame, builder.end_frame, builder.reference_images,
                                 builder.reference_videos, builder.reference_audio);
  if (!served) return builder;

  const VideoModel& model = served->model;
  // An absent count compares as less than a number, so it stays absent.
  if (builder.video_batch_count > model.in_house.most_videos) builder.video_batch_count = model.in_house.most_videos;
  if (model.made_as) {
    // Uses the row of the requested model, not that of its replacement, since the rows may offer
    // different resolutions.
    builder.resolution = resolution_made({model, builder}, builder.resolution);
    builder.model = *model.made_as;
  }
  return builder;
}
