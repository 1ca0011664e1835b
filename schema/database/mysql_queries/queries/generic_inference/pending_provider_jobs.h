#pragma once
// Jobs at the providers that report nothing by themselves, and must be asked.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct PendingProviderJob {
  InferenceJobToken job_token;
  std::string request_id;  // by which the provider knows it
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::string creator_ip_address;
  reflect::IfReadable<Visibility> creator_set_visibility;  // never absent in a listed job
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<WalletLedgerEntryToken> maybe_wallet_ledger_entry_token;
  reflect::IfReadable<PlatformType> maybe_platform_type;
  bool is_older_than_a_day;
};
// Cancelled ones too: the provider works on, and nothing else settles them. A row that can't be read is left out with
// a warning, so that it doesn't hold up the others.
Result<std::vector<PendingProviderJob>, DatabaseError> list_pending_provider_jobs(
    Transactor db, InferenceJobExternalThirdParty provider);

// Until the transaction ends nobody else can end the job. False: somebody has done so already.
Result<bool, DatabaseError> lock_pending_job(Transactor transaction, const InferenceJobToken& job);

// Whether this connection alone may work on the provider's jobs. It keeps the right until it ends or has been silent
// for a quarter of an hour, as it is when its machine has vanished.
Result<bool, DatabaseError> try_to_lock_provider_jobs(Transactor connection, InferenceJobExternalThirdParty provider);

}  // namespace mysql_queries
