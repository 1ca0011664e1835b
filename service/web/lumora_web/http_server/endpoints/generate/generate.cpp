/*
 * Turns a request for a generated medium into a charged, submitted and recorded job. `generate`
 * parses the body into a Generation, and `run_generation` lets the model's first steps check and
 * complete it. Then a GenerationOrder is built, either by the model's own `order` function or from
 * the first fal mode whose inputs are present. `carry_out` treats both kinds alike: it charges,
 * submits, records, and refunds if anything after the charge fails. Whatever can reject a request
 * therefore belongs before `carry_out`, where returning an error is enough.
 */
#include "service/web/lumora_web/http_server/endpoints/generate/generate.h"

#include "api_clients/fal_client/fal_client.h"
#include "lib/deprecated/http_server_common/request.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/generate/test_triggers.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

// ---- The input for fal ----

Result<const FalMode*, CommonWebError> mode_of(const Generation& generation) {
  const PerModelRequest& request = generation.request;
  // A prompt of blanks counts as missing here, so it can't select a mode that needs one.
  bool has_prompt = !trim(request.prompt.value_or("")).empty();
  // A single image counts only if its URL is in `generation.media`. A list counts as soon as it is
  // present, even if it is empty.
  int given = (has_prompt ? needs::Prompt : 0) | (generation.url_of(request.image) ? needs::Image : 0) |
              (generation.url_of(request.end_image) ? needs::EndImage : 0) | (request.images ? needs::Images : 0);
  // The first match wins, so a model has to list its more demanding modes first. With a prompt and
  // an image, `given` is 1 | 2 = 3, and a mode that needs only the prompt (1) would hide a later
  // one that needs both (3). A mode that needs Nothing matches every request, so a model that has
  // one never gets to the error below.
  for (const FalMode& mode : generation.model.modes)
    if ((mode.needed & given) == mode.needed) return &mode;
  return fail(CommonWebError::bad_input("Either prompt or image_media_token must be provided"));
}

// Checks whether the client made a choice, not what it chose, so an explicit false is kept. The
// input for fal and the prompt's row both take the value from here and so agree.
std::optional<bool> audio_of(const Generation& generation) {
  return generation.request.generate_audio ? generation.request.generate_audio : generation.model.audio_when_absent;
}

// Returns the choice to send: the client's choice, its substitute in this mode, or the default. Returns null if there
// is none.
const Choice* choice_that_counts(const RequestField& option, const Chosen& chosen, const FalMode& mode) {
  std::string_view word = chosen ? chosen->word : "";
  // Unused entries of the fixed array have an empty `option`, which equals no field's name.
  auto substitute = std::ranges::find_if(
      mode.substitutes, [&](const auto& other) { return other.option == option.name && other.word == word; });
  // A substitute outranks both the client's word and the default. `when_absent` is consulted only
  // if there is neither a substitute nor a choice.
  if (substitute != std::end(mode.substitutes)) word = substitute->counts_as;
  else if (!chosen) word = option.when_absent;
  // A word that isn't among the field's choices, such as an empty default, gives null, and
  // `input_of` then sets nothing for the option.
  auto choice = std::ranges::find(option.choices, word, &Choice::word);
  return choice == option.choices.end() ? nullptr : &*choice;
}

