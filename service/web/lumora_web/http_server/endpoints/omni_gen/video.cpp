/*
 * Turns a video request into a router builder, then prices it or has it generated. For generating,
 * video_kind supplies the hooks: the request is validated and hydrated, and carry_out either
 * queues a job for our own worker or normalizes the builder, measures reference videos and runs
 * the shared pipeline. Quotes start from the same hydration but never fetch a video. The two
 * least_price functions give a lower bound for checking a balance before any costly work.
 */
#include "schema/database/mysql_queries/queries/generic_inference/first_party_jobs.h"
#include "service/web/lumora_web/http_server/endpoints/generate/character_ids.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/media_kinds.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/reference_videos.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/video_checks.h"
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"
#include "service/web/lumora_web/state/server_state.h"

using enum CommonVideoModel;
using mysql_queries::FirstPartyMinimaxH3Model;
using Request = OmniGenVideoCostAndGenerateRequest;
using Builder = GenerateVideoRequestBuilder;

namespace {

bool is_seedance_2p5(CommonVideoModel model) { return model == Seedance2p5 || model == Seedance2p5Ultra; }

// Front ends send empty lists for what the user didn't choose, but some models reject any list.
template <class List>
std::optional<List> unless_empty(const std::optional<List>& list) {
  return list && !list->empty() ? list : std::nullopt;
}

PromptRecords prompt_records(const Request& request) {
  using enum PromptContextSemanticType;
  // Records what the client asked for, not what the builder ends up with. An audio choice is kept
  // here even for models whose builder drops it, and the duration is the unclamped one until a
  // first-party job overwrites it.
  PromptRecords records{{.maybe_model_type = model_type_of(request.model),
                         .maybe_positive_prompt = request.prompt,
                         .maybe_negative_prompt = request.negative_prompt,
                         .maybe_aspect_ratio = request.aspect_ratio,
                         .maybe_resolution = request.resolution,
                         .maybe_bitrate = request.bitrate,
                         .maybe_batch_count = request.video_batch_count,
                         .maybe_generate_audio = request.generate_audio,
                         .maybe_duration_seconds = request.duration_seconds}};
  records.add(request.start_frame_image_media_token, VideoStartFrame);
  records.add(request.end_frame_image_media_token, VideoEndFrame);
  records.add(request.reference_image_media_tokens, ImageReference);
  records.add(request.reference_video_media_tokens, VideoReference);
  records.add(request.reference_audio_media_tokens, AudioReference);
  // A start or end frame wins over characters if a request has both. Reference images, videos or
  // audio alone leave the mode unset, and so does an empty list of characters.
  if (request.start_frame_image_media_token || request.end_frame_image_media_token)
    records.prompt.maybe_generation_mode = CommonGenerationMode::Keyframe;
  else if (unless_empty(request.reference_character_tokens))
    records.prompt.maybe_generation_mode = CommonGenerationMode::Reference;
  return records;
}

// Generating, quoting and the balance check all translate requests here, so a change to a field
// affects the price as well as the job.
Result<Builder, CommonWebError> hydrate_to_router_request(const Request& request) {
  auto model = TRY(required_model(request.model));
  // The enum has these two models, but they are refused in the same words as a name that can't be
  // parsed.
  if (model == Seedance2p0Ultra || model == Seedance2p0UltraFast)
    return refuse_request(fmt::format("Unsupported video model: unknown variant `{}`", model));
  Builder builder{.model = model,
                  .prompt = request.prompt,
                  .negative_prompt = request.negative_prompt,
                  .start_frame = request.start_frame_image_media_token,
                  .end_frame = request.end_frame_image_media_token,
                  .reference_images = unless_empty(request.reference_image_media_tokens),
                  .reference_videos = unless_empty(request.reference_video_media_tokens),
                  .reference_audio = unless_empty(request.reference_audio_media_tokens),
                  .reference_character_tokens = unless_empty(request.reference_character_tokens),
                  .resolution = request.resolution,
                  .aspect_ratio = request.aspect_ratio,
                  .bitrate = request.bitrate,
                  .duration_seconds = request.duration_seconds,
                  .video_batch_count = request.video_batch_count,
                  .generate_audio = request.generate_audio,
                  .idempotency_token = request.idempotency_token};
  // Only these two models get an output format. For others, a format in the request is not passed
  // on.
  if (is_seedance_2p5(model))
    builder.maybe_output_format = request.output_format.value_or(CommonVideoOutputFormat::Mp4);
  // Goes by the start of the name, so a model added later with this prefix loses the option too.
  if (to_str(model).starts_with("seedance_2p")) builder.generate_audio.reset();  // these models have no such option
  return builder;
}

// ---- Videos of our own worker ----

struct FirstPartyVideo {
  FirstPartyMinimaxH3Model model;
  // Within 5 to 15 if the client asked for a length, otherwise missing.
  std::optional<uint16_t> duration_seconds;
  std::optional<uint32_t> credits;  // free if missing
};

// Tells whether our own worker makes the video: nullopt means that the router does. Both carry_out
// and least_price ask this first, so the price and the path taken agree.
std::optional<FirstPartyVideo> first_party_video(const Builder& builder) {
  using enum CommonResolution;
  // Moves a length into the range instead of refusing it: 2 becomes 5 and 20 becomes 15. A missing
  // length stays missing, though the price below then counts 5 seconds.
  auto seconds = builder.duration_seconds.transform([](auto asked) { return std::clamp<uint16_t>(asked, 5, 15); });
  if (builder.model == MinimaxH3Turbo) return FirstPartyVideo{FirstPartyMinimaxH3Model::Turbo, seconds};
  if (builder.model != MinimaxH3Ultra) return std::nullopt;
  // A missing resolution equals none of these and so gets the higher rate.
  bool is_small =
      builder.resolution == HalfK || builder.resolution == FourEightyP || builder.resolution == SevenTwentyP;
  uint32_t hundredths_per_second = is_small ? 1840 : 2990;
  // Adding 99 before dividing rounds up to whole credits. Five seconds at the higher rate are 5 *
  // 2990 = 14950 hundredths, so 150 credits; seven at the lower rate are 12880, so 129.
  return FirstPartyVideo{FirstPartyMinimaxH3Model::Ultra, seconds,
                         (seconds.value_or(5) * hundredths_per_second + 99) / 100};
}

Result<JobTokens, CommonWebError> enqueue_first_party_minimax_h3_job(UnifiedGeneration& generation,
                                                                     const FirstPartyVideo& video) {
  log_info("First-party Minimax H3 ({}) estimated cost: {} credits", variant_name(video.model), debug(video.credits));
  GenerationRows& rows = generation.rows;
  // Replaces the requested length in the prompt's row with the clamped one, so that the record
  // matches the job.
  rows.prompt->maybe_duration_seconds = video.duration_seconds;
  // The same number goes into both columns, so one credit counts as one US cent here.
  rows.job.cost_estimates = {.maybe_system_cost_credits = video.credits, .maybe_system_cost_usd_cents = video.credits};
  // Captures the model by value because the callback is stored in the generation's rows, which
  // outlive the local variable in carry_out that `video` refers to.
  rows.insert_job = [model = video.model](Transactor db, JobRow job) {
    auto inserted =
        insert_generic_inference_job_for_first_party_minimax_h3_with_apriori_job_token(db, model, std::move(job));
    // Logs the failure and still returns it, so the caller of the callback can react to it.
    if (!inserted) log_error("Error inserting first-party Minimax H3 job: {}", inserted.error().debug());
    return inserted;
  };
  return enqueue_own_job(generation, video.credits.value_or(0));
}

// ---- Generating ----

Result<Builder, CommonWebError> normalized(Builder builder) {
  // Only Wan 3.0 builders are changed. An error of the normalizing is shown to the client as a
  // refusal, with its own text.
  if (!is_wan_3p0(builder.model)) return builder;
  auto normalized = normalize_wan_3p0_builder(std::move(builder));
  if (!normalized) return refuse_request(normalized.error().display());
  return *std::move(normalized);
}

// For other models the total length stays unset, and generating neither looks up nor fetches their
// reference videos here.
bool counts_reference_videos(const Builder& builder) {
  return builder.reference_videos && (is_wan_3p0(builder.model) || is_seedance_2p5(builder.model));
}

// If the total length of the reference videos isn't known yet, counts each as one second, the least that is billed.
Result<uint64_t, CommonWebError> least_price(Builder builder) {
  // The builder is a copy, so neither the normalizing nor the assumed seconds reach the caller's
  // builder. First-party videos have their own price and must be handled before the router's
  // estimate; Turbo has no credits and costs 0.
  if (auto video = first_party_video(builder)) return video->credits.value_or(0);
  builder = TRY(normalized(std::move(builder)));
  // Keeps a total that the caller has already set. Otherwise three reference videos count as 3
  // seconds.
  if (!builder.total_reference_video_input_seconds)
    builder.total_reference_video_input_seconds = count_of(builder.reference_videos);
  return credits_to_charge(build2(builder));
}

// Sets the total length of the reference videos if the model needs it. Fetches videos that haven't been measured yet,
// but only after checking that the order can be paid.
Result<FetchedVideos, CommonWebError> measure_reference_videos(const UnifiedGeneration& generation, Builder& builder) {
  // Stays empty if the model doesn't need the lengths or if all of them are already known.
  FetchedVideos fetched;
  if (!counts_reference_videos(builder)) return fetched;
  const auto& [server, urls] = std::tie(generation.server, generation.draft_context.media_urls);
  auto videos = TRY(find_reference_videos(server.mysql, *builder.reference_videos->tokens(), urls));
  if (!all_are_measured(videos)) {
    // Only Seedance is billed by these seconds. Wan only limits the exact total, which is checked after measuring. A
    // total of lengths that were rounded up could exceed this limit wrongly.
    if (is_seedance_2p5(builder.model)) builder.total_reference_video_input_seconds = billed_seconds(videos, 1);
    // Must stay before the fetching: a payer who can't cover even the least price is turned away
    // without a download. For Wan the total is still unset here, so least_price counts one second
    // for each video.
    TRY(require_balance(server, generation.payer, TRY(least_price(builder))));
    fetched = TRY(measure_missing(server.mysql, urls, videos));
  }
  // Replaces the provisional total that the balance check used. Wan's limits are checked against
  // the exact lengths, with a missing output length counted as 5 seconds.
  builder.total_reference_video_input_seconds =
      is_wan_3p0(builder.model) ? TRY(validate_wan_3p0_reference_duration(builder.duration_seconds.value_or(5), videos))
                                : billed_seconds(videos);
  return fetched;
}

Result<JobTokens, CommonWebError> carry_out(UnifiedGeneration& generation, Builder builder) {
  // First-party jobs leave here, without character lookup, normalizing or measuring.
  if (auto video = first_party_video(builder)) return enqueue_first_party_minimax_h3_job(generation, *video);
  DraftContext& context = generation.draft_context;
  context.vezero_character_ids =
      TRY(resolve_vezero_character_ids(generation.server.mysql, builder.reference_character_tokens));
  // Comes before the measuring because that reads the builder's model and duration, and the
  // pipeline must get the same normalized values.
  builder = TRY(normalized(std::move(builder)));
  auto fetched = TRY(measure_reference_videos(generation, builder));
  // Passes on the files that were fetched for measuring, so the pipeline can look them up by URL.
  // `fetched` stays alive until run_pipeline_v2 returns; keep the call in this scope.
  context.predownloaded_files = fetched.paths_by_url;
  return run_pipeline_v2(generation, builder);
}

}  // namespace

