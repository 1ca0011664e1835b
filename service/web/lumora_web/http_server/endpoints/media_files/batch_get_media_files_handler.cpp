#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/media_file_info.h"
#include "service/web/lumora_web/http_server/common_responses/source_files.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct BatchGetMediaFilesQueryParams {
  std::vector<MediaFileToken> tokens;
};

struct BatchGetMediaFilesSuccessResponse {
  bool success = true;
  std::vector<MediaFileDetails> media_files;
};

const MediaFileInfo<mysql_queries::MediaFile> batch_media_file_info(R"(
    token media_class media_type maybe_engine_category maybe_animation_type maybe_engine_extension maybe_batch_token
    public_bucket_path public_bucket_url media_links cover_image maybe_model_weight_info maybe_creator_user
    creator_set_visibility is_user_upload is_intermediate_system_file maybe_title maybe_text_transcript
    maybe_live_portrait_details maybe_style_name maybe_prompt_token maybe_original_filename maybe_duration_millis
    is_emulated_media_file stats created_at updated_at)");

Result<BatchGetMediaFilesSuccessResponse, CommonWebError> batch_get_media_files(
    Call& call, QueryOr422<BatchGetMediaFilesQueryParams> query) {
  auto user = TRY(call.server.session_checker.maybe_get_user_session(call.request));
  bool can_see_deleted = user && user->permissions.can_delete_other_users_tts_results;
  auto files = mysql_queries::batch_get_media_files(call.server.mysql, query->tokens, can_see_deleted);
  if (!files) {
    log_warn("query error: database error: {}", files.error().display());
    return fail(files.error());
  }
  TRY(hide_private_sources(call, *files));
  return BatchGetMediaFilesSuccessResponse{.media_files =
                                               batch_media_file_info.of_all(*std::move(files), call.server.media_host)};
}

}  // namespace

http::Response batch_get_media_files_handler(Call& call) { return answer(call, batch_get_media_files); }
