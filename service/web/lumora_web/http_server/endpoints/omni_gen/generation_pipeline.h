#pragma once
// The unified API has one road for every kind of medium: the request's checks, who asks, the idempotency token, its
// media; the router's price and request; the charge; the provider; then the rows by which the job is found again. Who
// is charged gets a job or the credits back. What makes one kind another is a MediaKind, and its handlers are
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

// How a kind is ordered and recorded.
struct OrderRules {
  mysql_queries::FalJobCategory fal_category;
  bool records_costs = true;
  bool has_job_for_each_order = false;  // of a batch at the partner site

  // For the logs, which operators search by these words.
  std::string_view name;       // "Audio generation pipeline failed"
  std::string_view qualifier;  // "v2 audio estimated cost"
  std::string_view build_failed, price_failed, finalize_failed, send_failed;
  struct Job {
    RouterProvider provider;
    std::string_view inserting, failed;  // the second may have a place for the provider's id
  };
  std::vector<Job> jobs;
};

// What a request is recorded as, and which media it names.
struct PromptRecords {
  mysql_queries::InsertPromptArgs prompt;  // without a mode it is "reference" when there are media, else "text"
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

// A request under way, with its token spent and its media found.
struct UnifiedGeneration {
  ServerState& server;
  const OrderRules& rules;
  UserToken payer;
  std::string request_json;
  GenerationDebugLog debug_log;
  DraftContext draft_context;
  GenerationRows rows;  // but for what the charge and the provider tell
};

template <class RequestRecord, class Builder, class ReplyRecord = OmniGenGenerateResponse>
struct MediaKind {
  using Request = RequestRecord;
  using Reply = ReplyRecord;

  Result<void, CommonWebError> (*validate)(const Request& request) = nullptr;  // not for a quote
  PromptRecords (*prompt_records)(const Request& request);
  Result<Builder, CommonWebError> (*hydrate)(const Request& request);
  // Where there is more to it than run_pipeline_v2.
  Result<JobTokens, CommonWebError> (*carry_out)(UnifiedGeneration& generation, Builder builder) = nullptr;
  OrderRules rules;
};

// ---- for the kinds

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
bool has_prompt(const std::optional<std::string>& prompt);  // more than white space

// ---- the steps

Result<GenerationCaller, CommonWebError> identify_caller(const Call& call);
// From then on a request with that token is refused, and this one is taken to its end, whoever leaves.
Result<void, CommonWebError> use_idempotency_token(const Call& call, const std::optional<std::string>& token);
Result<UnifiedGeneration, CommonWebError> begin_generation(const Call& call, const OrderRules& rules,
                                                           const GenerationCaller& caller,
                                                           std::string idempotency_token, PromptRecords records,
                                                           std::string request_json);

// Charges the price of the second request, and sends the first.
Result<JobTokens, CommonWebError> run_pipeline_v2(UnifiedGeneration& generation, RouterResult<GenerationRequest> served,
                                                  const RouterResult<GenerationRequest>& priced);
template <class Builder>
Result<JobTokens, CommonWebError> run_pipeline_v2(UnifiedGeneration& generation, const Builder& builder) {
  return run_pipeline_v2(generation, build2(as_served(builder, generation.draft_context.media_urls)), build2(builder));
}
// Charges for a job that no provider has to accept: our own worker finds it by its rows.
Result<JobTokens, CommonWebError> enqueue_own_job(UnifiedGeneration& generation, uint64_t credits);

Result<OmniGenCostResponse, CommonWebError> quote(const RouterResult<GenerationRequest>& priced);

// ---- the road

template <const auto& kind>
using RequestOf = typename std::remove_cvref_t<decltype(kind)>::Request;
template <const auto& kind>
using ReplyOf = typename std::remove_cvref_t<decltype(kind)>::Reply;

// For a caller who is known and whose idempotency token is spent. Staff are shown the JSON as what was asked.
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
  TRY(use_idempotency_token(call, request.idempotency_token));
  return run_authenticated_generation<kind>(call, caller, request, json::write(request));
}

// For anybody; nothing is stored or sent.
template <const auto& kind>
Result<OmniGenCostResponse, CommonWebError> quote_media(Call&, RequestOf<kind> request) {
  return quote(build2(TRY(kind.hydrate(request))));
}
