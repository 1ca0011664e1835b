/*
 * Tests the wallet functions against a database: the first tests make one change at a time, and
 * the last ones run many threads or kill connections. The fixture's helpers run each charge or
 * refund in its own transaction and then read the wallet row and the ledger anew. Test wallets are
 * inserted directly, at version 0 and without a ledger entry, so a test can count versions and
 * entries from 0.
 */
#include "schema/database/mysql_queries/queries/wallets/wallets.h"

#include <gmock/gmock.h>

#include <latch>
#include <random>
#include <thread>

#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

const UserToken ann("user_ann"), ben("user_ben");
constexpr auto zentile = PaymentsNamespace::Zentile;

class WalletsTest : public testing::Test {
 protected:
  template <class Body>
  auto in_transaction(Body&& body) {
    return db.pool().transaction([&](mysql::Transaction& transaction) { return body(transaction); });
  }

  WalletToken wallet_with(uint64_t banked, uint64_t monthly, const UserToken& owner = ann) {
    return make_wallet(db, owner, banked, {{"monthly_credits", monthly}});
  }
  Result<WalletSpend, WalletSpendError> spend(const WalletToken& wallet, uint64_t cost) {
    return in_transaction(
        [&](auto& transaction) { return try_to_spend_wallet_balance(transaction, wallet, cost, "job"); });
  }
  auto refund(const WalletLedgerEntryToken& charge) {
    return in_transaction([&](auto& transaction) { return try_to_refund_ledger_entry(transaction, charge); });
  }
  WalletForModeration row(const WalletToken& wallet) { return *must(get_wallet_for_moderation(db, wallet)); }
  std::vector<WalletLedgerEntryForModerationResult> ledger(const WalletToken& wallet) {
    return must(list_wallet_ledger_entries_by_wallet(db, wallet));
  }

  TestDatabase db;
};

TEST_F(WalletsTest, OldestWalletOfTheNamespaceIsThePrimaryOne) {
  // These two have lower IDs than `first`. A lookup that ignored the namespace or the owner would
  // return one of them.
  make_wallet(db, ann, 0, {{"wallet_namespace", "murmela"}});
  make_wallet(db, ben, 0);
  auto first = wallet_with(3, 4);
  wallet_with(5, 6);

  EXPECT_EQ(must(find_primary_wallet_token_for_owner(db, ann, zentile)), first);
  auto record = must(find_primary_wallet_for_owner(db, ann, zentile));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->token, first);
  EXPECT_EQ(record->namespace_, zentile);
  EXPECT_EQ(record->banked_credits, 3);
  EXPECT_EQ(record->monthly_credits, 4);
  EXPECT_EQ(must(find_primary_wallet_token_for_owner(db, UserToken("user_nobody"), zentile)), std::nullopt);
  EXPECT_FALSE(must(find_primary_wallet_for_owner(db, ben, PaymentsNamespace::Murmela)));
}

TEST_F(WalletsTest, ChargeTakesMonthlyCreditsFirst) {
  using enum WalletLedgerEntryType;
  struct Case {
    uint64_t banked, monthly, cost, banked_after, monthly_after;
    WalletLedgerEntryType entry_type;
  };
  // The second case empties the monthly balance exactly and must still count as monthly. The
  // fourth takes 20 monthly and 30 banked credits, so 70 stay banked. The last exceeds 32 bits, so
  // a narrower type on the way would change the numbers.
  for (const Case& c : {Case{100, 50, 30, 100, 20, DeductMonthly}, Case{100, 50, 50, 100, 0, DeductMonthly},
                        Case{100, 0, 30, 70, 0, DeductBanked}, Case{100, 20, 50, 70, 0, DeductMixed},
                        Case{5'000'000'000, 1, 5'000'000'001, 0, 0, DeductMixed}}) {
    SCOPED_TRACE(fmt::format("{} of {} and {}", c.cost, c.banked, c.monthly));
    auto wallet = wallet_with(c.banked, c.monthly);
    auto charge = must(spend(wallet, c.cost));
    EXPECT_EQ(charge.wallet_token, wallet);
    EXPECT_EQ(row(wallet).banked_credits, c.banked_after);
    EXPECT_EQ(row(wallet).monthly_credits, c.monthly_after);
    EXPECT_EQ(row(wallet).version, 1);

    ASSERT_THAT(ledger(wallet), SizeIs(1));
    auto entry = ledger(wallet)[0];
    EXPECT_EQ(entry.token, charge.ledger_entry_token);
    EXPECT_EQ(entry.entry_type, c.entry_type);
    EXPECT_EQ(entry.maybe_entity_ref, "job");
    EXPECT_EQ(entry.credits_delta, -static_cast<int64_t>(c.cost));
    EXPECT_EQ(entry.banked_credits_before, c.banked);
    EXPECT_EQ(entry.banked_credits_after, c.banked_after);
    EXPECT_EQ(entry.monthly_credits_before, c.monthly);
    EXPECT_EQ(entry.monthly_credits_after, c.monthly_after);
    EXPECT_FALSE(entry.is_refunded);
  }
}

