#pragma once
// Sends a single email through Resend. If Resend is busy, this takes some seconds.
#include "api_clients/provider_settings.h"
#include "lib/result/result.h"

struct Email {
  std::string from;  // "Lumora <no-reply@example.com>"
  std::string to;    // one address; a name beside it is left out, because users choose it
  std::string subject, html;
};
Result<void> send_email(const ProviderSettings& resend, const Email& email);
