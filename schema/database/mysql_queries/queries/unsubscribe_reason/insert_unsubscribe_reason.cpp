/*
 * Stores one reason as a row and turns a database error into a text failure that includes its
 * details.
 */
#include "schema/database/mysql_queries/queries/unsubscribe_reason/unsubscribe_reason.h"

namespace mysql_queries {

Result<void> insert_unsubscribe_reason(Transactor db, const UnsubscribeReason& reason) {
  auto inserted = db.insert("unsubscribe_reason", reason);
  if (!inserted) return fail("Unsubscribe reason insert DB error: " + debug(inserted.error()));
  return {};
}

}  // namespace mysql_queries
