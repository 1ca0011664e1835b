#pragma once
// Reads which page of a list a client requests, and creates the cursors for the pages around it. The record of a query
// contains the parameters for its kind of pages as a group:
//
//   struct ListMediaFilesQueryParams {
//     reflect::Flattened<CursorPageParams> page;
//     ...
#include "lib/opaque_cursors/opaque_cursors.h"
#include "schema/database/mysql_queries/pages.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/pagination.h"

struct PageSizes {
  uint64_t usual = 25, largest = 1000;
  bool refuses_more = false;  // rejects a larger page_size instead of reducing it to the largest
};

// ---- pages that follow a cursor ----

struct CursorPageParams {
  std::optional<bool> sort_ascending;
  std::optional<uint64_t> page_size;
  std::optional<std::string> cursor;
  std::optional<bool> cursor_is_reversed;
};

Result<mysql_queries::KeysetPage, CommonWebError> read_cursor_page(const SortKeyCrypto& crypto,
                                                                   const CursorPageParams& params,
                                                                   PageSizes sizes = {});

Result<PaginationCursors, CommonWebError> cursors_around(const SortKeyCrypto& crypto, uint64_t first_id,
                                                         uint64_t last_id);
// Call this with the rows in the order in which they were read. The last page gets cursors, too; an empty page gets
// none.
template <class Row>
Result<PaginationCursors, CommonWebError> cursors_around(const SortKeyCrypto& crypto, const std::vector<Row>& rows,
                                                         const mysql_queries::KeysetPage& page) {
  PaginationCursors cursors;
  if (!rows.empty()) cursors = TRY(cursors_around(crypto, rows.front().id, rows.back().id));
  cursors.cursor_is_reversed = page.cursor_is_reversed;
  return cursors;
}

// ---- numbered pages, the first of which is 0 ----

struct NumberedPageParams {
  std::optional<bool> sort_ascending;
  std::optional<uint64_t> page_size, page_index;
};
Result<mysql_queries::OffsetPage, CommonWebError> read_numbered_page(const NumberedPageParams& params,
                                                                     PageSizes sizes = {});