TEST_F(WalletsTest, RejectedChargeChangesNothing) {
  auto wallet = wallet_with(10, 20);
  EXPECT_EQ(spend(wallet, 50).error().debug(),
            "InsufficientBalance { requested_to_spend_amount: 50, available_amount: 30 }");
  EXPECT_EQ(spend(wallet, 0).error().debug(), "InvalidAmountToSpend");
  // A cost of 1 gets past the check for 0, so the failure comes from locking the missing wallet.
  EXPECT_EQ(spend(WalletToken("wallet_none"), 1).error().debug(), "SelectError(NotFound)");
  // Version 0 shows that no UPDATE ran, not only that the balances look the same.
  EXPECT_EQ(row(wallet).version, 0);
  EXPECT_THAT(ledger(wallet), IsEmpty());
}

TEST_F(WalletsTest, ChargeIsRefundedOnce) {
  auto wallet = wallet_with(100, 20);
  // Takes all 20 monthly credits and 30 of the banked ones, which leaves 70 banked and 0 monthly.
  auto charge = must(spend(wallet, 50)).ledger_entry_token;

  auto summary = must(refund(charge));
  ASSERT_TRUE(summary);
  EXPECT_EQ(summary->credits_refunded, 50);
  EXPECT_EQ(summary->banked_credits_before, 70);
  EXPECT_EQ(summary->banked_credits_after, 100);
  // `must` accepts the second refund as a success; the empty optional says that nothing was
  // refunded.
  EXPECT_FALSE(must(refund(charge)));

  // A refund of all 50 to the banked balance would show 120 and 0 here.
  EXPECT_EQ(row(wallet).banked_credits, 100);
  EXPECT_EQ(row(wallet).monthly_credits, 20);
  auto entries = ledger(wallet);
  ASSERT_THAT(entries, SizeIs(2));
  EXPECT_EQ(entries[0].token, summary->refund_ledger_entry_token);
  EXPECT_EQ(entries[0].entry_type, WalletLedgerEntryType::RefundBanked);
  EXPECT_EQ(entries[0].maybe_entity_ref, charge.text);
  EXPECT_EQ(entries[0].credits_delta, 50);
  EXPECT_TRUE(entries[1].is_refunded);
  EXPECT_EQ(entries[1].maybe_linked_refund_ledger_token, entries[0].token);

  EXPECT_EQ(refund(entries[0].token).error().display(), "Cannot refund a non-deduct ledger entry: refund_banked");
  EXPECT_EQ(refund(WalletLedgerEntryToken("wle_none")).error().display(), "Ledger entry not found");
}

