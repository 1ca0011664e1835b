#pragma once
// What Stripe posts to a webhook: one event, signed with a secret that belongs to that webhook.
#include "api_clients/stripe_client/stripe_objects.h"

namespace stripe {

struct Event {
  std::string id, type;  // "evt_1", "invoice.paid"
  DateTime created;
  bool livemode;
  int64_t pending_webhooks;
  std::string object_kind;  // "invoice"
  std::string object;       // its JSON

  template <class Object>
  Result<Object> read_object() const {
    auto read = json::read<Object>(object);
    if (!read) return fail(fmt::format("BadParse({})", read.error().display()));
    return *std::move(read);
  }
};

// Of the body as it came, and the header Stripe-Signature. Nothing is read before the signature fits, and that holds
// only within five minutes of its time.
Result<Event> construct_event(std::string_view body, std::string_view signature_header, std::string_view secret,
                              DateTime now);

}  // namespace stripe
