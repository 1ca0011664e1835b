#include "lib/log/log.h"
#include "lib/random/random.h"
#include "schema/database/mysql_queries/queries/generic_inference/first_party_jobs.h"
#include "schema/database/mysql_queries/queries/generic_inference/insert_jobs.h"

namespace mysql_queries {

using Party = InferenceJobExternalThirdParty;
using Type = InferenceJobType;
using Category = InferenceCategory;
using Product = InferenceJobProductCategory;

Result<uint64_t, DatabaseQueryError> insert_generic_inference_job_for_provider(Transactor db,
                                                                               const ProviderQueue& queue,
                                                                               InsertProviderJobArgs job) {
  return insert_full_generic_inference_job_record(
      db, {
              .token = std::move(job.token),
              .uuid_idempotency_token = std::move(job.uuid_idempotency_token),
              .job_type = queue.job_type,
              .maybe_external_third_party = queue.maybe_external_third_party,
              .maybe_external_third_party_id = std::move(job.maybe_external_third_party_id),
              .product_category = queue.product_category,
              .inference_category = queue.inference_category,
              .maybe_model_type = job.maybe_model_type.transform(from_common_model_type),
              .maybe_prompt_token = std::move(job.maybe_prompt_token),
              .maybe_wallet_ledger_entry_token = std::move(job.maybe_wallet_ledger_entry_token),
              .maybe_inference_args = std::move(job.maybe_inference_args),
              .maybe_creator_user_token = std::move(job.maybe_creator_user_token),
              .maybe_creator_anonymous_visitor_token = std::move(job.maybe_creator_anonymous_visitor_token),
              .creator_ip_address = std::move(job.creator_ip_address),
              .creator_set_visibility = job.creator_set_visibility,
              .platform_type = job.platform_type,
              .cost_estimates = job.cost_estimates,
              .maybe_debug_log_event_token = std::move(job.maybe_debug_log_event_token),
              .frontend_failure_category = job.frontend_failure_category,
              .failure_reason = std::move(job.failure_reason),
              .status = job.status,
          });
}

static Result<InsertedJob, DatabaseQueryError> insert_and_log(Transactor db, std::string_view noun,
                                                              const ProviderQueue& queue, InsertProviderJobArgs job) {
  auto token = job.token;
  uint64_t id = TRY(insert_generic_inference_job_for_provider(db, queue, std::move(job)));
  log_info("Insert generic inference job for {}: {} with record ID {}", noun, token, id);
  return InsertedJob{std::move(token), id};
}

// Removes the charge from a job's row. Only automatic refunds of recorded jobs use this column, and there are none for
// the jobs of fal, Beeble, Grok and GMI Cloud. The charge can still be found, because its ledger entry names the job in
// `maybe_entity_ref`.
static InsertProviderJobArgs without_ledger_entry(InsertProviderJobArgs job) {
  job.maybe_wallet_ledger_entry_token.reset();
  return job;
}

// ---- fal ----

static ProviderQueue queue_of(FalJobCategory category) {
  auto queue = [](Category category, Product product) {
    return ProviderQueue{Party::Fal, Type::FalQueue, category, product};
  };
  switch (category) {
    case FalJobCategory::Image: break;
    case FalJobCategory::Video: return queue(Category::VideoGeneration, Product::FalVideo);
    case FalJobCategory::Audio: return queue(Category::AudioGeneration, Product::FalAudio);
    case FalJobCategory::BackgroundRemoval: return queue(Category::BackgroundRemoval, Product::FalBgRemoval);
    case FalJobCategory::Object: return queue(Category::ObjectGeneration, Product::FalObject);
  }
  return queue(Category::ImageGeneration, Product::FalImage);
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_fal_queue_with_apriori_job_token(
    Transactor db, FalJobCategory category, InsertProviderJobArgs job) {
  return insert_and_log(db, "FAL queue", queue_of(category), without_ledger_entry(std::move(job)));
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_fal_queue(Transactor db,
                                                                                   FalJobCategory category,
                                                                                   InsertProviderJobArgs job) {
  job.token = InferenceJobToken::generate();
  return insert_generic_inference_job_for_fal_queue_with_apriori_job_token(db, category, std::move(job));
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_fal_queue_mock_failure(
    Transactor db, FrontendFailureCategory failure, std::string failure_reason, InsertProviderJobArgs job) {
  job.maybe_external_third_party_id = "synthetic_" + generate_random_uuid();
  job.status = JobStatusPlus::CompleteFailure;
  job.frontend_failure_category = failure;
  job.failure_reason = std::move(failure_reason);
  return insert_generic_inference_job_for_fal_queue(db, FalJobCategory::Image, std::move(job));
}

// ---- the partner site Vezero ----

static ProviderQueue queue_of(VezeroWebQueue queue, std::optional<CommonModelType> maybe_model) {
  using enum CommonModelType;
  bool is_image = false;
  for (auto image_model : {Seedream5p0Pro, Seedream5p0ProUltra, Midjourney7, Midjourney7Niji, Midjourney8})
    is_image |= maybe_model == image_model;
  bool is_audio = maybe_model && get_model_class(*maybe_model) == CommonModelClass::Audio;
  auto category = is_audio   ? Category::AudioGeneration
                  : is_image ? Category::ImageGeneration
                             : Category::VideoGeneration;
  auto row = [&](Party party, Type type, Product image, Product video) {
    return ProviderQueue{party, type, category, is_audio ? Product::Seedance2proAudio : is_image ? image : video};
  };
  switch (queue) {
    case VezeroWebQueue::Main: break;
    case VezeroWebQueue::Alt:
      return row(Party::Seedance2proAlt, Type::Seedance2proAltQueue, Product::Seedance2proVideoAlt,
                 Product::Seedance2proVideoAlt);
    case VezeroWebQueue::Bpu:
      return row(Party::Seedance2proBpu, Type::Seedance2proBpuQueue, Product::Seedance2proImageBpu,
                 Product::Seedance2proVideoBpu);
  }
  return row(Party::Seedance2pro, Type::Seedance2proQueue, Product::Seedance2proImage, Product::Seedance2proVideo);
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_vezero_web_queue_with_apriori_job_token(
    Transactor db, VezeroWebQueue queue, InsertProviderJobArgs job) {
  auto filed_as = queue_of(queue, job.maybe_model_type);
  return insert_and_log(db, "Seedance 2 Pro queue", filed_as, std::move(job));
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_vezero_web_character_with_apriori_job_token(
    Transactor db, InsertProviderJobArgs job) {
  return insert_and_log(
      db, "VezeroWeb character",
      {Party::Seedance2pro, Type::Seedance2proCharacter, Category::CharacterGeneration, Product::Seedance2proCharacter},
      std::move(job));
}

// ---- other providers, and our own worker ----

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_worldlabs_queue_with_apriori_job_token(
    Transactor db, InsertProviderJobArgs job) {
  return insert_and_log(db, "World Labs queue",
                        {Party::WorldLabs, Type::WorldlabsQueue, Category::SplatGeneration, Product::WorldlabsSplat},
                        std::move(job));
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_beeble_queue_with_apriori_job_token(
    Transactor db, InsertProviderJobArgs job) {
  return insert_and_log(db, "Beeble queue",
                        {Party::Beeble, Type::BeebleQueue, Category::VideoGeneration, Product::BeebleVideo},
                        without_ledger_entry(std::move(job)));
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_grok_api(Transactor db,
                                                                                  InsertProviderJobArgs job) {
  return insert_and_log(db, "Grok (xAI) API",
                        {Party::GrokApi, Type::GrokApiQueue, Category::VideoGeneration, Product::GrokApiVideo},
                        without_ledger_entry(std::move(job)));
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_gmicloud(Transactor db,
                                                                                  InsertProviderJobArgs job) {
  return insert_and_log(db, "GmiCloud",
                        {Party::Gmicloud, Type::GmicloudQueue, Category::VideoGeneration, Product::GmicloudVideo},
                        without_ledger_entry(std::move(job)));
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job_for_first_party_minimax_h3_with_apriori_job_token(
    Transactor db, FirstPartyMinimaxH3Model model, InsertProviderJobArgs job) {
  job.maybe_model_type =
      model == FirstPartyMinimaxH3Model::Turbo ? CommonModelType::MinimaxH3Turbo : CommonModelType::MinimaxH3Ultra;
  return insert_and_log(db, fmt::format("first-party Minimax H3 ({})", variant_name(model)),
                        {std::nullopt, job_type_of(model), Category::VideoGeneration, Product::ZentileMinimaxH3},
                        std::move(job));
}

}  // namespace mysql_queries
