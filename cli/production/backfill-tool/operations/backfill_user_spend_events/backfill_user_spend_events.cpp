/*
 * Copies successful payments from Stripe into the table of spend events. It walks two lists,
 * payments for credit packs and then invoices for subscriptions, with one template that fetches a
 * page, classifies each object, finds its user and stores the event. Both passes share a Run,
 * which collects the number of skipped objects and the payments without a user. Those payments are
 * written to a CSV report after both passes have succeeded, followed by a summary in the log. An
 * error on the way ends the backfill without a report, but events stored until then remain.
 */
#include "cli/production/backfill-tool/operations/backfill_user_spend_events/backfill_user_spend_events.h"

#include <fstream>
#include <ranges>

#include "cli/production/backfill-tool/operations/backfill_user_spend_events/attribution.h"
#include "lib/log/log.h"
#include "lib/time/stopwatch.h"
#include "lib/time/time.h"
#include "service/plugins/billing_zentile/utils/spend_events.h"

namespace {

using mysql_queries::InsertUserSpendEvent;

struct UnattributedRow {
  // Points into the constants below, which outlive all rows.
  std::string_view kind;
  InsertUserSpendEvent payment;
};

// The state of one backfill. The skipped count and the unattributed rows add up over both passes,
// whereas the limit and the number of events start again with each. The references must outlive
// it.
struct Run {
  const BackfillUserSpendEventsArgs& args;
  DateTime since;
  const stripe::StripeApi& stripe;
  const mysql::Pool& write_pool;
  Attribution attribution;
  uint64_t skipped = 0;
  std::vector<UnattributedRow> unattributed = {};
};

// One of Stripe's lists, and the names of its items in the log and in the report.
template <class Object>
struct Pass {
  // The member function that fetches a page. It takes the start time and the cursor, which is
  // nullopt for the first page.
  Result<stripe::List<Object>> (stripe::StripeApi::*list)(DateTime, const std::optional<std::string>&) const;
  std::string_view listed, list_name, title, counter, event, kind;
};
constexpr Pass<stripe::PaymentIntent> payment_intents{.list = &stripe::StripeApi::list_payment_intents,
                                                      .listed = "PaymentIntents (credit packs)",
                                                      .list_name = "payment_intents",
                                                      .title = "PaymentIntents",
                                                      .counter = "packs",
                                                      .event = "credit-pack",
                                                      .kind = "credit_pack"};
constexpr Pass<stripe::Invoice> invoices{.list = &stripe::StripeApi::list_paid_invoices,
                                         .listed = "paid invoices (subscriptions)",
                                         .list_name = "invoices",
                                         .title = "Invoices",
                                         .counter = "subscriptions",
                                         .event = "subscription",
                                         .kind = "subscription"};

// Only tracked objects become events. The other two differ in the statistics: a skipped object is
// counted, an ignored one is not.
enum class Treatment : uint8_t { Ignored, Skipped, Tracked };
using enum Treatment;

// Skips payments for subscriptions, because their invoices are counted instead. Unlike those for credit packs, they
// have no user token.
Treatment classify(const Run& run, const stripe::PaymentIntent& payment) {
  if (!payment.has_succeeded()) return Ignored;
  // The key's presence is enough, even with an empty value. Such a payment is still a credit pack
  // and gets reported if no other clue leads to a user.
  if (stripe::get_metadata_user_token(payment.metadata)) return Tracked;
  const auto* entry = run.attribution.ledger_entry_for(payment.id);
  // Without a token, only a ledger entry for banked credits shows that this was a credit pack.
  return entry && entry->entry_type == WalletLedgerEntryType::CreditBanked ? Tracked : Skipped;
}

Treatment classify(const Run&, const stripe::Invoice& invoice) {
  const auto& reason = invoice.billing_reason;
  // An update counts only if it is known to pay for a whole period. If that can't be determined,
  // it is skipped.
  bool is_for_period = reason == "subscription_create" || reason == "subscription_cycle" ||
                       (reason == "subscription_update" && invoice.pays_for_whole_period().value_or(false));
  // The id is required because clues_of dereferences it.
  return invoice.id && is_for_period ? Tracked : Skipped;
}

// Returns false if the payer can't be found.
Result<bool> upsert_event(Run& run, const PayerClues& clues, InsertUserSpendEvent event) {
  event.maybe_user_token = run.attribution.resolve_user(clues);
  // Tried only after the loaded data gave no answer, as it can cost a query and a request to
  // Stripe.
  if (!event.maybe_user_token && run.args.deep_attribution)
    event.maybe_user_token = run.attribution.deep_resolve_user(clues);
  if (!event.maybe_user_token) return false;
  // The ledger adds the credits and its token no matter which clue identified the user.
  if (const auto* entry = run.attribution.ledger_entry_for(clues.stripe_object_id)) {
    event.maybe_credits_granted = credits_granted(entry->credits_delta);
    event.maybe_wallet_ledger_entry_token = entry->ledger_token;
  }
  // The only step that a dry run leaves out, so its counts match those of a real run in which each
  // insert succeeds.
  if (!run.args.dry_run) TRY(mysql_queries::insert_user_spend_event(run.write_pool, event));
  return true;
}

// Returns the cursor for the next page. Fails if there is none, because the list would otherwise start from the
// beginning.
template <class Object>
Result<std::string> cursor_behind(const std::vector<Object>& page) {
  // Searches from the end because the last object may lack an id. For in_3, in_4 and one without
  // an id, the cursor is in_4.
  for (const auto& object : page | std::views::reverse)
    if (std::optional<std::string> id = object.id) return *id;
  return fail("can't request the next page because nothing on the last one has an id");
}

// Returns the number of events.
template <class Object>
Result<uint64_t> backfill(Run& run, const Pass<Object>& pass) {
  log_info("Enumerating Stripe {} since {} …", pass.listed, run.args.since);
  uint64_t pages = 0, tracked = 0, events = 0;
  for (std::optional<std::string> cursor;;) {
    auto page = TRY((run.stripe.*pass.list)(run.since, cursor));
    ++pages;
    // An empty page ends the list even if it claims that there are more, since it offers no
    // cursor.
    if (page.items().empty()) break;
    for (const auto& object : page.items()) {
      // Counts tracked objects, including those without a user. With a limit of 1, the first
      // tracked object is handled and the pass ends at whatever follows it. The first page is
      // fetched even with a limit of 0.
      if (run.args.limit && tracked >= *run.args.limit) return events;
      auto treatment = classify(run, object);
      if (treatment == Skipped) ++run.skipped;
      if (treatment != Tracked) continue;
      ++tracked;
      auto event = spend_event_of(object);
      // upsert_event receives a copy, so the event can still be moved into the report, without a
      // user token.
      if (TRY(upsert_event(run, clues_of(object), event))) ++events;
      else run.unattributed.push_back({pass.kind, std::move(event)});
    }
    log_info("  {} page {}: {} fetched | {}={} skipped={} unattributed={}", pass.list_name, pages, page.items().size(),
             pass.counter, events, run.skipped, run.unattributed.size());
    if (!page.has_more) break;
    cursor = TRY(cursor_behind(page.items()));
  }
  log_info("{} done: {} {} event(s) across {} page(s).", pass.title, events, pass.event, pages);
  return events;
}

Result<void> write_unattributed_report(const std::string& path, const std::vector<UnattributedRow>& rows) {
  // Replaces an earlier report. If there are no rows the file consists of the header, and a dry
  // run writes it too.
  std::ofstream file(path);
  file << "kind,stripe_object_id,amount_usd_cents,stripe_customer_id,occurred_at,reason\n";
  for (const auto& [kind, payment] : rows) {
    auto time = format_rfc3339(payment.payment_occurred_at);
    // The offset is written as digits instead: 2026-02-03T04:05:06Z becomes
    // 2026-02-03T04:05:06+00:00.
    time.pop_back();  // "Z"
    file << fmt::format("{},{},{},{},{}+00:00,no user_token in metadata/ledger/customer_link\n", kind,
                        *payment.source_object_id, payment.amount_usd_cents,
                        payment.maybe_stripe_customer_id.value_or(""), time);
  }
  // Closing flushes the buffer, so the check below notices a failed write as well as a file that
  // couldn't be opened.
  file.close();
  if (!file) return fail(fmt::format("{}: {}", path, std::strerror(errno)));
  if (!rows.empty()) log_warn("{} payment(s) could not be linked to a user — see {}", rows.size(), path);
  return {};
}

void log_summary(const Run& run, uint64_t credit_pack_events, uint64_t subscription_events, double seconds) {
  log_info("==== BACKFILL SUMMARY ====");
  log_info("  credit-pack purchases upserted: {}", credit_pack_events);
  log_info("  subscription payments upserted: {}", subscription_events);
  log_info("  skipped (not a tracked type):   {}", run.skipped);
  log_info("  UNATTRIBUTED (no user account): {} -> {}", run.unattributed.size(), run.args.unattributed_report);
  // The lower bound of a millisecond prevents a division by zero. Only events count for the rate,
  // not skipped or unattributed payments.
  log_info("  elapsed: {:.1f}s ({:.0f} payments/sec)", seconds,
           static_cast<double>(credit_pack_events + subscription_events) / std::max(seconds, 0.001));
  if (run.args.dry_run) log_info("  (dry run — NOTHING was written to the database)");
}

}  // namespace

