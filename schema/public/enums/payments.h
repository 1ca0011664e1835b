/*
 * Gives each payment enumeration its text form through overloads of words_of. The argument is
 * unnamed, so only its type picks the list, and a value's word is the one at the same position.
 * Adding, removing or moving a value without the same change to the words would therefore shift
 * the words of the values after it. PaymentsNamespace also has names_of and an error text of its
 * own.
 */
#pragma once
// Wallets, subscriptions and purchases.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off

// The product to which a customer, a wallet or a subscription belongs: the creative tool or the voice site.
enum class PaymentsNamespace : uint8_t { Zentile, Murmela };
constexpr auto words_of(PaymentsNamespace) { return words("zentile", "murmela"); }
constexpr auto names_of(PaymentsNamespace name) { return words_of(name); }
// The message names the field, not the C++ type: for the text foo it begins with "invalid
// subscription_namespace: " and ends with foo as quoted_text renders it.
inline std::string from_str_error(PaymentsNamespace, std::string_view text) {
  return "invalid subscription_namespace: " + quoted_text(text);
}

enum class PaymentSource : uint8_t { Stripe, Manual };
constexpr auto words_of(PaymentSource) { return words("stripe", "manual"); }

enum class PaymentEventType : uint8_t {
  SubscriptionInitial, SubscriptionRenewal, SubscriptionProrationUpgrade, SubscriptionProrationDowngrade,
  CreditPackPurchase, Refund, Chargeback, ManualAdjustment, SubscriptionMonthlyRefill,
};
// Counting from 0, Refund has the value 5, so "refund" must stay the sixth word.
constexpr auto words_of(PaymentEventType) {
  return words(
      "subscription_initial", "subscription_renewal", "subscription_proration_upgrade", "subscription_proration_downgrade",
      "credit_pack_purchase", "refund", "chargeback", "manual_adjustment", "subscription_monthly_refill");
}

enum class WalletLedgerEntryType : uint8_t {
  Create, CreditBanked, CreditMonthly, DeductMixed, DeductBanked, DeductMonthly,
  RefundBanked, StaffAddBanked,
};
constexpr auto words_of(WalletLedgerEntryType) {
  return words(
      "create", "credit_banked", "credit_monthly", "deduct_mixed", "deduct_banked", "deduct_monthly",
      "refund_banked", "staff_add_banked");
}

// These are the statuses of Stripe's own API, so their words must keep its spelling, such as
// "canceled" with one l.
enum class StripeSubscriptionStatus : uint8_t {
  Active, Canceled, Incomplete, IncompleteExpired, PastDue, Trialing, Unpaid, Paused,
};
constexpr auto words_of(StripeSubscriptionStatus) {
  return words(
      "active", "canceled", "incomplete", "incomplete_expired", "past_due", "trialing", "unpaid", "paused");
}

enum class StripeRecurringInterval : uint8_t { Day, Week, Month, Year };
constexpr auto words_of(StripeRecurringInterval) { return words("day", "week", "month", "year"); }

enum class ZentileCreditsPackSlug : uint8_t {
  Zentile1000, Zentile2500, Zentile5000, Zentile10000, Zentile25000, Zentile50000,
};
constexpr auto words_of(ZentileCreditsPackSlug) {
  return words(
      "zentile_1000", "zentile_2500", "zentile_5000", "zentile_10000", "zentile_25000", "zentile_50000");
}

enum class ZentileSubscriptionSlug : uint8_t { ZentileBasic, ZentilePro, ZentileMax };
constexpr auto words_of(ZentileSubscriptionSlug) { return words("zentile_basic", "zentile_pro", "zentile_max"); }
