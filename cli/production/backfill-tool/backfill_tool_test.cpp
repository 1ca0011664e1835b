// Runs the tool as operators do: in a folder with its secrets file.
#include <gmock/gmock.h>

#include <fstream>

#include "cli/production/backfill-tool/settings.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "tests/testing/rows.h"
#include "tests/testing/running_program.h"
#include "tests/testing/stand_in.h"

namespace {

using testing::AllOf, testing::ContainsRegex, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::Not;

// Two databases stand behind the tool: MYSQL_READ_URL and MYSQL_PRODUCTION_URL lead to db,
// MYSQL_WRITE_URL to written. Looking for spend events in written thus also checks that the tool
// picks the right pool for its inserts.
class BackfillTool : public testing::Test {
 protected:
  // Each line of the secrets file has a different form that must be understood: a CRLF ending,
  // spaces around the sign with double quotes, single quotes, and a bare value that itself
  // contains " = " and "#".
  BackfillTool() {
    std::filesystem::current_path(folder.path());
    std::ofstream(secrets) << fmt::format(
        "MYSQL_READ_URL={0}\r\nMYSQL_WRITE_URL = \"{1}\"\nMYSQL_PRODUCTION_URL='{0}'\nSTRIPE_ZENTILE_SECRET_KEY=sk = "
        "#1\n",
        db.url(), written.url());
  }
  // Leaves the folder before the members are destroyed, so that it is no longer the current one
  // when its ScopedTempDir goes.
  ~BackfillTool() override { std::filesystem::current_path(before); }

  // MYSQL_READ_URL is given an unusable value here, so a backfill can only succeed if the secrets
  // file wins over the environment. LOG_FILTER is off, yet the tests look for log lines in the
  // error output, so these must appear regardless of it.
  process::ExitResult run(const std::vector<std::string>& arguments) {
    return run_program("backfill_tool",
                       {{"STRIPE_API_URL", stripe.url()}, {"MYSQL_READ_URL", "overruled"}, {"LOG_FILTER", "off"}},
                       arguments);
  }
  // The operation's name has to come before its flags, or the command line is rejected.
  process::ExitResult backfill(std::vector<std::string> flags = {}) {
    flags.insert(flags.begin(), "backfill-user-spend-events");
    return run(flags);
  }

  // Makes Stripe return these pages of a list. The keys are the cursors that request them.
  void list(std::string path, std::map<std::string, std::string> pages) {
    // The handler copies the pages because it runs after this function has returned. It looks at
    // the last query parameter only: if that is starting_after, its value selects the page,
    // otherwise the page under the empty key is sent. A cursor that isn't listed makes at() throw.
    stripe.answer("GET", "/v1/" + path, [pages](const ReceivedRequest& request) {
      auto [name, value] = http::parse_query(request.query).back();
      return http::Response{.body = pages.at(name == "starting_after" ? value : "")};
    });
  }
  // CONCAT_WS leaves out NULL columns, so an expected row just has fewer words where a value is
  // missing. Ordering by id shows the order in which payments were first recorded.
  std::vector<std::string> spend_events(std::string_view columns = "source_object_id, maybe_user_token") {
    return must(Transactor(written).fetch_all<std::string>(
        fmt::format("SELECT CONCAT_WS(' ', {}) FROM user_spend_events ORDER BY id", columns)));
  }
  std::vector<std::string> usage_counts() {
    return must(Transactor(db).fetch_all<std::string>(
        "SELECT CONCAT_WS(' ', token, on_date, usage_count) FROM model_weight_usage_counts ORDER BY token, on_date"));
  }

  static constexpr auto secrets = ".env-backfill-tool-secrets";
  TestDatabase db, written;
  StandIn stripe;
  // Initialized before the constructor's body changes the current folder, so it holds the one to
  // return to.
  std::filesystem::path before = std::filesystem::current_path();
  ScopedTempDir folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("backfill"));
};

