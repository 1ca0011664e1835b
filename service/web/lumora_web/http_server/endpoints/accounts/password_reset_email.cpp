/*
 * Finds the brand, the sender and the page for password reset emails, and sends them through
 * Resend. The branding selects names of settings, which are read from the environment on each
 * call, with the other site's as a replacement. Call password_reset_site first: it turns missing
 * settings into errors, and sending relies on its result without checking it again.
 */
#include "service/web/lumora_web/http_server/endpoints/accounts/password_reset_email.h"

#include "api_clients/resend_client/resend_client.h"
#include "lib/easyenv/env.h"

namespace {

struct SiteSettings {
  const char *sender, *url;  // the names of the settings
  std::string_view page;
};
constexpr SiteSettings zentile{"ZENTILE_EMAIL_SENDER", "ZENTILE_WEBSITE_URL", "/forgot-password/verify"};
constexpr SiteSettings murmela{"MURMELA_EMAIL_SENDER", "MURMELA_WEBSITE_URL", "/password-reset/verify"};

// The sender and the page are chosen separately and may belong to different sites. They are
// references because own_or_others compares addresses.
struct Brand {
  std::string_view name;
  const SiteSettings &sender, &page;
};

// Lumora has no settings of its own: it sends as Murmela and links to the page of Zentile. There
// is no default case, so that compilers can warn about a branding that isn't handled.
constexpr Brand brand_of(DomainBranding branding) {
  switch (branding) {
    case DomainBranding::Murmela: return {"Murmela", murmela, murmela};
    case DomainBranding::Lumora: return {"Lumora", murmela, zentile};
    case DomainBranding::ZentileMain:
    case DomainBranding::ZentileSite: break;
  }
  return {"Zentile", zentile, zentile};
}

// Both return an empty text if the setting is missing or empty.
std::string sender_of(const SiteSettings& site) { return get_env_string_or_default(site.sender, ""); }
// The path is added only to a URL that exists. A path alone wouldn't be empty, so own_or_others
// would not turn to the other site.
std::string page_of(const SiteSettings& site) {
  auto url = get_env_string_or_default(site.url, "");
  return url.empty() ? url : url.append(site.page);
}

// `site` must be one of the two constants and not a copy, as its address decides which one is the
// other. The path comes from the same site as the URL: if only ZENTILE_WEBSITE_URL is set,
// Murmela's users get that URL with "/forgot-password/verify".
std::string own_or_others(std::string (*read)(const SiteSettings&), const SiteSettings& site) {
  auto own = read(site);
  return own.empty() ? read(&site == &zentile ? murmela : zentile) : own;
}

}  // namespace

Result<PasswordResetSite> password_reset_site(const ProviderSettings& email, DomainBranding branding,
                                              ServerEnvironment environment) {
  auto brand = brand_of(branding);
  PasswordResetSite site{.brand = brand.name, .sender = own_or_others(sender_of, brand.sender)};
  if (environment == ServerEnvironment::Development)
    site.page = get_env_string_or_default("LOCAL_WEBSITE_URL", "http://localhost:7000") + "/password-reset/verify";
  else site.page = own_or_others(page_of, brand.page);
  // A replacement for Resend may not need a key.
  if (email.api_key.empty() && get_env_string_or_default("RESEND_API_URL", "").empty())
    return fail("RESEND_API_KEY is empty");
  if (site.sender.empty()) return fail("neither ZENTILE_EMAIL_SENDER nor MURMELA_EMAIL_SENDER is set");
  if (site.page.empty()) return fail("neither ZENTILE_WEBSITE_URL nor MURMELA_WEBSITE_URL is set");
  return site;
}

Result<void> send_password_reset_email(const ProviderSettings& email, const PasswordResetSite& site,
                                       std::string_view address, std::string_view public_reset_token) {
  // The values are inserted without any escaping, so the code may only contain characters that
  // mean nothing special in HTML or in a query string.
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
                          site.brand, site.page, public_reset_token);
  return send_email(
      email,
      {.from = site.sender, .to = std::string(address), .subject = "Zentile Password Reset", .html = std::move(html)});
}
