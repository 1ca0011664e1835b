/*
 * Stores events in firehose_entries and reads the newest ones back, joined with the name of the
 * target user. Events are stored with their target tokens as given; whether an entity's token may
 * be shown is decided on each read. Hiding an entity therefore also removes its token from events
 * published earlier.
 */
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"

#include "schema/database/mysql_queries/log_failure.h"

namespace mysql_queries {

namespace {

// Adds a generated token to the caller's event, so that both are inserted as one row.
struct FirehoseEntryRow {
  FirehoseEntryToken token = FirehoseEntryToken::generate();
  reflect::Flattened<FirehoseEvent> event;
};

}  // namespace

Result<void, DatabaseError> publish_firehose_event(Transactor db, const FirehoseEvent& event) {
  TRY(log_failure(LogLevel::Warn, "Insert record DB error",
                  db.insert("firehose_entries", FirehoseEntryRow{.event = event})));
  return {};
}

// Selects the newest events before the joins. Otherwise, MySQL joins all events if one of the other tables is almost
// empty.
Result<std::vector<EventRecord>, DatabaseError> list_public_event_feed_items(Transactor db) {
  // The outer joins keep events that have no target or match no row. For those, the comparisons
  // with NULL make the IF condition false or NULL, so the token is shown, as for an entity that is
  // a user. The order is repeated outside because a join needn't keep the order of the subquery.
  return db.fetch_all<EventRecord>(R"(
      SELECT
        events.token AS event_token,
        events.event_type,
        events.maybe_target_user_token,
        users.username AS maybe_target_username,
        users.display_name AS maybe_target_display_name,
        users.email_gravatar_hash AS maybe_target_user_gravatar_hash,
        IF(job.token IS NOT NULL
            OR voice.creator_set_visibility IN ('hidden', 'private')
            OR upload.creator_set_visibility IN ('hidden', 'private'),
          NULL, events.maybe_target_entity_token) AS maybe_target_entity_token,
        events.created_at,
        events.updated_at
      FROM (SELECT * FROM firehose_entries ORDER BY id DESC LIMIT 25) AS events
      LEFT OUTER JOIN users ON events.maybe_target_user_token = users.token
      LEFT OUTER JOIN generic_inference_jobs AS job ON job.token = events.maybe_target_entity_token
      LEFT OUTER JOIN tts_models AS voice ON voice.token = events.maybe_target_entity_token
      LEFT OUTER JOIN media_uploads AS upload ON upload.token = events.maybe_target_entity_token
      ORDER BY events.id DESC)");
}

}  // namespace mysql_queries
