#pragma once
// Attributes of a request that handlers need, besides its caller. These functions never fail.
#include <optional>
#include <string>

#include "lib/http_server/http_server.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

// Returns the kind of client that the User-Agent names, or nullopt if there is none.
std::optional<PlatformType> get_request_platform_type(const http::Request& request);

enum class DomainBranding : uint8_t { ZentileMain, ZentileSite, Murmela, Lumora };
constexpr auto words_of(DomainBranding) { return words("zentile_main", "zentile_site", "murmela", "lumora"); }

// Returns the web site from which the request came, according to its Origin or else its Host. The settings
// ZENTILE_MAIN_DOMAIN and ZENTILE_SITE_DOMAIN name the two sites of the creative tool.
std::optional<DomainBranding> get_request_domain_branding(const http::Request& request);
std::optional<UserSignupSource> get_request_signup_source_enum(const http::Request& request);

// Headers for queued jobs: a tag that routes the job to certain workers, and a switch for its debug output.
std::optional<std::string> get_routing_tag_header(const http::Request& request);
bool has_debug_header(const http::Request& request);

// Returns whether the caller created the item that they want to change. Compares users if either side has one, and
// otherwise visitors.
enum class CreatorTokenCheck : uint8_t { UserMatch, UserMismatch, VisitorMatch, VisitorMismatch, NoTokens };
CreatorTokenCheck check_creator_tokens(const std::optional<UserToken>& creator_user,
                                       const std::optional<UserToken>& caller_user,
                                       const std::optional<AnonymousVisitorTrackingToken>& creator_visitor,
                                       const std::optional<AnonymousVisitorTrackingToken>& caller_visitor);