TEST_F(WalletsTest, RefundDoesNotExtendMonthlyCredits) {
  struct Refill {
    uint64_t credits;
    bool keeps_larger_balance;
  };
  struct Case {
    std::string name;
    uint64_t monthly, cost;
    std::optional<Refill> meanwhile;
    uint64_t refunded, banked_after, monthly_after;
  };
  auto refill = [&](const WalletToken& wallet, const Refill& refill) {
    must(in_transaction([&](auto& t) {
      return refill_monthly_credits_balance_on_wallet(t, wallet, refill.credits, "in_1", refill.keeps_larger_balance);
    }));
  };
  auto other_wallet = wallet_with(0, 0, ben);
  // A charge of 150 leaves 750 of the 900. A renewal with exactly 750 changes no number but begins
  // a new month, so nothing is refunded. A refill of 300 that keeps the 750 doesn't begin one, so
  // the 150 come back. In the mixed case, a renewal costs the 20 monthly credits, and the 30
  // banked ones return.
  for (const Case& c : {Case{"monthly", 900, 150, {}, 150, 100, 900}, Case{"mixed", 20, 50, {}, 50, 100, 20},
                        Case{"banked", 0, 30, {}, 30, 100, 0}, Case{"after a renewal", 900, 150, {{900}}, 0, 100, 900},
                        Case{"mixed, after a renewal", 20, 50, {{900}}, 30, 100, 900},
                        Case{"after a renewal with just what was left", 900, 150, {{750}}, 0, 100, 750},
                        Case{"after the renewal of a smaller plan", 900, 150, {{300, true}}, 150, 100, 900}}) {
    SCOPED_TRACE(c.name);
    auto wallet = wallet_with(100, c.monthly);
    auto charge = must(spend(wallet, c.cost)).ledger_entry_token;
    // Neither the renewal of another user's plan nor a purchase ends the month.
    refill(other_wallet, {900});
    must(in_transaction([&](auto& t) { return add_durable_banked_balance_to_wallet(t, wallet, 5000, "pi_1"); }));
    // This has to come after the charge, because older refills don't count against it.
    if (c.meanwhile) refill(wallet, *c.meanwhile);
    EXPECT_EQ(must(refund(charge))->credits_refunded, c.refunded);
    // Also holds where the first refund gave back 0 credits, because the charge was marked anyway.
    EXPECT_FALSE(must(refund(charge)));
    EXPECT_EQ(row(wallet).banked_credits, c.banked_after + 5000);
    EXPECT_EQ(row(wallet).monthly_credits, c.monthly_after);
  }
}

TEST_F(WalletsTest, RefundNeedsTheWalletAndAKnownEntryType) {
  // The type is that of a charge, so this entry passes the checks and fails only when its wallet
  // is to be locked.
  db.insert("wallet_ledger_entries",
            {{"token", "wle_orphan"}, {"entry_type", "deduct_banked"}, {"wallet_token", "gone"}});
  db.insert("wallet_ledger_entries", {{"token", "wle_odd"}, {"entry_type", "gift"}});
  EXPECT_EQ(refund(WalletLedgerEntryToken("wle_orphan")).error().display(), "Wallet not found");
  EXPECT_THAT(refund(WalletLedgerEntryToken("wle_odd")).error().display(),
              testing::HasSubstr("unknown wallet_ledger_entry entry_type: \"gift\""));
}

TEST_F(WalletsTest, BankedCreditsAreAddedAndMonthlyOnesReplaced) {
  auto wallet = wallet_with(50, 100);
  auto added =
      must(in_transaction([&](auto& t) { return add_durable_banked_balance_to_wallet(t, wallet, 7500, "pi_1"); }));
  EXPECT_EQ(added.banked_credits_after, 7550);
  must(in_transaction([&](auto& t) { return refill_monthly_credits_balance_on_wallet(t, wallet, 3750, "in_1"); }));
  // 7550 plus this amount would wrap to 7549, so the balance must stop at the maximum.
  must(in_transaction([&](auto& t) {
    return add_durable_banked_balance_to_wallet(t, wallet, UINT64_MAX, {}, WalletLedgerEntryType::StaffAddBanked);
  }));

  EXPECT_EQ(row(wallet).banked_credits, UINT64_MAX);
  EXPECT_EQ(row(wallet).monthly_credits, 3750);
  auto entries = ledger(wallet);
  ASSERT_THAT(entries, SizeIs(3));
  EXPECT_EQ(entries[2].token, added.ledger_entry_token);
  EXPECT_EQ(entries[2].entry_type, WalletLedgerEntryType::CreditBanked);
  EXPECT_EQ(entries[2].credits_delta, 7500);
  EXPECT_EQ(entries[1].entry_type, WalletLedgerEntryType::CreditMonthly);
  EXPECT_EQ(entries[1].monthly_credits_before, 100);
  EXPECT_EQ(entries[1].credits_delta, 3750);
  EXPECT_EQ(entries[0].entry_type, WalletLedgerEntryType::StaffAddBanked);
  EXPECT_EQ(entries[0].credits_delta, 0);  // doesn't fit
  EXPECT_FALSE(
      in_transaction([&](auto& t) { return add_durable_banked_balance_to_wallet(t, WalletToken("none"), 1, {}); }));
}

