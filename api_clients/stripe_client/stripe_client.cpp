/*
 * Builds requests to Stripe, sends them with the secret key and parses the replies. Each public
 * call fills in a Request and gives it to ask, which lets send do the HTTP part and then reads the
 * body as the expected type. send puts the parameters into the body of a POST and into the query
 * string otherwise. A failure at either step becomes an Error whose text says what was being done,
 * and is_missing_customer depends on that text.
 */
#include "api_clients/stripe_client/stripe_client.h"

#include "lib/easyenv/env.h"
#include "lib/http_client/http_client.h"
#include "lib/text/text.h"

namespace stripe {

using http::percent_encode;

// Both sides are encoded, so an & or = inside a value doesn't split it. Adding {"limit", "1"} to
// "a=b" gives "a=b&limit=1". A name that is added twice is also sent twice.
void Form::add(std::initializer_list<Pair> pairs) {
  for (auto [name, value] : pairs)
    encoded_ += fmt::format("{}{}={}", encoded_.empty() ? "" : "&", percent_encode(name), percent_encode(value));
}

// A value that is present but empty is still sent, as "name=".
void Form::add_if_given(std::string_view name, const std::optional<std::string>& value) {
  if (value) add({{name, *value}});
}

// Searches for Stripe's own wording, which send copies from the response into the error. It has to
// occur within the part that truncate keeps.
bool is_missing_customer(const Error& error) { return error.message().contains("No such customer"); }

// The path starts with a slash and is put behind /v1 as it stands, so ids in it must already be
// percent-encoded.
struct StripeApi::Request {
  std::string method = "GET";
  std::string path;
  Form parameters = {};
  // Named in errors instead of the path, such as "customer cus_1".
  std::optional<std::string> object = {};
};

// Trims the key, since a newline at its end would otherwise get into the Authorization header. The
// address is read only here, so a later change of the variable doesn't affect an existing object.
StripeApi::StripeApi(std::string secret_key)
    : base_url_(get_env_string_optional("STRIPE_API_URL").value_or("https://api.stripe.com")),
      secret_key_(trim(secret_key)) {
  while (base_url_.ends_with('/')) base_url_.pop_back();
}

// Keeps up to 400 characters. If the result has fewer bytes than the text, something was cut, and
// an ellipsis shows it.
static std::string truncate(std::string_view text) {
  auto start = truncate_str(text, 400);
  return start.size() < text.size() ? start + "…" : start;
}

Result<std::string> StripeApi::send(const Request& request) const {
  auto url = fmt::format("{}/v1{}", base_url_, request.path);
  http::ClientRequest outgoing{.method = request.method,
                               .url = url,
                               .headers = {{"Authorization", "Bearer " + secret_key_}},
                               .connect_timeout = std::chrono::seconds(15),
                               .timeout = std::chrono::seconds(30),
                               .redirects = 0};
  const auto& parameters = request.parameters.encoded();
  if (request.method == "POST") {
    outgoing.headers.add("Content-Type", "application/x-www-form-urlencoded");
    outgoing.body = parameters;
  } else if (!parameters.empty()) {
    // Only outgoing.url gets the query. The message for a failed connection quotes url, which
    // stays without it.
    outgoing.url += "?" + parameters;
  }

  auto response = http::fetch(outgoing);
  if (!response) {
    // The connection can break after Stripe has acted on a POST, so this error doesn't prove that
    // nothing was created.
    bool is_broken_off = response.error().kind == http::ClientError::Kind::ConnectionLost;
    return fail(
        fmt::format("Stripe {} {}: {}", is_broken_off ? "read body" : request.method, url, response.error().display()));
  }
  if (response->is_success()) return std::move(response->body);
  // Gives "Stripe 404 Not Found retrieving customer cus_1: ..." with an object, and "Stripe 429
  // Too Many Requests on /invoices: ..." without one.
  return fail(fmt::format("Stripe {} {} {}: {}", response->status, http::reason_phrase(response->status),
                          request.object ? "retrieving " + *request.object : "on " + request.path,
                          truncate(response->body)));
}

// An error from send is passed on unchanged. Only a reply that can't be read is reported as
// "parsing customer cus_1: ..." or "parsing /invoices response: ...".
template <class Reply>
Result<Reply> StripeApi::ask(const Request& request) const {
  auto reply = json::read<Reply>(TRY(send(request)));
  if (reply) return *std::move(reply);
  return fail(
      fmt::format("parsing {}: {}", request.object.value_or(request.path + " response"), reply.error().display()));
}

Result<CheckoutSession> StripeApi::create_checkout_session(const Form& parameters) const {
  return ask<CheckoutSession>({.method = "POST", .path = "/checkout/sessions", .parameters = parameters});
}

Result<PortalSession> StripeApi::create_portal_session(const Form& parameters) const {
  return ask<PortalSession>({.method = "POST", .path = "/billing_portal/sessions", .parameters = parameters});
}

Result<List<CheckoutSession>> StripeApi::list_checkout_sessions(std::string_view payment_intent_id) const {
  return ask<List<CheckoutSession>>(
      {.path = "/checkout/sessions", .parameters = {{"payment_intent", payment_intent_id}, {"limit", "1"}}});
}

Result<List<LineItem>> StripeApi::list_line_items(std::string_view checkout_session_id) const {
  return ask<List<LineItem>>(
      {.path = fmt::format("/checkout/sessions/{}/line_items", percent_encode(checkout_session_id))});
}

Result<Subscription> StripeApi::retrieve_subscription(std::string_view id) const {
  return ask<Subscription>(
      {.path = "/subscriptions/" + percent_encode(id), .object = fmt::format("subscription {}", id)});
}

// The path gets the encoded id and the error the plain one: cus/1 is requested as
// /customers/cus%2F1 but reported as "customer cus/1".
Result<Customer> StripeApi::retrieve_customer(std::string_view id) const {
  return ask<Customer>({.path = "/customers/" + percent_encode(id), .object = fmt::format("customer {}", id)});
}

static Form page_parameters(DateTime since, const std::optional<std::string>& status,
                            const std::optional<std::string>& cursor) {
  // Objects created exactly at since are included. Stripe expects Unix seconds, so this relies on
  // DateTime counting in seconds.
  Form parameters{{"created[gte]", std::to_string(since.time_since_epoch().count())}};
  parameters.add_if_given("status", status);
  parameters.add({{"limit", "100"}});
  // Without a cursor, Stripe starts with the first page.
  parameters.add_if_given("starting_after", cursor);
  return parameters;
}

Result<List<Invoice>> StripeApi::list_paid_invoices(DateTime since, const std::optional<std::string>& cursor) const {
  return ask<List<Invoice>>({.path = "/invoices", .parameters = page_parameters(since, "paid", cursor)});
}

Result<List<PaymentIntent>> StripeApi::list_payment_intents(DateTime since,
                                                            const std::optional<std::string>& cursor) const {
  // No status is given, so the page can also contain payments that failed or aren't finished.
  return ask<List<PaymentIntent>>(
      {.path = "/payment_intents", .parameters = page_parameters(since, std::nullopt, cursor)});
}

}  // namespace stripe
