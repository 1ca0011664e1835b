/*
 * Runs the session functions against a test database: how secrets are stored, how refreshing
 * replaces a token and moves the expiry, and what remains visible of ended sessions. The fixture
 * derives all tokens of a session from a short name, and can change rows directly to reach states
 * such as an expired session.
 */
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_sessions.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

using testing::SizeIs;

const UserToken ann("user_ann");

class McpSessionsTest : public testing::Test {
 protected:
  // The name "1" gives the token mcp_1 and the secrets secret_1 and refresh_1. The client version
  // is left out, so that a missing value is covered, too.
  void add(const std::string& name, const UserToken& user = ann) {
    must(insert_mcp_session(db, {.token = McpSessionToken("mcp_" + name),
                                 .private_session_token = McpSessionPrivateToken("secret_" + name),
                                 .private_refresh_token = McpSessionRefreshToken("refresh_" + name),
                                 .user_token = user,
                                 .maybe_mcp_client_name = "client",
                                 .maybe_mcp_client_vendor = "vendor",
                                 .ip_address = "10.0.0.1"}));
  }
  // Returns 1 if the session was refreshed and 0 if it was refused. The address differs from the
  // one in add, so that the update can be seen.
  uint64_t refresh(const std::string& session, const std::string& token, const std::string& next) {
    return must(refresh_mcp_session(db, {.presented_session_token = "secret_" + session,
                                         .presented_refresh_token = token,
                                         .new_refresh_token = McpSessionRefreshToken(next),
                                         .ip_address = "10.0.0.2"}));
  }
  // There is no WHERE, so this changes all sessions.
  void change(std::string_view changes) {
    must(Transactor(db).execute(fmt::format("UPDATE mcp_sessions SET {}", changes)));
  }
  TestDatabase db;
};

TEST_F(McpSessionsTest, SecretsAreStoredAsDigests) {
  add("1");
  // MySQL computes the digests for comparison, and "1 1" means that both match.
  auto row =
      must(Transactor(db).fetch_one<std::string>("SELECT CONCAT_WS(' ', private_session_token = SHA2('secret_1', 256), "
                                                 "private_refresh_token = SHA2('refresh_1', 256))"
                                                 " FROM mcp_sessions"));
  EXPECT_EQ(row, "1 1");
}

TEST_F(McpSessionsTest, RefreshTokenWorksOnceAndProlongsTheSession) {
  add("1");
  add("2");
  // Shortens the sessions to one day, so that the 14 days checked below can only come from the
  // refresh.
  change("expires_at = NOW() + INTERVAL 1 DAY");
  // Secret and refresh token must belong to the same session.
  EXPECT_EQ(refresh("1", "refresh_2", "next"), 0);
  EXPECT_EQ(refresh("1", "refresh_1", "next"), 1);
  // The first refresh replaced this token, so only "next" works now.
  EXPECT_EQ(refresh("1", "refresh_1", "next"), 0);
  EXPECT_EQ(refresh("1", "next", "third"), 1);
  auto session = *must(get_mcp_session_by_token(db, ann, McpSessionToken("mcp_1")));
  // Rounded, because the refresh may happen a moment after the creation.
  EXPECT_EQ(std::chrono::round<std::chrono::days>(session.expires_at - session.created_at).count(), 14);
  EXPECT_EQ(session.ip_address_creation, "10.0.0.1");
  EXPECT_EQ(session.ip_address_update, "10.0.0.2");

  // A session that expires right now already counts as expired.
  change("expires_at = NOW()");
  EXPECT_EQ(refresh("1", "third", "fourth"), 0);
}

TEST_F(McpSessionsTest, EndedSessionsStayVisible) {
  for (auto name : {"1", "2", "3"}) add(name);
  add("other", UserToken("user_ben"));
  EXPECT_EQ(must(revoke_mcp_session(db, "secret_1")), 1);
  EXPECT_EQ(must(revoke_mcp_session(db, "secret_1")), 0);
  EXPECT_EQ(refresh("1", "refresh_1", "next"), 0);
  must(delete_mcp_session(db, McpSessionToken("mcp_3")));

  // Newest first: 3 was deleted, 2 is still open and 1 was revoked. Ben's session must not appear.
  auto sessions = must(list_mcp_sessions_for_user(db, ann, 10, 0));
  ASSERT_THAT(sessions, SizeIs(3));
  EXPECT_EQ(sessions[0].token.text, "mcp_3");
  EXPECT_EQ(sessions[0].maybe_mcp_client_name, "client");
  EXPECT_EQ(sessions[0].maybe_mcp_client_version, std::nullopt);
  EXPECT_EQ(sessions[0].maybe_mcp_client_vendor, "vendor");
  EXPECT_TRUE(sessions[0].maybe_deleted_at);
  EXPECT_FALSE(sessions[1].maybe_deleted_at);
  EXPECT_TRUE(sessions[2].maybe_deleted_at);
  // This session exists, but belongs to Ben.
  EXPECT_FALSE(must(get_mcp_session_by_token(db, ann, McpSessionToken("mcp_other"))));
  // Skips the two newest of three sessions, so one is left although two are asked for.
  auto last = must(list_mcp_sessions_for_user(db, ann, 2, 2));
  ASSERT_THAT(last, SizeIs(1));
  EXPECT_EQ(last[0].token.text, "mcp_1");
}

}  // namespace
}  // namespace mysql_queries
