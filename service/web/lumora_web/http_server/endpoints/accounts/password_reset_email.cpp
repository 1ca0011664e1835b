#include "service/web/lumora_web/http_server/endpoints/accounts/password_reset_email.h"

#include "api_clients/resend_client/resend_client.h"
#include "lib/easyenv/env.h"

namespace {

struct BrandedMail {
  std::string_view brand;
  const char *sender_setting, *website_setting;
  std::string_view page;
};

constexpr BrandedMail mail_of(DomainBranding branding) {
  constexpr std::string_view zentile_page = "/forgot-password/verify";
  switch (branding) {
    case DomainBranding::Murmela:
      return {"Murmela", "MURMELA_EMAIL_SENDER", "MURMELA_WEBSITE_URL", "/password-reset/verify"};
    case DomainBranding::Lumora: return {"Lumora", "MURMELA_EMAIL_SENDER", "ZENTILE_WEBSITE_URL", zentile_page};
    case DomainBranding::ZentileMain:
    case DomainBranding::ZentileSite: break;
  }
  return {"Zentile", "ZENTILE_EMAIL_SENDER", "ZENTILE_WEBSITE_URL", zentile_page};
}

Result<std::string, EnvError> reset_page(const BrandedMail& mail, ServerEnvironment environment) {
  if (environment == ServerEnvironment::Development)
    return get_env_string_or_default("LOCAL_WEBSITE_URL", "http://localhost:7000") + "/password-reset/verify";
  return TRY(get_env_string_required(mail.website_setting)).append(mail.page);
}

}  // namespace

Result<void> send_password_reset_email(const ProviderSettings& email, std::string_view address,
                                       std::string_view public_reset_token, DomainBranding branding,
                                       ServerEnvironment environment) {
  auto mail = mail_of(branding);
  auto sender = TRY(get_env_string_required(mail.sender_setting));
  auto page = TRY(reset_page(mail, environment));
  auto html = fmt::format(R"(
      We received a request to reset your password on {0}.
      If this wasn't you, you can safely ignore this email.
      <br />
      <br />
      <a href="{1}?token={2}">Click here to reset your password!</a>
      <br />
      <br />
      If you can't click the link, here's the secret reset code: {2}
      <br />
      <br />
      Thank You,
      <br />
      <br />
      {0} Team
    )",
                          mail.brand, page, public_reset_token);
  return send_email(email, {.from = std::move(sender),
                            .to = std::string(address),
                            .subject = "Zentile Password Reset",
                            .html = std::move(html)});
}
