#pragma once
// Jobs at the providers that send no webhooks and must be polled.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct PendingProviderJob {
  InferenceJobToken job_token;
  std::string request_id;  // the provider's id of the job
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::string creator_ip_address;
  reflect::IfReadable<Visibility> creator_set_visibility;  // always set in a listed job
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<WalletLedgerEntryToken> maybe_wallet_ledger_entry_token;
  reflect::IfReadable<PlatformType> maybe_platform_type;
  bool is_older_than_a_day;
};
// Returns up to 25,000 jobs that have neither succeeded nor failed. This includes cancelled jobs, because the provider
// continues to work on them and nothing else completes them. A row that can't be read is skipped with a warning, so
// that it doesn't block the others.
Result<std::vector<PendingProviderJob>, DatabaseError> list_pending_provider_jobs(
    Transactor db, InferenceJobExternalThirdParty provider);

// Locks the job, so that until the transaction ends, only this transaction can complete it. Returns false if the job
// has already succeeded or failed, or doesn't exist.
Result<bool, DatabaseError> lock_pending_job(Transactor transaction, const InferenceJobToken& job);

// Tries to make this connection the only one that works on the provider's jobs. Returns false if another one does. The
// lock is released when the connection is closed, or after 15 minutes without a query, in case its machine has crashed.
Result<bool, DatabaseError> try_to_lock_provider_jobs(Transactor connection, InferenceJobExternalThirdParty provider);

}  // namespace mysql_queries
