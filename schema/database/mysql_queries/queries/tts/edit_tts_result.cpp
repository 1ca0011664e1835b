/*
 * Sets the visibility of a row in tts_results and records who did it, by IP address for the
 * creator and by user token for a moderator.
 */
#include "schema/database/mysql_queries/queries/tts/tts_results.h"

namespace mysql_queries {

Result<void, DatabaseError> edit_tts_result_as_creator(Transactor db, std::string_view token, Visibility visibility,
                                                       std::string_view ip_address) {
  TRY(db.execute("UPDATE tts_results SET creator_set_visibility = ?, creator_ip_address = ? WHERE token = ? LIMIT 1",
                 visibility, ip_address, token));
  return {};
}

// Writes the same column as the creator's edit, so whichever of the two comes last decides.
Result<void, DatabaseError> edit_tts_result_as_mod(Transactor db, std::string_view token, Visibility visibility,
                                                   const UserToken& moderator) {
  TRY(db.execute("UPDATE tts_results SET creator_set_visibility = ?, maybe_mod_user_token = ? WHERE token = ? LIMIT 1",
                 visibility, moderator, token));
  return {};
}

}  // namespace mysql_queries
