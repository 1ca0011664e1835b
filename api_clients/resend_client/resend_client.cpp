#include "api_clients/resend_client/resend_client.h"

#include "lib/http_client/http_client.h"
#include "lib/json/json.h"
#include "lib/runtime/runtime.h"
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

// Returns the address without a name beside it. Some addresses don't follow the standard but exist, such as
// a..b@example.com. Resend decides about these.
Result<std::string> plain_address(const std::string& text) {
  auto mailbox = smtp::Mailbox::parse(text);
  if (mailbox) return std::move(mailbox->address);
  bool is_one_word = text.find_first_of(" \t\r\n,;:<>()\"") == text.npos && std::ranges::count(text, '@') == 1;
  if (!is_one_word) return fail(std::move(mailbox.error()));
  return text;
}

std::string error_name(const http::ClientResponse& response) {
  auto refusal = json::read<Refusal>(response.body);
  return refusal ? refusal->name : "no reason given";
}

// Returns whether Resend is only busy. If a quota is used up, the status is the same.
bool is_busy(const http::ClientResponse& response) {
  auto name = error_name(response);
  return response.status == 429 && name != "daily_quota_exceeded" && name != "monthly_quota_exceeded";
}

}  // namespace

Result<void> send_email(const ProviderSettings& resend, const Email& email) {
  auto recipient = TRY(plain_address(email.to));
  const http::ClientRequest request{
      .method = "POST",
      .url = resend.base_url + "/emails",
      .headers = {{"Authorization", "Bearer " + resend.api_key}, {"Content-Type", "application/json"}},
      .body = json::write(SendEmailRequest{email.from, {std::move(recipient)}, email.subject, email.html}),
      .timeout = std::chrono::seconds(15),
      .redirects = 0,
  };
  auto response = TRY(http::fetch(request));
  // Resend accepts only two emails per second, unless the account has a higher limit. These retries are enough for
  // more than 20 emails at once.
  for (int retries = 0; is_busy(response) && retries < 12; ++retries) {
    runtime::sleep_for(std::chrono::seconds(1));
    response = TRY(http::fetch(request));
  }
  if (response.is_success()) return {};
  // Reports only the name of the error, because the rest of the response may repeat the email, including secrets.
  return fail(fmt::format("Resend returned HTTP {}: {}", response.status, error_name(response)));
}
