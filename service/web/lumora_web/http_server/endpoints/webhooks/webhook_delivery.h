#pragma once
// The steps that the providers' webhooks share. A provider gets a response only after its whole delivery was stored.
// After any response but a success, it delivers again, for example after a 404 because the job's row wasn't written
// yet. It also does that if the response takes too long: see job_reservation.h.
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"
#include "lib/text/replace_all.h"
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"
#include "schema/public/enums/logs.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/job_reservation.h"

// How logs and alerts name the sender.
struct WebhookSender {
  std::string_view name, id_name;
  std::string_view alert_prefix;  // in alerts about a body that can't be read
  DebugLogType debug_log_type;
  std::string_view name_in_debug_log = name;
  const char* file = __builtin_FILE();  // log lines name the module of this source file
};

class WebhookDelivery {
 public:
  static Result<WebhookDelivery, http::Response> read(const Call& call, const WebhookSender& sender);

  const std::string& body() const { return body_; }
  // Replaces the secret in the body, so that no log, alert or row contains it. A short secret is a placeholder. It
  // isn't replaced, because it may well be part of a result's URL.
  void hide(std::string_view secret) {
    if (secret.size() >= 16) replace_all(body_, secret, "...");
  }

  // Call this only after the sender was verified: a body that can't be read alerts the operators, and results are
  // downloaded without a rate limit.
  template <class Payload, class E>
  Result<Payload, http::Response> parse(Result<Payload, E> (*parse_payload)(std::string_view)) const {
    runtime::task_values().caller.user = sender_.name;
    TRY(check_encoding());
    auto payload = parse_payload(body_);
    if (!payload) return fail(unparsable(payload.error()));
    return *std::move(payload);
  }

  // Writes the body to the debug log for staff, if the job has one.
  void write_debug_log(Transactor db, const mysql_queries::ProviderJobDetails& job, DebugLogLevel level) const;
  // Reserves the job and then calls `handle`, unless the job has a result by then. Never fails if the job has a result
  // in the end, because it doesn't matter which delivery has stored it. From then on, the delivery gets the share of
  // expensive work that the job's creator may use, so that customers don't wait for each other's results.
  Result<void, CommonWebError> handle_once(
      const mysql_queries::ProviderJobDetails& job,
      const std::function<Result<void, CommonWebError>(JobReservation&)>& handle) const;
  // Returns the response for this outcome. A server error also alerts the operators.
  JsonReply<SimpleGenericJsonSuccess> answer(const std::string& id, const Result<void, CommonWebError>& outcome) const;

 private:
  WebhookDelivery(const Call& call, const WebhookSender& sender, std::string body)
      : call_(call), sender_(sender), body_(std::move(body)) {}
  Result<void, http::Response> check_encoding() const;
  void attribute_to_creator(const mysql_queries::ProviderJobDetails& job) const;
  http::Response unparsable(const Error& error) const;
  http::Response unreadable(std::string_view failure, const Error& error, std::string description) const;
  void page(std::string title, std::string description, const Error& error, std::optional<std::string> id = {}) const;

  template <class... A>
  void log(LogLevel level, fmt::format_string<const A&...> format, const A&... values) const {
    logging::write_formatted(level, sender_.file, format, fmt::make_format_args(values...));
  }

  const Call& call_;
  const WebhookSender& sender_;
  std::string body_;
};
