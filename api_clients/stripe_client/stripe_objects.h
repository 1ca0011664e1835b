#pragma once
// Stripe's objects, reduced to the fields that we read. Stripe sends them in the API version to which the account is
// set, so some values may be in one of two places.
#include "lib/json/json.h"
#include "schema/public/enums/payments.h"

namespace stripe {

using reflect::Defaulted;

// A reference to another object. Stripe sends either its id or the whole object.
struct Reference {
  std::string id;
  bool read_json(json::Reader& reader);
  void write_json(json::Writer& writer) const { writer.value(id); }
};
std::optional<std::string> id_of(const std::optional<Reference>& reference);

// Keys and values that a checkout attached to the objects that it creates.
using Metadata = std::optional<std::map<std::string, std::string>>;
std::optional<std::string> get_metadata_user_token(const Metadata& metadata);

using UnixTime = int64_t;
// Returns nullopt if the database can't store the time.
std::optional<DateTime> to_date_time(UnixTime time);
DateTime to_date_time_or_now(UnixTime time);

template <class T>
struct List {
  Defaulted<std::vector<T>> data;
  Defaulted<bool> has_more;
  const std::vector<T>& items() const { return data.value; }
};

// Fields that many kinds of objects have.
struct AnyObject {
  std::optional<std::string> id;
  std::optional<Reference> customer;
  Metadata metadata;
};

struct Customer {
  std::optional<std::string> email;
  Metadata metadata;
  Defaulted<bool> deleted;
};

struct Recurring {
  StripeRecurringInterval interval;
};
struct Price {
  std::string id;
  std::optional<Reference> product;
  std::optional<Recurring> recurring;
};

struct BillingPeriod {
  std::optional<UnixTime> current_period_start, current_period_end;
};
struct SubscriptionItem {
  std::string id;
  std::optional<Price> price;
  reflect::Flattened<BillingPeriod> period;  // in newer versions
};
struct Subscription {
  std::string id;
  Reference customer;
  StripeSubscriptionStatus status;
  List<SubscriptionItem> items;
  reflect::Flattened<BillingPeriod> period;  // in older versions
  UnixTime start_date;
  std::optional<UnixTime> billing_cycle_anchor, cancel_at, canceled_at;
  Defaulted<bool> cancel_at_period_end, livemode;
  Metadata metadata;
};

struct LinePeriod {
  Defaulted<UnixTime> start, end;
};
struct LineOrigin {
  Defaulted<bool> proration;
};
struct InvoiceLineParent {
  std::optional<LineOrigin> subscription_item_details, invoice_item_details;
};
struct LinePrice {
  std::optional<Reference> product;
};
struct LinePricing {
  std::optional<LinePrice> price_details;
};
struct InvoiceLine {
  Metadata metadata;
  std::optional<LinePeriod> period;
  Defaulted<bool> proration;                // in older versions
  std::optional<InvoiceLineParent> parent;  // in newer ones
  std::optional<LinePrice> price;           // in older versions
  std::optional<LinePricing> pricing;       // in newer ones

  bool is_for_whole_period() const;               // not for the rest of a period, and not for a single purchase
  std::optional<std::string> product_id() const;  // from `price` or `pricing`
};
struct SubscriptionDetails {
  std::optional<Reference> subscription;
  Metadata metadata;
};
struct InvoiceParent {
  std::optional<SubscriptionDetails> subscription_details;
};
struct Invoice {
  std::optional<std::string> id, status, billing_reason;
  Defaulted<int64_t> amount_paid;  // cents
  Defaulted<UnixTime> created;
  Defaulted<bool> livemode;
  std::optional<Reference> customer;
  std::optional<std::string> customer_email;
  Metadata metadata;
  Defaulted<List<InvoiceLine>> lines;
  std::optional<Reference> subscription;  // in older versions
  std::optional<InvoiceParent> parent;    // in newer ones

  SubscriptionDetails subscription_details() const;  // from `subscription` or `parent`
  // Returns whether money was paid for a whole period of the subscription, and not only for the rest of a period after
  // a change. Returns nullopt if that can't be determined from the lines that come with the invoice, which are ten at
  // most.
  std::optional<bool> pays_for_whole_period() const;
};

struct PaymentIntent {
  std::string id;
  Defaulted<std::string> status;
  Defaulted<int64_t> amount_received;  // cents
  Defaulted<UnixTime> created;
  Defaulted<bool> livemode;
  std::optional<Reference> customer, latest_charge;
  Metadata metadata;

  bool has_succeeded() const { return status.value == "succeeded"; }
};

struct BuyerDetails {
  std::optional<std::string> email;
};
struct CheckoutSession {
  std::string id;
  std::optional<std::string> url;  // only while the session is open
  std::optional<Reference> invoice;
  std::optional<BuyerDetails> customer_details;
};
struct LineItem {
  std::optional<Price> price;
  std::optional<uint64_t> quantity;
};

struct PortalSession {
  std::string url;
};

}  // namespace stripe
