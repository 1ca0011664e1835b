#pragma once
// The rows of a generation that a provider has accepted: its prompt, and the jobs by which its results are found again.
#include "schema/database/mysql_queries/queries/generic_inference/insert_jobs.h"
#include "schema/database/mysql_queries/queries/prompt_context_items/prompt_context_items.h"
#include "schema/database/mysql_queries/queries/prompts/prompts.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

using JobRow = mysql_queries::InsertProviderJobArgs;
using InsertJob =
    std::function<Result<mysql_queries::InsertedJob, mysql_queries::DatabaseQueryError>(Transactor db, JobRow job)>;

using JobTokens = std::vector<InferenceJobToken>;

struct GenerationRows {
  std::optional<mysql_queries::InsertPromptArgs> prompt;
  std::vector<mysql_queries::PromptContextItem> context_items;
  // If true, the job isn't written without its prompt and context items. Our own worker reads from them what to make.
  // For all other jobs, they are only a record.
  bool job_needs_prompt = false;

  JobRow job;
  // One job is written per ID. The second and later ones get new tokens, and "-batch-1" and so on is appended to their
  // idempotency tokens. If there are no IDs, `job` is written as it is.
  std::vector<std::string> provider_ids;
  InsertJob insert_job;  // must log its own failures

  std::string_view transaction_label = "MySQL transaction";  // for the log, if the commit fails
  const char* file = __builtin_FILE();                       // log lines name the module of this source file
};

// Writes the rows in one transaction and returns the tokens of the jobs in their order. Fails if the first job can't be
// written, but only omits later ones. If this fails, the result can't reach the user, so refund the charge. If a
// provider has accepted the job, waits while the database is unreachable, unless the server that got the request is
// stopping.
Result<JobTokens, CommonWebError> record_generation(const mysql::Pool& mysql, const http::Request& request,
                                                    const GenerationRows& rows);
