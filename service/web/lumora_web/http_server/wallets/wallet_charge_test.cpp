#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"

#include <gmock/gmock.h>

#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "tests/testing/rows.h"

namespace {

class WalletChargeTest : public testing::Test {
 protected:
  auto charge(uint64_t cost) { return attempt_wallet_deduction_else_common_web_error(db.pool(), ann, "jinf_1", cost); }
  int rows(std::string_view table) {
    return must(Transactor(db).fetch_one<int>(fmt::format("SELECT COUNT(*) FROM {}", table)));
  }
  TestDatabase db;
  UserToken ann = make_user(db);
};

TEST_F(WalletChargeTest, WhoCannotPayKeepsEverythingAsItWas) {
  EXPECT_EQ(charge(5).error().kind(), CommonWebError::PaymentRequired);
  EXPECT_EQ(charge(0).error().kind(), CommonWebError::PaymentRequired);
  EXPECT_EQ(rows("wallets"), 0);
  EXPECT_EQ(rows("wallet_ledger_entries"), 0);
}

TEST_F(WalletChargeTest, ARefusedJobIsPaidBackOnce) {
  auto wallet = make_wallet(db, ann, 100, {{"monthly_credits", 20}});
  auto deduction = must(charge(50));
  EXPECT_EQ(deduction.wallet_token, wallet);
  EXPECT_EQ(charge(71).error().kind(), CommonWebError::PaymentRequired);
  must(refund_wallet_after_api_failure(db.pool(), deduction.ledger_entry_token));
  must(refund_wallet_after_api_failure(db.pool(), deduction.ledger_entry_token));
  auto balance = must(mysql_queries::get_wallet_for_moderation(db, wallet));
  EXPECT_EQ(balance->banked_credits, 120);
  EXPECT_EQ(balance->monthly_credits, 0);

  auto entries = must(mysql_queries::list_wallet_ledger_entries_by_wallet(db, wallet));
  ASSERT_THAT(entries, testing::SizeIs(2));
  EXPECT_EQ(entries[1].maybe_entity_ref, "jinf_1");
  EXPECT_EQ(refund_wallet_after_api_failure(db.pool(), entries[0].token).error().status_code(), 500);
}

}  // namespace
