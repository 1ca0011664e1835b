#include "api_clients/resend_client/resend_client.h"

#include "lib/http_client/http_client.h"
#include "lib/json/json.h"
#include "lib/smtp/message.h"

namespace {

struct SendEmailRequest {
  std::string from;
  std::vector<std::string> to;
  std::string subject, html;
};

struct Refusal {
  std::string name;  // "validation_error"
};

}  // namespace

Result<void, EmailError> send_email(const ProviderSettings& resend, const Email& email) {
  auto recipient = smtp::Mailbox::parse(email.to);
  if (!recipient) return fail(EmailError{recipient.error().message()});
  auto response = http::fetch({
      .method = "POST",
      .url = resend.base_url + "/emails",
      .headers = {{"Authorization", "Bearer " + resend.api_key}, {"Content-Type", "application/json"}},
      .body = json::write(SendEmailRequest{email.from, {recipient->address}, email.subject, email.html}),
      .timeout = std::chrono::seconds(15),
      .redirects = 0,
  });
  if (!response) return fail(EmailError{response.error().message, response.error().was_sent});
  if (response->is_success()) return {};
  // Reports only the name of the error, because the rest of the response may repeat the email, including secrets.
  auto refusal = json::read<Refusal>(response->body);
  return fail(EmailError{
      fmt::format("Resend returned HTTP {}: {}", response->status, refusal ? refusal->name : "no reason given")});
}