// Unlike the splat table, this one has a carry_out hook, through which first-party jobs and the
// measuring come in. The Zentile entry has no texts.
const VideoKind video_kind{
    .validate = validate_video_request,
    .prompt_records = prompt_records,
    .hydrate = hydrate_to_router_request,
    .carry_out = carry_out,
    .rules = {.fal_category = mysql_queries::FalJobCategory::Video,
              .has_job_for_each_order = true,
              .name = "Video",
              .build_failed = "Failed to build2 for v2 pipeline",
              .price_failed = "Failed to build2 cost estimate for v2",
              .finalize_failed = "Failed to finalize v2 draft",
              .send_failed = "v2 video generation failed",
              .jobs = {{RouterProvider::Fal, "fal job", "fal inference job"},
                       {RouterProvider::VezeroWeb, "vezero_web job(s)", "vezero_web inference job (order_id={})"},
                       {RouterProvider::GrokApi, "Grok (xAI) API job", "Grok (xAI) API inference job"},
                       {RouterProvider::GmiCloud, "GmiPoll job", "GmiCloud inference job"},
                       {RouterProvider::Zentile}}},
};

// Prices a request as it came, so an unusable model gives the error of the hydration instead of a
// price.
Result<uint64_t, CommonWebError> least_price(const Request& request) {
  return least_price(TRY(hydrate_to_router_request(request)));
}

