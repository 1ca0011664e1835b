/*
 * Tests charges, refunds and the retry of owed refunds against a test database. Outages are staged
 * by pointing `state.mysql` at a dead port or by renaming a table, and the tests then compare the
 * banked credits and the list of owed refunds. LostCommit is a small TCP proxy for the case in
 * which a commit takes effect although the client sees an error.
 */
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"

#include <gmock/gmock.h>
#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>

#include <thread>

#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/lock_waits.h"

namespace {

using namespace std::chrono_literals;

class WalletChargeTest : public testing::Test {
 protected:
  // Every charge names the job "jinf_1", which matters to the last test: it stores a job with this
  // token to keep the charge from being refunded.
  auto charge(uint64_t cost) { return attempt_wallet_deduction_else_common_web_error(state, ann, "jinf_1", cost); }
  int rows(std::string_view table) {
    return must(Transactor(db).fetch_one<int>(fmt::format("SELECT COUNT(*) FROM {}", table)));
  }
  // Names no wallet, so this is only for tests that make a single one.
  int banked() { return must(Transactor(db).fetch_one<int>("SELECT banked_credits FROM wallets")); }
  void rename(std::string_view table, std::string_view to) {
    must(Transactor(db).execute(fmt::format("RENAME TABLE {} TO {}", table, to)));
  }
  const mysql::Pool nowhere{{.url = "mysql://nobody@127.0.0.1:1/none"}};
  // The order of these members matters: `state` and `db` refer into `server`, and `ann` is created
  // through `db`.
  TestServer server;
  ServerState& state = *server.state;
  TestDatabase& db = server.db;
  UserToken ann = make_user(db);
};

// No wallet exists here, and a refused charge must not create one.
TEST_F(WalletChargeTest, AFailedChargeStoresNothing) {
  EXPECT_EQ(charge(5).error().kind(), CommonWebError::PaymentRequired);
  EXPECT_EQ(charge(0).error().kind(), CommonWebError::PaymentRequired);
  EXPECT_EQ(rows("wallets"), 0);
  EXPECT_EQ(rows("wallet_ledger_entries"), 0);
}

// 100 banked and 20 monthly credits make 120, so 121 is refused and 120 leaves nothing. Ben's 1000
// must neither help Ann nor be touched.
TEST_F(WalletChargeTest, MonthlyAndBankedCreditsCanBeSpentToTheLast) {
  auto ben = make_user(db);
  make_wallet(db, ben, 1000);
  make_wallet(db, ann, 100, {{"monthly_credits", 20}});
  EXPECT_EQ(require_balance(state, ann, 121).error().kind(), CommonWebError::PaymentRequired);
  EXPECT_EQ(charge(121).error().kind(), CommonWebError::PaymentRequired);
  EXPECT_TRUE(require_balance(state, ann, 120));
  EXPECT_TRUE(charge(120));
  EXPECT_EQ(require_balance(state, ann, 1).error().kind(), CommonWebError::PaymentRequired);
  EXPECT_TRUE(require_balance(state, ben, 1000));
}

TEST_F(WalletChargeTest, ARejectedJobIsRefundedOnce) {
  auto wallet = make_wallet(db, ann, 100, {{"monthly_credits", 20}});
  auto deduction = must(charge(50));
  EXPECT_EQ(deduction.wallet_token, wallet);
  // 120 - 50 leaves 70, so 71 is one too many.
  EXPECT_EQ(charge(71).error().kind(), CommonWebError::PaymentRequired);
  must(refund_wallet_after_api_failure(state, deduction.ledger_entry_token));
  // The repeated refund reports success but must not add another 50 credits.
  must(refund_wallet_after_api_failure(state, deduction.ledger_entry_token));
  auto balance = must(mysql_queries::get_wallet_for_moderation(db, wallet));
  EXPECT_EQ(balance->banked_credits, 100);
  EXPECT_EQ(balance->monthly_credits, 20);

  auto entries = must(mysql_queries::list_wallet_ledger_entries_by_wallet(db, wallet));
  // One entry for the charge and one for its refund. The refused charge and the second refund add
  // none.
  ASSERT_THAT(entries, testing::SizeIs(2));
  EXPECT_EQ(entries[1].maybe_entity_ref, "jinf_1");
  // The newest entry comes first, so this is the refund itself, which can't be refunded in turn.
  EXPECT_EQ(refund_wallet_after_api_failure(state, entries[0].token).error().status_code(), 500);
}

TEST_F(WalletChargeTest, ARefundIsOwedUntilTheDatabaseIsBack) {
  make_wallet(db, ann, 100);
  auto entry = must(charge(30)).ledger_entry_token;
  state.mysql = nowhere;
  EXPECT_EQ(refund_wallet_after_api_failure(state, entry).error().status_code(), 500);
  // Fails again because the pool still leads nowhere, and must leave the refund on the list.
  retry_owed_refunds(state);
  state.mysql = db.pool();
  rename("wallets", "mislaid");  // makes the refund fail halfway
  retry_owed_refunds(state);
  rename("mislaid", "wallets");
  // 100 - 30: the attempt that failed halfway must not have returned any credits.
  EXPECT_EQ(banked(), 70);

  state.owed_refunds.add(WalletLedgerEntryToken::generate());  // a charge that was never committed
  rename("generic_inference_jobs", "mislaid");                 // hides whether the job was recorded
  retry_owed_refunds(state);
  rename("mislaid", "generic_inference_jobs");
  // The retry refunds the 30 credits even though it can't look up the job, and drops the charge
  // that has no ledger entry.
  EXPECT_EQ(banked(), 100);
  EXPECT_THAT(state.owed_refunds.list(), testing::IsEmpty());
}

// Forwards one client to a database server on this machine, until the client commits. The server still does so, but the
// client is disconnected before it gets the response.
class LostCommit {
 public:
  explicit LostCommit(std::string database_url) : url(std::move(database_url)) {
    auto port = url.rfind(':') + 1, end = url.find('/', port);
    // `own` is copied while the port is still 0, so bind() picks a free port, which getsockname()
    // then writes into `own`.
    sockaddr_in database{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}}, own = database;
    database.sin_port = htons(std::stoi(url.substr(port)));
    auto* generic = reinterpret_cast<sockaddr*>(&own);
    socklen_t size = sizeof own;
    if (bind(listener_, generic, size) || listen(listener_, 1) || getsockname(listener_, generic, &size) ||
        connect(server_, reinterpret_cast<sockaddr*>(&database), size))
      throw std::system_error(errno, std::system_category(), "LostCommit");
    // Without encryption, because forward() has to recognize the text of the COMMIT statement.
    url = fmt::format("{}{}{}?ssl-mode=DISABLED", url.substr(0, port), ntohs(own.sin_port), url.substr(end));
    thread_ = std::thread([this] { forward(accept(listener_, nullptr, nullptr)); });
  }
  ~LostCommit() {
    shutdown(listener_, SHUT_RDWR);
    // The thread uses both sockets, so they are closed only after it has ended.
    thread_.join();
    for (int descriptor : {listener_, server_}) close(descriptor);
  }

