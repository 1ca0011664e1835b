// Endpoints with which staff alert the operators and find the dashboards.
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_changes.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

// Every field may be missing, so the body {} is a valid request. Title and description then get
// default texts, while a missing urgency is passed on unset.
struct ModerationSendAlertRequest {
  std::optional<std::string> title, description;
  std::optional<NotificationUrgency> urgency;
};

// The page is queued before the audit entry is written. If writing that entry fails, the caller
// gets an error although the page is already in the queue, so a repeated request queues a second
// one.
Result<SimpleGenericJsonSuccess, CommonWebError> moderation_send_alert(Call& call, ModerationSendAlertRequest request) {
  auto moderator = TRY(require_moderator(call));
  // Only a missing description is replaced. An empty one is kept, and the page then starts with
  // the blank line before "Sent by".
  auto description = request.description.value_or("This moderation alert does not have a description.");
  call.server.pager.enqueue_page({.title = request.title.value_or("Moderation Alert"),
                                  .description = fmt::format("{}\n\nSent by: {}", description, moderator.username),
                                  .urgency = request.urgency,
                                  .http_method = call.request.method,
                                  .http_path = call.request.path});
  // Recorded only after the alert was sent, because the alert may be about the database.
  TRY(record_staff_action(call.server.mysql, staff_action(call, moderator, StaffAuditAction::SendAlert)));
  return SimpleGenericJsonSuccess{};
}

struct DataboxDashboardEntry {
  std::string name, id;
};

struct ListDataboxDashboardsResponse {
  bool success = true;
  std::vector<DataboxDashboardEntry> databoards;
};

// Dashboards without a configured id are left out. With none configured the answer is still a
// success, with an empty list.
Result<ListDataboxDashboardsResponse, CommonWebError> moderator_list_databox_dashboards(Call& call) {
  TRY(require_moderator(call));
  const auto& ids = call.server.dashboards;
  ListDataboxDashboardsResponse response;
  if (ids.databox_daus) response.databoards.push_back({"DAUs", *ids.databox_daus});
  if (ids.databox_daily_generations)
    response.databoards.push_back({"Daily Generations", *ids.databox_daily_generations});
  return response;
}

}  // namespace

http::Response moderation_send_alert_handler(Call& call) { return answer(call, moderation_send_alert); }
http::Response moderator_list_databox_dashboards_handler(Call& call) {
  return answer(call, moderator_list_databox_dashboards);
}
