#pragma once
#include <optional>
#include <string_view>

#include "lib/http/headers.h"
#include "lib/session_cookies/jwt_signer.h"

// Returns the value of the newest cookie with this name that the signer has signed, or else of the newest one. There
// may be several: older ones from before the cookies had a domain, and those of a parent domain.
std::optional<std::string_view> find_signed_cookie(const http::Headers& headers, std::string_view name,
                                                   const JwtSigner& signer);
