/*
 * Publishes events and reads the feed back to check its length, order, user names and the rules
 * for leaving out entity tokens. Each test has its own TestDatabase, since the feed takes the
 * newest rows of the whole table and other events would shift the expected positions.
 */
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"

#include <gtest/gtest.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

TEST(PublicEventFeed, ShowsTheNewestEventsWithTheirUsers) {
  TestDatabase db;
  auto ann = make_user(db, {.username = "ann"});
  // The oldest event. Its target entity is the user herself, which is neither a job, a voice nor
  // an upload, so the token stays visible.
  must(publish_firehose_event(db, {FirehoseEventType::UserSignUp, ann.text, ann.text, ann.text}));
  // With the sign-up before and the comment after, this makes 1 + 23 + 1 = 25 events, exactly the
  // limit.
  for (int i = 0; i < 23; ++i) must(publish_firehose_event(db, {FirehoseEventType::MediaUploaded}));
  must(publish_firehose_event(db, {.event_type = FirehoseEventType::CommentCreated,
                                   .maybe_target_user_token = ann.text,
                                   .maybe_created_entity_token = "comment_1"}));
  auto events = must(list_public_event_feed_items(db));
  ASSERT_EQ(events.size(), 25);
  EXPECT_TRUE(events[0].event_token.starts_with("EV:"));
  EXPECT_EQ(events[0].event_type, "comment_created");
  EXPECT_EQ(events[0].maybe_target_user_token, ann.text);
  EXPECT_EQ(events[0].maybe_target_username, "ann");
  EXPECT_EQ(events[0].maybe_target_user_gravatar_hash, "hash_ann");
  EXPECT_EQ(events[0].maybe_target_entity_token, std::nullopt);
  // An event without a target user must stay in the feed, with no name.
  EXPECT_EQ(events[1].maybe_target_username, std::nullopt);
  EXPECT_EQ(events[24].maybe_target_entity_token, ann.text);

  // The 26th event pushes out the sign-up, so the last entry is now the oldest upload.
  must(publish_firehose_event(db, {FirehoseEventType::MediaUploaded}));
  EXPECT_EQ(must(list_public_event_feed_items(db)).back().event_type, "media_uploaded");
}

TEST(PublicEventFeed, OmitsTokensOfEntitiesThatAreNotPublic) {
  TestDatabase db;
  for (auto table : {"tts_models", "media_uploads"})
    for (std::string visibility : {"public", "hidden", "private"}) {
      // Appends the first letter of the table, as in "publict" and "publicm", so that the tokens
      // differ between tables.
      auto token = visibility + table[0];
      db.insert(table, {{"token", token}, {"creator_set_visibility", visibility}});
      must(publish_firehose_event(
          db, {.event_type = FirehoseEventType::TtsInferenceCompleted, .maybe_target_entity_token = token}));
    }
  std::vector<std::string> named;
  for (const auto& event : must(list_public_event_feed_items(db)))
    named.push_back(event.maybe_target_entity_token.value_or("-"));
  // Newest first, so the uploads precede the voices, and within each table the order is private,
  // hidden, public. Only the public ones keep their tokens.
  EXPECT_EQ(named, (std::vector<std::string>{"-", "-", "publicm", "-", "-", "publict"}));
}

TEST(PublicEventFeed, NeverNamesAJob) {
  TestDatabase db;
  // The job has finished successfully, yet its token must still be left out: the query looks only
  // at whether a job matches.
  db.insert("generic_inference_jobs", {{"token", "job"}, {"status", "complete_success"}});
  must(publish_firehose_event(
      db, {.event_type = FirehoseEventType::LipsyncAnimationStarted, .maybe_target_entity_token = "job"}));
  EXPECT_EQ(must(list_public_event_feed_items(db)).at(0).maybe_target_entity_token, std::nullopt);
}

}  // namespace
}  // namespace mysql_queries
