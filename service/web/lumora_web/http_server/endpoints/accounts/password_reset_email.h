#pragma once
#include "api_clients/provider_settings.h"
#include "lib/bootstrap/server_environment.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"

// The parts of an email with a reset code that depend on the web site on which the user requested it.
struct PasswordResetSite {
  std::string_view brand;
  std::string sender;
  std::string page;  // the full URL at which users enter the code and a new password
};

// Reads the settings ZENTILE_EMAIL_SENDER, ZENTILE_WEBSITE_URL, MURMELA_EMAIL_SENDER and MURMELA_WEBSITE_URL. If a site
// has no sender or no URL, uses that of the other site. In development, LOCAL_WEBSITE_URL replaces both URLs. Returns
// an error if no emails can be sent with the settings.
Result<PasswordResetSite> password_reset_site(const ProviderSettings& email, DomainBranding branding,
                                              ServerEnvironment environment);

// Sends an email with a link to the site's page for a new password. The link contains the reset code.
Result<void> send_password_reset_email(const ProviderSettings& email, const PasswordResetSite& site,
                                       std::string_view address, std::string_view public_reset_token);