// Runs the same data three times: dry, limited, and in full. The full run meets payments that the
// limited one has already stored, and must not add second rows for them.
TEST_F(BackfillTool, RecordsEachPaymentOnceAndReportsThoseWithoutAUser) {
  make_wallet(db, UserToken("user_owner"), 0, {}, WalletToken("wallet_1"));
  // The amount for pi_2, 1 << 40, doesn't fit in 32 bits. Its event is expected without any
  // granted credits but still with its ledger entry. The monthly entry marks pi_3 as a
  // subscription's payment, which is skipped.
  for (auto [id, type, credits] : {std::tuple("pi_2", "credit_banked", int64_t(1) << 40),
                                   {"pi_3", "credit_monthly", 1},
                                   {"in_1", "credit_monthly", 3750}})
    db.insert("wallet_ledger_entries", {{"token", fmt::format("wle_{}", id)},
                                        {"wallet_token", "wallet_1"},
                                        {"entry_type", type},
                                        {"maybe_entity_ref", id},
                                        {"credits_delta", credits},
                                        {"created_at", "2026-02-01 00:00:00"}});
  // The link for cus_1 is the last resort. pi_1 and pi_2 have the same customer but go to user_a
  // and user_owner, because metadata and the ledger come first. Only in_3 and in_year end up with
  // user_link.
  db.insert("user_stripe_customer_links",
            {{"user_token", "user_link"}, {"payments_namespace", "zentile"}, {"stripe_customer_id", "cus_1"}});
  // pi_0 hasn't succeeded, so it is passed over without being counted as skipped. pi_4 has an
  // empty user token: the key's presence makes it a credit pack, but the empty value names nobody,
  // so it belongs in the report.
  list("payment_intents", {{"", R"({"has_more":true,"data":[
      {"id":"pi_0","status":"processing","metadata":{"user_token":"user_a"}},
      {"id":"pi_1","status":"succeeded","amount_received":1000,"created":1770091506,"livemode":true,
       "customer":"cus_1","latest_charge":"ch_1","metadata":{"user_token":"user_a"}}]})"},
                           {"pi_1", R"({"data":[
      {"id":"pi_2","status":"succeeded","customer":"cus_1"},
      {"id":"pi_3","status":"succeeded"},
      {"id":"pi_4","status":"succeeded","amount_received":7,"created":1770091506,"metadata":{"user_token":""}}]})"}});
  // The invoices name their user in different places: in_1 in its subscription's details, after an
  // empty token of its own, and in_2 in its first line. in_year is an update that pays for a whole
  // period and counts, while in_4 has no lines and is skipped. The last invoice has no id, so the
  // next page must be requested with in_4. That page is empty but claims to have more, which must
  // not cause an endless loop.
  list("invoices", {{"", R"({"has_more":true,"data":[
      {"id":"in_1","billing_reason":"subscription_create","amount_paid":3500,"metadata":{"user_token":""},
       "parent":{"subscription_details":{"metadata":{"user_token":"user_b"}}}},
      {"id":"in_2","billing_reason":"subscription_cycle","lines":{"data":[{"metadata":{"user_token":"user_c"}}]}},
      {"id":"in_3","billing_reason":"subscription_cycle","customer":"cus_1"},
      {"id":"in_year","billing_reason":"subscription_update","customer":"cus_1","amount_paid":9,
       "lines":{"data":[{"period":{"start":1,"end":2}}]}},
      {"id":"in_4","billing_reason":"subscription_update","customer":"cus_1"},
      {"billing_reason":"subscription_cycle","customer":"cus_1"}]})"},
                    {"in_4", R"({"has_more":true,"data":[]})"}});

  // The four are in_1, in_2, in_3 and in_year. A dry run counts what it would have written.
  auto planned = backfill({"--dry-run"});
  EXPECT_THAT(planned.error_output, AllOf(HasSubstr("upserted: 4\n"), HasSubstr("NOTHING was written")));
  EXPECT_THAT(spend_events(), IsEmpty());
  EXPECT_EQ(stripe.requests()[0].headers.get("Authorization"), "Bearer sk = #1");
  // Requests 0 and 1 fetched the two pages of payments, 2 and 3 those of invoices. 1769904000 is
  // 2026-02-01 00:00:00 UTC, the default start.
  EXPECT_EQ(stripe.requests()[3].query, "created%5Bgte%5D=1769904000&status=paid&limit=100&starting_after=in_4");

  // The limit applies to each list separately, so one payment and one invoice are stored. pi_0
  // comes first but doesn't use it up.
  backfill({"--limit=1"});
  EXPECT_THAT(spend_events(), ElementsAre("pi_1 user_a", "in_1 user_b"));

  // The report's relative path ends up in the temporary folder, which is the current one.
  auto ended = backfill({"--unattributed-report", "nobody.csv"});
  EXPECT_EQ(ended.code, 0) << ended.error_output;
  EXPECT_THAT(spend_events("source_object_id, maybe_user_token, event_type, amount_usd_cents, maybe_credits_granted,"
                           " maybe_wallet_ledger_entry_token, maybe_stripe_charge_id, is_production"),
              ElementsAre("pi_1 user_a credit_pack_purchase 1000 ch_1 1",
                          "in_1 user_b subscription_initial 3500 3750 wle_in_1 0",
                          "pi_2 user_owner credit_pack_purchase 0 wle_pi_2 0", "in_2 user_c subscription_renewal 0 0",
                          "in_3 user_link subscription_renewal 0 0", "in_year user_link subscription_renewal 9 0"));
  EXPECT_EQ(must(filesys::file_read_bytes("nobody.csv")),
            "kind,stripe_object_id,amount_usd_cents,stripe_customer_id,occurred_at,reason\n"
            "credit_pack,pi_4,7,,2026-02-03T04:05:06+00:00,no user_token in metadata/ledger/customer_link\n");
  // The skipped count runs on from the payments: pi_3, then in_4 and the invoice without an id,
  // make 3. The one unattributed payment is pi_4.
  EXPECT_THAT(ended.error_output,
              AllOf(HasSubstr("  invoices page 1: 6 fetched | subscriptions=4 skipped=3 unattributed=1\n"),
                    HasSubstr("PaymentIntents done: 2 credit-pack event(s) across 2 page(s).\n"),
                    ContainsRegex("\n[0-9-]{10}T[0-9:]{8} \\[INFO\\] ==== BACKFILL SUMMARY ====\n")));
}

