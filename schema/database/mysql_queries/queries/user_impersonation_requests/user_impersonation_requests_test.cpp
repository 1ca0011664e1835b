/*
 * Tests impersonation requests against a test database: storage of the secret as a digest, single
 * redemption, and order and paging of the lists. The fixture gives each test its own database with
 * three users, and request() adds requests that "mod" makes for others.
 */
#include "schema/database/mysql_queries/queries/user_impersonation_requests/user_impersonation_requests.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

class UserImpersonationRequestsTest : public testing::Test {
 protected:
  UserImpersonationRequestsTest() {
    for (auto name : {"mod", "ann", "ben"}) make_user(db, {.username = name});
  }
  // Runs the body in a transaction and passes on its result, because inserting and redeeming take
  // a mysql::Transaction and not a Transactor.
  template <class Body>
  auto in_transaction(Body&& body) {
    return db.pool().transaction([&](mysql::Transaction& transaction) { return body(transaction); });
  }
  // A negative expires_in_seconds creates a request that has already run out.
  void request(const char* secret, const char* impersonated, int expires_in_seconds = 60) {
    // With whole seconds, the stored time does not depend on how the database treats fractions.
    auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
    must(in_transaction([&](auto& transaction) {
      return insert_user_impersonation_request(transaction,
                                               {.impersonated_user_token = UserToken(impersonated),
                                                .impersonator_user_token = UserToken("user_mod"),
                                                .secret = secret,
                                                .ip_address = "10.0.0.1",
                                                .expires_at = now + std::chrono::seconds(expires_in_seconds)});
    }));
  }
  TestDatabase db;
};

TEST_F(UserImpersonationRequestsTest, SecretIsStoredAsADigestAndWorksOnce) {
  request("secret", "user_ann");
  auto redeem = [&](const char* secret) {
    return must(in_transaction([&](auto& t) { return redeem_user_impersonation_request(t, secret, "10.0.0.2"); }));
  };
  // Another case gives another digest, so this attempt fails and leaves the request open for the
  // calls below.
  EXPECT_FALSE(redeem("Secret"));
  auto found = must(lookup_user_impersonation_request(db, "secret"));
  ASSERT_TRUE(found);
  EXPECT_NE(found->user_impersonation_token, "secret");
  EXPECT_EQ(found->impersonated_user_token.text, "user_ann");
  EXPECT_EQ(found->impersonator_user_token.text, "user_mod");
  EXPECT_FALSE(found->is_redeemed);
  // The stored digest is no use as a secret, because the lookup hashes it once more.
  EXPECT_FALSE(must(lookup_user_impersonation_request(db, found->user_impersonation_token)));

  EXPECT_TRUE(redeem("secret"));
  EXPECT_FALSE(redeem("secret"));
  EXPECT_TRUE(must(lookup_user_impersonation_request(db, "secret"))->is_redeemed);
}

TEST_F(UserImpersonationRequestsTest, AreListedNewestFirst) {
  request("1", "user_ann", -1);
  request("2", "user_ben");
  // No such user exists, so the joins leave this request out. The full list is therefore 4, 2, 1.
  request("3", "user_gone");
  request("4", "user_ann");
  auto all = must(list_user_impersonation_requests(db, {}, 10));
  ASSERT_THAT(all, SizeIs(3));
  EXPECT_EQ(all[1].details.impersonated_username, "ben");
  EXPECT_EQ(all[1].details.impersonated_display_name, "Ms ben");
  EXPECT_EQ(all[1].details.impersonator_username, "mod");
  EXPECT_EQ(all[1].details.impersonator_display_name, "Ms mod");
  EXPECT_FALSE(all[1].details.is_expired);
  EXPECT_TRUE(all[2].details.is_expired);
  // The cursor is request 2, which leaves only request 1. With request 1 as the cursor, nothing is
  // left.
  EXPECT_THAT(must(list_user_impersonation_requests(db, all[1].id, 10)), SizeIs(1));
  EXPECT_THAT(must(list_user_impersonation_requests(db, all[2].id, 10)), IsEmpty());

  // A page of one holds request 4, the newer of the two for ann. With its id as the cursor, the
  // next page goes on to request 1 and passes over the one for ben.
  auto of_ann = must(list_user_impersonation_requests_for_user(db, UserToken("user_ann"), {}, 1));
  ASSERT_THAT(of_ann, SizeIs(1));
  EXPECT_EQ(of_ann[0].id, all[0].id);
  of_ann = must(list_user_impersonation_requests_for_user(db, UserToken("user_ann"), all[0].id, 10));
  ASSERT_THAT(of_ann, SizeIs(1));
  EXPECT_EQ(of_ann[0].id, all[2].id);
}

}  // namespace
}  // namespace mysql_queries