Result<void> backfill_user_spend_events(const BackfillUserSpendEventsArgs& args, const mysql::Pool& read_pool,
                                        const mysql::Pool& write_pool, const stripe::StripeApi& stripe) {
  Stopwatch elapsed;
  // Checked before the database or Stripe is used, so a wrong date costs nothing.
  auto first_day = parse_date(args.since);
  if (!first_day) return fail(fmt::format("invalid --since {} (want YYYY-MM-DD): not a date", quoted_text(args.since)));
  // Midnight UTC at the start of that day. The same instant limits the ledger entries and both of
  // Stripe's lists.
  DateTime since = std::chrono::sys_days(*first_day);
  log_info("Backfill user_spend_events since {} 00:00:00 UTC (UTC). dry_run={}", args.since, args.dry_run);

  // Has to be complete before the first pass, because even classifying a payment consults the
  // ledger.
  auto attribution = TRY(Attribution::load(read_pool, stripe, since));
  Run run{args, since, stripe, write_pool, std::move(attribution)};
  auto credit_pack_events = TRY(backfill(run, payment_intents));
  auto subscription_events = TRY(backfill(run, invoices));
  TRY(write_unattributed_report(args.unattributed_report, run.unattributed));
  log_summary(run, credit_pack_events, subscription_events, elapsed.milliseconds() / 1000);
  return {};
}
