/*
 * Reads the badges granted to one user by joining the grants to the badge definitions, so a grant
 * whose slug has no badge row is left out. There is no ORDER BY, so callers can't rely on the
 * order.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_badges/user_badges.h"

namespace mysql_queries {

Result<std::vector<UserBadgeForList>, DatabaseError> list_user_badges(Transactor db, const UserToken& user) {
  log_info("listing user badges");
  auto found = db.fetch_all<UserBadgeForList>(R"(
      SELECT
        badges.slug,
        badges.title,
        badges.description,
        badges.image_url,
        user_badges.created_at AS granted_at
      FROM badges
      JOIN user_badges ON badges.slug = user_badges.badge_slug
      WHERE user_badges.user_token = ?)",
                                              user);
  return log_failure(LogLevel::Warn, "user badges query error", std::move(found));
}

}  // namespace mysql_queries
