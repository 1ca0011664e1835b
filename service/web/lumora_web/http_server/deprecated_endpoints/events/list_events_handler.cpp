/*
 * Returns the public event feed as JSON. Each request reads the rows from the database and copies
 * them, in the order of the query, into records for the client. The user whom an event concerns
 * appears twice: as separate optional fields and as one grouped object, which also has a default
 * avatar. A failed query is logged and fails the whole request.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/cover_images.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct TargetUserInfo {
  std::string user_token, username, display_name, gravatar_hash;
  uint8_t default_avatar_index, default_avatar_color_index;
};

// Filled by position in list_events, so the order of the members must match the order of the
// values there. Swapping two members of the same type would compile and mix up their values.
struct EventRecord {
  std::string event_token, event_type;
  std::optional<TargetUserInfo> maybe_target_user_info;
  std::optional<std::string> maybe_target_user_token, maybe_target_username, maybe_target_display_name;
  std::optional<std::string> maybe_target_user_gravatar_hash, maybe_target_entity_token;
  DateTime created_at, updated_at;
};

struct ListEventsSuccessResponse {
  bool success = true;
  std::vector<EventRecord> events;
};

// The grouped object is all or nothing. If the row has a user token but no username, for example,
// the result is empty, while the separate field of the record still carries the token.
std::optional<TargetUserInfo> target_user_of(const mysql_queries::EventRecord& row) {
  if (!row.maybe_target_user_token || !row.maybe_target_username || !row.maybe_target_display_name ||
      !row.maybe_target_user_gravatar_hash)
    return std::nullopt;
  // The avatar isn't stored with the event but derived from the username, which is why the check
  // above has to come first.
  auto avatar = default_avatar_from_username(*row.maybe_target_username);
  return TargetUserInfo{.user_token = *row.maybe_target_user_token,
                        .username = *row.maybe_target_username,
                        .display_name = *row.maybe_target_display_name,
                        .gravatar_hash = *row.maybe_target_user_gravatar_hash,
                        .default_avatar_index = avatar.image_index,
                        .default_avatar_color_index = avatar.color_index};
}

Result<ListEventsSuccessResponse, CommonWebError> list_events(Call& call) {
  auto rows = TRY(mysql_queries::log_failure(LogLevel::Error, "error querying for event feed events",
                                             mysql_queries::list_public_event_feed_items(call.server.mysql)));
  ListEventsSuccessResponse response;
  for (const auto& row : rows)
    response.events.push_back({row.event_token, row.event_type, target_user_of(row), row.maybe_target_user_token,
                               row.maybe_target_username, row.maybe_target_display_name,
                               row.maybe_target_user_gravatar_hash, row.maybe_target_entity_token, row.created_at,
                               row.updated_at});
  return response;
}

}  // namespace

http::Response list_events_handler(Call& call) { return answer(call, list_events); }
