#include "service/web/lumora_web/http_server/endpoints/generate/generation_rows.h"

#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"

template <class... A>
static void log(const GenerationRows& rows, LogLevel level, fmt::format_string<const A&...> format,
                const A&... values) {
  logging::write_formatted(level, rows.file, format, fmt::make_format_args(values...));
}

static Result<std::optional<PromptToken>, DatabaseError> write_prompt_records(mysql::Transaction& transaction,
                                                                              const GenerationRows& rows) {
  if (!rows.prompt) return std::nullopt;
  auto prompt = mysql_queries::insert_prompt(transaction, *rows.prompt);
  if (!prompt) {
    log(rows, LogLevel::Warn, "Error inserting prompt: {}", debug(prompt.error()));
    if (rows.job_needs_prompt) return fail(prompt.error());
    return std::nullopt;
  }
  if (rows.context_items.empty()) return *prompt;
  if (auto items = mysql_queries::insert_batch_prompt_context_items(transaction, *prompt, rows.context_items); !items) {
    log(rows, LogLevel::Warn, "Error inserting batch prompt context items: {}", debug(items.error()));
    if (rows.job_needs_prompt) return fail(items.error());
  }
  return *prompt;
}

static Result<JobTokens, CommonWebError> write_rows(mysql::Transaction& transaction, const GenerationRows& rows) {
  JobRow job = rows.job;
  job.maybe_prompt_token = TRY(write_prompt_records(transaction, rows));
  if (!rows.provider_ids.empty()) job.maybe_external_third_party_id = rows.provider_ids.front();
  JobTokens tokens;
  tokens.push_back(TRY(rows.insert_job(transaction, job)).token);
  for (size_t position = 1; position < rows.provider_ids.size(); ++position) {
    job.token = InferenceJobToken::generate();
    job.uuid_idempotency_token = fmt::format("{}-batch-{}", rows.job.uuid_idempotency_token, position);
    job.maybe_external_third_party_id = rows.provider_ids[position];
    // Skips a further job that can't be written. Failing now would lose the jobs before it, too.
    if (auto inserted = rows.insert_job(transaction, job)) tokens.push_back(std::move(inserted->token));
  }
  return tokens;
}

Result<JobTokens, CommonWebError> record_generation(const mysql::Pool& mysql, const GenerationRows& rows) {
  auto write = [&](mysql::Transaction& transaction) { return write_rows(transaction, rows); };
  auto commit = fmt::format("Error committing {}", rows.transaction_label);
  auto tokens = logged_transaction(mysql, write, {LogLevel::Error, transaction_errors.begin, commit}, rows.file);
  if (tokens) return tokens;
  for (const auto& id : rows.provider_ids)
    log(rows, LogLevel::Error, "Could not record the provider's job {}, so its result will be lost", id);
  return tokens;
}
