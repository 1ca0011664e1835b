/*
 * Checks against a test database which tokens survive creation, in what order they are listed and
 * who may change them. The fixture's helpers create tokens through the real query and return the
 * texts of the listed ones. Some tests set timestamps by SQL, so that the ranking doesn't depend
 * on the clock.
 */
#include "schema/database/mysql_queries/queries/api_tokens/api_tokens.h"

#include <gmock/gmock.h>

#include <thread>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;

const UserToken ann("user_ann"), ben("user_ben");

class ApiTokensTest : public testing::Test {
 protected:
  // The idempotency token is the same for all, so a repeated one must not block creation.
  void create(const std::string& name, const UserToken& user = ann) {
    must(create_api_token_for_user(db, {.internal_token = ApiTokenInternal("INT_API:" + name),
                                        .api_token = ApiTokenExternal("API:" + name),
                                        .user_token = user,
                                        .uuid_idempotency_token = "same",
                                        .ip_address = "10.0.0.1"}));
  }
  std::vector<std::string> live(const UserToken& user = ann) {
    std::vector<std::string> live;
    for (const auto& token : must(list_available_api_tokens_for_user(db, user))) live.push_back(token.api_token);
    return live;
  }
  TestDatabase db;
};

TEST_F(ApiTokensTest, FiveNewestStayEvenWithinOneSecond) {
  create("B", ben);
  // With equal times the higher id counts as newer, so creating 6 deletes 1 and creating 7 deletes
  // 2.
  for (auto name : {"1", "2", "3", "4", "5", "6", "7"}) {
    create(name);
    // All tokens get the same creation time, and the deleted ones an old deletion time.
    must(
        Transactor(db).execute("UPDATE api_tokens SET created_at = '2026-01-02', deleted_at = "
                               "IF(deleted_at IS NULL, NULL, '2026-01-03') WHERE user_token = 'user_ann'"));
  }
  EXPECT_THAT(live(), testing::UnorderedElementsAre("API:3", "API:4", "API:5", "API:6", "API:7"));
  EXPECT_THAT(live(ben), ElementsAre("API:B"));
  // Goes over the limit once more. Tokens 1 and 2 must keep their old deletion time, as only live
  // rows are updated.
  create("8");
  EXPECT_EQ(must(Transactor(db).fetch_one<int>("SELECT COUNT(*) FROM api_tokens WHERE deleted_at = '2026-01-03'")),
            2);  // unchanged by the pruning
}

TEST_F(ApiTokensTest, ThoseCreatedConcurrentlyDoNotDeleteEachOther) {
  for (int round = 0; round < 20; ++round) {
    const UserToken user(fmt::format("user_{}", round));
    {
      // Leaving this block joins the threads, so all five tokens exist before they are counted.
      // Five is exactly the limit, so none may be deleted.
      std::vector<std::jthread> clients;
      for (int i = 0; i < 5; ++i) clients.emplace_back([&, i] { create(fmt::format("{}_{}", round, i), user); });
    }
    ASSERT_THAT(live(user), testing::SizeIs(5));
  }
}

TEST_F(ApiTokensTest, AreListedOldestFirst) {
  // Direct inserts skip the pruning, so six live tokens exist and the oldest, day 1, is cut from
  // the list. The mixed order shows that time decides, not id.
  for (int day : {3, 1, 2, 6, 5, 4})
    db.insert("api_tokens", {{"user_token", ann},
                             {"api_token", fmt::format("API:{}", day)},
                             {"created_at", fmt::format("2026-01-0{}", day)}});
  db.insert("api_tokens", {{"user_token", ann}, {"deleted_at", "2026-01-09"}});
  EXPECT_THAT(live(), ElementsAre("API:2", "API:3", "API:4", "API:5", "API:6"));
}

TEST_F(ApiTokensTest, OnlyTheOwnerChangesAToken) {
  // Created first, so that the token under test is at index 1.
  create("older");
  create("1");
  // Calls for another user succeed but change nothing.
  must(edit_api_token(db, ben, "API:1", "stolen", "10.0.0.2"));
  must(delete_api_token(db, ben, "API:1", "10.0.0.2"));
  auto token = must(list_available_api_tokens_for_user(db, ann)).at(1);
  EXPECT_EQ(token.internal_token, "INT_API:1");
  EXPECT_EQ(token.maybe_short_description, std::nullopt);
  must(edit_api_token(db, ann, "API:1", "for the bot", "10.0.0.2"));
  EXPECT_EQ(must(list_available_api_tokens_for_user(db, ann)).at(1).maybe_short_description, "for the bot");
  must(delete_api_token(db, ann, "API:1", "10.0.0.3"));
  EXPECT_THAT(live(), ElementsAre("API:older"));
}

}  // namespace
}  // namespace mysql_queries
