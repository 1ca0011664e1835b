#include "service/web/lumora_web/http_server/endpoints/generate/generate.h"

#include "api_clients/fal_client/fal_client.h"
#include "lib/deprecated/http_server_common/request.h"
#include "schema/database/mysql_queries/queries/generic_inference/insert_jobs.h"
#include "schema/database/mysql_queries/queries/prompts/prompts.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"
#include "service/web/lumora_web/state/server_state.h"

// ---- what fal is asked ----

static const GenerationMode& mode_of(const Generation& generation) {
  int media = (generation.image_urls ? Images : 0) | (generation.start_frame_url ? StartFrame : 0) |
              (generation.end_frame_url ? EndFrame : 0);
  auto fits = [&](const GenerationMode& mode) { return (mode.needs & media) == mode.needs; };
  return *std::ranges::find_if(generation.model.modes, fits);
}

static std::optional<bool> audio_of(const Generation& generation) {
  return generation.request.generate_audio ? generation.request.generate_audio : generation.model.audio_when_absent;
}

// The client's choice, or what counts in its place.
static const Choice* choice_that_counts(const RequestField& option, const Chosen& chosen, const GenerationMode& mode) {
  std::string_view word = chosen ? chosen->word : "";
  if (mode.substitute.option == option.name && mode.substitute.word == word) word = mode.substitute.counts_as;
  else if (!chosen) word = option.when_absent;
  auto choice = std::ranges::find(option.choices, word, &Choice::word);
  return choice == option.choices.end() ? nullptr : &*choice;
}

static FalInput input_of(const Generation& generation, const GenerationMode& mode) {
  const GenerationRequest& request = generation.request;
  FalInput input(mode.fal_model);
  input.set("prompt", request.prompt.value_or(""))
      .set("negative_prompt", request.negative_prompt)
      .set("generate_audio", audio_of(generation))
      .set("image_urls", generation.image_urls)
      .set("image_url", generation.start_frame_url)
      .set("end_image_url", generation.end_frame_url);
  for (const RequestField& field : generation.model.fields) {
    if (field.choices.empty()) continue;
    const Choice* choice = choice_that_counts(field, choice_made(request, field), mode);
    if (!choice) continue;
    if (choice->sent.empty()) input.set(field.name, choice->number);
    else input.set(field.name, choice->sent);
  }
  return input;
}

// ---- the charge and the submission ----

static Result<std::optional<WalletDeduction>, CommonWebError> charge(const Generation& generation,
                                                                     const FalInput& input,
                                                                     const InferenceJobToken& job) {
  if (!generation.model.credits) return std::nullopt;
  uint64_t credits = generation.model.credits(input);
  generation.log(LogLevel::Info, "Charging wallet: {}", credits);
  return TRY(attempt_wallet_deduction_else_common_web_error(generation.call.server.mysql, generation.user->user_token,
                                                            job.text, credits));
}

// Gives fal's id of the job.
static Result<std::string, CommonWebError> submit(const Generation& generation, const GenerationMode& mode,
                                                  const FalInput& input) {
  auto submission = submit_to_fal(generation.call.server.fal, input);
  if (!submission) {
    generation.log(LogLevel::Warn, "Error calling {}: {}", mode.submission, submission.error().debug());
    return fail(CommonWebError(submission.error()));
  }
  if (!submission->request_id) {
    generation.log(LogLevel::Warn, "Fal request_id is None");
    return fail(CommonWebError::server_error_with_message("Fal request_id is None"));
  }
  generation.log(LogLevel::Info, "Fal request_id: {}", *submission->request_id);
  return *std::move(submission->request_id);
}

// ---- the rows ----

