/*
 * Reads the body of a Stripe webhook request and hands it, unparsed, to the handler for one of two
 * Stripe accounts. Both endpoints go through deliver(), which limits the size of the body and
 * reports success only if the handler succeeded. They differ in the account and in what else the
 * handler gets: a lookup of plans or the pager.
 */
#include "service/plugins/billing/stripe/webhook.h"
#include "service/plugins/billing_zentile/endpoints/webhook/webhook.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/state/server_state.h"
#include "service/web/lumora_web/state/stripe_accounts.h"

using WebhookResult = Result<JsonReply<SimpleGenericJsonSuccess>, StripeWebhookError>;

// Passes on the body byte for byte, as it was signed.
template <class Handle>
static WebhookResult deliver(const Call& call, Handle&& handle) {
  constexpr size_t largest_body = 262'144;
  auto body = call.request.read_body(largest_body);
  // The handler is not called if the body can't be read.
  if (!body) return http::Response{.status = body.error().status(), .body = body.error().message};
  // An error returns here, so Stripe gets no success and delivers the event again later.
  TRY(handle(*body));
  return SimpleGenericJsonSuccess{};
}

static WebhookResult stripe_webhook(Call& call, UnreadJson) {
  const auto& plans = call.server.premium_plans.by_stripe_product_id;
  auto find_plan = [&](std::string_view product_id) {
    auto found = plans.find(product_id);
    // An unknown product is no error here; the handler gets nullopt for it.
    return found == plans.end() ? std::nullopt : std::optional(found->second.slug);
  };
  return deliver(call, [&](std::string_view body) {
    return handle_stripe_webhook(call.server.stripe->murmela, call.server.mysql, find_plan, call.request, body);
  });
}

static WebhookResult stripe_zentile_webhook(Call& call, UnreadJson) {
  return deliver(call, [&](std::string_view body) {
    return handle_stripe_zentile_webhook(call.server.stripe->zentile, call.server.mysql, call.server.pager,
                                         call.request, body);
  });
}

http::Response stripe_webhook_handler(Call& call) { return answer(call, stripe_webhook); }
http::Response stripe_zentile_webhook_handler(Call& call) { return answer(call, stripe_zentile_webhook); }