// Covers the slower search that asks Stripe about customers, and counts the requests to show that
// neither a found user nor a failure is looked up twice.
TEST_F(BackfillTool, FetchesEachCustomerOnceForDeepAttribution) {
  make_user(db, {.username = "ann"});
  stripe.answer("GET", "/v1/customers/cus_token", {.body = R"({"metadata":{"user_token":"user_t"}})"});
  stripe.answer("GET", "/v1/customers/cus_mail", {.body = R"({"email":"ann@example.com"})"});
  // The address belongs to a real user, but a deleted customer must not be attributed to anyone.
  stripe.answer("GET", "/v1/customers/cus_gone", {.body = R"({"deleted":true,"email":"ann@example.com"})"});
  std::vector<std::string> invoices;
  // These strings are pasted into the JSON as they are, so the first also adds an email address to
  // its invoice. That address decides in_0 before the customer is fetched, although the customer's
  // metadata names user_t. cus_404 has no answer set up, so fetching it fails.
  for (auto customer : {R"("cus_token","customer_email":"ann@example.com")", R"("cus_token")", R"("cus_token")",
                        R"("cus_mail")", R"("cus_gone")", R"("cus_404")", R"("cus_404")", "null"})
    invoices.push_back(fmt::format(R"({{"id":"in_{}","billing_reason":"subscription_cycle","customer":{}}})",
                                   invoices.size(), customer));
  list("payment_intents", {{"", "{}"}});
  list("invoices", {{"", fmt::format(R"({{"data":[{}]}})", fmt::join(invoices, ","))}});

  // Without the flag nobody is found, because the invoices have no metadata and the customers no
  // links.
  backfill();
  EXPECT_THAT(spend_events(), IsEmpty());
  EXPECT_EQ(backfill({"--deep-attribution"}).code, 0);
  EXPECT_THAT(spend_events(), ElementsAre("in_0 user_ann", "in_1 user_t", "in_2 user_t", "in_3 user_ann"));
  // Two lists in each of the two runs, then one request each for cus_token, cus_mail, cus_gone and
  // cus_404.
  EXPECT_EQ(stripe.requests().size(), 2 + 2 + 4u);
}

