// Seedance 2.0 is ordered at the partner site, which gets copies of all media. A batch is paid once and makes a job for
// each of its videos.
#include "api_clients/vezero_web_client/video_tasks.h"
#include "api_clients/zentile/zentile_router/router.h"
#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/as_compared.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"
#include "service/web/lumora_web/http_server/endpoints/generate/character_ids.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_debug_logs.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_rows.h"
#include "service/web/lumora_web/http_server/endpoints/generate/provider_errors.h"
#include "service/web/lumora_web/http_server/endpoints/generate/seedance_limits.h"
#include "service/web/lumora_web/http_server/endpoints/generate/test_triggers.h"
#include "service/web/lumora_web/http_server/endpoints/generate/vezero_uploads.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"
#include "service/web/lumora_web/http_server/web_utils/idempotency.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::PromptContextItem;

// ---- what is asked for ----

enum class Seedance2p0AspectRatio : uint8_t { Landscape16x9, Portrait9x16, Square1x1, Standard4x3, Portrait3x4 };
constexpr auto words_of(Seedance2p0AspectRatio) {
  return words("landscape16x9", "portrait9x16", "square1x1", "standard4x3", "portrait3x4");
}
enum class Seedance2p0OutputResolution : uint8_t { FourEightyP, SevenTwentyP, TenEightyP };
constexpr auto words_of(Seedance2p0OutputResolution) {
  return words("four_eighty_p", "seven_twenty_p", "ten_eighty_p");
}
enum class Seedance2p0BatchCount : uint8_t { One, Two, Four };
constexpr auto words_of(Seedance2p0BatchCount) { return words("one", "two", "four"); }

struct Seedance2p0MultiFunctionVideoGenRequest {
  std::string uuid_idempotency_token;
  std::optional<std::string> prompt;
  std::optional<MediaFileToken> start_frame_media_token, end_frame_media_token;
  std::optional<MediaFileTokens> reference_image_media_tokens, reference_video_media_tokens,
      reference_audio_media_tokens;
  std::optional<std::vector<CharacterToken>> reference_character_tokens;
  std::optional<Seedance2p0AspectRatio> aspect_ratio;
  std::optional<Seedance2p0OutputResolution> output_resolution;
  std::optional<uint8_t> duration_seconds;
  std::optional<Seedance2p0BatchCount> batch_count;
};

struct Seedance2p0MultiFunctionVideoGenResponse {
  bool success = true;
  InferenceJobToken inference_job_token;
  std::vector<InferenceJobToken> all_inference_job_tokens;
};

