/*
 * Tests login challenges against a test database, from lookup by digest through approval, refusal
 * and redemption to expiry. The fixture starts each test with one pending challenge and two users.
 * The tests change the challenge through the functions under test, then read it back with
 * challenge() or, for columns that LoginChallenge lacks, with column().
 */
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"

#include <gtest/gtest.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

// The length 3 keeps the zero byte from ending the string, and 3 + 29 gives the 32 bytes of a
// digest. Such values are found again only if they are stored and bound as raw bytes.
const std::string approval_digest = std::string("\0\xff\x80", 3) + std::string(29, 'a');  // not valid UTF-8
const std::string device_digest(32, '\xd0');
const UserToken ann("user_ann");

class UserLoginChallengesTest : public testing::Test {
 protected:
  UserLoginChallengesTest() {
    must(create_challenge(db, {.token = UserLoginChallengeToken::generate(),
                               .approval_token_sha256 = approval_digest,
                               .device_token_sha256 = device_digest,
                               .confirmation_code = "ABCDEFGH",
                               .ip_address = "10.0.0.1"}));
    // With another user besides ann, a query that ignores the user token would show up in the row
    // counts.
    make_user(db);
    make_user(db, {.username = "ann"});
  }
  // Reads the row anew on each call, so that the tests see the latest state.
  LoginChallenge challenge() { return must(lock_by_device(db, device_digest)).value(); }
  // Makes every challenge run out at once. No waiting is needed, because a challenge counts as
  // expired from the very second in expires_at.
  void run_out() { must(Transactor(db).execute("UPDATE user_login_challenges SET expires_at = NOW()")); }
  // Takes one or more SQL expressions and joins their values with spaces. CONCAT_WS() skips NULL,
  // so the tests ask for IS NULL or IS NOT NULL where that matters.
  std::string column(std::string_view expression) {
    return must(Transactor(db).fetch_one<std::string>(
        fmt::format("SELECT CONCAT_WS(' ', {}) FROM user_login_challenges", expression)));
  }

  TestDatabase db;
};

TEST_F(UserLoginChallengesTest, IsFoundByEitherDigest) {
  auto by_approval = must(lock_by_approval(db, approval_digest));
  ASSERT_TRUE(by_approval);
  EXPECT_EQ(by_approval->id, challenge().id);
  EXPECT_EQ(by_approval->confirmation_code, "ABCDEFGH");
  EXPECT_EQ(by_approval->status, UserLoginChallengeStatus::Pending);
  EXPECT_EQ(by_approval->ip_address_creation, "10.0.0.1");
  EXPECT_EQ(column("TIMESTAMPDIFF(MINUTE, created_at, expires_at)"), "20");
  // Each function searches only its own column, so the digest of the other side finds nothing.
  EXPECT_FALSE(must(lock_by_approval(db, device_digest)));
  EXPECT_FALSE(must(lock_by_device(db, approval_digest)));
}

TEST_F(UserLoginChallengesTest, ApprovedChallengeIsRedeemedOnce) {
  // These rows are in the states that the two updates accept. Without the condition on the id, the
  // counts below would be 2 and not 1.
  for (auto status : {"pending", "approved"})  // challenges of other devices
    db.insert("user_login_challenges", {{"status", status}, {"expires_at", "2100-01-01"}});
  auto id = challenge().id;
  EXPECT_EQ(must(mark_redeemed(db, id, 7, "10.0.0.3")), 0);  // not approved yet
  EXPECT_EQ(must(decide_challenge(db, id, true, ann, "10.0.0.2")), 1);
  // An approval is final: declining afterwards changes no row, and the status stays approved.
  EXPECT_EQ(must(decide_challenge(db, id, false, ann, "10.0.0.2")), 0);
  EXPECT_EQ(challenge().status, UserLoginChallengeStatus::Approved);
  EXPECT_EQ(challenge().maybe_deciding_user_token, ann);
  EXPECT_EQ(column("maybe_ip_address_decision, maybe_decided_at IS NOT NULL, maybe_failed_at IS NULL"), "10.0.0.2 1 1");

  auto session = must(create_bridge_session(db, UserSessionToken("session_1"), ann, "10.0.0.3"));
  EXPECT_EQ(session.rows_affected, 1);
  EXPECT_EQ(must(mark_redeemed(db, id, session.id, "10.0.0.3")), 1);
  EXPECT_EQ(must(mark_redeemed(db, id, session.id, "10.0.0.3")), 0);
  EXPECT_EQ(challenge().status, UserLoginChallengeStatus::Redeemed);
  EXPECT_EQ(challenge().maybe_redeemed_user_session_id, session.id);
  EXPECT_EQ(column("maybe_ip_address_redemption, maybe_redeemed_at IS NOT NULL"), "10.0.0.3 1");
}

