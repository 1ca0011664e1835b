#pragma once
// Finds the account that made a payment. This trusts the user tokens and email addresses that Stripe has stored,
// because the result is only used for statistics.
#include "api_clients/stripe_client/stripe_client.h"
#include "schema/database/mysql_queries/queries/user_spend_events/backfill.h"

// The data in a payment that can identify its payer.
struct PayerClues {
  std::string stripe_object_id;
  std::optional<UserToken> maybe_metadata_user_token;
  std::optional<std::string> maybe_customer_id, maybe_email;
};
PayerClues clues_of(const stripe::PaymentIntent& payment);
PayerClues clues_of(const stripe::Invoice& invoice);  // the invoice must have an id

class Attribution {
 public:
  // Loads the ledger's payments since that time, and the Stripe customers of all users.
  static Result<Attribution> load(const mysql::Pool& read_pool, const stripe::StripeApi& stripe, DateTime since);

  const mysql_queries::LedgerPaymentRef* ledger_entry_for(const std::string& stripe_object_id) const;
  // Looks the user up in the loaded data.
  std::optional<UserToken> resolve_user(const PayerClues& clues) const;
  // Looks the user up by email address and by Stripe's record of the customer, which is fetched only once. Returns
  // nullopt if that fails.
  std::optional<UserToken> deep_resolve_user(const PayerClues& clues);

 private:
  Attribution(const mysql::Pool& read_pool, const stripe::StripeApi& stripe) : read_pool_(read_pool), stripe_(stripe) {}
  std::optional<UserToken> lookup_user_token_by_email(const std::optional<std::string>& email) const;
  std::optional<UserToken> user_of_customer(const std::string& customer_id) const;

  const mysql::Pool& read_pool_;
  const stripe::StripeApi& stripe_;
  std::map<std::string, mysql_queries::LedgerPaymentRef> ledger_payments_;
  std::map<std::string, UserToken> customer_links_;
  std::map<std::string, std::optional<UserToken>> customer_cache_;
};
