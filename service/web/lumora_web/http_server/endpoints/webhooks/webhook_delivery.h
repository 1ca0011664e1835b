#pragma once
// What the providers' webhooks do alike. A provider gets its answer when all of the delivery is stored, and delivers
// again after any answer but a success: a 404, for one, when it was faster than the endpoint that writes the job's row.
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"
#include "lib/text/replace_all.h"
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"
#include "schema/public/enums/logs.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// How logs and alerts speak of it.
struct WebhookSender {
  std::string_view name, id_name;
  std::string_view alert_prefix;  // in the description of a body that can't be read
  DebugLogType debug_log_type;
  std::string_view name_in_debug_log = name;
  const char* file = __builtin_FILE();  // whose module the log names
};

class WebhookDelivery {
 public:
  static Result<WebhookDelivery, http::Response> read(const Call& call, const WebhookSender& sender);

  const std::string& body() const { return body_; }
  // From then on no log, alert or row gets it from the body. A short one is a placeholder, and may well stand in
  // the address of a result.
  void hide(std::string_view secret) {
    if (secret.size() >= 16) replace_all(body_, secret, "...");
  }

  // Only when the sender is known to be genuine: a body that can't be read pages, and results are fetched however many
  // come.
  template <class Payload, class E>
  Result<Payload, http::Response> parse(Result<Payload, E> (*parse_payload)(std::string_view)) const {
    runtime::task_values().caller.user = sender_.name;
    TRY(check_encoding());
    auto payload = parse_payload(body_);
    if (!payload) return fail(unparsable(payload.error()));
    return *std::move(payload);
  }

  // For staff, where the job has a trail.
  void write_debug_log(Transactor db, const mysql_queries::ProviderJobDetails& job, DebugLogLevel level) const;
  // Pages for a server error.
  http::Response answer(const std::string& id, const Result<void, CommonWebError>& outcome) const;

 private:
  WebhookDelivery(const Call& call, const WebhookSender& sender, std::string body)
      : call_(call), sender_(sender), body_(std::move(body)) {}
  Result<void, http::Response> check_encoding() const;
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
