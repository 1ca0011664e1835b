#pragma once
#include <optional>
#include <string_view>

#include "lib/http/headers.h"
#include "lib/session_cookies/jwt_signer.h"

// The value of the newest cookie of that name which the signer has signed, or else of the newest. An older one may be
// left from before the cookies had a domain, and one of a site above this one comes along as well.
std::optional<std::string_view> find_signed_cookie(const http::Headers& headers, std::string_view name,
                                                   const JwtSigner& signer);
