/*
 * Lists accounts for moderators, newest first, with either one row per account or one row per
 * subscription. Both lists page by account ID and continue below the cursor. Both also ask for one
 * row more than the page holds, which shows whether another page follows.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

static constexpr std::string_view user_columns = R"(
        u.id,
        u.token,
        u.username,
        u.display_name,
        u.username_is_not_customized,
        u.email_address,
        u.email_confirmed,
        u.is_without_password,
        u.ip_address_creation,
        u.maybe_source,
        u.maybe_signup_method,
        u.created_at,
        u.maybe_referral_url,
        u.is_temporary)";

Result<NewestFirstPage<ListUsersBySignupDateRow>, DatabaseError> list_users_by_signup_date_for_moderation(
    Transactor db, std::optional<uint64_t> maybe_cursor, uint32_t page_size) {
  auto statement = fmt::format(R"(
      SELECT {}
      FROM users AS u
      WHERE u.id < ?
        AND u.user_deleted_at IS NULL
        AND u.mod_deleted_at IS NULL
      ORDER BY u.id DESC
      LIMIT ?)",
                               user_columns);
  // The size is widened before 1 is added, so the largest uint32_t doesn't wrap around to 0.
  auto rows =
      db.fetch_all<ListUsersBySignupDateRow>(statement, cursor_or_newest(maybe_cursor), uint64_t(page_size) + 1);
  return cut_page(
      TRY(log_failure(LogLevel::Warn, "list_users_by_signup_date_for_moderation query error", std::move(rows))),
      page_size);
}

// Can run twice for a page: first for the IDs below the cursor, then for a single account. An
// account with three subscriptions gives three rows, and one without any gives none.
static auto fetch_subscribing_users(Transactor db, std::string_view condition, uint64_t id, uint64_t limit) {
  auto statement = fmt::format(R"(
      SELECT {},
        us.subscription_namespace,
        us.subscription_product_slug,
        us.maybe_stripe_subscription_id,
        us.maybe_stripe_customer_id,
        us.maybe_stripe_product_id,
        us.maybe_stripe_price_id,
        us.maybe_stripe_subscription_status,
        us.maybe_stripe_recurring_interval,
        us.maybe_stripe_invoice_is_paid,
        us.maybe_cancel_at,
        us.maybe_canceled_at
      FROM users AS u
      INNER JOIN user_subscriptions AS us ON u.token = us.user_token
      WHERE {}
        AND u.user_deleted_at IS NULL
        AND u.mod_deleted_at IS NULL
      ORDER BY u.id DESC, us.id ASC
      LIMIT ?)",
                               user_columns, condition);
  return log_failure(LogLevel::Warn, "list_subscribing_users_by_signup_date_for_moderation query error",
                     db.fetch_all<ListSubscribingUsersBySignupDateRow>(statement, id, limit));
}

Result<NewestFirstPage<ListSubscribingUsersBySignupDateRow>, DatabaseError>
list_subscribing_users_by_signup_date_for_moderation(Transactor db, std::optional<uint64_t> maybe_cursor,
                                                     uint32_t page_size) {
  auto rows = TRY(fetch_subscribing_users(db, "u.id < ?", cursor_or_newest(maybe_cursor), uint64_t(page_size) + 1));
  // Without this, page_size - 1 below would wrap around.
  if (page_size == 0) return {};
  // No extra row came back, so this is the last page and has no cursor.
  if (rows.size() <= page_size) return {{std::move(rows), std::nullopt}};
  // The next page starts after the last account, so this page must include all rows of that account.
  uint64_t last = rows[page_size - 1].user.id;
  // IDs fall from row to row, so this drops the last account and what follows it, and its reread
  // rows belong at the end. With a page size of 2 and IDs 9, 8, 8, the last ID is 8: the row of 9
  // stays, all rows of 8 are added, and the page exceeds its size.
  std::erase_if(rows, [&](const auto& row) { return row.user.id <= last; });
  for (auto& row : TRY(fetch_subscribing_users(db, "u.id = ?", last, UINT64_MAX))) rows.push_back(std::move(row));
  return {{std::move(rows), last}};
}

}  // namespace mysql_queries
