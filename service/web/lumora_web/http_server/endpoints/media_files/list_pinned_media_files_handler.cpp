/*
 * Answers with the files whose tokens make up the pinned list kept in Redis. Those tokens pick the
 * rows to read from MySQL and also set the order of the results. Files made private are taken out
 * in between, so an answer may hold fewer files than the list has tokens.
 */
#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/media_file_lists.h"
#include "service/web/lumora_web/http_server/web_utils/redis_texts.h"

namespace {

struct ListPinnedMediaFilesSuccessResponse {
  bool success = true;
  std::vector<MediaFileDetails> results;
};

Result<ListPinnedMediaFilesSuccessResponse, CommonWebError> list_pinned_media_files(Call& call) {
  const ServerState& server = call.server;
  auto tokens = TRY(read_pinned_tokens<MediaFileToken>(server.redis, "pinned_media_files_list"));
  auto files = TRY(log_failure(LogLevel::Warn, "Query error",
                               mysql_queries::batch_get_media_files_by_tokens(server.mysql, tokens, false)));
  std::erase_if(files, [](const auto& file) { return file.creator_set_visibility == Visibility::Private; });
  // Reading a batch of rows by token promises no order, so the order of the pinned tokens is put
  // back here, before the rows are moved into the response.
  mysql_queries::sort_like(tokens, files, &mysql_queries::MediaFileListItem::token);
  return ListPinnedMediaFilesSuccessResponse{.results =
                                                 featured_media_file_info.of_all(std::move(files), server.media_host)};
}

}  // namespace

http::Response list_pinned_media_files_handler(Call& call) { return answer(call, list_pinned_media_files); }
