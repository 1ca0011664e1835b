#pragma once
// Reads what Stripe posts to a webhook: one event, signed with the secret of that webhook.
#include "api_clients/stripe_client/stripe_objects.h"

namespace stripe {

struct Event {
  std::string id, type;  // "evt_1", "invoice.paid"
  DateTime created;
  bool livemode;
  int64_t pending_webhooks;
  std::string object_kind;  // "invoice"
  std::string object;       // the object's JSON

  template <class Object>
  Result<Object> read_object() const {
    auto read = json::read<Object>(object);
    if (!read) return fail(fmt::format("BadParse({})", read.error().display()));
    return *std::move(read);
  }
};

// Reads an event. `body` must be unchanged, and `signature_header` is the value of the header Stripe-Signature. The
// body is only parsed if the signature is valid and its timestamp is within five minutes of `now`.
Result<Event> construct_event(std::string_view body, std::string_view signature_header, std::string_view secret,
                              DateTime now);

}  // namespace stripe
