/*
 * Cleans what staff typed according to its kind, then runs the query for that kind.
 */
#include "service/web/lumora_web/http_server/endpoints/moderation/user_lookup.h"

#include "lib/input_checks/input_checks.h"
#include "lib/text/text.h"

// The comparison is case-sensitive: "U:Old" counts as a token, but "u:Old" doesn't.
bool is_user_token(std::string_view text) { return text.starts_with(UserToken::prefix()) || text.starts_with("U:"); }

// A token keeps its case, because tokens that differ in case are different. Addresses go through
// clean_email_address(), which does more than trim.
UserLookup::UserLookup(Kind kind, std::string_view typed)
    : kind(kind), text(kind == Email ? clean_email_address(typed) : std::string(trim(typed))) {
  if (kind == Username) text = to_lower(text);
}

std::string UserLookup::debug() const { return fmt::format("{}({})", to_str(kind), quoted_text(text)); }

Result<std::optional<mysql_queries::LookupUserForModerationResult>, DatabaseError> look_up_user(
    Transactor db, const UserLookup& lookup) {
  if (lookup.kind == UserLookup::Token) return mysql_queries::lookup_user_for_moderation_by_token(db, lookup.text);
  if (lookup.kind == UserLookup::Email) return mysql_queries::lookup_user_for_moderation_by_email(db, lookup.text);
  return mysql_queries::lookup_user_for_moderation_by_username(db, lookup.text);
}
