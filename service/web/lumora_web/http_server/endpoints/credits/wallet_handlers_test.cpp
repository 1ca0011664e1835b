/*
 * Follows one user's wallet from absent, through created, to holding credits, and checks that
 * other namespaces, other users and signed-out callers do not see it.
 */
#include "service/web/lumora_web/testing/billing_test.h"

namespace {

using SessionWallet = BillingTest;

TEST_F(SessionWallet, IsCreatedOnceAndShowsItsCredits) {
  constexpr auto empty =
      R"({"success":true,"free_credits":0,"monthly_credits":0,"banked_credits":0,"sum_total_credits":0})";
  EXPECT_EQ(ask("GET", "credits/namespace/zentile", as_ann), empty);
  EXPECT_EQ(ask("GET", "wallets/session_zentile_wallet", signed_out), "401");
  // Neither reading credits nor the refused request has created a wallet.
  EXPECT_THAT(rows("wallets", "token"), IsEmpty());

  auto first = ask("GET", "wallets/session_zentile_wallet", as_ann);
  EXPECT_EQ(ask("GET", "wallets/session_zentile_wallet", as_ann), first);
  // Builds the expected reply from the table, which proves both that two requests left one row and
  // that its token was returned.
  EXPECT_THAT(rows("wallets", R"(CONCAT('{"success":true,"wallet_token":"', token, '"}'))"), ElementsAre(first));

  execute("UPDATE wallets SET monthly_credits = 1200, banked_credits = 300");
  EXPECT_EQ(
      ask("GET", "credits/namespace/zentile", as_ann),
      R"({"success":true,"free_credits":0,"monthly_credits":1200,"banked_credits":300,"sum_total_credits":1500})");
  EXPECT_EQ(ask("GET", "credits/namespace/murmela", as_ann), empty);
  EXPECT_EQ(ask("GET", "credits/namespace/zentile", as_ben), empty);
  EXPECT_EQ(ask("GET", "credits/namespace/zentile", signed_out), "401");
  EXPECT_EQ(ask("GET", "credits/namespace/other", as_ann), "404");
}

}  // namespace
