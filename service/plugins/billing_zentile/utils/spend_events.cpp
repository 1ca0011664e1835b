/*
 * Maps a Stripe payment to a spend row by overload: a payment intent becomes a credit pack
 * purchase, an invoice a subscription payment.
 */
#include "service/plugins/billing_zentile/utils/spend_events.h"

using mysql_queries::InsertUserSpendEvent;
using enum PaymentEventType;

// The payment intent is itself the source object, so its id goes into two fields. The amount is
// what was received, not what was requested.
InsertUserSpendEvent spend_event_of(const stripe::PaymentIntent& payment) {
  return {.payments_namespace = PaymentsNamespace::Zentile,
          .event_type = CreditPackPurchase,
          .amount_usd_cents = payment.amount_received,
          .payment_source = PaymentSource::Stripe,
          .source_object_id = payment.id,
          .maybe_stripe_customer_id = stripe::id_of(payment.customer),
          .maybe_stripe_payment_intent_id = payment.id,
          .maybe_stripe_charge_id = stripe::id_of(payment.latest_charge),
          .is_production = payment.livemode,
          .payment_occurred_at = stripe::to_date_time_or_now(payment.created)};
}

// Only the reason "subscription_create" marks a first payment; any other, such as
// "subscription_cycle", is booked as a renewal. No payment intent or charge is set, so the invoice
// id is the link back to Stripe.
InsertUserSpendEvent spend_event_of(const stripe::Invoice& invoice) {
  return {.payments_namespace = PaymentsNamespace::Zentile,
          .event_type = invoice.billing_reason == "subscription_create" ? SubscriptionInitial : SubscriptionRenewal,
          .amount_usd_cents = invoice.amount_paid,
          .payment_source = PaymentSource::Stripe,
          .source_object_id = invoice.id,
          .maybe_stripe_customer_id = stripe::id_of(invoice.customer),
          .maybe_stripe_invoice_id = invoice.id,
          .is_production = invoice.livemode,
          .payment_occurred_at = stripe::to_date_time_or_now(invoice.created)};
}
