#include <gmock/gmock.h>

#include "lib/http_client/http_client.h"
#include "lib/random/random.h"
#include "schema/database/mysql_queries/stored_credential.h"
#include "tests/server/server_process.h"
#include "tests/testing/eventually.h"
#include "tests/testing/rows.h"
#include "tests/testing/stand_in.h"

TEST(ServerRefunds, AreMadeOnceTheDatabaseReturnsOrLoggedAtShutdown) {
  TestDatabase db;
  auto ann = make_user(db);
  make_wallet(db, ann, 1000);
  db.insert("api_keys", {{"owner_user_token", ann}, {"api_key", mysql_queries::stored_credential("key_ann")}});
  StandIn fal;
  fal.answer("POST", "/queue", [&](const ReceivedRequest&) {
    must(Transactor(db).execute("RENAME TABLE wallets TO mislaid"));
    return http::Response{.status = 503};
  });
  ServerProcess server({{"MYSQL_URL", db.url()}, {"FAL_API_URL", fal.url() + "/queue?model="}});
  auto order_in_vain = [&] {
    auto answer =
        must(http::fetch({.method = "POST",
                          .url = server.url() + "/v1/omni_api/generate/image",
                          .headers = {{"Authorization", "Bearer key_ann"}, {"Content-Type", "application/json"}},
                          .body = fmt::format(R"({{"idempotency_token":"{}","model":"nano_banana","prompt":"a fox"}})",
                                              generate_random_uuid())}));
    EXPECT_EQ(answer.status, 500) << answer.body;
  };
  auto unrefunded = [&] {
    return must(Transactor(db).fetch_all<std::string>(
        "SELECT token FROM wallet_ledger_entries WHERE credits_delta < 0 AND NOT is_refunded"));
  };

  order_in_vain();
  EXPECT_THAT(unrefunded(), testing::SizeIs(1));
  must(Transactor(db).execute("RENAME TABLE mislaid TO wallets"));
  EXPECT_TRUE(eventually([&] { return unrefunded().empty(); }));

  order_in_vain();
  EXPECT_EQ(server.stop(), 0);
  must(Transactor(db).execute("RENAME TABLE mislaid TO wallets"));
  EXPECT_THAT(server.log(), testing::ContainsRegex("ERROR[^\n]* Gave up refunding ledger entry " + unrefunded().at(0)));
}
