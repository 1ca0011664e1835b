#include "lib/text/text.h"
#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/media_file_lists.h"

struct ListPinnedMediaFilesSuccessResponse {
  bool success = true;
  std::vector<json::Raw> results;
};

// Staff keep the list: tokens joined by commas.
static Result<std::vector<MediaFileToken>, CommonWebError> pinned_tokens(const redis::Pool& redis) {
  auto reply = redis.command("GET", "pinned_media_files_list");
  if (!reply) {
    log_error("Could not get redis result: {}", reply.error().display());
    return fail(CommonWebError::server_error_with_message("pinned media files error"));
  }
  auto list = std::move(*reply).text().value_or("");
  std::vector<MediaFileToken> tokens;
  for (auto token : comma_separated(list)) tokens.emplace_back(std::string(token));
  return tokens;
}

static Result<ListPinnedMediaFilesSuccessResponse, CommonWebError> list_pinned_media_files(Call& call) {
  const ServerState& server = call.server;
  auto tokens = TRY(pinned_tokens(server.redis));
  auto files = TRY(log_failure(LogLevel::Warn, "Query error",
                               mysql_queries::batch_get_media_files_by_tokens(server.mysql, tokens, false)));
  mysql_queries::sort_like(tokens, files, &mysql_queries::MediaFileListItem::token);
  return ListPinnedMediaFilesSuccessResponse{.results = featured_media_file_info.of_all(files, server.media_host)};
}

http::Response list_pinned_media_files_handler(Call& call) { return answer(call, list_pinned_media_files); }