TEST_F(UserLoginChallengesTest, TheApproverIsTheOwnerOfTheSession) {
  // The session of another user comes first, so the lookup has to go by the token.
  make_session(db, make_user(db));
  EXPECT_EQ(must(find_approving_session(db, make_session(db, ann).text))->user_token, ann.text);
  EXPECT_FALSE(must(find_approving_session(db, "session_none")));
}

TEST_F(UserLoginChallengesTest, DecliningFailsTheChallenge) {
  must(decide_challenge(db, challenge().id, false, ann, "10.0.0.2"));
  EXPECT_EQ(challenge().status, UserLoginChallengeStatus::Failed);
  EXPECT_EQ(challenge().maybe_failure_type, UserLoginChallengeFailureType::UserDeclined);
  EXPECT_EQ(column("maybe_ip_address_failure, maybe_failed_at IS NOT NULL"), "10.0.0.2 1");
}

TEST_F(UserLoginChallengesTest, OnlyChallengesThatRanOutExpire) {
  auto id = challenge().id;
  // About 20 minutes are left, so neither way of expiring may touch the challenge.
  EXPECT_FALSE(must(is_challenge_expired(db, id)));
  must(expire_challenge(db, id));
  must(expire_login_challenges(db));
  EXPECT_EQ(challenge().status, UserLoginChallengeStatus::Pending);

  run_out();
  EXPECT_TRUE(must(is_challenge_expired(db, id)));
  // The status is still pending here, but the time alone is enough to refuse the decision.
  EXPECT_EQ(must(decide_challenge(db, id, true, ann, "10.0.0.2")), 0);
  must(expire_challenge(db, id));
  EXPECT_EQ(challenge().status, UserLoginChallengeStatus::Failed);
  EXPECT_EQ(challenge().maybe_failure_type, UserLoginChallengeFailureType::Expired);
  EXPECT_EQ(column("maybe_failed_at = expires_at"), "1");
  // This checks the Result and not the bool in it: an unknown id is an error.
  EXPECT_FALSE(is_challenge_expired(db, id + 1));
}

TEST_F(UserLoginChallengesTest, SweepExpiresTheOldestThousand) {
  // Row 1 is redeemed and does not count, which leaves 1002 approved rows that have run out. A
  // higher seq means an earlier expiry, so the sweep takes 1003 down to 4, exactly 1000 rows, and
  // leaves 2 and 3.
  db.insert_many("user_login_challenges", 1003,
                 {{"token", "seq"},
                  {"status", "IF(seq = 1, 'redeemed', 'approved')"},
                  {"expires_at", "NOW() - INTERVAL seq SECOND"}});
  must(expire_login_challenges(db));
  // Row 2 ran out a second later than row 3, so it comes first in descending order.
  auto remaining = must(Transactor(db).fetch_all<std::string>(
      "SELECT token FROM user_login_challenges WHERE status = 'approved' ORDER BY expires_at DESC"));
  EXPECT_EQ(remaining, (std::vector<std::string>{"2", "3"}));
  EXPECT_EQ(challenge().status, UserLoginChallengeStatus::Pending);
}

TEST_F(UserLoginChallengesTest, BannedAndDeletedAccountsGetNoSession) {
  for (auto bar : {"is_banned = TRUE", "user_deleted_at = NOW()", "mod_deleted_at = NOW()"}) {
    // MySQL applies the assignments from left to right, so the bar at the end wins over the reset
    // of the same column. The first round thus ends with is_banned = TRUE. The reset omits
    // mod_deleted_at, which works because that bar comes last.
    must(Transactor(db).execute(fmt::format("UPDATE users SET is_banned = FALSE, user_deleted_at = NULL, {}", bar)));
    EXPECT_EQ(must(create_bridge_session(db, UserSessionToken("session_1"), ann, "10.0.0.3")).rows_affected, 0) << bar;
  }
}

}  // namespace
}  // namespace mysql_queries
