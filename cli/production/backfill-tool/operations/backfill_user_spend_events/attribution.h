#pragma once
// Finds the account that made a payment. Tokens and addresses are taken as Stripe has them: they only feed statistics.
#include "api_clients/stripe_client/stripe_client.h"
#include "schema/database/mysql_queries/queries/user_spend_events/backfill.h"

// What a payment tells of its payer.
struct PayerClues {
  std::string stripe_object_id;
  std::optional<UserToken> maybe_metadata_user_token;
  std::optional<std::string> maybe_customer_id, maybe_email;
};
PayerClues clues_of(const stripe::PaymentIntent& payment);
PayerClues clues_of(const stripe::Invoice& invoice);  // of one with an id

class Attribution {
 public:
  // Reads the ledger's payments since then, and the customers of all users.
  static Result<Attribution> load(const mysql::Pool& read_pool, const stripe::StripeApi& stripe, DateTime since);

  const mysql_queries::LedgerPaymentRef* ledger_entry_for(const std::string& stripe_object_id) const;
  // From memory.
  std::optional<UserToken> resolve_user(const PayerClues& clues) const;
  // By addresses, and by what Stripe knows of the customer, which is asked once. What fails finds nobody.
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
