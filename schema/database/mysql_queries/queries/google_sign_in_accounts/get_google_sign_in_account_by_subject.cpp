/*
 * Looks up a Google identity by its subject and adds the names of the linked user in the same
 * query.
 */
#include "schema/database/mysql_queries/queries/google_sign_in_accounts/google_sign_in_accounts.h"

namespace mysql_queries {

Result<std::optional<GoogleSignInAccount>, DatabaseError> get_google_sign_in_account_by_subject(
    Transactor db, std::string_view subject) {
  // The outer join keeps an account that has no user or whose user row is gone; the three columns
  // from `users` are then NULL. An unknown subject gives nullopt, not an error.
  return db.fetch_optional<GoogleSignInAccount>(R"(
      SELECT
        g.token,
        g.subject,
        g.maybe_user_token,
        g.email_address,
        g.is_email_verified,
        g.maybe_locale,
        g.maybe_name,
        g.maybe_given_name,
        g.maybe_family_name,
        g.created_at,
        g.updated_at,
        u.username AS maybe_username,
        u.display_name AS maybe_user_display_name,
        u.username_is_not_customized
      FROM google_sign_in_accounts AS g
      LEFT OUTER JOIN users AS u ON u.token = g.maybe_user_token
      WHERE g.subject = ?
      LIMIT 1)",
                                                subject);
}

}  // namespace mysql_queries
