#pragma once
// What handlers want to know of a request besides its caller. None of this can fail.
#include <optional>
#include <string>

#include "lib/http_server/http_server.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

// Which kind of client the User-Agent names; none without one.
std::optional<PlatformType> get_request_platform_type(const http::Request& request);

enum class DomainBranding : uint8_t { ZentileMain, ZentileSite, Murmela, Lumora };
constexpr auto words_of(DomainBranding) { return words("zentile_main", "zentile_site", "murmela", "lumora"); }

// The web site that the request came from, by its Origin, else by its Host. The creative tool's two sites are told by
// the settings ZENTILE_MAIN_DOMAIN and ZENTILE_SITE_DOMAIN.
std::optional<DomainBranding> get_request_domain_branding(const http::Request& request);
std::optional<UserSignupSource> get_request_signup_source_enum(const http::Request& request);

// For queued jobs: a tag that sends them to certain workers, and a switch for their debug output.
std::optional<std::string> get_routing_tag_header(const http::Request& request);
bool has_debug_header(const http::Request& request);

// Whether the caller made the thing that it wants to change. Users are compared as soon as either side has one.
enum class CreatorTokenCheck : uint8_t { UserMatch, UserMismatch, VisitorMatch, VisitorMismatch, NoTokens };
CreatorTokenCheck check_creator_tokens(const std::optional<UserToken>& creator_user,
                                       const std::optional<UserToken>& caller_user,
                                       const std::optional<AnonymousVisitorTrackingToken>& creator_visitor,
                                       const std::optional<AnonymousVisitorTrackingToken>& caller_visitor);
