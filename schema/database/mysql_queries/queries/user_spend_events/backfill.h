#pragma once
// Queries that find out which user made a payment to the creative tool, for rebuilding the spend events from Stripe's
// data.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct LedgerPaymentRef {
  std::string stripe_object_id;  // the id of a payment intent or an invoice
  WalletLedgerEntryType entry_type;
  WalletLedgerEntryToken ledger_token;
  UserToken owner_user_token;
  int64_t credits_delta;
};
Result<std::vector<LedgerPaymentRef>, DatabaseError> backfill_list_zentile_ledger_payments(Transactor db,
                                                                                           DateTime since);

struct ZentileCustomerLink {
  std::string stripe_customer_id;
  UserToken user_token;
};
Result<std::vector<ZentileCustomerLink>, DatabaseError> backfill_list_zentile_customer_links(Transactor db);

// Also finds deleted accounts.
Result<std::optional<UserToken>, DatabaseError> backfill_get_user_token_by_email(Transactor db,
                                                                                 std::string_view email_address);

}  // namespace mysql_queries
