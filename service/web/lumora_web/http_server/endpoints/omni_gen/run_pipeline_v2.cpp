// The part of the pipeline that moves money.
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/generate/provider_errors.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/generation_pipeline.h"
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::VezeroWebQueue;

namespace {

// ---- The wallet ----

// The ledger entry names the job, even if the job's row doesn't name the entry.
Result<void, CommonWebError> bill_wallet(UnifiedGeneration& generation, uint64_t credits) {
  log_info("Charging wallet: {} credits", credits);
  if (credits == 0) return {};
  JobRow& job = generation.rows.job;
  auto charge =
      TRY(attempt_wallet_deduction_else_common_web_error(generation.server, generation.payer, job.token.text, credits));
  job.maybe_wallet_ledger_entry_token = charge.ledger_entry_token;
  return {};
}

// Refunds the charge, if there was one. A failed refund is logged and tried again later. The client gets the original
// error in any case.
void refund(const UnifiedGeneration& generation, RouterProvider provider, const CommonWebError& reason) {
  const auto& charge = generation.rows.job.maybe_wallet_ledger_entry_token;
  if (!charge) return;
  auto pipeline =
      fmt::format("{}v2 {}", provider == RouterProvider::VezeroWeb ? "Vezero " : "", generation.rules.qualifier);
  log_warn("{}generation failed, issuing refund for {}: {}", pipeline, *charge, reason.debug());
  if (auto refunded = refund_wallet_after_api_failure(generation.server, *charge); !refunded)
    log_error("Failed to refund wallet after {}failure: {}", pipeline, refunded.error().debug());
}

// Refunds the charge if the rows can't be written, because the job's result couldn't reach the user without them.
Result<JobTokens, CommonWebError> record_or_refund(const UnifiedGeneration& generation, RouterProvider provider) {
  auto jobs =
      do_paid_work([&] { return record_generation(generation.server.mysql, generation.request, generation.rows); });
  if (!jobs) refund(generation, provider, jobs.error());
  return jobs;
}

mysql_queries::JobCostEstimates job_cost_estimates(const GenerationCostEstimate& at_provider,
                                                   const GenerationCostEstimate& ours) {
  auto column = [](std::optional<uint64_t> cost) {
    return cost && std::in_range<uint32_t>(*cost) ? std::optional<uint32_t>(*cost) : std::nullopt;
  };
  return {column(at_provider.cost_in_credits), column(at_provider.cost_in_usd_cents), column(ours.cost_in_credits),
          column(ours.cost_in_usd_cents)};
}

// ---- The provider ----

// Our account at the partner site that may order a model, and the queue in which that account's jobs are polled.
struct PartnerAccount {
  VezeroAccount account;
  VezeroWebQueue queue;
};

PartnerAccount partner_account_of(const UnifiedGeneration& generation) {
  using enum CommonModelType;
  switch (*generation.rows.job.maybe_model_type) {
    case Seedance2p0BytePlus:
    case Seedance2p0BytePlusFast:
    case Seedance2p0BytePlusMini:
    case PreviewModel:
    case PreviewModelFast: return {VezeroAccount::Whitelist, VezeroWebQueue::Alt};
    case Wan3p0:
    case Wan3p0Prime:
    case Seedance2p0BytePlusUltra:
    case Seedance2p0BytePlusUltraFast:
    case Seedance2p0BytePlusUltraMini:
    case Seedance2p5Ultra:
    case Seedream5p0ProUltra: return {VezeroAccount::BytePlusUltra, VezeroWebQueue::Bpu};
    default: return {VezeroAccount::Regular, VezeroWebQueue::Main};
  }
}

RouterClient build_router_client(const UnifiedGeneration& generation) {
  const ServerState& server = generation.server;
  return {.fal = server.fal,
          .grok_api = server.grok,
          .world_labs = server.world_labs,
          .vezero_web = server.vezero.client(partner_account_of(generation).account)};
}

std::optional<DebugLogType> debug_log_type_of(RouterProvider provider) {
  switch (provider) {
    case RouterProvider::Fal: return DebugLogType::FalRequest;
    case RouterProvider::GrokApi: return DebugLogType::GrokApiRequest;
    case RouterProvider::VezeroWeb: return DebugLogType::VezeroRequest;
    default: return std::nullopt;
  }
}

std::unexpected<CommonWebError> step_failed(std::string_view step, const ZentileRouterError& error) {
  log_warn("{}: {}", step, error.display());
  return fail(map_router_error_to_web_error(error));
}

// Call this instead of step_failed() if nothing has been charged yet.
std::unexpected<CommonWebError> order_refused(std::string_view step, const ZentileRouterError& error) {
  log_warn("{}: {}", step, error.display());
  return fail(map_refused_order_to_web_error(error));
}

// Returns the provider's IDs of the jobs, at least one.
Result<std::vector<std::string>, CommonWebError> upload_and_generate(const UnifiedGeneration& generation,
                                                                     GenerationRequest& request) {
  const OrderRules& rules = generation.rules;
  if (auto type = debug_log_type_of(request.get_provider()))
    generation.debug_log.write(generation.server.mysql, *type, request.debug());
  auto client = build_router_client(generation);
  if (auto finalized = request.finalize(client, generation.draft_context); !finalized)
    return step_failed(rules.finalize_failed, finalized.error());
  auto response = request.send_request(client);
  if (!response) return step_failed(rules.send_failed, response.error());
  log_info("v2 {}generation response: {}", rules.qualifier, debug(*response));

  if (response->id.value_or("").empty()) {
    log_error("Fal {}generation response missing request_id", rules.qualifier);
    return fail(CommonWebError::server_error_with_message("Fal generation response missing request_id"));
  }
  std::vector ids{*response->id};
  if (rules.has_job_for_each_order) std::ranges::remove_copy(response->all_ids, std::back_inserter(ids), *response->id);
  return ids;
}

// ---- The job's row ----

auto insert_into_queue(Transactor db, const UnifiedGeneration& generation, RouterProvider provider, JobRow job) {
  using namespace mysql_queries;
  switch (provider) {
    case RouterProvider::VezeroWeb:
      if (generation.rules.has_job_for_each_order)
        job.uuid_idempotency_token = partner_job_idempotency_token(job.uuid_idempotency_token);
      return insert_generic_inference_job_for_vezero_web_queue_with_apriori_job_token(
          db, partner_account_of(generation).queue, std::move(job));
    case RouterProvider::GrokApi: return insert_generic_inference_job_for_grok_api(db, std::move(job));
    case RouterProvider::GmiCloud: return insert_generic_inference_job_for_gmicloud(db, std::move(job));
    case RouterProvider::WorldLabs:
      return insert_generic_inference_job_for_worldlabs_queue_with_apriori_job_token(db, std::move(job));
    case RouterProvider::Fal:
      return insert_generic_inference_job_for_fal_queue_with_apriori_job_token(db, generation.rules.fal_category,
                                                                               std::move(job));
    case RouterProvider::Zentile: break;
  }
  std::unreachable();
}

InsertJob job_writer(const UnifiedGeneration& generation, const OrderRules::Job& queue) {
  if (queue.provider == RouterProvider::Zentile)  // another deployment accepted the job and has its row
    return [](Transactor, const JobRow& job) {
      return mysql_queries::InsertedJob{.token = InferenceJobToken(*job.maybe_external_third_party_id)};
    };
  return [&](Transactor db, JobRow job) {
    log_info("Inserting {} with token: {}", queue.inserting, job.token);
    auto inserted = insert_into_queue(db, generation, queue.provider, job);
    if (!inserted)
      log_warn("Error inserting {}: {}", fmt::format(fmt::runtime(queue.failed), *job.maybe_external_third_party_id),
               inserted.error().debug());
    return inserted;
  };
}

// ---- The whole order ----

// On success, the generation is ready to be recorded. On failure, any charge has been refunded.
Result<void, CommonWebError> place_order(UnifiedGeneration& generation, RouterResult<GenerationRequest>& served,
                                         const RouterResult<GenerationRequest>& priced) {
  const OrderRules& rules = generation.rules;
  if (!served) return order_refused(rules.build_failed, served.error());
  if (!priced) return order_refused(rules.price_failed, priced.error());
  RouterProvider provider = served->get_provider();
  auto queue = std::ranges::find(rules.jobs, provider, &OrderRules::Job::provider);
  if (queue == rules.jobs.end())
    return fail(CommonWebError::server_error_with_message(
        fmt::format("Unsupported provider for {} generation: {}", to_ascii_lower(rules.name), provider)));
  generation.rows.insert_job = job_writer(generation, *queue);

  uint64_t credits = priced->estimate_cost().cost_in_credits.value_or(0);
  auto estimates = job_cost_estimates(served->estimate_cost(), priced->estimate_cost());
  log_info("v2 {}estimated cost: {} credits (estimates: {})", rules.qualifier, credits, debug(estimates));
  if (rules.records_costs) generation.rows.job.cost_estimates = estimates;

  if (auto checked = served->check(generation.draft_context); !checked)
    return order_refused(rules.finalize_failed, checked.error());
  TRY(bill_wallet(generation, credits));
  auto ids = do_paid_work([&] { return upload_and_generate(generation, *served); });
  if (!ids) refund(generation, provider, ids.error());
  generation.rows.provider_ids = TRY(std::move(ids));
  return {};
}

}  // namespace

Result<JobTokens, CommonWebError> run_pipeline_v2(UnifiedGeneration& generation, RouterResult<GenerationRequest> served,
                                                  const RouterResult<GenerationRequest>& priced) {
  const auto& mysql = generation.server.mysql;
  generation.debug_log.write(mysql, DebugLogType::HttpRequest, generation.request_json);
  if (auto placed = place_order(generation, served, priced); !placed) {
    generation.debug_log.write(
        mysql, DebugLogType::BackendFailure,
        fmt::format("{} generation pipeline failed: {}", generation.rules.name, placed.error().debug()),
        "pipeline error");
    return fail(placed.error());
  }
  return record_or_refund(generation, served->get_provider());
}

Result<JobTokens, CommonWebError> enqueue_own_job(UnifiedGeneration& generation, uint64_t credits) {
  generation.debug_log.write(generation.server.mysql, DebugLogType::HttpRequest, generation.request_json);
  generation.rows.job_needs_prompt = true;
  TRY(bill_wallet(generation, credits));
  return record_or_refund(generation, RouterProvider::Zentile);
}