static std::optional<PromptToken> insert_prompt(const Generation& generation, const GenerationMode& mode,
                                                mysql::Transaction& transaction) {
  const GenerationRequest& request = generation.request;
  mysql_queries::InsertPromptArgs row{
      .maybe_model_type = generation.model.type,
      .maybe_generation_provider = GenerationProvider::Zentile,
      .maybe_positive_prompt = request.prompt,
      .maybe_generation_mode = mode.recorded_as,
      .maybe_generate_audio = audio_of(generation),
      .creator_ip_address = get_request_ip(generation.call.request),
  };
  if (generation.user) row.maybe_creator_user_token = generation.user->user_token;
  // What the client chose; nobody's defaults.
  if (request.num_images) row.maybe_batch_count = request.num_images->number;
  if (request.duration) row.maybe_duration_seconds = request.duration->number;
  for (const RequestField& field : generation.model.fields) {
    if (field.choices.empty()) continue;
    const Chosen& chosen = choice_made(request, field);
    if (chosen && chosen->aspect_ratio) row.maybe_aspect_ratio = chosen->aspect_ratio;
    if (chosen && chosen->resolution) row.maybe_resolution = chosen->resolution;
  }
  auto prompt = mysql_queries::insert_prompt(transaction, row);
  if (!prompt) {
    generation.log(LogLevel::Warn, "Error inserting prompt: {}", debug(prompt.error()));
    return std::nullopt;
  }
  if (generation.context_items.empty()) return *prompt;
  auto items = mysql_queries::insert_batch_prompt_context_items(transaction, *prompt, generation.context_items);
  if (!items) generation.log(LogLevel::Warn, "Error inserting batch prompt context items: {}", debug(items.error()));
  return *prompt;
}

static mysql_queries::FalJobCategory job_category(CommonModelType model) {
  using enum mysql_queries::FalJobCategory;
  switch (get_model_class(model)) {
    case CommonModelClass::Video: return Video;
    case CommonModelClass::Mesh: return Object;
    default: return Image;
  }
}

static Result<void, CommonWebError> record(const Generation& generation, const GenerationMode& mode,
                                           const InferenceJobToken& job, const std::string& fal_request_id) {
  auto& request = generation.call.request;
  std::string_view doing = "starting MySQL transaction";
  auto insert_rows = [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    doing = "inserting generic inference job for FAL queue";
    mysql_queries::InsertProviderJobArgs row{
        .uuid_idempotency_token = generation.request.uuid_idempotency_token,
        .token = job,
        .maybe_external_third_party_id = fal_request_id,
        .creator_ip_address = get_request_ip(request),
        .maybe_model_type = generation.model.type,
        .maybe_prompt_token = insert_prompt(generation, mode, transaction),
        .maybe_creator_anonymous_visitor_token = generation.visitor,
        .platform_type = get_request_platform_type(request),
    };
    if (generation.user) row.maybe_creator_user_token = generation.user->user_token;
    TRY(mysql_queries::insert_generic_inference_job_for_fal_queue_with_apriori_job_token(
        transaction, job_category(generation.model.type), std::move(row)));
    doing = "committing MySQL transaction";
    return {};
  };
  auto recorded = generation.call.server.mysql.transaction(insert_rows);
  if (!recorded)
    generation.log(LogLevel::Error, "Error {}: {}; nothing will find fal's request {}", doing, recorded.error().debug(),
                   fal_request_id);
  return recorded;
}

// ---- the road ----

static Result<InferenceJobToken, CommonWebError> take_road(Generation& generation) {
  for (GenerationStep step : generation.model.first_steps) TRY(step(generation));

  auto& server = generation.call.server;
  generation.log(LogLevel::Info, "Fal webhook URL: {}", server.fal.webhook_url);
  const GenerationMode& mode = mode_of(generation);
  if (!mode.label.empty()) generation.log(LogLevel::Info, "{}", mode.label);

  auto job = InferenceJobToken::generate();
  FalInput input = input_of(generation, mode);
  auto paid = TRY(charge(generation, input, job));
  auto submit_and_record = [&]() -> Result<void, CommonWebError> {
    return record(generation, mode, job, TRY(submit(generation, mode, input)));
  };
  auto recorded = submit_and_record();
  if (recorded) return job;
  // Without a job that the webhook finds nobody gets a result.
  if (paid) TRY(refund_wallet_after_api_failure(server.mysql, paid->ledger_entry_token));
  return fail(std::move(recorded).error());
}

struct GenerationReply {
  bool success = true;
  InferenceJobToken inference_job_token;
};

http::Response generate(Call& call, const GenerationModel& model) {
  Generation generation{call, model};
  RequestType type(model.request_name, model.fields);
  Arguments arguments(call);
  if (!arguments.json_body(type, &generation.request)) return *std::move(arguments.refusal);
  auto job = take_road(generation);
  return job ? json_response(json::write(GenerationReply{.inference_job_token = *std::move(job)}))
             : job.error().error_response();
}