// Works from the general to the particular: first the common inputs, then the options with
// choices, and last the model's own `add_to_input`, which therefore sees the input with all of
// these set.
FalInput input_of(const Generation& generation, const FalMode& mode) {
  const PerModelRequest& request = generation.request;
  FalInput input(mode.fal_model);
  input.set("prompt", request.prompt.value_or(""))
      .set("negative_prompt", request.negative_prompt)
      .set("generate_audio", audio_of(generation))
      .set("image_url", generation.url_of(request.image))
      .set("end_image_url", generation.url_of(request.end_image))
      .set("mask_url", generation.url_of(request.mask));
  if (request.images) {
    std::vector<std::string> urls;  // in the client's order, because a prompt may mention "the second image"
    // The URL is used unchecked, so the model's first steps must have rejected any request with an
    // image that wasn't found.
    for (const auto& image : *request.images) urls.push_back(*generation.url_of(image));
    input.set("image_urls", urls);
  }
  for (const RequestField& field : generation.model.fields) {
    if (field.choices.empty()) continue;
    const Choice* choice = choice_that_counts(field, choice_made(request, field), mode);
    if (!choice) continue;
    // A choice without text is sent as a number. For `num_images`, "four" becomes 4, while
    // "four_k" for `resolution` becomes the text "4K".
    if (choice->sent.empty()) input.set(field.name, choice->number);
    else input.set(field.name, choice->sent);
  }
  if (generation.model.add_to_input) generation.model.add_to_input(generation, input);
  return input;
}

// ---- The charge and the submission ----

Result<std::optional<WalletDeduction>, CommonWebError> charge(const Generation& generation,
                                                              const GenerationOrder& order,
                                                              const InferenceJobToken& job) {
  // An empty deduction tells `carry_out` that there is nothing to refund.
  if (!order.credits) return std::nullopt;
  generation.log(LogLevel::Info, "Charging wallet: {}{}", *order.credits, order.charged_for);
  // The deduction refers to the job by its token, although the job has no row yet.
  return TRY(attempt_wallet_deduction_else_common_web_error(generation.call.server, generation.user->user_token,
                                                            job.text, *order.credits));
}

Result<ProviderIds, CommonWebError> submit(const Generation& generation, const FalMode& mode, const FalInput& input) {
  auto submission = submit_to_fal(generation.call.server.fal, input);
  if (!submission) {
    auto error = submission.error().debug();
    generation.log(LogLevel::Warn, "Error calling {}: {}", mode.submission, error);
    // Joins this entry to the one already written for the request, under the same event token.
    if (const auto& log = generation.debug_log)
      log->write(generation.call.server.mysql, DebugLogType::BackendFailure,
                 fmt::format("{} generation failed: {}", generation.model.display_name, error));
    return fail(CommonWebError(submission.error()));
  }
  // Without an ID the finished job couldn't be matched with its row, so this is an error even
  // though fal accepted the submission.
  if (!submission->request_id) {
    generation.log(LogLevel::Warn, "Fal request_id is None");
    return fail(CommonWebError::server_error_with_message("Fal request_id is None"));
  }
  generation.log(LogLevel::Info, "Fal request_id: {}", *submission->request_id);
  return ProviderIds{*std::move(submission->request_id)};
}

// ---- The rows ----

mysql_queries::InsertPromptArgs prompt_row(const Generation& generation, std::optional<CommonGenerationMode> mode) {
  const PerModelRequest& request = generation.request;
  mysql_queries::InsertPromptArgs row{
      .maybe_model_type = generation.model.type,
      .maybe_generation_provider = GenerationProvider::Zentile,
      .maybe_positive_prompt = request.prompt,
      .maybe_generation_mode = mode,
      .maybe_generate_audio = audio_of(generation),
      .creator_ip_address = get_request_ip(generation.call.request),
  };
  if (generation.user) row.maybe_creator_user_token = generation.user->user_token;
  // Records what the client chose. The model's `audio_when_absent` and `aspect_ratio_when_absent` are the only defaults
  // that are recorded.
  if (request.num_images) row.maybe_batch_count = request.num_images->number;
  // Stays empty if the client named no duration, even if the model sends a default one:
  // veo_3p1_fast then orders "6s" but records nothing.
  row.maybe_duration_seconds = request.duration ? std::optional(request.duration->number) : request.seconds;
  // Set before the loop, so that a choice of the client overwrites it.
  row.maybe_aspect_ratio = generation.model.aspect_ratio_when_absent;
  for (const RequestField& field : generation.model.fields) {
    if (field.choices.empty()) continue;
    const Chosen& chosen = choice_made(request, field);
    // One choice can fill both columns: "auto3k" as `image_size` records the aspect ratio auto and
    // the resolution three_k. A choice that stands for neither leaves the columns as they are.
    if (chosen && chosen->aspect_ratio) row.maybe_aspect_ratio = chosen->aspect_ratio;
    if (chosen && chosen->resolution) row.maybe_resolution = chosen->resolution;
  }
  return row;
}

