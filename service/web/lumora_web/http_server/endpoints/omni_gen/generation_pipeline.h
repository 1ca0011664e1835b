#pragma once
// The pipeline of the unified API, which all kinds of media share. It checks the request, identifies the caller, spends
// the idempotency token and looks up the media. The router then determines the price and the provider's request. After
// that, the wallet is charged, the provider gets the job, and the rows are written that lead from the finished job back
// to the user. A caller who was charged gets either a job or a refund.
//
// Kinds differ only in their data, a MediaKind. Their handlers are:
//
//   http::Response omni_gen_mesh_generate_handler(Call& call) { return answer(call, generate_media<mesh_kind>); }
//   http::Response omni_gen_mesh_cost_handler(Call& call) { return answer(call, quote_media<mesh_kind>); }
#include "api_clients/zentile/zentile_router/router.h"
#include "lib/log/log.h"
#include "schema/zentile_api_defs/omni_gen/responses.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_debug_logs.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_rows.h"
#include "service/web/lumora_web/http_server/endpoints/generate/test_triggers.h"

// How one kind of medium is ordered and recorded.
struct OrderRules {
  mysql_queries::FalJobCategory fal_category;
  bool records_costs = true;
  bool has_job_for_each_order = false;  // for batches at the partner site

  // Texts for the log. Operators search for these words.
  std::string_view name;       // as in "Audio generation pipeline failed"
  std::string_view qualifier;  // as in "v2 audio estimated cost"
  std::string_view build_failed, price_failed, finalize_failed, send_failed;
  struct Job {
    RouterProvider provider;
    std::string_view inserting, failed;  // `failed` may contain {} for the provider's ID
  };
  std::vector<Job> jobs;
};

// How a request is recorded, and which media it uses.
struct PromptRecords {
  // Without a generation mode, this becomes "reference" if there are media, or else "text".
  mysql_queries::InsertPromptArgs prompt;
  std::vector<mysql_queries::PromptContextItem> context_items = {};
  std::optional<MediaFileToken> unrecorded_input = {};

  void add(const std::optional<MediaFileToken>& token, PromptContextSemanticType role);
  void add(const std::optional<MediaFileTokens>& tokens, PromptContextSemanticType role);
  MediaFileTokens media_tokens() const;
};

struct GenerationCaller {
  UserToken user;
  std::optional<AnonymousVisitorTrackingToken> visitor;
  std::optional<PlatformType> platform;
};

// A request in progress, whose idempotency token is spent and whose media were found.
struct UnifiedGeneration {
  ServerState& server;
  const http::Request& request;
  const OrderRules& rules;
  UserToken payer;
  std::string request_json;
  GenerationDebugLog debug_log;
  MediaUrls served_urls;  // the URLs that providers get for media that aren't copied to them
  DraftContext draft_context;
  GenerationRows rows;  // completed by the charge and the provider's response
};

template <class RequestRecord, class Builder, class ReplyRecord = OmniGenGenerateResponse>
struct MediaKind {
  using Request = RequestRecord;
  using Reply = ReplyRecord;

  Result<void, CommonWebError> (*validate)(const Request& request) = nullptr;  // not called for quotes
  PromptRecords (*prompt_records)(const Request& request);
  Result<Builder, CommonWebError> (*hydrate)(const Request& request);
  // Replaces run_pipeline_v2() for kinds that need more steps.
  Result<JobTokens, CommonWebError> (*carry_out)(UnifiedGeneration& generation, Builder builder) = nullptr;
  OrderRules rules;
};

// ---- For the kinds ----

std::unexpected<CommonWebError> refuse_request(std::string message);

template <class Model>
Result<Model, CommonWebError> required_model(const std::optional<Model>& model) {
  if (!model) return refuse_request("model is required");
  return *model;
}
template <class Model>
std::optional<CommonModelType> model_type_of(const std::optional<Model>& model) {
  return model ? same_word<CommonModelType>(*model) : std::nullopt;
}
inline size_t count_of(const std::optional<MediaFileTokens>& tokens) { return tokens ? tokens->size() : 0; }
bool has_prompt(const std::optional<std::string>& prompt);  // false if it is only white space

