/*
 * Lists featured media files page by page and keeps finished replies in a cache. The query,
 * written as JSON, is the cache key. On a hit the stored text is sent with an extra header; on a
 * miss the database is asked and the new text stored. Since the cached value is the whole JSON
 * body, a hit needs no further serialisation.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/time/stopwatch.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/media_file_lists.h"

namespace {

using FeaturedMediaFiles = ListMediaFilesSuccessResponse<PaginationCursors>;

struct ListFeaturedMediaFilesQueryParams {
  reflect::Flattened<CursorPageParams> page;
  reflect::Flattened<MediaFileFilterParams> filter;
  std::optional<std::string> filter_products;
};

Result<std::string, CommonWebError> database_lookup(const ServerState& server,
                                                    const ListFeaturedMediaFilesQueryParams& query) {
  auto page = TRY(read_cursor_page(server.sort_key_crypto, query.page));
  auto filters = query.filter.filters();
  filters.product_categories = get_scoped_product_categories(query.filter_products);
  auto files = TRY(
      log_failure(LogLevel::Error, "DB error", mysql_queries::list_featured_media_files(server.mysql, filters, page)));
  // Must come before the files are moved into the reply below.
  auto pagination = TRY(cursors_around(server.sort_key_crypto, files, page));
  return json::write(FeaturedMediaFiles{.results = featured_media_file_info.of_all(std::move(files), server.media_host),
                                        .pagination = std::move(pagination)});
}

// Responses are cached per query, because anyone may call this endpoint, and many do.
Result<JsonReply<FeaturedMediaFiles>, CommonWebError> list_featured_media_files(
    Call& call, Query<ListFeaturedMediaFilesQueryParams> query) {
  const auto& cache = call.server.featured_media_files;
  // The key holds only the query, which is enough because database_lookup knows nothing of the
  // caller. A reply that differed by user would need the user in the key.
  auto question = json::write(*query);
  auto ray = get_request_header_optional(call.request, "cf-ray").value_or("none");
  Stopwatch cache_read;
  auto cached = cache.get_copy(question);
  log_info("ListFeaturedMediaFiles: cache read: {:.3f}ms, cloudflare ray id: {}", cache_read.milliseconds(), ray);
  if (cached) {
    auto response = json_response(*std::move(cached));
    response.headers.add("x-sieve", "true");
    return response;
  }
  Stopwatch query_time;
  // A failure returns here, so errors are not cached.
  auto reply = TRY(database_lookup(call.server, *query));
  // Must precede the move of reply at the end.
  cache.store_copy(question, reply);
  log_info("ListFeaturedMediaFiles: query: {:.3f}ms, cloudflare ray id: {}", query_time.milliseconds(), ray);
  return json_response(std::move(reply));
}

}  // namespace

http::Response list_featured_media_files_handler(Call& call) { return answer(call, list_featured_media_files); }
