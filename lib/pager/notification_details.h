#pragma once
#include <optional>
#include <string>

#include "lib/reflect/type.h"
#include "lib/runtime/runtime.h"
#include "lib/time/time.h"

enum class NotificationUrgency : uint8_t { High, Medium, Low };
constexpr auto words_of(NotificationUrgency) { return words("high", "medium", "low"); }

// An alert. Set the members that you know:  {.title = "Upload failed", .error = error, .user_token = user}
struct NotificationDetails {
  std::string title;
  std::optional<std::string> description = {};  // if absent, the error's message and causes are used
  std::optional<Error> error = {};
  std::optional<NotificationUrgency> urgency = {};  // medium if absent
  DateTime created_at = utc_now();

  std::optional<std::string> http_method = {}, http_path = {};
  std::optional<uint16_t> http_status_code = {};
  std::string trace_id = runtime::task_values().trace_id;
  std::optional<std::string> http_host = {}, http_origin = {}, http_referer = {}, http_user_agent = {};
  std::optional<std::string> zentile_version = {}, request_ip_address = {};
  std::optional<std::string> avt_cookie_token = {}, session_token = {}, session_user_token = {};
  std::optional<std::string> extra_message = {}, third_party_id = {};
  std::optional<std::string> inference_job_token = {}, user_token = {};
};

// Returns the first part of the error's text that looks like the name of an error type or variant, such as
// "DatabaseError::PoolTimedOut".
std::optional<std::string> try_error_name(const Error& error);
