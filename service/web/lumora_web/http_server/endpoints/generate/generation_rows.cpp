#include "service/web/lumora_web/http_server/endpoints/generate/generation_rows.h"

#include "lib/log/log.h"
#include "lib/random/random.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"

using namespace std::chrono_literals;
using mysql_queries::DatabaseQueryError;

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

static Result<JobTokens, DatabaseQueryError> write_rows(mysql::Transaction& transaction, const GenerationRows& rows) {
  JobRow job = rows.job;
  // Another job can already have the idempotency token, because clients choose the tokens of all kinds of jobs. If a
  // provider has accepted this job, it is inserted nevertheless. Otherwise, its credits would be refunded, and we would
  // pay the provider.
  auto insert_job = [&] {
    auto inserted = rows.insert_job(transaction, job);
    if (inserted || rows.provider_ids.empty() || !inserted.error().is_idempotency_duplicate()) return inserted;
    job.uuid_idempotency_token = generate_random_uuid();
    return rows.insert_job(transaction, job);
  };
  job.maybe_prompt_token = TRY(write_prompt_records(transaction, rows));
  if (!rows.provider_ids.empty()) job.maybe_external_third_party_id = rows.provider_ids.front();
  JobTokens tokens;
  tokens.push_back(TRY(insert_job()).token);
  for (size_t position = 1; position < rows.provider_ids.size(); ++position) {
    job.token = InferenceJobToken::generate();
    job.uuid_idempotency_token = fmt::format("{}-batch-{}", rows.job.uuid_idempotency_token, position);
    job.maybe_external_third_party_id = rows.provider_ids[position];
    // Skips a further job that can't be written. Failing now would lose the jobs before it, too.
    if (auto inserted = insert_job()) tokens.push_back(std::move(inserted->token));
  }
  return tokens;
}

// Returns whether the database was unreachable, or the connection was lost before it confirmed the rows.
static bool means_no_database(const DatabaseQueryError& error) {
  using enum DatabaseError::Kind;
  const auto* cause = std::get_if<DatabaseError>(&error.reason);
  return cause && (cause->kind == Connection || cause->kind == PoolTimedOut);
}

Result<JobTokens, CommonWebError> record_generation(const mysql::Pool& mysql, const http::Request& request,
                                                    const GenerationRows& rows) {
  auto commit = fmt::format("Error committing {}", rows.transaction_label);
  auto try_to_write = [&] {
    return logged_transaction(
        mysql, [&](mysql::Transaction& transaction) { return write_rows(transaction, rows); },
        {LogLevel::Error, transaction_errors.begin, commit}, rows.file);
  };
  // If a provider has accepted the job, waits while the database is restarted. The wait must end well before the server
  // cuts off this request, which it does 30 seconds after it was told to stop. Otherwise, nobody would refund the
  // credits. The last attempt can take another ten seconds. If the server is already stopping, it may be too late.
  constexpr auto pause = 1s, patience = 20s;
  auto deadline = runtime::after(patience);
  bool may_wait = !rows.provider_ids.empty() && !request.server_is_stopping();
  auto tokens = try_to_write();
  while (!tokens && may_wait && means_no_database(tokens.error()) && runtime::after(pause) < deadline) {
    runtime::sleep_for(pause);
    tokens = try_to_write();
  }
  if (tokens) return *std::move(tokens);
  for (const auto& id : rows.provider_ids)
    log(rows, LogLevel::Error, "Could not record the provider's job {}, so its result will be lost", id);
  return fail(CommonWebError(tokens.error()));
}
