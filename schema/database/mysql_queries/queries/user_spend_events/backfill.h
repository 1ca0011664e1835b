#pragma once
// What tells who made a payment to the creative tool, when the spend events are rebuilt from Stripe.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct LedgerPaymentRef {
  std::string stripe_object_id;  // of a payment intent or an invoice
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

// Deleted accounts too.
Result<std::optional<UserToken>, DatabaseError> backfill_get_user_token_by_email(Transactor db,
                                                                                 std::string_view email_address);

}  // namespace mysql_queries
