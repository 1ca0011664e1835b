/*
 * Lists the media files that came from one inference job, for a caller with a web session or an
 * API key. The caller is resolved first and their user token goes into the query, so asking for a
 * job with other users' files yields just the caller's own ones, not an error.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/media_file_lists.h"
#include "service/web/lumora_web/http_server/session/guards.h"

namespace {

struct ListMediaFilesByJobSuccessResponse {
  bool success = true;
  std::vector<MediaFileDetails> media_files;
};

const MediaFileInfo<mysql_queries::JobMediaFileRecord> job_media_file_info(R"(
    token media_class media_type maybe_batch_token maybe_prompt_token media_links cover_image/compact
    maybe_original_filename maybe_duration_millis created_at updated_at)");

Result<ListMediaFilesByJobSuccessResponse, CommonWebError> list_media_files_by_job(Call& call,
                                                                                   PathToken<InferenceJobToken> job) {
  const ServerState& server = call.server;
  // Must come before the query, which needs the token of a known user. A request without
  // credentials ends here with status 401.
  auto caller = TRY(require_api_or_web_session(call));
  auto files =
      TRY(log_failure(LogLevel::Warn, fmt::format("List media files by job {} query error", job->text),
                      mysql_queries::list_media_files_by_source_job(server.mysql, job, caller.user_token, 100)));
  return ListMediaFilesByJobSuccessResponse{.media_files =
                                                job_media_file_info.of_all(std::move(files), server.media_host)};
}

}  // namespace

http::Response list_media_files_by_job_handler(Call& call) { return answer(call, list_media_files_by_job); }