TEST_F(BackfillTool, RecountsUsages) {
  // Usages may be stored under the old token or the new one. Both must be added up under weight_1.
  db.insert("model_weights", {{"token", "weight_1"}, {"maybe_migration_old_model_token", "TM:1"}});
  db.insert("model_weights", {{"token", "weight_2"}});
  // This wrong count must be replaced, not increased.
  db.insert("model_weight_usage_counts", {{"token", "weight_1"}, {"on_date", "2026-01-01"}, {"usage_count", 99}});
  // The times lie on the edges of the days: the first and last second of January 1 both count for
  // that day, and the end date is included while January 3 is not. TM:gone belongs to no model, so
  // it gets no row.
  for (auto [model, time] : {std::pair("TM:1", "2026-01-01 00:00:00"),
                             {"weight_1", "2026-01-01 23:59:59"},
                             {"weight_2", "2026-01-02 00:00:00"},
                             {"weight_2", "2026-01-03 00:00:00"},
                             {"TM:gone", "2026-01-01 12:00:00"}})
    db.insert("tts_results", {{"model_token", model}, {"created_at", time}});
  auto ended = run({"calculate-legacy-tts-results-usages", "--start-date", "2026-01-01", "--end-date", "2026-01-02"});
  EXPECT_EQ(ended.code, 0) << ended.error_output;
  EXPECT_THAT(usage_counts(), ElementsAre("weight_1 2026-01-01 2", "weight_2 2026-01-02 1"));

  for (auto model : {"TM:1", "weight_2"})
    make_media_file(db, {{"maybe_origin_model_token", model}, {"created_at", "2026-01-01 12:00:00"}});
  // Only weight_1 is recounted: its 2 becomes the 1 media file found under its old token. weight_2
  // also has a file on that day but gets no row for it.
  run({"calculate-model-weights-usages", "--start-date=2026-01-01", "--end-date=2026-01-01", "--model-token=weight_1"});
  EXPECT_THAT(usage_counts(), ElementsAre("weight_1 2026-01-01 1", "weight_2 2026-01-02 1"));
}

TEST_F(BackfillTool, ExitsWithAStatusThatShowsTheReason) {
  list("payment_intents", {{"", "{}"}});
  // Only the default start date receives a page that can't be continued, as its sole invoice has
  // no id. The case with a later date gets an empty list and so reaches the writing of the report.
  stripe.answer("GET", "/v1/invoices", [](const ReceivedRequest& request) {
    return http::Response{.body = request.query.contains("1769904000") ? R"({"has_more":true,"data":[{}]})" : "{}"};
  });
  constexpr auto spends = "backfill-user-spend-events";
  // Flags that can't be parsed end with 2, but a date that is well placed and doesn't exist is
  // only noticed by the operation and ends with 1.
  struct {
    std::vector<std::string> arguments;
    int code;
    std::string text;
  } cases[] = {
      {{}, 1, "Error: the following required argument was not provided: sub_command"},
      {{"--dry-run", spends}, 1, "required argument"},
      {{spends, "--help"}, 0, "calculate-model-weights-usages"},
      {{spends, "--dry-run", "-h"}, 0, "--deep-attribution"},
      {{spends, "--limit", "-1"}, 2, "Usage: backfill-user-spend-events"},
      {{spends, "--dry-run=false"}, 2, "dry-run"},
      {{spends, "--since", "2026-13-01"}, 1, R"(Error: invalid --since "2026-13-01" (want YYYY-MM-DD): )"},
      {{spends}, 1, "nothing on the last one has an id"},
      {{spends, "--since=2026-03-01", "--unattributed-report=no/where"}, 1, "no/where: No such file"},
      {{"calculate-model-weights-usages", "--start-date", "2024-02-30"}, 1, "not a date"},
  };
  for (const auto& c : cases) {
    auto ended = run(c.arguments);
    EXPECT_EQ(ended.code, c.code) << c.text;
    // The banner is expected in all cases, since it is printed before the arguments are examined.
    EXPECT_TRUE(ended.output.starts_with("backfill-tool: run backfill or migration operations\n"));
    EXPECT_THAT(ended.output + ended.error_output, HasSubstr(c.text));
  }
  std::filesystem::remove(secrets);
  EXPECT_THAT(backfill().error_output, HasSubstr("Error: Could not read secrets file at "));
}

TEST_F(BackfillTool, LogsNoSecret) {
  std::ofstream(secrets, std::ios::app) << "  # a comment\nPASSWORD: hunter2\n = hunter3";
  EXPECT_THAT(run({"calculate-model-weights-usages"}).error_output,
              AllOf(HasSubstr(":6: ignoring line without '='\n"), HasSubstr(":7: ignoring empty key\n"),
                    HasSubstr("Loaded 4 key(s)"), HasSubstr("MYSQL_PRODUCTION_URL: mysql://***@"),
                    Not(HasSubstr("hunter")), Not(HasSubstr("#1"))));
  // Everything up to the last "@" is hidden, so a password that contains one doesn't leak its end.
  EXPECT_EQ(redact_db_url("mysql://ann:p@ss@host/db"), "mysql://***@host/db");
  EXPECT_EQ(redact_db_url("ann:pass@host"), "***@host");
  EXPECT_EQ(redact_db_url("mysql://host/db"), "mysql://host/db");
}

}  // namespace