// ---- The quote ----

// A quote fetches nothing, because anyone may ask for one. The client may state the total length of videos that it
// hasn't uploaded yet.
static void add_reference_seconds(const ServerState& server, const Request& request, Builder& builder) {
  // A stated length wins even if the request also names reference videos, and then the database
  // isn't asked.
  if (auto millis = request.estimate_only.value_or(EstimateFields{}).total_input_video_duration_millis) {
    builder.total_reference_video_input_seconds = billed_seconds(*millis);
  } else if (builder.reference_videos) {
    // A failed lookup is only logged. The quote goes on with the total unset, since it is an
    // estimate and charges nothing.
    auto videos = find_reference_videos(server.mysql, *builder.reference_videos->tokens());
    if (videos) builder.total_reference_video_input_seconds = quoted_seconds(*videos);
    else log_warn("Cost quote: failed to find reference videos: {}", videos.error().display());
  }
}

static Result<OmniGenCostResponse, CommonWebError> quote_video(Call& call, Request request) {
  auto builder = TRY(hydrate_to_router_request(request));
  // Only the price of these models depends on the seconds. Wan's length limits need measured
  // videos and are checked when generating.
  if (is_seedance_2p5(builder.model)) add_reference_seconds(call.server, request, builder);
  return quote(build2(builder));
}

http::Response omni_gen_video_generate_handler(Call& call) { return answer(call, generate_media<video_kind>); }
http::Response omni_gen_video_cost_handler(Call& call) { return answer(call, quote_video); }