// ---- The steps ----

Result<GenerationCaller, CommonWebError> identify_caller(const Call& call);
// Marks the token as used. From then on, other requests with this token are rejected, and this one is completed even if
// its client disconnects. If the caller already has a job with this token, the error names it.
Result<void, CommonWebError> use_idempotency_token(const Call& call, const GenerationCaller& caller,
                                                   const std::optional<std::string>& token);
// Fails like use_idempotency_token() if the token was used before, but doesn't mark it as used.
Result<void, CommonWebError> check_idempotency_token_unused(const Call& call, const GenerationCaller& caller,
                                                            const std::optional<std::string>& token);
// Jobs at the partner site have idempotency tokens of their own. They are derived from the order's token, so that a
// repeated order finds its job.
std::string partner_job_idempotency_token(std::string_view order_token);
Result<UnifiedGeneration, CommonWebError> begin_generation(const Call& call, const OrderRules& rules,
                                                           const GenerationCaller& caller,
                                                           std::string idempotency_token, PromptRecords records,
                                                           std::string request_json);

// Sends `served` to the provider and charges the price of `priced`.
Result<JobTokens, CommonWebError> run_pipeline_v2(UnifiedGeneration& generation, RouterResult<GenerationRequest> served,
                                                  const RouterResult<GenerationRequest>& priced);
template <class Builder>
Result<JobTokens, CommonWebError> run_pipeline_v2(UnifiedGeneration& generation, const Builder& builder) {
  return run_pipeline_v2(generation, build2(as_served(builder, generation.served_urls)), build2(builder));
}
// Charges for a job and records it. No provider has to accept it, because our own worker finds it by its rows.
Result<JobTokens, CommonWebError> enqueue_own_job(UnifiedGeneration& generation, uint64_t credits);

Result<OmniGenCostResponse, CommonWebError> quote(const RouterResult<GenerationRequest>& priced);
// Returns what an order will cost. If the order isn't possible, the error states the reason, unlike that of quote().
Result<uint64_t, CommonWebError> credits_to_charge(const RouterResult<GenerationRequest>& priced);

// ---- The pipeline ----

template <const auto& kind>
using RequestOf = typename std::remove_cvref_t<decltype(kind)>::Request;
template <const auto& kind>
using ReplyOf = typename std::remove_cvref_t<decltype(kind)>::Reply;

// Call this when the caller is identified and the idempotency token is spent. `request_json` is the request as staff
// see it in the debug logs.
template <const auto& kind>
Result<ReplyOf<kind>, CommonWebError> run_authenticated_generation(const Call& call, const GenerationCaller& caller,
                                                                   const RequestOf<kind>& request,
                                                                   std::string request_json) {
  auto generation = TRY(begin_generation(call, kind.rules, caller, *request.idempotency_token,
                                         kind.prompt_records(request), std::move(request_json)));
  auto builder = TRY(kind.hydrate(request));
  auto jobs =
      TRY(kind.carry_out ? kind.carry_out(generation, std::move(builder)) : run_pipeline_v2(generation, builder));
  ReplyOf<kind> reply{.inference_job_token = jobs.front()};
  if constexpr (requires { reply.all_job_tokens; }) reply.all_job_tokens = std::move(jobs);
  return reply;
}

template <const auto& kind>
Result<ReplyOf<kind>, CommonWebError> generate_media(Call& call, RequestOf<kind> request) {
  log_info("request: {}", debug(request));
  if (kind.validate) TRY(kind.validate(request));
  TRY(payments_error_test(request.prompt.value_or("")));
  auto caller = TRY(identify_caller(call));
  TRY(use_idempotency_token(call, caller, request.idempotency_token));
  return run_authenticated_generation<kind>(call, caller, request, json::write(request));
}

// Returns the price of a request. Anyone may ask. Nothing is stored or sent to a provider.
template <const auto& kind>
Result<OmniGenCostResponse, CommonWebError> quote_media(Call&, RequestOf<kind> request) {
  return quote(build2(TRY(kind.hydrate(request))));
}
