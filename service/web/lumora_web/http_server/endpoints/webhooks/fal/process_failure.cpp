#include "service/web/lumora_web/http_server/endpoints/webhooks/fal/process_failure.h"

#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"

static FrontendFailureCategory category_of_bad_input(const std::string& message) {
  auto text = to_ascii_lower(message);
  if (text.contains("no foreground subject")) return FrontendFailureCategory::NoForegroundSubjectDetected;
  if (text.contains("only supports") && text.contains("format")) return FrontendFailureCategory::FormatNotSupported;
  return FrontendFailureCategory::GenerationFailed;
}

FrontendFailureCategory guess_failure_category(std::optional<WebhookErrorType> error_type,
                                               const std::optional<std::string>& message) {
  switch (error_type.value_or(WebhookErrorType::Unknown)) {
    case WebhookErrorType::FileTooLarge: return FrontendFailureCategory::FilesizeTooLarge;
    case WebhookErrorType::ContentPolicyViolation: return FrontendFailureCategory::RuleBansUserContent;
    case WebhookErrorType::ImageTooSmall: return FrontendFailureCategory::ImageDimensionsTooSmall;
    case WebhookErrorType::ImageTooLarge: return FrontendFailureCategory::ImageDimensionsTooLarge;
    case WebhookErrorType::FaceDetectionError: return FrontendFailureCategory::FaceNotDetected;
    case WebhookErrorType::InputValueError:
    case WebhookErrorType::ValueError: return category_of_bad_input(message.value_or(""));
    default: return FrontendFailureCategory::GenerationFailed;
  }
}

Result<void, DatabaseError> handle_failed_fal_webhook(Transactor db, const mysql_queries::FalJobDetails& job,
                                                      const std::optional<std::string>& top_level_error,
                                                      const ErrorData& error) {
  const auto& request_id = job.external_third_party_id;
  auto details = fmt::format("top_level_error={}, error_type={}, message={}", debug(top_level_error),
                             error.error_type_debug(), debug(error.message));
  log_info("FAL webhook ERROR for request_id {}: {}", request_id, details);

  auto reason = error.message.value_or(top_level_error.value_or("Unknown FAL error"));
  auto category = guess_failure_category(error.error_type, error.message);
  log_info("Marking job {} as failed for request_id {}. Category: {}, Reason: {}", job.job_token, request_id, category,
           reason);
  auto marked = mysql_queries::mark_job_failed_by_token(
      db, job.job_token, fmt::format("FAL request_id={}, {}", request_id, details), reason, category);
  if (marked) log_info("Job {} marked as failed for request_id {}.", job.job_token, request_id);
  else
    log_error("Error marking job {} as failed for request_id {}: {}", job.job_token, request_id,
              marked.error().display());
  return marked;
}
