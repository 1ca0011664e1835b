/*
 * Reads pages of referrals with the names of both users, either for everyone or for one referrer.
 * Both lists build on the same SELECT and run from the highest id down. For the next page, pass
 * the id of the last item as the cursor: with ids 9, 7 and 4 and a limit of 2, the cursor 7 leads
 * to 4.
 */
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/user_referrals/user_referrals.h"

namespace mysql_queries {

// Pass only constants as conditions, since they are formatted into the SQL. A referral appears
// only if both users have a row in users.
static std::string select_where(std::string_view conditions) {
  return fmt::format(R"(
      SELECT
        ur.id,
        ur.invited_user_token,
        invited.username AS invited_username,
        invited.display_name AS invited_display_name,
        invited.email_address AS invited_email_address,
        ur.referrer_user_token,
        referrer.username AS referrer_username,
        referrer.display_name AS referrer_display_name,
        ur.maybe_referral_code_token,
        ur.maybe_referral_url,
        ur.maybe_landing_url,
        ur.created_at
      FROM user_referrals ur
      JOIN users invited ON invited.token = ur.invited_user_token
      JOIN users referrer ON referrer.token = ur.referrer_user_token
      WHERE {}
      ORDER BY ur.id DESC
      LIMIT ?)",
                     conditions);
}

Result<std::vector<UserReferralListItem>, DatabaseError> list_global_user_referrals(
    Transactor db, std::optional<uint64_t> maybe_cursor, int64_t limit) {
  return db.fetch_all<UserReferralListItem>(select_where("ur.id < ?"), cursor_or_newest(maybe_cursor), limit);
}

Result<std::vector<UserReferralListItem>, DatabaseError> list_user_referrals_for_user(
    Transactor db, std::string_view referrer_username, std::optional<uint64_t> maybe_cursor, int64_t limit) {
  // The name is matched through the join, so an unknown username gives an empty list and no error.
  return db.fetch_all<UserReferralListItem>(select_where("referrer.username = ? AND ur.id < ?"), referrer_username,
                                            cursor_or_newest(maybe_cursor), limit);
}

}  // namespace mysql_queries
