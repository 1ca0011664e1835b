#pragma once
#include "api_clients/fal_client/fal_webhook.h"
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"

FrontendFailureCategory guess_failure_category(std::optional<WebhookErrorType> error_type,
                                               const std::optional<std::string>& message);

// Marks the job as failed, unless it has succeeded. A late failure must not remove its result.
Result<void, DatabaseError> handle_failed_fal_webhook(Transactor db, const mysql_queries::FalJobDetails& job,
                                                      const std::optional<std::string>& top_level_error,
                                                      const ErrorData& error);