mysql_queries::FalJobCategory job_category(std::optional<CommonModelType> model) {
  using enum mysql_queries::FalJobCategory;
  // Any model without a type that runs at fal is filed under this category.
  if (!model) return BackgroundRemoval;
  switch (get_model_class(*model)) {
    case CommonModelClass::Video: return Video;
    case CommonModelClass::Mesh: return Object;
    default: return Image;
  }
}

// Returns the order's rows without the values that only its charge and its submission provide.
GenerationRows rows_of(const Generation& generation, const GenerationOrder& order) {
  auto& request = generation.call.request;
  GenerationRows rows{
      .context_items = generation.context_items,
      .job = {.uuid_idempotency_token = generation.request.uuid_idempotency_token,
              .creator_ip_address = get_request_ip(request),
              .maybe_model_type = generation.model.type,
              .maybe_creator_anonymous_visitor_token = generation.visitor,
              .platform_type = get_request_platform_type(request)},
      .file = generation.model.file,
  };
  if (generation.model.type) rows.prompt = prompt_row(generation, order.recorded_as);
  if (generation.user) rows.job.maybe_creator_user_token = generation.user->user_token;
  if (generation.debug_log) rows.job.maybe_debug_log_event_token = generation.debug_log->event_token;
  // Refers to `generation` and `order`, which must outlive the rows. Both callers record the rows
  // before they return.
  rows.insert_job = [&](Transactor db, JobRow row) {
    auto job = order.insert_job(db, std::move(row));
    if (!job && !order.queue.empty())
      generation.log(LogLevel::Error, "Error inserting generic inference job for {} queue: {}", order.queue,
                     job.error().debug());
    return job;
  };
  return rows;
}

// Writes nothing unless the provider accepted the job, because a failed submission returns before
// `record_generation`. The charge has been made by then, and the caller refunds it.
Result<JobTokens, CommonWebError> submit_and_record(const Generation& generation, const GenerationOrder& order,
                                                    const InferenceJobToken& token,
                                                    const std::optional<WalletDeduction>& paid) {
  GenerationRows rows = rows_of(generation, order);
  rows.provider_ids = TRY(order.submit());
  rows.job.token = token;
  if (paid) rows.job.maybe_wallet_ledger_entry_token = paid->ledger_entry_token;
  return record_generation(generation.call.server.mysql, generation.call.request, rows);
}

// Bypasses `carry_out`, so nothing is charged or submitted. The order exists only for `rows_of`,
// which reads its mode, its queue and its `insert_job`.
Result<JobTokens, CommonWebError> record_failure(const Generation& generation, const FalMode& mode,
                                                 const SyntheticFailure& failure) {
  GenerationOrder order{.recorded_as = mode.recorded_as, .queue = "FAL"};
  order.insert_job = [&](Transactor db, JobRow row) {
    return mysql_queries::insert_generic_inference_job_for_fal_queue_mock_failure(
        db, failure.category.value_or(FrontendFailureCategory::GenerationFailed), failure.reason, std::move(row));
  };
  GenerationRows rows = rows_of(generation, order);
  // `rows_of` fills the prompt only for a model with a type, so a model that simulates failures
  // must have one.
  rows.prompt->maybe_aspect_ratio.reset();  // no image was ordered
  rows.prompt->maybe_batch_count.reset();
  rows.transaction_label = "mock failure transaction";
  return record_generation(generation.call.server.mysql, generation.call.request, rows);
}

