/*
 * Turns the page parameters of a request into the limits and positions that the queries take, and
 * row ids into cursors. The two directions belong together: read_cursor_page() decrypts the id
 * that cursors_around() encrypted for an earlier page.
 */
#include "service/web/lumora_web/http_server/web_utils/list_pages.h"

#include "lib/log/log.h"

using mysql_queries::KeysetPage;
using mysql_queries::OffsetPage;

Result<KeysetPage, CommonWebError> read_cursor_page(const SortKeyCrypto& crypto, const CursorPageParams& params,
                                                    PageSizes sizes) {
  // With the default sizes, a missing page_size becomes 25 and 5000 becomes 1000.
  KeysetPage page{.limit = std::min(params.page_size.value_or(sizes.usual), sizes.largest),
                  .cursor_is_reversed = params.cursor_is_reversed.value_or(false),
                  .sort_ascending = params.sort_ascending.value_or(false)};
  if (!params.cursor) return page;
  auto id = crypto.decrypt_id(*params.cursor);
  if (!id) {
    // The cause goes only to the log, and the client gets a general message.
    log_warn("Invalid pagination cursor: {}", id.error().display());
    return fail(CommonWebError::bad_input("Invalid pagination cursor."));
  }
  page.maybe_cursor_id = *id;
  return page;
}

Result<PaginationCursors, CommonWebError> cursors_around(const SortKeyCrypto& crypto, uint64_t first_id,
                                                         uint64_t last_id) {
  // For rows with the ids 90 to 66, the next page continues from 66 and the previous one from 90.
  auto next = TRY(crypto.encrypt_id(last_id)), previous = TRY(crypto.encrypt_id(first_id));
  return PaginationCursors{.maybe_next = std::move(next), .maybe_previous = std::move(previous)};
}

Result<OffsetPage, CommonWebError> read_numbered_page(const NumberedPageParams& params, PageSizes sizes) {
  uint64_t wanted = params.page_size.value_or(sizes.usual);
  OffsetPage page{.limit = std::min(wanted, sizes.largest), .sort_ascending = params.sort_ascending.value_or(false)};
  // Tests `wanted`, because page.limit is already reduced and would hide that the client asked for
  // too much.
  if (wanted == 0 || (wanted > sizes.largest && sizes.refuses_more))
    return fail(CommonWebError::bad_input("page_size must be between 1 and 100"));
  // The offset uses the reduced limit, so that pages adjoin: size 5000 and index 2 give 2 * 1000 =
  // 2000. An overflow would wrap around and return the wrong rows.
  if (__builtin_mul_overflow(page.limit, params.page_index.value_or(0), &page.offset))
    return fail(CommonWebError::bad_input("page_index is too large"));
  return page;
}
