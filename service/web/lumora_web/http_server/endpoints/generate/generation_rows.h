#pragma once
// What is written when a provider has taken a generation: the prompt, and the jobs by which results are found again.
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
  // These two are mostly a record, which a job can do without; our own worker learns from them what to make.
  bool job_needs_prompt = false;

  JobRow job;
  // One job for each of the provider's orders. Further ones get a token of their own, and "-batch-1" and so on after
  // the idempotency token. Without any there is one job, as it is given.
  std::vector<std::string> provider_ids;
  InsertJob insert_job;  // logs its failure

  std::string_view transaction_label = "MySQL transaction";  // when the log says that it can't be committed
  const char* file = __builtin_FILE();                       // whose module the log names
};

// In one transaction. Gives the jobs in their order; a further one that can't be written is left out. After a failure
// nobody will get a result: give the charge back.
Result<JobTokens, CommonWebError> record_generation(const mysql::Pool& mysql, const GenerationRows& rows);
