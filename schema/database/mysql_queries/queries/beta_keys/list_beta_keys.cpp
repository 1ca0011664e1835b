/*
 * Lists beta keys page by page, with the names of the users involved. From the same options,
 * query_builder makes one statement that counts the matching keys and one that reads the page; the
 * shared joins and conditions keep the count in line with the rows.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/beta_keys/beta_keys.h"

namespace mysql_queries {

// The names and their order follow the fields of BetaKeyListItem, so change both together.
static constexpr std::string_view item_columns = R"(
        b.creator_user_token,
        b.maybe_referrer_user_token,
        b.maybe_redeemer_user_token,
        b.token,
        b.product,
        b.key_value,
        creator.username AS creator_username,
        creator.display_name AS creator_display_name,
        creator.email_gravatar_hash AS creator_gravatar_hash,
        referrer.username AS maybe_referrer_username,
        referrer.display_name AS maybe_referrer_display_name,
        referrer.email_gravatar_hash AS maybe_referrer_gravatar_hash,
        redeemer.username AS maybe_redeemer_username,
        redeemer.display_name AS maybe_redeemer_display_name,
        redeemer.email_gravatar_hash AS maybe_redeemer_gravatar_hash,
        b.is_distributed,
        b.maybe_notes,
        b.created_at,
        b.maybe_redeemed_at)";

namespace {

struct Query {
  std::string statement;
  mysql::Parameters parameters;
};

}  // namespace

// The inner join drops keys whose creator has no users row, while a missing referrer or redeemer
// only leaves NULLs. The referrer token is bound as a parameter; just fixed text and numbers are
// written into the statement.
static Query query_builder(std::string_view columns, const BetaKeyListOptions& options, bool add_paging) {
  Query query{fmt::format(R"(
      SELECT {}
      FROM beta_keys AS b
      JOIN users AS creator ON b.creator_user_token = creator.token
      LEFT OUTER JOIN users AS referrer ON b.maybe_referrer_user_token = referrer.token
      LEFT OUTER JOIN users AS redeemer ON b.maybe_redeemer_user_token = redeemer.token)",
                          columns)};
  // The first condition needs WHERE and a second one AND: a referrer with the Redeemed filter
  // gives "WHERE b.maybe_referrer_user_token = ? AND b.maybe_redeemed_at IS NOT NULL".
  const char* before_condition = " WHERE ";
  if (options.maybe_referrer_user_token) {
    query.statement += " WHERE b.maybe_referrer_user_token = ?";
    query.parameters.emplace_back(*options.maybe_referrer_user_token);
    before_condition = " AND ";
  }
  if (options.filter != BetaKeyListFilter::All) {
    query.statement += before_condition;
    query.statement += options.filter == BetaKeyListFilter::Redeemed ? "b.maybe_redeemed_at IS NOT NULL"
                                                                     : "b.maybe_redeemed_at IS NULL";
  }
  // Sorting by id leaves no ties that could put a key on two pages.
  query.statement += options.sort_ascending ? " ORDER BY b.id ASC" : " ORDER BY b.id DESC";
  if (add_paging)
    query.statement +=
        fmt::format(" LIMIT {} OFFSET {}", options.page_size, page_offset(options.page_size, options.page_index));
  return query;
}

Result<BetaKeyPage> list_beta_keys(Transactor db, const BetaKeyListOptions& options) {
  // Zero has to be refused here because the page count below divides by it.
  if (options.page_size == 0) return fail("page size must be at least 1");
  auto count = query_builder("COUNT(b.id) AS total_count", options, false);
  log_info("count query: {}", quoted_text(count.statement));
  auto total_count = TRY(db.fetch_one<uint64_t>(count.statement, count.parameters));

  auto page = query_builder(item_columns, options, true);
  log_info("actual query: {}", quoted_text(page.statement));
  auto beta_keys = TRY(db.fetch_all<BetaKeyListItem>(page.statement, page.parameters));
  // Integer division drops a partial last page: 5 keys at size 2 give 2, and 1 key at size 2 gives
  // 0.
  return BetaKeyPage{std::move(beta_keys), static_cast<int64_t>(total_count / options.page_size)};
}

}  // namespace mysql_queries
