/*
 * Checks that a value is accepted once, that upper and lower case make different values, and that
 * one of 256 characters is refused.
 */
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

TEST(IdempotencyTokens, ValueCanBeUsedOnce) {
  TestDatabase db;
  using mysql_queries::insert_idempotency_token;
  EXPECT_TRUE(insert_idempotency_token(db, "request-1"));
  // Differs from the first value only in case, so the column must compare case-sensitively.
  EXPECT_TRUE(insert_idempotency_token(db, "REQUEST-1"));
  auto again = insert_idempotency_token(db, "request-1");
  ASSERT_FALSE(again);
  EXPECT_THAT(again.error().message(), testing::StartsWith("error inserting idempotency token: Duplicate entry"));
  EXPECT_FALSE(insert_idempotency_token(db, std::string(256, 'x')));  // rejected, not truncated
  EXPECT_TRUE(must(mysql_queries::is_idempotency_token_used(db, "request-1")));
  // The lookup must be case-sensitive, too.
  EXPECT_FALSE(must(mysql_queries::is_idempotency_token_used(db, "Request-1")));
}
