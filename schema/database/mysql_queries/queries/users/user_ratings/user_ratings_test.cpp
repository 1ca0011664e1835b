/*
 * Checks the rating queries against a test database. Ratings are written through
 * upsert_user_rating, as callers do, and rows that it can't produce are inserted directly. The
 * tests cover replacing a rating, the locks taken by the locking read, the batch lookup and the
 * recount for tts_models.
 */
#include "schema/database/mysql_queries/queries/users/user_ratings/user_ratings.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::IsEmpty;
using testing::UnorderedElementsAre;
using enum UserRatingEntityType;
using enum UserRatingValue;

const UserToken ann("user_ann"), ben("user_ben"), cai("user_cai"), dee("user_dee");

// GoogleTest builds a new fixture for each test, so ratings from one test don't reach the next.
class UserRatingsTest : public testing::Test {
 protected:
  // Runs each upsert in a transaction of its own, which has ended by the time the test reads
  // through db.
  void rate(const UserToken& user, const UserRatingEntity& entity, UserRatingValue value) {
    must(db.pool().transaction([&](mysql::Transaction& transaction) {
      return upsert_user_rating(transaction, user, entity, value, "10.0.0.1");
    }));
  }
  TestDatabase db;
};

TEST_F(UserRatingsTest, AUserHasOneRatingPerEntity) {
  const UserRatingEntity file{MediaFile, "m_1"};
  EXPECT_FALSE(must(get_user_rating(db, ann, file)));
  rate(ann, file, Positive);
  // Replaces the positive rating from the line before, so ann no longer adds to the count below.
  rate(ann, file, Negative);
  rate(ann, {MediaFile, "m_2"}, Positive);
  rate(ben, file, Positive);
  rate(cai, file, Positive);
  rate(dee, file, Neutral);
  EXPECT_EQ(must(get_user_rating(db, ann, file))->rating_value, Negative);
  EXPECT_EQ(must(get_user_rating(db, dee, file))->rating_value, Neutral);
  // Of the four ratings of this file, ben's and cai's are positive. Ann's is now negative and
  // dee's is neutral, which leaves 2.
  EXPECT_EQ(must(get_total_user_rating_count_for_entity(db, file)), 2);
  // The same token under another entity type is another entity.
  EXPECT_EQ(must(get_total_user_rating_count_for_entity(db, {ModelWeight, "m_1"})), 0);
}

TEST_F(UserRatingsTest, LockingReadLocksTheRatingAndTheCounts) {
  const UserRatingEntity file{MediaFile, "m_1"};
  rate(ann, {MediaFile, "m_0"}, Negative);
  rate(ann, file, Positive);
  rate(ben, file, Positive);
  // Rating an entity doesn't create its entity_stats row, so the test adds one for the locking
  // read to lock.
  db.insert("entity_stats", {{"entity_type", "media_file"}, {"entity_token", "m_1"}});
  // Stays open until the end of the test, because the row locks last only as long as the
  // transaction.
  auto transaction = must(db.pool().begin());
  EXPECT_EQ(must(get_user_rating_transactional_locking(transaction, ann, file))->rating_value, Positive);
  // Runs outside the open transaction. NOWAIT turns a locked row into an immediate error, where
  // the query would otherwise wait for the lock.
  auto is_free = [&](std::string_view sql) { return Transactor(db).execute(sql).has_value(); };
  EXPECT_FALSE(is_free("SELECT * FROM user_ratings WHERE user_token = 'user_ann' FOR UPDATE NOWAIT"));
  EXPECT_FALSE(is_free("SELECT * FROM entity_stats FOR UPDATE NOWAIT"));
  // Ben rated the same file, but his row must stay free: the lock covers the rating of the given
  // user only.
  EXPECT_TRUE(is_free("SELECT * FROM user_ratings WHERE user_token = 'user_ben' FOR UPDATE NOWAIT"));
  EXPECT_FALSE(must(get_user_rating_transactional_locking(transaction, cai, file)));
}

TEST_F(UserRatingsTest, BatchIncludesRatingsWithUnknownWords) {
  rate(ann, {MediaFile, "m_1"}, Positive);
  rate(ann, {ModelWeight, "m_1"}, Negative);
  rate(ann, {MediaFile, "m_2"}, Positive);
  rate(ben, {TtsModel, "m_1"}, Positive);
  // Inserted directly, because the enums have no values for the words "poem" and "fine".
  db.insert("user_ratings",
            {{"user_token", ann}, {"entity_type", "poem"}, {"entity_token", "poem_1"}, {"rating_value", "fine"}});
  std::vector<std::string> found;
  for (const auto& row : must(batch_get_user_ratings(db, ann, {"m_1", "poem_1", "m_none"})))
    found.push_back(fmt::format("{} {} {}", row.entity_type, row.entity_token, row.rating_value));
  // An unknown entity type is read as w2l_template and an unknown rating as neutral, so one odd
  // row doesn't make the whole batch fail. The file m_2 wasn't asked for, m_none has no rating,
  // and ben's rating belongs to another user.
  EXPECT_THAT(found, UnorderedElementsAre("media_file m_1 positive", "model_weight m_1 negative",
                                          "w2l_template poem_1 neutral"));
  // An empty set needs its own check, since MySQL doesn't accept an empty IN list.
  EXPECT_THAT(must(batch_get_user_ratings(db, ann, {})), IsEmpty());
}

TEST_F(UserRatingsTest, OlderVoicesKeepTheirOwnCounts) {
  for (const char* model : {"TM:1", "TM:2"}) db.insert("tts_models", {{"token", model}});
  rate(ann, {TtsModel, "TM:1"}, Positive);
  rate(ben, {TtsModel, "TM:1"}, Positive);
  rate(cai, {TtsModel, "TM:1"}, Negative);
  rate(dee, {TtsModel, "TM:1"}, Neutral);
  rate(dee, {TtsModel, "TM:2"}, Positive);
  must(update_tts_model_ratings(db, "TM:1"));
  auto counts = must(Transactor(db).fetch_all<std::string>(R"(
      SELECT CONCAT_WS(' ', user_ratings_total_count, user_ratings_positive_count, user_ratings_negative_count, version)
      FROM tts_models
      ORDER BY token)"));
  // TM:1 has two positive and one negative rating, so its total is 3, and dee's neutral one is
  // left out. Its version rises from 0 to 1. TM:2 keeps its zeros although it has a rating,
  // because only the named model is recounted.
  EXPECT_THAT(counts, testing::ElementsAre("3 2 1 1", "0 0 0 0"));
}

}  // namespace
}  // namespace mysql_queries
