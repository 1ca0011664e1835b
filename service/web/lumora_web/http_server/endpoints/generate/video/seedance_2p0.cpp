// Seedance 2.0, which we order at the partner site. That site gets copies of all media. A batch is charged once and
// creates one job per video.
#include "api_clients/vezero_web_client/video_tasks.h"
#include "api_clients/zentile/zentile_router/router.h"
#include "service/web/lumora_web/http_server/endpoints/generate/character_ids.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"
#include "service/web/lumora_web/http_server/endpoints/generate/provider_errors.h"
#include "service/web/lumora_web/http_server/endpoints/generate/seedance_limits.h"
#include "service/web/lumora_web/http_server/endpoints/generate/vezero_uploads.h"
#include "service/web/lumora_web/state/server_state.h"

using namespace generation_steps;
using enum PromptContextSemanticType;

// ---- The request ----

static constexpr Choice aspect_ratios[] = {{"landscape16x9", "16:9", CommonAspectRatio::WideSixteenByNine},
                                           {"portrait9x16", "9:16", CommonAspectRatio::TallNineBySixteen},
                                           {"square1x1", "1:1", CommonAspectRatio::Square},
                                           {"standard4x3", "4:3", CommonAspectRatio::WideFourByThree},
                                           {"portrait3x4", "3:4", CommonAspectRatio::TallThreeByFour}};
// The position matters: `resolution_of` takes entry 1, 720p, as the default.
static constexpr Choice resolutions[] = {
    {"four_eighty_p", "480p"}, {"seven_twenty_p", "720p"}, {"ten_eighty_p", "1080p"}};  // not recorded
static constexpr Choice batch_counts[] = {{"one", 1}, {"two", 2}, {"four", 4}};

// A choice is kept as an index into its table. The result is a reference, so `when_absent` must
// outlive the call; the callers pass elements of the static tables.
static const Choice& choice_or(const Chosen& chosen, const Choice& when_absent) {
  return chosen ? chosen.choices[chosen.index] : when_absent;
}
static const Choice& resolution_of(const PerModelRequest& request) {
  return choice_or(request.resolution, resolutions[1]);
}
static uint8_t videos_of(const PerModelRequest& request) {
  return choice_or(request.num_images, batch_counts[0]).number;
}
// Absent means 5; other values are pulled into 4 to 15 instead of being refused, so 2 becomes 4
// and 20 becomes 15. Both the price and the order use this function, which keeps the charged
// length equal to the ordered one.
static uint8_t seconds_of(const PerModelRequest& request) {
  return std::clamp<uint8_t>(request.seconds.value_or(5), 4, 15);
}

// An empty list counts as references, too.
static CommonGenerationMode mode_of(const PerModelRequest& request) {
  // A frame outweighs the lists: a request with a start frame and reference images is recorded as
  // Keyframe.
  if (request.image || request.end_image) return CommonGenerationMode::Keyframe;
  bool has_lists = request.images || request.reference_videos || request.reference_audio;
  return has_lists ? CommonGenerationMode::Reference : CommonGenerationMode::Text;
}

// Covers the whole batch, since the number of videos goes into the estimate. The resolution is
// looked up by the client's word, such as "seven_twenty_p", whereas `upload_media` uses the
// provider's "720p".
static std::optional<uint64_t> price_of(const PerModelRequest& request) {
  GenerateVideoRequestBuilder builder{.model = CommonVideoModel::Seedance2p0,
                                      .reference_videos = request.reference_videos,
                                      .resolution = find_str<CommonResolution>(resolution_of(request).word),
                                      .duration_seconds = seconds_of(request),
                                      .video_batch_count = videos_of(request)};
  return build2(builder).value().estimate_cost().cost_in_credits;
}

// ---- Before the charge ----

static Result<void, CommonWebError> check_limits(Generation& generation) {
  // An absent list counts as 0 images. Reference videos and audio aren't passed to this check.
  const auto& images = generation.request.images;
  return validate_seedance_2p0_limits(generation.request.prompt, images ? images->size() : 0);
}

// Gives each file the role by which `upload_media` later decides where its copy goes in the order.
// Absent lists add nothing, and the tokens within a list keep the client's order.
static Result<void, CommonWebError> look_up_frames_and_references(Generation& generation) {
  const auto& request = generation.request;
  std::vector<mysql_queries::PromptContextItem> items;
  if (request.image) items.push_back({*request.image, VideoStartFrame});
  if (request.end_image) items.push_back({*request.end_image, VideoEndFrame});
  auto add = [&](const std::optional<MediaFileTokens>& tokens, PromptContextSemanticType role) {
    for (const auto& token : tokens.value_or(MediaFileTokens{})) items.push_back({token, role});
  };
  add(request.images, ImageReference);
  add(request.reference_videos, VideoReference);
  add(request.reference_audio, AudioReference);
  return look_up_media(generation, std::move(items));
}