TEST_F(WalletsTest, StaffSeeWalletsOfBothNamespacesNewestFirst) {
  auto older = wallet_with(1, 2);
  make_wallet(db, ann, 0, {{"wallet_namespace", "murmela"}}, WalletToken("wallet_newer"));
  wallet_with(1, 2, ben);
  auto wallets = must(list_user_wallets_for_moderation(db, ann));
  ASSERT_THAT(wallets, SizeIs(2));
  EXPECT_EQ(wallets[0].token.text, "wallet_newer");
  EXPECT_EQ(wallets[0].wallet_namespace, PaymentsNamespace::Murmela);
  EXPECT_EQ(wallets[1].token, older);
  EXPECT_EQ(wallets[1].monthly_credits, 2);
  EXPECT_FALSE(must(get_wallet_for_moderation(db, WalletToken("none"))));

  // This namespace has no enum value, so its row can't be decoded, and the other two wallets
  // aren't returned either.
  make_wallet(db, ann, 0, {{"wallet_namespace", "elsewhere"}});
  EXPECT_EQ(list_user_wallets_for_moderation(db, ann).error().display(), "query error");
}

// ---- many at once ----

void at_once(size_t count, const std::function<void(size_t)>& body) {
  // Holds each thread until all have arrived, so that the bodies start together. With fewer
  // threads than `count`, they would wait forever.
  std::latch start(count);
  // Declared after the latch and so destroyed first. The destructors join the threads, so
  // `at_once` returns only when the bodies are done.
  std::vector<std::jthread> threads;
  for (size_t i = 0; i < count; ++i) threads.emplace_back([&, i] { start.arrive_and_wait(), body(i); });
}

TEST_F(WalletsTest, SimultaneousFirstUsesCreateOneWallet) {
  constexpr size_t owners = 8, uses = 8;
  for (size_t i = 0; i < owners; ++i) db.insert("users", {{"token", fmt::format("user_{}", i)}});
  // Sized in advance so that each thread writes only its own element, which needs no lock.
  std::vector<WalletToken> found(owners * uses);
  at_once(found.size(), [&](size_t i) {
    // 64 threads share 8 owners: threads 3, 11, 19 and so on ask for `user_3`.
    UserToken owner(fmt::format("user_{}", i % owners));
    auto transaction = must(db.pool().begin());  // no retry after a deadlock, because there must be none
    found[i] = must(find_or_create_primary_wallet(transaction, owner, zentile));
    must(transaction.commit());
  });
  for (size_t i = 0; i < owners; ++i) {
    auto wallets = must(list_user_wallets_for_moderation(db, UserToken(fmt::format("user_{}", i))));
    ASSERT_THAT(wallets, SizeIs(1));
    // The same mapping backwards: for owner 3 it reads elements 3, 11, 19 and so on up to 59.
    for (size_t use = 0; use < uses; ++use) EXPECT_EQ(found[i + use * owners], wallets[0].token);
    auto entries = ledger(wallets[0].token);
    ASSERT_THAT(entries, SizeIs(1));
    EXPECT_EQ(entries[0].entry_type, WalletLedgerEntryType::Create);
  }
}

