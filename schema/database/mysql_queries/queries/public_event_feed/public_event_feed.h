#pragma once
// The feed of recent events, which anyone can see.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/logs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct FirehoseEvent {
  FirehoseEventType event_type;
  std::optional<std::string> maybe_target_user_token;
  std::optional<std::string> maybe_target_entity_token;
  std::optional<std::string> maybe_created_entity_token;
};
// Logs a failure before returning it. Callers should then continue, because what the event reports has already
// happened.
Result<void, DatabaseError> publish_firehose_event(Transactor db, const FirehoseEvent& event);

struct EventRecord {
  std::string event_token;
  std::string event_type;
  std::optional<std::string> maybe_target_user_token;
  std::optional<std::string> maybe_target_username;
  std::optional<std::string> maybe_target_display_name;
  std::optional<std::string> maybe_target_user_gravatar_hash;
  std::optional<std::string> maybe_target_entity_token;
  DateTime created_at;
  DateTime updated_at;
};
// Returns the 25 newest events. Leaves out the token of a hidden or private entity, because anyone who knows the token
// can view the entity. Never names a job, because anyone who knows its token can see which files it was made from, even
// private ones, and can deliver its result.
Result<std::vector<EventRecord>, DatabaseError> list_public_event_feed_items(Transactor db);

}  // namespace mysql_queries
