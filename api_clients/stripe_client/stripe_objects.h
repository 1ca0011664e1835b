#pragma once
// Stripe's objects, as far as they are read. Each account gets them in the API version that it is set to, so some
// values have two places.
#include "lib/json/json.h"
#include "schema/public/enums/payments.h"

namespace stripe {

using reflect::Defaulted;

// Another object: Stripe sends its id, or the whole of it.
struct Reference {
  std::string id;
  bool read_json(json::Reader& reader);
  void write_json(json::Writer& writer) const { writer.value(id); }
};
std::optional<std::string> id_of(const std::optional<Reference>& reference);

// What a checkout has written on the objects that come of it.
using Metadata = std::optional<std::map<std::string, std::string>>;
std::optional<std::string> get_metadata_user_token(const Metadata& metadata);

using UnixTime = int64_t;
// None for a time that the database could not keep.
std::optional<DateTime> to_date_time(UnixTime time);
DateTime to_date_time_or_now(UnixTime time);

template <class T>
struct List {
  Defaulted<std::vector<T>> data;
  Defaulted<bool> has_more;
  const std::vector<T>& items() const { return data.value; }
};

// What objects of many kinds tell.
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
struct InvoiceLine {
  Metadata metadata;
  std::optional<LinePeriod> period;
  Defaulted<bool> proration;                // in older versions
  std::optional<InvoiceLineParent> parent;  // in newer ones

  bool is_for_whole_period() const;  // not for the rest of one, nor for a single thing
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

  SubscriptionDetails subscription_details() const;  // from either place
  // Whether money was paid for a whole period of the subscription, and not only for the rest of one after a change.
  // None when the lines that come with the invoice, ten at most, don't tell.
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

struct CheckoutSession {
  std::string id;
  std::optional<std::string> url;  // while it is open
  std::optional<Reference> invoice;
};
struct LineItem {
  std::optional<Price> price;
  std::optional<uint64_t> quantity;
};

struct PortalSession {
  std::string url;
};

}  // namespace stripe
