/*
 * Turns a pager notification into a Rootly alert and posts it as JSON. rootly_backend returns a
 * function that owns the configuration. For each alert, request_of fills nested structs whose
 * field names become the JSON keys, and the function sends them in a single request. Nothing is
 * remembered between calls, so merging repeated alerts is left to Rootly and the deduplication
 * key.
 */
#include "api_clients/rootly_client/rootly_client.h"

#include "lib/hashing/hashing.h"
#include "lib/http_client/http_client.h"
#include "lib/json/json.h"

namespace {

struct CreateAlertLabel {
  std::string key, value;
};

struct CreateAlertAttributes {
  std::string source = "api", status = "triggered";
  std::string summary, description;
  std::string deduplication_key;
  std::vector<CreateAlertLabel> labels;
  // Left out of the JSON while empty, so that Rootly applies the account's default instead of
  // getting an empty id.
  reflect::OmitEmpty<std::string> alert_urgency_id;
  reflect::OmitEmpty<std::string> notification_target_type, notification_target_id;
};

struct CreateAlertData {
  std::string type = "alerts";
  CreateAlertAttributes attributes;
};

// Written as {"data": {"type": "alerts", "attributes": {...}}}.
struct CreateAlertRequest {
  CreateAlertData data;
};

// Returns the same key for equal alerts within the same hour, so that Rootly merges them.
std::string deduplication_key(const NotificationDetails& alert) {
  constexpr char marker = '\0';  // ends the title, whatever characters it contains
  // Description, urgency and host stay out of the key, so alerts that differ only in these are
  // merged.
  std::string text = alert.title + marker;
  // Method and path count only as a pair. An alert with just one of them gets the same key as an
  // alert with neither.
  if (alert.http_method && alert.http_path) text += *alert.http_method + " " + *alert.http_path;
  if (alert.http_status_code) text += fmt::format(" {}", *alert.http_status_code);
  // Counts whole hours since the epoch: 12:05 and 12:59 give the same number, but 12:59 and 13:00
  // give different ones and so two alerts.
  text += fmt::format(" {}", std::chrono::floor<std::chrono::hours>(alert.created_at).time_since_epoch().count());
  return sha256_hash_bytes(text);
}

// Values that are empty get no label, so an alert that has nothing to do with an HTTP request
// carries no http_ labels.
std::vector<CreateAlertLabel> labels_of(const PagerSettings& pager, const NotificationDetails& alert) {
  std::vector<CreateAlertLabel> labels;
  auto add = [&](std::string_view key, std::string value) {
    if (!value.empty()) labels.push_back({std::string(key), std::move(value)});
  };
  add("application_name", pager.application_name);
  add("service_id", pager.service_id);
  add("environment", pager.environment);
  add("hostname", pager.hostname);
  add("http_method", alert.http_method.value_or(""));
  add("http_path", alert.http_path.value_or(""));
  add("http_status_code", alert.http_status_code ? std::to_string(*alert.http_status_code) : "");
  return labels;
}

std::string description_of(const NotificationDetails& alert) {
  // The error is used only if the description is absent, not if it is empty. debug() also contains
  // the causes of the error.
  auto text = alert.description.value_or(alert.error ? alert.error->debug() : "");
  // Each field below starts with its own newline, so this one leaves a blank line between the text
  // and the fields.
  text += "\n";
  auto add = [&](std::string_view name, const std::optional<std::string>& value) {
    if (value && !value->empty()) text += fmt::format("\n{}: {}", name, *value);
  };
  add("Message", alert.extra_message);
  add("Time", format_rfc3339(alert.created_at));
  add("Trace id", alert.trace_id);
  add("Job", alert.inference_job_token);
  add("User", alert.user_token);
  add("Third party id", alert.third_party_id);
  add("Host", alert.http_host);
  add("Origin", alert.http_origin);
  add("Referer", alert.http_referer);
  add("User agent", alert.http_user_agent);
  add("Client version", alert.zentile_version);
  add("IP address", alert.request_ip_address);
  add("Visitor", alert.avt_cookie_token);
  add("Session", alert.session_token);
  add("Session user", alert.session_user_token);
  return text;
}

// The result refers to a member of config and must not outlive it. Low shares the return at the
// end, which also covers a value outside the enum.
const std::optional<std::string>& urgency_id(const RootlyConfig& config, NotificationUrgency urgency) {
  switch (urgency) {
    case NotificationUrgency::High: return config.urgency_id_high;
    case NotificationUrgency::Medium: return config.urgency_id_medium;
    case NotificationUrgency::Low: break;
  }
  return config.urgency_id_low;
}

CreateAlertRequest request_of(const RootlyConfig& config, const PagerSettings& pager,
                              const NotificationDetails& alert) {
  CreateAlertRequest request;
  auto& attributes = request.data.attributes;
  attributes.summary = alert.title;
  attributes.description = description_of(alert);
  attributes.deduplication_key = deduplication_key(alert);
  attributes.labels = labels_of(pager, alert);
  // An alert without an urgency counts as Medium. If there is no id for the urgency, the attribute
  // stays empty and is omitted.
  if (auto& id = urgency_id(config, alert.urgency.value_or(NotificationUrgency::Medium)))
    attributes.alert_urgency_id = *id;
  if (config.notification_target) {
    attributes.notification_target_type = config.notification_target->type;
    attributes.notification_target_id = config.notification_target->id;
  }
  return request;
}

}  // namespace

PagerBackend rootly_backend(RootlyConfig config) {
  return [config = std::move(config)](const PagerSettings& pager, const NotificationDetails& alert) -> Result<void> {
    // No redirect is followed, so the Authorization header goes to no address but base_url.
    auto response = TRY(http::fetch({
        .method = "POST",
        .url = config.base_url + "/v1/alerts",
        .headers = {{"Authorization", "Bearer " + config.api_key}, {"Content-Type", "application/vnd.api+json"}},
        .body = json::write(request_of(config, pager, alert)),
        .timeout = std::chrono::seconds(15),
        .redirects = 0,
    }));
    // Quotes Rootly's response but not the request, whose headers contain the API key.
    if (!response.is_success()) return fail(fmt::format("Rootly returned HTTP {}: {}", response.status, response.body));
    return {};
  };
}
