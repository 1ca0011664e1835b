#include "service/web/lumora_web/http_server/endpoints/omni_gen/generation_pipeline.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/hashing/hashing.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"
#include "service/web/lumora_web/http_server/endpoints/generate/provider_errors.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/web_utils/idempotency.h"
#include "service/web/lumora_web/state/server_state.h"

void PromptRecords::add(const std::optional<MediaFileToken>& token, PromptContextSemanticType role) {
  if (token) context_items.push_back({*token, role});
}

void PromptRecords::add(const std::optional<MediaFileTokens>& tokens, PromptContextSemanticType role) {
  for (const auto& token : tokens.value_or(MediaFileTokens{})) context_items.push_back({token, role});
}

MediaFileTokens PromptRecords::media_tokens() const {
  MediaFileTokens tokens;
  for (const auto& item : context_items) tokens.push_back(item.media_token);
  if (unrecorded_input) tokens.push_back(*unrecorded_input);
  return tokens;
}

std::unexpected<CommonWebError> refuse_request(std::string message) {
  return fail(CommonWebError::bad_input(std::move(message)));
}

bool has_prompt(const std::optional<std::string>& prompt) { return prompt && !trim(*prompt).empty(); }

static std::optional<PlatformType> platform_of(const Call& call, CallerCredentialKind credential) {
  switch (credential) {
    case CallerCredentialKind::ApiKey: return PlatformType::ApiKey;
    case CallerCredentialKind::McpSession: return PlatformType::Mcp;
    case CallerCredentialKind::WebSession: break;
  }
  return get_request_platform_type(call.request);
}

Result<GenerationCaller, CommonWebError> identify_caller(const Call& call) {
  auto session = TRY(require_any_session_or_key(call));
  return GenerationCaller{session.user_token, session.maybe_avt_token, platform_of(call, session.credential)};
}

std::string partner_job_idempotency_token(std::string_view order_token) {
  constexpr size_t length_of_a_uuid = 36;
  return sha256_hash_bytes(order_token).substr(0, length_of_a_uuid);
}

// Names the job, because a program that lost the response to its order doesn't know what it has paid for.
static std::unexpected<CommonWebError> refuse_repeated_order(const Call& call, const GenerationCaller& caller,
                                                             const std::string& token) {
  std::string message = "repeated idempotency token";
  for (const auto& job_token : {token, partner_job_idempotency_token(token)}) {
    auto job = mysql_queries::log_failure(
        LogLevel::Error, "Error finding the job of a repeated order",
        mysql_queries::find_user_job_by_idempotency_token(call.server.mysql, caller.user, job_token));
    if (job && *job)
      return fail(CommonWebError::bad_input_tailored(
          OmniGenRepeatedOrderResponse{.message = std::move(message), .inference_job_token = **std::move(job)}));
  }
  return refuse_request(std::move(message));
}

Result<void, CommonWebError> check_idempotency_token_unused(const Call& call, const GenerationCaller& caller,
                                                            const std::optional<std::string>& token) {
  if (token && TRY(mysql_queries::is_idempotency_token_used(call.server.mysql, *token)))
    return refuse_repeated_order(call, caller, *token);
  return {};
}

Result<void, CommonWebError> use_idempotency_token(const Call& call, const GenerationCaller& caller,
                                                   const std::optional<std::string>& token) {
  TRY(validate_idempotency_token_format(token.value_or("")));
  if (!spend_idempotency_token(call.server.mysql, *token)) return refuse_repeated_order(call, caller, *token);
  return {};
}

static Result<MediaFileUrlsInOrder, CommonWebError> look_up_media(const ServerState& server,
                                                                  const MediaFileTokens& tokens) {
  if (tokens.empty()) return MediaFileUrlsInOrder{};
  log_info("Resolving {} media file tokens to CDN URLs", tokens.size());
  return lookup_media_files_as_cdn_url_list_and_map(server.mysql, server.media_host, tokens, server.media_cdn_override);
}

Result<UnifiedGeneration, CommonWebError> begin_generation(const Call& call, const OrderRules& rules,
                                                           const GenerationCaller& caller,
                                                           std::string idempotency_token, PromptRecords records,
                                                           std::string request_json) {
  auto urls = TRY(look_up_media(call.server, records.media_tokens()));
  bool limits_size = rules.fal_category == mysql_queries::FalJobCategory::Video ||
                     rules.fal_category == mysql_queries::FalJobCategory::Object;
  auto ip_address = get_request_ip(call.request);
  GenerationDebugLog debug_log{
      .maybe_creator_user_token = caller.user, .maybe_ip_address = ip_address, .maybe_url = call.request.target};

  if (!records.prompt.maybe_generation_mode)
    records.prompt.maybe_generation_mode =
        urls.map.empty() ? CommonGenerationMode::Text : CommonGenerationMode::Reference;
  records.prompt.maybe_creator_user_token = caller.user;
  records.prompt.maybe_generation_provider = GenerationProvider::Zentile;
  records.prompt.creator_ip_address = ip_address;
  JobRow job{.uuid_idempotency_token = std::move(idempotency_token),
             .token = InferenceJobToken::generate(),
             .creator_ip_address = ip_address,
             .maybe_model_type = records.prompt.maybe_model_type,
             .maybe_creator_user_token = caller.user,
             .maybe_creator_anonymous_visitor_token = caller.visitor,
             .maybe_debug_log_event_token = debug_log.event_token,
             .platform_type = caller.platform};
  return UnifiedGeneration{.server = call.server,
                           .request = call.request,
                           .rules = rules,
                           .payer = caller.user,
                           .request_json = std::move(request_json),
                           .debug_log = std::move(debug_log),
                           .served_urls = limits_size ? std::move(urls.of_limited_size) : urls.map,
                           .draft_context = {.media_urls = std::move(urls.map)},
                           .rows = {.prompt = std::move(records.prompt),
                                    .context_items = std::move(records.context_items),
                                    .job = std::move(job),
                                    .transaction_label = "transaction"}};
}

static OmniGenCostResponse cost_response(const GenerationCostEstimate& estimate) {
  return {.cost_in_credits = estimate.cost_in_credits,
          .cost_in_usd_cents = estimate.cost_in_usd_cents,
          .is_free = estimate.is_free,
          .is_unlimited = estimate.is_unlimited,
          .is_rate_limited = estimate.is_rate_limited,
          .has_watermark = estimate.has_watermark};
}

static CommonWebError map_router_cost_error(const ZentileRouterError& error) {
  using enum ZentileRouterError::Kind;
  switch (error.kind) {
    case Client:
    case ImpossibleOrder:
    case UnsupportedModel:
    case UnsupportedProviderAndModelForNewApi:
      log_warn("Cost estimate rejected: {}", error.display());
      return CommonWebError::bad_input("Bad input for model");
    case InvalidInput:
      log_warn("Cost estimate rejected: {}", error.message);
      return CommonWebError::bad_input(error.message);
    default: log_warn("Cost estimate failed: {}", error.display()); return error;
  }
}

Result<OmniGenCostResponse, CommonWebError> quote(const RouterResult<GenerationRequest>& priced) {
  if (!priced) return fail(map_router_cost_error(priced.error()));
  return cost_response(priced->estimate_cost());
}

Result<uint64_t, CommonWebError> credits_to_charge(const RouterResult<GenerationRequest>& priced) {
  if (!priced) return fail(map_refused_order_to_web_error(priced.error()));
  return priced->estimate_cost().cost_in_credits.value_or(0);
}
