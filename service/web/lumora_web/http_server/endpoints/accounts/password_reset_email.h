#pragma once
#include "api_clients/provider_settings.h"
#include "lib/bootstrap/server_environment.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"

// Sends an email with a link to the web site's page for a new password. The link contains the reset code. The senders
// and web sites are settings: ZENTILE_EMAIL_SENDER, ZENTILE_WEBSITE_URL, MURMELA_EMAIL_SENDER and MURMELA_WEBSITE_URL.
// In development, LOCAL_WEBSITE_URL replaces both web sites.
Result<void> send_password_reset_email(const ProviderSettings& email, std::string_view address,
                                       std::string_view public_reset_token, DomainBranding branding,
                                       ServerEnvironment environment);
