/*
 * Both lookups trim the input and search for it in lower case, while the partner text keeps the
 * visitor's own case. A failed code lookup is treated like an unknown code, so control falls
 * through to the user name.
 */
#include "service/web/lumora_web/http_server/web_utils/referral_info.h"

#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/user_referral_codes/user_referral_codes.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

static std::string partner_of(std::string_view text) { return std::string(truncate_bytes(text, 32)); }

ResolvedReferralInfo resolve_referral_info(Transactor db, const std::optional<std::string>& maybe_code,
                                           const std::optional<std::string>& maybe_username) {
  if (auto code = trim_or_empty(maybe_code)) {
    auto found = mysql_queries::lookup_referral_code_by_code(db, to_lower(*code));
    if (!found) log_warn("Referral code lookup failed (continuing): {}", debug(found.error()));
    else if (*found) return {partner_of(*code), (*found)->owner_user_token, (*found)->token};
  }
  auto username = trim_or_empty(maybe_username);
  if (!username) return {};
  auto user = mysql_queries::get_user_token_by_username(db, to_lower(*username));
  if (!user) log_warn("Referral user lookup failed (continuing): {}", debug(user.error()));
  // `*user` is itself optional: an unknown name, like a failed lookup, still yields the partner
  // text, but no user token.
  return {partner_of(*username), user ? *user : std::nullopt, std::nullopt};
}