static Result<void, CommonWebError> look_up_characters(Generation& generation) {
  const auto& characters = generation.request.characters;
  auto ids = TRY(resolve_vezero_character_ids(generation.call.server.mysql, characters));
  // `extract` takes each id out of the map, so a character named twice is added once, and one
  // without an id is skipped. For A, B, A the result is the ids of A and B, in the client's order.
  for (const auto& character : characters.value_or(std::vector<CharacterToken>{}))
    if (auto id = ids.extract(character)) generation.character_ids.push_back(std::move(id.mapped()));
  return {};
}

// The limits are checked before anything else, even the login. The idempotency token is used last,
// so a request that fails in a look-up hasn't spent it.
static constexpr GenerationStep steps[] = {
    check_limits,       test_payment_failure,          find_caller_else_refuse, require_login,          write_debug_log,
    check_token_format, look_up_frames_and_references, look_up_characters,      use_token_else_repeated};

// ---- The order ----

static Result<WorkflowRunTaskRequest, CommonWebError> upload_media(const Generation& generation,
                                                                   const VezeroWebClient& client) {
  const auto& request = generation.request;
  // The results of find_str are dereferenced unchecked. Therefore each `sent` value in the tables
  // of ratios and resolutions must be a name in the matching Vezero enum; extend both together.
  WorkflowRunTaskRequest task{
      .prompt = request.prompt.value_or(""),
      .aspect_ratio = *find_str<VezeroAspectRatio>(choice_or(request.aspect_ratio, aspect_ratios[0]).sent),
      .output_resolution = *find_str<VezeroOutputResolution>(resolution_of(request).sent),
      .duration_seconds = seconds_of(request),
      .batch_count = videos_of(request)};
  if (!generation.character_ids.empty()) task.character_ids = generation.character_ids;
  for (const auto& [token, role] : generation.context_items) {
    // Files are copied one after another, and the first failure abandons the order. `at` requires
    // that each context item was looked up earlier.
    auto copy = TRY(copy_to_vezero(client, generation.media.at(token), "vezero_web"));
    switch (role) {
      case VideoStartFrame: task.start_frame_url = copy; break;
      case VideoEndFrame: task.end_frame_url = copy; break;
      case VideoReference: task.reference_video_urls.push_back(copy); break;
      case AudioReference: task.reference_audio_urls.push_back(copy); break;
      // Takes the roles not named above, which for the items listed by
      // look_up_frames_and_references means the image references.
      default: task.reference_image_urls.push_back(copy);
    }
  }
  return task;
}

static Result<TaskResponseJson, CommonWebError> upload_and_generate(const Generation& generation,
                                                                    VezeroAccount account) {
  const auto& server = generation.call.server;
  auto client = server.vezero.client(account);
  auto task = TRY(upload_media(generation, client));
  // Written after the copies exist but before the order is placed, so the full request is on
  // record even if the site refuses it.
  generation.debug_log->write(server.mysql, DebugLogType::VezeroRequest, debug_in_full(task));
  auto ordered = generate_video(client, task);
  if (ordered) return *std::move(ordered);
  log_warn("Error calling vezero_web generate_video: {}", ordered.error().debug());
  return fail(map_vezero_web_error_to_web_error(ordered.error()));
}

static Result<TaskResponseJson, CommonWebError> order_regularly(const Generation& generation) {
  log_info("User {} using regular seedance session", debug(generation.user->user_token));
  auto order = upload_and_generate(generation, VezeroAccount::Regular);
  if (!order) log_warn("Error calling vezero_web generate_video: {}", order.error().debug());
  return order;
}

// Sets `account` to the one that accepted the order.
static Result<TaskResponseJson, CommonWebError> order_for_whitelisted(const Generation& generation,
                                                                      VezeroAccount& account) {
  auto user = debug(generation.user->user_token);
  log_info("User {} is seedance-whitelisted, trying whitelist session first", user);
  // The assignment inside the argument sets the caller's `account` before the attempt starts.
  auto order = upload_and_generate(generation, account = VezeroAccount::Whitelist);
  if (order) {
    log_info("Whitelist session succeeded for user {}", user);
    return order;
  }
  log_warn("Whitelist session failed for user {}: {}, falling back to regular session", user, order.error().debug());
  // Any failure leads here, including a failed copy. The media are copied again, this time through
  // the regular account's client, and `account` now names that account, so a success is filed in
  // its queue.
  order = upload_and_generate(generation, account = VezeroAccount::Regular);
  if (order) log_info("Regular session fallback succeeded for whitelisted user {}", user);
  else log_warn("Regular session fallback also failed for user {}: {}", user, order.error().debug());
  return order;
}

