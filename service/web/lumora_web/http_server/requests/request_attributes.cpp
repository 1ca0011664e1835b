/*
 * Derives attributes of a request from its headers, and compares the tokens of creators and
 * callers. A site is recognised by a marker within a host name: the branding tries the host of the
 * Origin and then the requested host, whereas the signup source relies on the Origin alone.
 * Missing or unusable headers lead to nullopt or false instead of an error. Settings are read at
 * their first use and then kept, so later changes to the environment have no effect.
 */
#include "service/web/lumora_web/http_server/requests/request_attributes.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "lib/text/text.h"

std::optional<PlatformType> get_request_platform_type(const http::Request& request) {
  auto header = get_request_user_agent(request);
  auto user_agent = trim(header ? *header : std::string_view());
  if (user_agent.empty()) return std::nullopt;
  // This name is compared before the conversion to lower case, so "Lumora-Client/1.2" counts as
  // Web.
  if (user_agent.starts_with("lumora-client")) return PlatformType::DesktopApp;
  auto program = to_ascii_lower(user_agent);
  if (program.starts_with("curl")) return PlatformType::Curl;
  if (program.starts_with("python-requests")) return PlatformType::PythonRequests;
  if (program.starts_with("postmanruntime")) return PlatformType::Postman;
  return PlatformType::Web;
}

static std::optional<DomainBranding> branding_of_host(std::string_view host) {
  // The order matters, because the first match wins: murmela.lumora.example contains two of the
  // markers and must be Murmela.
  static const std::pair<std::string, DomainBranding> markers[] = {
      {get_env_string_or_default("ZENTILE_MAIN_DOMAIN", ""), DomainBranding::ZentileMain},
      {get_env_string_or_default("ZENTILE_SITE_DOMAIN", ""), DomainBranding::ZentileSite},
      {"murmela", DomainBranding::Murmela},
      {"lumora", DomainBranding::Lumora},
  };
  // Each host contains the empty text, so a domain that isn't set must be skipped, or it would
  // match everything.
  for (const auto& [marker, branding] : markers)
    if (!marker.empty() && host.contains(marker)) return branding;
  return std::nullopt;
}

std::optional<DomainBranding> get_request_domain_branding(const http::Request& request) {
  auto origin = get_request_origin_uri(request);
  if (!origin) log_warn("Origin header error: {}", quoted_text(origin.error().message));
  // The result has three states: an error, no Origin, or a URI. The first two continue with the
  // host below, as does an Origin of an unknown site.
  if (origin && *origin)
    if (auto branding = branding_of_host((*origin)->host)) return branding;
  return branding_of_host(get_request_host(request).value_or(""));
}

std::optional<UserSignupSource> get_request_signup_source_enum(const http::Request& request) {
  auto origin = get_request_origin_uri(request);
  if (!origin || !*origin) return std::nullopt;
  auto branding = branding_of_host((*origin)->host);
  if (!branding) return std::nullopt;
  // Each enumerator needs a case that returns, because reaching the end of the function is
  // undefined behaviour.
  switch (*branding) {
    case DomainBranding::ZentileMain: return UserSignupSource::ZentileGetWeb;
    case DomainBranding::ZentileSite: return UserSignupSource::ZentileAiWeb;
    case DomainBranding::Murmela: return UserSignupSource::Murmela;
    case DomainBranding::Lumora: return UserSignupSource::Lumora;
  }
  std::unreachable();
}

std::optional<std::string> get_routing_tag_header(const http::Request& request) {
  auto tag = get_request_header_optional(request, "routing-tag");
  // A blank tag gives an empty text, not nullopt.
  return tag ? std::optional<std::string>(trim(*tag)) : std::nullopt;
}

bool has_debug_header(const http::Request& request) {
  static const auto name = get_env_string_or_default("DEBUG_MODE_HEADER_NAME", "toggle-trace-pane");
  return get_request_header_optional(request, name).has_value();
}

CreatorTokenCheck check_creator_tokens(const std::optional<UserToken>& creator_user,
                                       const std::optional<UserToken>& caller_user,
                                       const std::optional<AnonymousVisitorTrackingToken>& creator_visitor,
                                       const std::optional<AnonymousVisitorTrackingToken>& caller_visitor) {
  using enum CreatorTokenCheck;
  // An empty optional differs from one with a value, so a user on one side only is a mismatch.
  // Visitors aren't consulted then, even if they are equal.
  if (creator_user || caller_user) return creator_user == caller_user ? UserMatch : UserMismatch;
  if (creator_visitor || caller_visitor) return creator_visitor == caller_visitor ? VisitorMatch : VisitorMismatch;
  return NoTokens;
}
