/*
 * Asks World Labs about the operation of one pending job and then stores its world, fails it or
 * leaves it for a later pass. poll_one_job() chooses the path: a finished operation goes through
 * process_successful_job() to complete_job(), and one with an error goes to process_failed_job().
 * There the refund is committed before the job is marked as failed, in separate steps. If the
 * worker ends between them, the job is still pending, and the next poll finds the charge refunded
 * and only marks the job.
 */
#include "service/job/world_scene_job/poll_one_job.h"

#include "api_clients/worldlabs_api_client/get_operation.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "service/job/provider_poller/complete_job.h"
#include "service/job/provider_poller/fail_job.h"

// Viewers recognize splats by this extension and this MIME type.
static constexpr FileFormat spz{"splat", ".ceramic.spz", "application/gzip", MediaFileClass::Splat, MediaFileType::Spz};

static Result<PollOutcome> process_successful_job(const JobDependencies& with, const PendingProviderJob& job,
                                                  const std::optional<World>& world) {
  // A missing world and missing assets are both treated as empty assets, so each of them ends in
  // the check for the URL below.
  auto assets = world.value_or(World{}).assets.value_or(WorldAssets{});
  auto url = assets.spz_url_full_res();
  // A finished operation without a URL is an error at first, which leaves the job pending. After a
  // day, the result counts as gone, so that the job isn't polled forever.
  if (!url && job.is_older_than_a_day) return PollOutcome::Gone;
  if (!url)
    return fail(
        fmt::format("Completed operation {} has no {}", job.request_id, world ? "spz_url_full_res" : "world object"));
  if (!assets.thumbnail_url) log_info("No thumbnail_url for operation {}; skipping cover image.", job.request_id);
  return complete_job(with, job,
                      {.url = *url,
                       .cover_url = assets.thumbnail_url,
                       .format = spz,
                       .product = MediaFileOriginProductCategory::WorldGen,
                       .is_of_operation = true});
}

// Refunds a charge. It is refunded only once, however often this is called.
static Result<void> refund(const mysql::Pool& mysql, const InferenceJobToken& job,
                           const WalletLedgerEntryToken& charge) {
  auto failed_to = [&](std::string_view step, const DatabaseError& error) {
    return fail(
        fmt::format("Failed to {} refund transaction for job {} (ledger {}): {}", step, job, charge, debug(error)));
  };
  auto transaction = mysql.begin();
  if (!transaction) return failed_to("begin", transaction.error());
  auto refunded = mysql_queries::try_to_refund_ledger_entry(*transaction, charge);
  if (!refunded)
    return fail(fmt::format("Failed to refund ledger entry {} for job {}: {}", charge, job, refunded.error().debug()));
  const auto& summary = *refunded;
  // An empty summary means that an earlier call has refunded the charge. This counts as success,
  // because the caller would otherwise keep the job pending forever. Nothing was changed, so there
  // is nothing to commit.
  if (!summary) {
    log_info("Ledger entry {} for job {} was already refunded; proceeding to mark job failed.", charge, job);
    return {};
  }
  if (auto committed = transaction->commit(); !committed) return failed_to("commit", committed.error());
  log_info("Refunded {} credits for failed job {} (ledger {} → refund ledger {}).", summary->credits_refunded, job,
           charge, summary->refund_ledger_entry_token);
  return {};
}

// Once a job is marked as failed, it is never polled again. So it stays pending until it has been refunded.
void process_failed_job(const Worker& worker, const PendingProviderJob& job, const std::string& reason) {
  // A job without a charge has nothing to give back, but it must still be marked as failed below.
  if (!job.maybe_wallet_ledger_entry_token) {
    log_warn("Job {} has no wallet ledger entry token; skipping refund.", job.job_token);
  } else if (auto refunded = refund(worker.mysql, job.job_token, *job.maybe_wallet_ledger_entry_token); !refunded) {
    log_error("{}. Job will NOT be marked failed yet and will be retried next poll.", refunded.error().message());
    return;
  }
  log_warn("Operation for job {} failed: {}. Marking job failed.", job.job_token, reason);
  mark_job_failed(worker, job, reason, failure_category_of(reason));
}

PollOutcome poll_one_job(const JobDependencies& with, const PendingProviderJob& job) {
  auto operation = get_operation(with.provider, job.request_id, status_request_timeout);
  if (!operation) {
    log_warn("Error polling WorldLabs operation {} for job {}: {}", job.request_id, job.job_token,
             operation.error().debug());
    // The outcome depends on the job as well as on the HTTP status: after a 404, a new job stays
    // pending, while one older than a day is given up.
    return outcome_of_failure(job, operation.error().status);
  }
  // This comes before the check of `done`, because a failed operation can also be done. In the
  // other order, its job would be treated as a success without a world.
  if (operation->error) {
    auto reason = operation->error->message.value_or("unknown error");
    log_info("Operation {} failed: {}. Processing job {} as failed.", job.request_id, reason, job.job_token);
    process_failed_job(with.worker, job, reason);
  } else if (operation->done.value_or(false)) {
    log_info("Operation {} completed, processing job {}.", job.request_id, job.job_token);
    return count_completion(with.worker, job, "operation", process_successful_job(with, job, operation->world));
  } else {
    log_info("Operation {} for job {} is still in progress.", job.request_id, job.job_token);
  }
  // A failed operation is also an answer, even if its refund didn't work and the job stays
  // pending.
  return PollOutcome::Answered;
}