Result<JobTokens, CommonWebError> carry_out(const Generation& generation, const GenerationOrder& order) {
  auto token = InferenceJobToken::generate();
  auto paid = TRY(charge(generation, order, token));
  // An exception from the work comes back as an error in `jobs`, so it can't skip the refund. The
  // charge stays outside, since a failed charge leaves nothing to refund.
  auto jobs = do_paid_work([&] { return submit_and_record(generation, order, token, paid); });
  // Refunds the charge even if the provider accepted the job: without a row to find it by, its result can't reach the
  // user.
  if (!jobs && paid) TRY(refund_wallet_after_api_failure(generation.call.server, paid->ledger_entry_token));
  return jobs;
}

// ---- The pipeline ----

Result<JobTokens, CommonWebError> run_generation(Generation& generation) {
  const GenerationModel& model = generation.model;
  // Must come first: the steps store the user, the URLs of the media and other values that
  // everything below reads.
  for (GenerationStep step : model.first_steps) TRY(step(generation));
  // Such a model skips all that follows, including the simulated failures and the check of
  // lengths.
  if (model.order) return carry_out(generation, model.order(generation));

  auto& server = generation.call.server;
  const FalMode& mode = *TRY(mode_of(generation));
  if (model.simulates_failures)
    if (auto failure = test_synthetic_failure_reason(generation.request.prompt.value_or("")))
      return record_failure(generation, mode, *failure);

  generation.log(LogLevel::Info, "Fal webhook URL: {}", server.fal.webhook_url.value_or(""));
  if (!mode.label.empty()) generation.log(LogLevel::Info, "{}", mode.label);
  FalInput input = input_of(generation, mode);
  // Comes before the charge, so that a prompt that is too short costs nothing.
  if (auto checked = input.check_lengths(); !checked) return fail(CommonWebError::bad_input(checked.error().message()));
  // The price is computed from the finished input, so it covers defaults and substitutes as well
  // as the client's own choices. The lambdas refer to the local `mode` and `input`, which works
  // because `carry_out` is done with them before this function returns.
  return carry_out(generation,
                   {.credits = model.credits ? std::optional(model.credits(input)) : std::nullopt,
                    .recorded_as = mode.recorded_as,
                    .queue = "FAL",
                    .submit = [&] { return submit(generation, mode, input); },
                    .insert_job =
                        [&](Transactor db, JobRow row) {
                          return mysql_queries::insert_generic_inference_job_for_fal_queue_with_apriori_job_token(
                              db, job_category(model.type), std::move(row));
                        }});
}

struct GenerationReply {
  bool success = true;
  InferenceJobToken inference_job_token;
  reflect::OmitEmpty<JobTokens> all_inference_job_tokens;
};

}  // namespace

uint64_t price_of_fal_model(const FalInput& input) {
  const FalModel& model = input.model();
  if (!model.cost_in_cents)
    log_error("Fal model {} can't be ordered, because its row in fal_models has no price", model.endpoint_id);
  return input.cost_in_cents();
}

http::Response generate(Call& call, const GenerationModel& model) {
  Generation generation{call, model};
  RequestType type(model.request_name, model.fields);
  Arguments arguments(call);
  if (!arguments.json_body(type, &generation.request)) return *std::move(arguments.refusal);
  // A call that only wants a description ends here, before any step runs or anything is charged.
  if (call.description) return describe_reply<GenerationReply>(*call.description);
  auto jobs = run_generation(generation);
  if (!jobs) return jobs.error().error_response();
  // Relies on a successful run returning at least one token.
  GenerationReply reply{.inference_job_token = jobs->front()};
  // The list is moved only now, after its first token was copied into the reply.
  if (model.lists_all_jobs) reply.all_inference_job_tokens = *std::move(jobs);
  return json_response(json::write(reply));
}