TEST_F(WalletsTest, ConcurrentChangesAddUpToTheLedger) {
  auto wallet = wallet_with(0, 0);
  std::atomic<int> refunds_of_one_charge = 0;
  must(in_transaction([&](auto& t) { return add_durable_banked_balance_to_wallet(t, wallet, 500, {}); }));
  auto shared_charge = must(spend(wallet, 5)).ledger_entry_token;

  at_once(64, [&](size_t i) {
    // Seeded with the thread's number, so a thread draws from the same sequence in each run, while
    // the interleaving may differ.
    std::minstd_rand random(i);
    if (must(refund(shared_charge))) ++refunds_of_one_charge;
    for (int step = 0; step < 20; ++step) {
      auto charge = spend(wallet, 1 + random() % 60);
      if (!charge) {
        // Running out of credits is expected. Another error, such as a deadlock, is not.
        EXPECT_TRUE(std::holds_alternative<WalletSpendError::InsufficientBalance>(charge.error().reason));
      } else if (random() % 2) {
        // No other thread has the token of this charge, so its refund must find it not yet
        // refunded.
        EXPECT_TRUE(must(refund(charge->ledger_entry_token)));
      }
      if (step % 5 == 0)
        must(in_transaction(
            [&](auto& t) { return refill_monthly_credits_balance_on_wallet(t, wallet, random() % 90, {}); }));
      if (step % 7 == 0)
        must(in_transaction(
            [&](auto& t) { return add_durable_banked_balance_to_wallet(t, wallet, random() % 40, {}); }));
    }
  });

  // Each entry starts with the balances at which the previous one ended, and the last one ends with the wallet's
  // balances.
  EXPECT_EQ(refunds_of_one_charge, 1);
  auto entries = ledger(wallet);
  std::ranges::reverse(entries);
  uint64_t banked = 0, monthly = 0;
  for (const auto& entry : entries) {
    ASSERT_EQ(entry.banked_credits_before, banked);
    ASSERT_EQ(entry.monthly_credits_before, monthly);
    if (entry.entry_type != WalletLedgerEntryType::CreditMonthly) {  // these replace the old balance
      // May wrap, because a charge lowers the sum. The cast then gives the negative change: from
      // 10 to 4 is -6.
      uint64_t change = entry.banked_credits_after + entry.monthly_credits_after - banked - monthly;
      ASSERT_EQ(static_cast<int64_t>(change), entry.credits_delta);
    }
    banked = entry.banked_credits_after, monthly = entry.monthly_credits_after;
  }
  EXPECT_EQ(row(wallet).banked_credits, banked);
  EXPECT_EQ(row(wallet).monthly_credits, monthly);
  // Each change raises the version once and writes one entry, and the wallet began at 0 without an
  // entry.
  EXPECT_EQ(row(wallet).version, entries.size());
}

TEST_F(WalletsTest, ConnectionLostDuringAChargeUndoesIt) {
  auto wallet = wallet_with(100, 0);
  {
    auto transaction = must(db.pool().begin());
    // Asked within the transaction, so it is the ID of the connection that holds the wallet's lock
    // after the charge.
    auto connection = must(Transactor(transaction).fetch_one<uint64_t>("SELECT CONNECTION_ID()"));
    must(try_to_spend_wallet_balance(transaction, wallet, 30, {}));
    // Sent over another connection, after the charge has run but before its commit.
    must(Transactor(db).execute(fmt::format("KILL {}", connection)));
    EXPECT_FALSE(transaction.commit());
  }
  // The server rolls back an open transaction when its connection ends, so the deduction and its
  // entry both vanish.
  EXPECT_EQ(row(wallet).banked_credits, 100);
  EXPECT_THAT(ledger(wallet), IsEmpty());
  must(spend(wallet, 100));  // the row is no longer locked
}

TEST_F(WalletsTest, LostConnectionsNeverLeavePartialCharges) {
  constexpr uint64_t credits = 1'000'000, cost = 7;
  auto wallet = wallet_with(credits, 0);
  std::atomic<bool> is_over = false;
  std::atomic<uint64_t> charged = 0, failed = 0;
  std::jthread killer([&] {
    // A separate pool, so the killer doesn't take a connection from the one under test.
    mysql::Pool own({.url = db.url()});
    while (!is_over) {
      // Picks a random connection to this test's database, but not the killer's own, whose loss
      // would make `must` fail.
      auto victim = must(Transactor(own).fetch_optional<uint64_t>(fmt::format(
          "SELECT id FROM {} WHERE db = DATABASE() AND id != CONNECTION_ID() ORDER BY RAND() LIMIT 1", processlist)));
      // The victim may be gone by now, so a failed KILL doesn't matter.
      if (victim) (void)Transactor(own).execute(fmt::format("KILL {}", *victim));
    }
  });
  // The threads share both counters and go on until about 100 charges have failed in all. The
  // condition picks which counter goes up.
  at_once(8, [&](size_t) {
    while (failed < 100) ++(spend(wallet, cost) ? charged : failed);
  });
  // The killer must end before the checks, or it could cut off their queries too.
  is_over = true;
  killer.join();

  // If the connection was lost during the commit, the charge may exist although its caller got an error.
  auto entries = ledger(wallet).size();
  EXPECT_GT(charged, 0);
  EXPECT_GE(entries, charged);
  // An entry without its deduction, or the reverse, would break this. With 3 entries, 999,979
  // credits must be left.
  EXPECT_EQ(row(wallet).banked_credits, credits - entries * cost);
}

}  // namespace
}  // namespace mysql_queries
