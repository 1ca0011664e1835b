/*
 * Lists log rows with the names of their creators, for everyone, one user or one event. The three
 * functions append their own conditions, order and limit to a shared SELECT, whose outer join
 * keeps rows without a known user. The two paged lists go back from a cursor and fetch one row
 * more than asked for, from which `cut_page` can tell whether another page follows.
 */
#include "schema/database/mysql_queries/queries/debug_logs/debug_logs.h"

namespace mysql_queries {

// Truncates messages from before there was a limit on their length, which may be much longer.
static constexpr std::string_view select_rows = R"(
      SELECT
        d.id,
        d.event_token,
        d.debug_log_type,
        d.maybe_log_level,
        d.maybe_creator_user_token,
        d.maybe_ip_address,
        d.maybe_url,
        LEFT(d.message, 65536) AS message,
        d.created_at,
        u.display_name AS maybe_user_display_name,
        u.username AS maybe_user_username,
        u.email_gravatar_hash AS maybe_user_gravatar_hash
      FROM debug_logs d
      LEFT OUTER JOIN users u ON u.token = d.maybe_creator_user_token
      WHERE )";

// `conditions` goes into the SQL as it is, so values must stay `?` placeholders.
static std::string select_where(std::string_view conditions) { return fmt::format("{}{}", select_rows, conditions); }

Result<NewestFirstPage<DebugLogRow>, DatabaseError> list_all_debug_logs(Transactor db,
                                                                        std::optional<uint64_t> maybe_cursor,
                                                                        const std::vector<DebugLogLevel>& levels,
                                                                        uint32_t page_size) {
  // Parameters must be added in the order of their placeholders: cursor, levels, limit. With two
  // levels and a page size of 10, that makes four parameters, the last being 11.
  mysql::Parameters parameters{cursor_or_newest(maybe_cursor)};
  std::string of_levels;
  // `IN ()` is invalid in MySQL, so an empty list adds no condition. Rows whose level is NULL
  // appear only then, because NULL never matches IN.
  if (!levels.empty()) {
    of_levels = fmt::format(" AND d.maybe_log_level IN ({})", mysql::placeholders(levels.size()));
    for (auto level : levels) parameters.emplace_back(level);
  }
  // Widened before the addition, because in 32 bits a page size of 4294967295 plus 1 would wrap
  // around to 0.
  parameters.emplace_back(int64_t{page_size} + 1);
  auto statement = select_where(fmt::format("d.id < ?{} ORDER BY d.id DESC LIMIT ?", of_levels));
  return cut_page(TRY(db.fetch_all<DebugLogRow>(statement, parameters)), page_size);
}

Result<NewestFirstPage<DebugLogRow>, DatabaseError> list_debug_logs_for_user(Transactor db, const UserToken& creator,
                                                                             std::optional<uint64_t> maybe_cursor,
                                                                             uint32_t page_size) {
  auto statement = select_where("d.maybe_creator_user_token = ? AND d.id < ? ORDER BY d.id DESC LIMIT ?");
  return cut_page(
      TRY(db.fetch_all<DebugLogRow>(statement, creator, cursor_or_newest(maybe_cursor), int64_t{page_size} + 1)),
      page_size);
}

Result<std::vector<DebugLogRow>, DatabaseError> list_debug_logs_for_token(Transactor db,
                                                                          const DebugLogEventToken& event,
                                                                          uint32_t page_size) {
  // There is no cursor to work out here, so the limit is the page size itself, without an extra
  // row.
  return db.fetch_all<DebugLogRow>(select_where("d.event_token = ? ORDER BY d.id ASC LIMIT ?"), event, page_size);
}

}  // namespace mysql_queries
