/*
 * Checks how the error types classify failures and word them. The first test provokes real errors
 * in a test database and passes the same three to several types, which shows where their idea of a
 * duplicate differs. The second builds its errors by hand and needs no database.
 */
#include "schema/database/mysql_queries/errors.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

// If the statement succeeds, the result is a default DatabaseError and the test goes on.
DatabaseError error_of(const TestDatabase& db, std::string_view sql) {
  auto outcome = Transactor(db).execute(sql);
  return outcome ? DatabaseError{} : outcome.error();
}

TEST(QueryErrors, DistinguishDuplicatesFromOtherFailures) {
  TestDatabase db;
  db.insert("generic_inference_jobs", {{"token", "jinf_1"}, {"uuid_idempotency_token", "used"}});
  auto insert_job = [&](std::string_view token, std::string_view idempotency_token) {
    return error_of(db,
                    fmt::format("INSERT INTO generic_inference_jobs (token, uuid_idempotency_token, inference_category,"
                                " creator_ip_address, creator_set_visibility, status)"
                                " VALUES ('{}', '{}', '', '', '', '')",
                                token, idempotency_token));
  };
  // The token is new, so only the idempotency token can collide with the first row.
  auto repeated_request = insert_job("jinf_2", "used");
  // This error's message contains the name of the idempotency key, too, but only as the duplicate value.
  db.insert("generic_inference_jobs", {{"token", "uuid_idempotency_token"}});
  // Here it is the other way round: the idempotency token is new, and the token repeats that of
  // the row just inserted.
  auto same_token = insert_job("uuid_idempotency_token", "new");
  auto missing_value = error_of(db, "INSERT INTO generic_inference_jobs (token) VALUES (NULL)");

  EXPECT_TRUE(DatabaseQueryError(repeated_request).is_idempotency_duplicate());
  EXPECT_FALSE(DatabaseQueryError(same_token).is_idempotency_duplicate());
  EXPECT_FALSE(DatabaseQueryError(missing_value).is_idempotency_duplicate());

  // Both duplicates count for this type, whichever key they violate.
  EXPECT_TRUE(DatabaseInsertError(repeated_request).is_duplicate());
  EXPECT_TRUE(DatabaseInsertError(same_token).is_duplicate());
  EXPECT_FALSE(DatabaseInsertError(missing_value).is_duplicate());

  // The text is built in layers: the wrapper's prefix, then that of UpsertError, then the server's
  // message unchanged.
  EXPECT_EQ(MysqlError<UpsertError>(same_token).display(), "MysqlError: DuplicateKeyError: " + same_token.message);
  EXPECT_TRUE(std::holds_alternative<DatabaseError>(UpsertError(missing_value).reason));
}

TEST(QueryErrors, DescribeTheirReason) {
  DatabaseError no_row{.kind = DatabaseError::Kind::RowNotFound}, lost{.kind = DatabaseError::Kind::Connection};
  EXPECT_EQ(SelectExactlyOneError(no_row).display(), "Record not found");
  EXPECT_FALSE(SelectExactlyOneError(lost).is_not_found());
  EXPECT_EQ(SelectExactlyOneError(lost).display(), "Database error: " + lost.display());
  EXPECT_EQ(SelectOptionalRecordError(RequiredFieldWasNull{"token"}).display(), "Required field was null: token");
  EXPECT_EQ(DatabaseQueryError(Error("could not encode")).debug(), "GeneralError(could not encode)");
  // Only the beginning is compared, because the kind is followed by more text.
  EXPECT_THAT(DatabaseInsertError(lost).debug(), testing::StartsWith("DriverError(DatabaseError { kind: Connection"));
}

}  // namespace
}  // namespace mysql_queries
