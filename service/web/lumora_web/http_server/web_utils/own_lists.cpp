/*
 * Reads and creates the cursors with which own_list() continues a list after the last row that the
 * client has seen.
 */
#include "service/web/lumora_web/http_server/web_utils/own_lists.h"

#include "lib/log/log.h"
#include "service/web/lumora_web/state/server_state.h"

Result<std::optional<uint64_t>, CommonWebError> read_own_list_cursor(const Call& call, std::string_view list,
                                                                     const std::optional<std::string>& cursor) {
  // Without a cursor, the list starts at the newest row.
  if (!cursor) return std::nullopt;
  auto decoded = call.server.cursor_encoder.decode_cursor_expecting_name(list, *cursor);
  if (decoded && decoded->last_id) return *decoded->last_id;
  // A cursor can be valid for this list and still lack an id. It is refused, because returning
  // nullopt would silently start the list again.
  if (decoded) log_warn("Pagination cursor for {:?} carries no last_id", list);
  else log_warn("Invalid pagination cursor for {:?}: {}", list, decoded.error().display());
  return fail(CommonWebError::bad_input("Invalid pagination cursor."));
}

Result<std::string, CommonWebError> own_list_cursor(const Call& call, std::string_view list, uint64_t last_id) {
  return TRY(call.server.cursor_encoder.encode_last_id_cursor(list, last_id));
}
