/*
 * Appends one row to user_email_changes per call. The row's id and creation time are not assigned
 * here but come from the table, and a failed insert goes back to the caller.
 */
#include "schema/database/mysql_queries/queries/users/user_email_changes/user_email_changes.h"

namespace mysql_queries {

Result<void, DatabaseError> insert_user_email_change(Transactor db, const NewUserEmailChange& change) {
  TRY(db.execute(R"(
      INSERT INTO user_email_changes
      SET
        user_token = ?,
        old_email = ?,
        new_email = ?,
        ip_address = ?,
        maybe_changed_by_user_token = ?)",
                 change.user_token, change.old_email, change.new_email, change.ip_address,
                 change.maybe_changed_by_user_token));
  return {};
}

}  // namespace mysql_queries