namespace {

using Request = Seedance2p0MultiFunctionVideoGenRequest;

// Each in the order of the client's words.
constexpr struct {
  VezeroAspectRatio ordered;
  CommonAspectRatio recorded;
} aspect_ratios[] = {{VezeroAspectRatio::Landscape16x9, CommonAspectRatio::WideSixteenByNine},
                     {VezeroAspectRatio::Portrait9x16, CommonAspectRatio::TallNineBySixteen},
                     {VezeroAspectRatio::Square1x1, CommonAspectRatio::Square},
                     {VezeroAspectRatio::Landscape4x3, CommonAspectRatio::WideFourByThree},
                     {VezeroAspectRatio::Portrait3x4, CommonAspectRatio::TallThreeByFour}};
constexpr struct {
  VezeroOutputResolution ordered;
  CommonResolution priced;
} resolutions[] = {{VezeroOutputResolution::FourEightyP, CommonResolution::FourEightyP},
                   {VezeroOutputResolution::SevenTwentyP, CommonResolution::SevenTwentyP},
                   {VezeroOutputResolution::TenEightyP, CommonResolution::TenEightyP}};
constexpr uint8_t batch_counts[] = {1, 2, 4};

auto resolution_of(const Request& request) {
  return resolutions[std::to_underlying(request.output_resolution.value_or(Seedance2p0OutputResolution::SevenTwentyP))];
}
uint8_t videos_of(const Request& request) {
  return batch_counts[std::to_underlying(request.batch_count.value_or(Seedance2p0BatchCount::One))];
}
uint8_t seconds_of(const Request& request) { return std::clamp<uint8_t>(request.duration_seconds.value_or(5), 4, 15); }

std::vector<PromptContextItem> media_of(const Request& request) {
  using enum PromptContextSemanticType;
  std::vector<PromptContextItem> items;
  if (request.start_frame_media_token) items.push_back({*request.start_frame_media_token, VideoStartFrame});
  if (request.end_frame_media_token) items.push_back({*request.end_frame_media_token, VideoEndFrame});
  auto add = [&](const std::optional<MediaFileTokens>& tokens, PromptContextSemanticType role) {
    for (const auto& token : tokens.value_or(MediaFileTokens{})) items.push_back({token, role});
  };
  add(request.reference_image_media_tokens, ImageReference);
  add(request.reference_video_media_tokens, VideoReference);
  add(request.reference_audio_media_tokens, AudioReference);
  return items;
}

CommonGenerationMode mode_of(const Request& request) {
  if (request.start_frame_media_token || request.end_frame_media_token) return CommonGenerationMode::Keyframe;
  bool has_lists = request.reference_image_media_tokens || request.reference_video_media_tokens ||
                   request.reference_audio_media_tokens;
  return has_lists ? CommonGenerationMode::Reference : CommonGenerationMode::Text;
}

Result<uint64_t, CommonWebError> estimate_cost_upfront(const Request& request) {
  GenerateVideoRequestBuilder builder{.model = CommonVideoModel::Seedance2p0,
                                      .reference_videos = request.reference_video_media_tokens,
                                      .resolution = resolution_of(request).priced,
                                      .duration_seconds = seconds_of(request),
                                      .video_batch_count = videos_of(request)};
  return *TRY(build2(builder)).estimate_cost().cost_in_credits;
}

// ---- the order ----

// A request that has been checked.
struct SeedanceGeneration {
  Call& call;
  const Request& request;
  SessionUserRecord user;
  GenerationDebugLog debug_log;
  MediaFileUrls media_urls = {};
  std::vector<std::string> character_ids = {};
};

struct PlacedOrder {
  TaskResponseJson task;
  VezeroAccount account;
};

Result<WorkflowRunTaskRequest, CommonWebError> upload_media(const SeedanceGeneration& generation,
                                                            const VezeroWebClient& client) {
  const Request& request = generation.request;
  WorkflowRunTaskRequest task{.prompt = request.prompt.value_or(""),
                              .output_resolution = resolution_of(request).ordered,
                              .duration_seconds = seconds_of(request),
                              .batch_count = videos_of(request)};
  if (request.aspect_ratio) task.aspect_ratio = aspect_ratios[std::to_underlying(*request.aspect_ratio)].ordered;
  if (!generation.character_ids.empty()) task.character_ids = generation.character_ids;
  for (const auto& [token, role] : media_of(request)) {
    auto copy = TRY(copy_to_vezero(client, generation.media_urls.at(token), "vezero_web"));
    switch (role) {
      case PromptContextSemanticType::VideoStartFrame: task.start_frame_url = copy; break;
      case PromptContextSemanticType::VideoEndFrame: task.end_frame_url = copy; break;
      case PromptContextSemanticType::VideoReference: task.reference_video_urls.push_back(copy); break;
      case PromptContextSemanticType::AudioReference: task.reference_audio_urls.push_back(copy); break;
      default: task.reference_image_urls.push_back(copy);
    }
  }
  return task;
}

Result<PlacedOrder, CommonWebError> upload_and_generate(const SeedanceGeneration& generation, VezeroAccount account) {
  const auto& server = generation.call.server;
  auto client = server.vezero.client(account);
  auto task = TRY(upload_media(generation, client));
  generation.debug_log.write(server.mysql, DebugLogType::VezeroRequest, debug(task));
  auto ordered = generate_video(client, task);
  if (ordered) return PlacedOrder{*std::move(ordered), account};
  log_warn("Error calling vezero_web generate_video: {}", ordered.error().debug());
  return fail(map_vezero_web_error_to_web_error(ordered.error()));
}

Result<PlacedOrder, CommonWebError> order_regularly(const SeedanceGeneration& generation) {
  log_info("User {} using regular seedance session", debug(generation.user.user_token));
  auto order = upload_and_generate(generation, VezeroAccount::Regular);
  if (!order) log_warn("Error calling vezero_web generate_video: {}", order.error().debug());
  return order;
}

Result<PlacedOrder, CommonWebError> order_for_whitelisted(const SeedanceGeneration& generation) {
  auto user = debug(generation.user.user_token);
  log_info("User {} is seedance-whitelisted, trying whitelist session first", user);
  auto order = upload_and_generate(generation, VezeroAccount::Whitelist);
  if (order) {
    log_info("Whitelist session succeeded for user {}", user);
    return order;
  }
  log_warn("Whitelist session failed for user {}: {}, falling back to regular session", user, order.error().debug());
  order = upload_and_generate(generation, VezeroAccount::Regular);
  if (order) log_info("Regular session fallback succeeded for whitelisted user {}", user);
  else log_warn("Regular session fallback also failed for user {}: {}", user, order.error().debug());
  return order;
}

Result<PlacedOrder, CommonWebError> place_order(const SeedanceGeneration& generation) {
  auto features = UserSessionFeatureFlags::from_optional_str(generation.user.maybe_feature_flags);
  bool is_whitelisted = features.has_flag(UserFeatureFlag::SdWl);
  auto order = is_whitelisted ? order_for_whitelisted(generation) : order_regularly(generation);
  if (order) return order;

  const auto& server = generation.call.server;
  std::string failure = "Seedance 2.0 generation failed";
  if (order.error().status_code() != 400)
    server.pager.enqueue_page(
        {.title = failure + (is_whitelisted ? " (whitelist + fallback)" : ""), .error = Error(order.error().debug())});
  generation.debug_log.write(server.mysql, DebugLogType::BackendFailure, failure + ": " + order.error().debug());
  return order;
}

// ---- the rows ----

mysql_queries::InsertPromptArgs prompt_row(const SeedanceGeneration& generation) {
  const Request& request = generation.request;
  mysql_queries::InsertPromptArgs row{.maybe_creator_user_token = generation.user.user_token,
                                      .maybe_model_type = CommonModelType::Seedance2p0,
                                      .maybe_generation_provider = GenerationProvider::Zentile,
                                      .maybe_positive_prompt = request.prompt,
                                      .maybe_generation_mode = mode_of(request),
                                      .maybe_duration_seconds = request.duration_seconds,
                                      .creator_ip_address = get_request_ip(generation.call.request)};
  if (request.aspect_ratio) row.maybe_aspect_ratio = aspect_ratios[std::to_underlying(*request.aspect_ratio)].recorded;
  if (request.batch_count) row.maybe_batch_count = videos_of(request);
  return row;
}

// The worker asks each account only for the orders of its own queue.
InsertJob insert_into_queue_of(VezeroAccount account) {
  using mysql_queries::VezeroWebQueue;
  auto queue = account == VezeroAccount::Whitelist ? VezeroWebQueue::Alt : VezeroWebQueue::Main;
  return [queue](Transactor db, JobRow row) {
    auto job = mysql_queries::insert_generic_inference_job_for_vezero_web_queue_with_apriori_job_token(db, queue, row);
    if (!job)
      log_warn("Error inserting vezero_web inference job (order_id={}): {}", *row.maybe_external_third_party_id,
               job.error().debug());
    return job;
  };
}

Result<std::vector<InferenceJobToken>, CommonWebError> order_and_record(const SeedanceGeneration& generation,
                                                                        const InferenceJobToken& first_job,
                                                                        const WalletDeduction& charge) {
  auto [task, account] = TRY(place_order(generation));
  log_info("VezeroWeb task_id={}, order_id={}", task.task_id, task.order_id);
  const Call& call = generation.call;
  bool is_batch = task.order_ids && !task.order_ids->empty();
  return record_generation(call.server.mysql,
                           {.prompt = prompt_row(generation),
                            .context_items = media_of(generation.request),
                            .job = {.uuid_idempotency_token = generation.request.uuid_idempotency_token,
                                    .token = first_job,
                                    .creator_ip_address = get_request_ip(call.request),
                                    .maybe_model_type = CommonModelType::Seedance2p0,
                                    .maybe_wallet_ledger_entry_token = charge.ledger_entry_token,
                                    .maybe_creator_user_token = generation.user.user_token,
                                    .maybe_creator_anonymous_visitor_token =
                                        call.server.visitor_cookies.get_avt_token_from_request(call.request),
                                    .maybe_debug_log_event_token = generation.debug_log.event_token,
                                    .platform_type = get_request_platform_type(call.request)},
                            .provider_ids = is_batch ? *task.order_ids : std::vector{task.order_id},
                            .insert_job = insert_into_queue_of(account)});
}

// ---- the road ----

Result<SessionUserRecord, CommonWebError> find_user(const Call& call) {
  auto user = call.server.session_checker.maybe_get_user_session(call.request);
  if (!user) {
    log_warn("Session checker error: {}", user.error().debug());
    return fail(user.error());
  }
  if (!*user) return fail(CommonWebError::NotAuthorized);
  return **std::move(user);
}

Result<void, CommonWebError> look_up_inputs(SeedanceGeneration& generation) {
  const auto& server = generation.call.server;
  MediaFileTokens tokens;
  for (const auto& item : media_of(generation.request)) tokens.push_back(item.media_token);
  if (!tokens.empty()) {
    log_info("Looking up media file tokens: {}", debug(tokens));
    generation.media_urls = TRY(lookup_image_urls_as_map(server.mysql, server.media_host, tokens));
  }
  const auto& characters = generation.request.reference_character_tokens;
  auto ids = TRY(resolve_vezero_character_ids(server.mysql, characters));
  for (const auto& character : characters.value_or(std::vector<CharacterToken>{}))
    if (auto id = ids.extract(CharacterToken(mysql_queries::as_compared(character.text))))
      generation.character_ids.push_back(std::move(id.mapped()));
  return {};
}

Result<Seedance2p0MultiFunctionVideoGenResponse, CommonWebError> generate_seedance_2p0(Call& call, Request request) {
  const auto& mysql = call.server.mysql;
  const auto& images = request.reference_image_media_tokens;
  TRY(validate_seedance_2p0_limits(request.prompt, images ? images->size() : 0));
  TRY(payments_error_test(request.prompt.value_or("")));
  auto user = TRY(find_user(call));
  SeedanceGeneration generation{call,
                                request,
                                user,
                                {.maybe_creator_user_token = user.user_token,
                                 .maybe_ip_address = get_request_ip(call.request),
                                 .maybe_url = call.request.target}};
  generation.debug_log.write(mysql, DebugLogType::HttpRequest, json::write(request));
  TRY(validate_idempotency_token_format(request.uuid_idempotency_token));
  TRY(look_up_inputs(generation));
  if (!spend_idempotency_token(mysql, request.uuid_idempotency_token))
    return fail(CommonWebError::bad_input("repeated idempotency token"));

  auto price = TRY(estimate_cost_upfront(request));
  auto first_job = InferenceJobToken::generate();
  log_info("Charging wallet: {} cents ({} credits)", price, price);
  auto charge =
      TRY(attempt_wallet_deduction_else_common_web_error(call.server, user.user_token, first_job.text, price));
  auto jobs = order_and_record(generation, first_job, charge);
  if (jobs)
    return Seedance2p0MultiFunctionVideoGenResponse{.inference_job_token = first_job,
                                                    .all_inference_job_tokens = *jobs};
  TRY(refund_wallet_after_api_failure(call.server, charge.ledger_entry_token));
  return fail(jobs.error());
}

}  // namespace

http::Response seedance_2p0_multi_function_video_gen_handler(Call& call) { return answer(call, generate_seedance_2p0); }
