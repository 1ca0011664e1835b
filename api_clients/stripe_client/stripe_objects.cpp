#include "api_clients/stripe_client/stripe_objects.h"

#include "lib/time/time.h"

namespace stripe {

struct ExpandedObject {
  std::string id;
};

bool Reference::read_json(json::Reader& reader) {
  if (reader.peek() != '{') return reader.value(id);
  ExpandedObject object;
  if (!reader.value(object)) return false;
  id = std::move(object.id);
  return true;
}

std::optional<std::string> id_of(const std::optional<Reference>& reference) {
  return reference ? std::optional(reference->id) : std::nullopt;
}

std::optional<std::string> get_metadata_user_token(const Metadata& metadata) {
  if (!metadata) return std::nullopt;
  auto found = metadata->find("user_token");
  return found == metadata->end() ? std::nullopt : std::optional(found->second);
}

std::optional<DateTime> to_date_time(UnixTime time) {
  // Leaves room for the days that are added to the end of a billing period.
  constexpr DateTime latest = std::chrono::sys_days(std::chrono::year(9999) / 1 / 1);
  DateTime converted{std::chrono::seconds(time)};
  return time >= 0 && converted <= latest ? std::optional(converted) : std::nullopt;
}

DateTime to_date_time_or_now(UnixTime time) { return to_date_time(time).value_or(utc_now()); }

bool InvoiceLine::is_for_whole_period() const {
  auto origin = parent.value_or(InvoiceLineParent{});
  bool is_proration = proration || origin.subscription_item_details.value_or(LineOrigin{}).proration ||
                      origin.invoice_item_details.value_or(LineOrigin{}).proration;
  bool is_single_thing = period && period->start == period->end;
  return !is_proration && !is_single_thing;
}

std::optional<std::string> InvoiceLine::product_id() const {
  auto details = pricing.value_or(LinePricing{}).price_details;
  return id_of((details ? details : price).value_or(LinePrice{}).product);
}

std::optional<bool> Invoice::pays_for_whole_period() const {
  if (amount_paid <= 0) return false;  // credit from an earlier change covered it
  const List<InvoiceLine>& known = lines;
  if (std::ranges::any_of(known.items(), &InvoiceLine::is_for_whole_period)) return true;
  bool are_all_known = !known.items().empty() && !known.has_more;
  return are_all_known ? std::optional(false) : std::nullopt;
}

SubscriptionDetails Invoice::subscription_details() const {
  auto details = parent.value_or(InvoiceParent{}).subscription_details.value_or(SubscriptionDetails{});
  if (subscription) details.subscription = subscription;
  return details;
}

}  // namespace stripe
