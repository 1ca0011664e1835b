/*
 * Reads one page of a user's e-mail changes, together with the present names of that user and of
 * whoever made each change. The query fills flat rows, and to_public then folds each into the
 * nested public type. Pages follow the id downwards, so a caller passes the id of the last row it
 * got as the next cursor.
 */
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/users/user_email_changes/user_email_changes.h"

namespace mysql_queries {

namespace {

// The query's aliases match these members. The columns user_token to gravatar_hash fill the nested
// user, so the changer's columns need their prefix to stay apart.
struct EmailChangeRow {
  uint64_t id;
  std::string old_email, new_email, ip_address;
  DateTime created_at;
  ModeratorUserEmailChangeUserSummary user;
  std::optional<UserToken> changer_token;  // this and the next three are absent if it is unknown who made the change
  std::optional<std::string> changer_username, changer_display_name, changer_gravatar_hash;
};

}  // namespace

// Moves the strings out of the row, so the row is used up afterwards.
static UserEmailChangeRow to_public(EmailChangeRow& row) {
  UserEmailChangeRow change{row.id,
                            std::move(row.user),
                            std::nullopt,
                            std::move(row.old_email),
                            std::move(row.new_email),
                            std::move(row.ip_address),
                            row.created_at};
  // The LEFT JOIN finds either a whole changer or none, so a token means that the other three can
  // be dereferenced.
  if (row.changer_token)
    change.maybe_changed_by_user = {*row.changer_token, *row.changer_username, *row.changer_display_name,
                                    *row.changer_gravatar_hash};
  return change;
}

Result<std::vector<UserEmailChangeRow>, DatabaseError> list_user_email_changes_for_user(
    Transactor db, std::string_view user_token, std::optional<uint64_t> maybe_cursor, uint32_t page_size) {
  // The comparison with the cursor is strict, so the row it came from isn't repeated: of ids 9, 8
  // and 6, a page of two holds 9 and 8, and cursor 8 then yields 6.
  auto rows = TRY(db.fetch_all<EmailChangeRow>(R"(
      SELECT
        uec.id,
        uec.old_email,
        uec.new_email,
        uec.ip_address,
        uec.created_at,
        u_subject.token AS user_token,
        u_subject.username,
        u_subject.display_name,
        u_subject.email_gravatar_hash AS gravatar_hash,
        u_changer.token AS changer_token,
        u_changer.username AS changer_username,
        u_changer.display_name AS changer_display_name,
        u_changer.email_gravatar_hash AS changer_gravatar_hash
      FROM user_email_changes AS uec
      JOIN users AS u_subject ON uec.user_token = u_subject.token
      LEFT JOIN users AS u_changer ON uec.maybe_changed_by_user_token = u_changer.token
      WHERE uec.user_token = ? AND uec.id < ?
      ORDER BY uec.id DESC
      LIMIT ?)",
                                               user_token, cursor_or_newest(maybe_cursor), page_size));
  std::vector<UserEmailChangeRow> changes;
  for (auto& row : rows) changes.push_back(to_public(row));
  return changes;
}

}  // namespace mysql_queries