  std::string url;

 private:
  void forward(int client) const {
    char bytes[4096];
    pollfd ends[] = {{client, POLLIN, 0}, {server_, POLLIN, 0}};
    for (bool is_committing = false; poll(ends, 2, -1) > 0;) {
      bool is_from_client = ends[0].revents;
      auto size = recv(is_from_client ? client : server_, bytes, sizeof bytes, 0);
      // The first bytes after the COMMIT are the server's response. Receiving them shows that the
      // commit is done, and dropping them hides this from the client.
      if (size <= 0 || is_committing) break;
      is_committing = is_from_client && std::string_view(bytes, size).ends_with("COMMIT");
      send(is_from_client ? server_ : client, bytes, size, MSG_NOSIGNAL);
    }
    close(client);
  }

  int listener_ = socket(AF_INET, SOCK_STREAM, 0), server_ = socket(AF_INET, SOCK_STREAM, 0);
  std::thread thread_;
};

TEST_F(WalletChargeTest, AChargeIsRefundedIfTheConnectionBreaksWhileItIsCommitted) {
  make_wallet(db, ann, 100);
  {
    LostCommit connection(db.url());
    state.mysql = mysql::Pool({.url = connection.url});
    EXPECT_EQ(charge(30).error().status_code(), 500);
    state.mysql = db.pool();
  }
  // The charge was stored although charge() failed. Nothing here asks for a refund, so the failed
  // charge itself must have put it on the list.
  EXPECT_EQ(banked(), 70);
  retry_owed_refunds(state);
  EXPECT_EQ(banked(), 100);
}

TEST_F(WalletChargeTest, ARefundIsNotRetriedForever) {
  make_wallet(db, ann, 100);
  auto entry = must(charge(30)).ledger_entry_token;
  state.mysql = nowhere;
  EXPECT_FALSE(refund_wallet_after_api_failure(state, entry));
  retry_owed_refunds(state, 0s);
  // The database is still out of reach, so the empty list means that the refund was given up, not
  // made.
  EXPECT_THAT(state.owed_refunds.list(), testing::IsEmpty());
}

TEST_F(WalletChargeTest, AJobWhoseCommitWentThroughAfterAllStaysPaid) {
  make_wallet(db, ann, 100);
  auto entry = must(charge(30)).ledger_entry_token;
  db.insert("generic_inference_jobs", {{"token", "jinf_other"}});
  auto recording = must(db.pool().begin());
  // Until this is committed, other connections can't tell whether "jinf_1" will exist, so the
  // refund has to wait.
  must(Transactor(recording).execute("UPDATE generic_inference_jobs SET token = 'jinf_1'"));
  {
    // Joined at the end of the block, so the checks below run after the refund has finished.
    std::jthread refunding([&] { EXPECT_TRUE(refund_wallet_after_api_failure(state, entry)); });
    wait_for_blocked_statement(db);
    must(recording.commit());
  }
  EXPECT_EQ(banked(), 70);
  EXPECT_THAT(state.owed_refunds.list(), testing::IsEmpty());
}

}  // namespace
