#pragma once
// What happened lately, for everybody to see.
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
// A failure is logged here. It must not fail whatever the event tells of: that has happened.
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
// The 25 newest. What is private stays unnamed, since whoever knows its token may look at it; and so does a job until
// it has succeeded, since whoever knows its token may bring its result.
Result<std::vector<EventRecord>, DatabaseError> list_public_event_feed_items(Transactor db);

}  // namespace mysql_queries