// Leaves in `account` the account used last, which `insert_into_queue_of` needs after a success.
// The user's feature flags decide whether the whitelist account is tried at all.
static Result<ProviderIds, CommonWebError> submit(const Generation& generation, VezeroAccount& account) {
  auto features = UserSessionFeatureFlags::from_optional_str(generation.user->maybe_feature_flags);
  bool is_whitelisted = features.has_flag(UserFeatureFlag::SdWl);
  auto order = is_whitelisted ? order_for_whitelisted(generation, account) : order_regularly(generation);
  if (order) {
    log_info("VezeroWeb task_id={}, order_id={}", order->task_id, order->order_id);
    // A batch brings a list of order ids, one for each job to create: four ids lead to four jobs.
    // If the list is absent or empty, the single order_id is used.
    bool is_batch = order->order_ids && !order->order_ids->empty();
    return is_batch ? *order->order_ids : ProviderIds{order->order_id};
  }

  const auto& server = generation.call.server;
  std::string failure = "Seedance 2.0 generation failed";
  // A 400 is put down to the request itself and pages nobody; other statuses do. For a whitelisted
  // user the title says that both accounts failed. The debug log gets the failure in either case.
  if (order.error().status_code() != 400)
    server.pager.enqueue_page(
        {.title = failure + (is_whitelisted ? " (whitelist + fallback)" : ""), .error = Error(order.error().debug())});
  generation.debug_log->write(server.mysql, DebugLogType::BackendFailure, failure + ": " + order.error().debug());
  return fail(order.error());
}

// Each account has its own queue, because the worker asks an account only for the orders in its queue.
static auto insert_into_queue_of(VezeroAccount account, Transactor db, const JobRow& row) {
  using mysql_queries::VezeroWebQueue;
  // The account must be the one that took the order: a job in the other queue would have the
  // worker ask the wrong account for it.
  auto queue = account == VezeroAccount::Whitelist ? VezeroWebQueue::Alt : VezeroWebQueue::Main;
  auto job = mysql_queries::insert_generic_inference_job_for_vezero_web_queue_with_apriori_job_token(db, queue, row);
  // By now the order exists at the partner site, so the warning includes its id. The id is
  // dereferenced, so the row must have one.
  if (!job)
    log_warn("Error inserting vezero_web inference job (order_id={}): {}", *row.maybe_external_third_party_id,
             job.error().debug());
  return job;
}

static GenerationOrder order_videos(const Generation& generation) {
  auto price = price_of(generation.request);
  // `submit` finds out the account and `insert_job` needs it later, both after this function has
  // returned, hence the shared ownership. The generation, by contrast, is captured by reference
  // and must outlive the order.
  auto account = std::make_shared<VezeroAccount>(VezeroAccount::Regular);
  return {
      .credits = price,
      .charged_for = fmt::format(" cents ({} credits)", price.value_or(0)),
      .recorded_as = mode_of(generation.request),
      .submit = [&generation, account] { return submit(generation, *account); },
      .insert_job = [account](Transactor db, const JobRow& row) { return insert_into_queue_of(*account, db, row); }};
}

// The options have no defaults here; `choice_or` supplies them as 16:9, 720p and one video.
// `seconds` is a plain number rather than a choice, which is why `seconds_of` has to limit it. The
// batch size arrives as batch_count but is kept in `num_images`.
static const GenerationModel seedance_2p0{
    .type = CommonModelType::Seedance2p0,
    .request_name = "Seedance2p0MultiFunctionVideoGenRequest",
    .fields = {{"prompt"},
               {"image", "start_frame_media_token"},
               {"end_image", "end_frame_media_token"},
               {"images", "reference_image_media_tokens"},
               {"reference_videos", "reference_video_media_tokens"},
               {"reference_audio", "reference_audio_media_tokens"},
               {"characters", "reference_character_tokens"},
               option<aspect_ratios>("aspect_ratio"),
               option<resolutions>("resolution", {}, "output_resolution"),
               {"seconds", "duration_seconds"},
               option<batch_counts>("num_images", {}, "batch_count")},
    .first_steps = steps,
    .order = order_videos,
    .copies_media = true,
    .lists_all_jobs = true,
};
http::Response seedance_2p0_multi_function_video_gen_handler(Call& call) { return generate(call, seedance_2p0); }
