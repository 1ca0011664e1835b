/*
 * Asks GMI Cloud once for the state of one job; repeating the call is left to the caller. A
 * success is parsed, 401 gets its own error kind, and other statuses are logged and returned with
 * their body.
 */
#include "api_clients/gmicloud_client/poll_request_queue.h"

#include "api_clients/api_call.h"
#include "lib/log/log.h"

Result<GmiCloudPollResponse, GmiCloudError> poll_gmicloud_request(const ProviderSettings& gmi_cloud,
                                                                  std::string_view request_id,
                                                                  std::chrono::milliseconds timeout) {
  // Encoded because the id forms one path segment: a "/" in it would address something else.
  auto url = gmi_cloud.base_url + "/api/v1/ie/requestqueue/apikey/requests/" + http::percent_encode(request_id);
  auto answer =
      TRY(call_api({.url = url, .headers = {{"Authorization", "Bearer " + gmi_cloud.api_key}}, .timeout = timeout}));
  if (answer.is_success()) return read_answer<GmiCloudPollResponse>(answer);
  if (answer.status == 401) return fail(ApiFailure{ApiFailure::Kind::Unauthorized, answer.status});
  log_warn("GmiCloud poll error: status={} {}, body={}", answer.status, http::reason_phrase(answer.status),
           answer.body);
  return fail(ApiFailure::uncategorized(answer.status, answer.body));
}
