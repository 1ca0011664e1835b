/*
 * Rebuilds the spend summary of each user with spend activity, namespace by namespace. A
 * NamespacePass pages through the users, and for each one combines spend events, subscription and
 * score into one row that is written back. Errors of single users are reported and skipped, while
 * an error in listing users ends only that namespace. At the end the recorded failures are
 * forgotten if no namespace went wrong as a whole.
 */
#include "lib/log/log.h"
#include "lib/time/format_utc.h"
#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"
#include "service/job/spend_rollup_job/job/backfills.h"
#include "service/job/spend_rollup_job/job/report_failure.h"

using namespace mysql_queries;

namespace {

bool is_active(const UserSubscriptionStatusRow& subscription, DateTime now) {
  const auto& status = subscription.maybe_stripe_subscription_status;
  // A subscription that expires exactly at `now` is no longer active, and neither is one whose
  // status still says "active" after its expiry.
  return (status == "active" || status == "trialing") && subscription.subscription_expires_at > now;
}

// One pass over one namespace. The counters start at 0 for each, so the caller can judge
// namespaces separately.
struct NamespacePass {
  const Worker& worker;
  const RollupSettings& settings;
  PaymentsNamespace payments_namespace;
  DateTime now;  // the same for all users of a pass
  size_t processed = 0, upserted = 0;

  Result<void, DatabaseError> process_user(const UserToken& user) const {
    // Any failing query returns at once, before the upsert, so a summary is never written from
    // partial data.
    auto summary = compute_summary(TRY(list_user_spend_events_for_user(worker.mysql, user, payments_namespace)), now);
    summary.payments_namespace = payments_namespace;
    summary.user_token = user;
    // Without a subscription, the fields keep what compute_summary has set.
    if (auto subscription = TRY(get_active_subscription_status_for_user(worker.mysql, user, payments_namespace))) {
      summary.is_active_subscriber = is_active(*subscription, now);
      summary.maybe_subscription_interval = subscription->maybe_stripe_recurring_interval;
    }
    // Comes last because the score is computed from the summary as a whole, including the
    // subscription fields set above.
    summary.maybe_reengagement_score = reengagement_score(summary, settings.reengagement);
    return upsert_user_spend_summary(worker.mysql, summary);
  }

  void process_and_count(const UserToken& user) {
    if (auto written = process_user(user)) {
      ++upserted;
      worker.job_stats.increment_success_count();
    } else {
      report_failure(worker,
                     {fmt::format("User-summaries: failed for {} ({})", user, payments_namespace),
                      "spend-rollup: summary error", fmt::format("user={} ns={}", user, payments_namespace)},
                     written.error());
      worker.stop_flag.pause(settings.error_recovery_delay);
    }
    // Counts failed users too, so progress appears after 200, 400 and so on, even if none could be
    // written.
    if (++processed % 200 == 0)
      log_info("  user-summaries [{}]: {} processed, {} upserted so far…", payments_namespace, processed, upserted);
    worker.stop_flag.pause(settings.query_delay);
  }

  // Fails only if the users can't be listed.
  Result<void, DatabaseError> backfill_namespace() {
    log_info("User-summaries: backfilling namespace '{}'…", payments_namespace);
    // `last` is the position in the list: it starts as an empty token, and each page is requested
    // with the last user of the page before. A stop leaves the loop without an error.
    for (UserToken last; !worker.stop_flag.is_set();) {
      auto users = TRY(list_user_tokens_with_spend_activity(worker.mysql, payments_namespace, last,
                                                            settings.summary_user_page_size));
      if (users.empty()) {
        log_info("User-summaries: namespace '{}' done — {} processed, {} upserted.", payments_namespace, processed,
                 upserted);
        break;
      }
      // Once the stop flag is set, the rest of the page is skipped without work, and the outer
      // loop then ends.
      for (const UserToken& user : users)
        if (!worker.stop_flag.is_set()) process_and_count(user);
      // Moves on even if users of this page failed, so they aren't tried again in this pass. The
      // page can't be empty here.
      last = users.back();
    }
    return {};
  }
};

}  // namespace

void backfill_user_summaries(const Worker& worker, const RollupSettings& settings) {
  auto now = utc_now();
  log_info("User-summaries backfill starting (reference time {}).", format_utc(now));
  auto namespaces = list_payments_namespaces_with_spend_activity(worker.mysql);
  if (!namespaces)
    return report_failure(worker, {"User-summaries: listing namespaces failed", "spend-rollup: namespace list error"},
                          namespaces.error());
  size_t total = 0;
  bool has_worked = true;
  for (auto payments_namespace : *namespaces) {
    NamespacePass pass{worker, settings, payments_namespace, now};
    auto ended = pass.backfill_namespace();
    if (!ended)
      report_failure(worker,
                     {fmt::format("User-summaries: listing users for {} failed", payments_namespace),
                      "spend-rollup: user list error", fmt::format("ns={}", payments_namespace)},
                     ended.error());
    total += pass.upserted;
    // Once false, it stays false. A namespace with 5 users processed and none written spoils it,
    // whereas 1 written of 5, or no users at all, doesn't.
    has_worked = has_worked && ended && (pass.upserted > 0 || pass.processed == 0);
    // Returns before the failures are forgotten, since an interrupted run hasn't shown that all
    // namespaces work.
    if (worker.stop_flag.is_set()) return;
  }
  log_info("User-summaries backfill complete: {} user(s) upserted.", total);
  if (has_worked) worker.job_stats.forget_failures();
}
