/*
 * Answers a request for one media file by its token. The token's prefix picks one of two lookups:
 * "TR:" tokens are read from the older speech results and reshaped into a MediaFile, while others
 * go to the media file query. Both lookups end in the same get_media_file_info conversion, so the
 * reply has one shape either way. The session is read first, because the right to see deleted
 * files is an input to both.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "schema/database/mysql_queries/queries/tts/tts_results.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/media_file_info.h"
#include "service/web/lumora_web/http_server/common_responses/source_files.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::MediaFile;

namespace {

struct GetMediaFileSuccessResponse {
  bool success = true;
  MediaFileDetails media_file;
};

const MediaFileInfo<MediaFile> get_media_file_info(R"(
    token media_class media_type maybe_engine_category maybe_animation_type maybe_engine_extension maybe_batch_token
    maybe_scene_source_media_file_token public_bucket_path public_bucket_url media_links cover_image
    maybe_model_weight_info maybe_creator_user creator_set_visibility is_user_upload is_intermediate_system_file
    maybe_title maybe_text_transcript maybe_live_portrait_details maybe_style_name used_face_detailer used_upscaler
    maybe_prompt_token maybe_original_filename maybe_duration_millis is_emulated_media_file is_featured stats
    created_at updated_at maybe_moderator_fields)");

Result<MediaFileDetails, CommonWebError> modern_media_file_lookup(const Call& call, const MediaFileToken& token,
                                                                  bool can_see_deleted) {
  const ServerState& server = call.server;
  auto file = mysql_queries::get_media_file(server.mysql, token, can_see_deleted);
  if (!file) {
    log_warn("query error: {}", file.error().display());
    return fail(file.error());
  }
  // A failed query and a missing row are separate cases: the outer result holds the error, the
  // inner optional is empty when no row matched.
  if (!*file) return fail(CommonWebError(CommonWebError::NotFound));
  // Must come before the conversion, which builds the reply from the file as it stands then. The
  // span of length one lets a single file use a function that takes a list.
  TRY(hide_private_sources(call, std::span(&**file, 1)));
  return get_media_file_info.of(**file, server.media_host, {.by_moderator = can_see_deleted});
}

// Returns speech of the older voices as if it were a media file.
Result<MediaFileDetails, CommonWebError> legacy_result_lookup(const Call& call, const MediaFileToken& token,
                                                              bool can_see_deleted) {
  const ServerState& server = call.server;
  auto found = mysql_queries::select_tts_result_by_token(server.mysql, token.text, can_see_deleted);
  if (!found) {
    log_warn("query error (legacy TTS): {}", found.error().display());
    return fail(found.error());
  }
  if (!*found) return fail(CommonWebError(CommonWebError::NotFound));
  auto& result = **found;
  // Fields not named here keep their defaults, and the moved strings are gone from result
  // afterwards.
  MediaFile file{.token = MediaFileToken(result.tts_result_token),
                 .media_class = MediaFileClass::Audio,
                 .media_type = MediaFileType::Audio,
                 .maybe_text_transcript = std::move(result.raw_inference_text),
                 .creator = mysql_queries::MediaFileCreator{std::move(result.maybe_creator_user_token),
                                                            std::move(result.maybe_creator_username),
                                                            std::move(result.maybe_creator_display_name),
                                                            std::move(result.maybe_creator_gravatar_hash)},
                 .creator_set_visibility = result.creator_set_visibility,
                 .created_at = result.created_at,
                 .updated_at = result.updated_at};
  // The title falls back to a fixed text when the query gives none, while the model's token is
  // still shown.
  file.model_weight.maybe_model_weights_token = ModelWeightToken(result.tts_model_token);
  file.model_weight.maybe_model_weights_title = result.tts_model_title.value_or("tacotron2 model");
  // This speech has its own stored path, which is handed over beside the file: "/tts/a.wav" is
  // used as it is.
  return get_media_file_info.of(file, server.media_host,
                                {.maybe_older_result_path = std::move(result.public_bucket_wav_audio_path)});
}

Result<GetMediaFileSuccessResponse, CommonWebError> get_media_file(Call& call, PathToken<MediaFileToken> token) {
  auto user = TRY(call.server.session_checker.maybe_get_user_session(call.request));
  // An anonymous caller has no user and so gets false, but a failing session check ends the
  // request here, before any lookup.
  bool can_see_deleted = user && user->permissions.can_delete_other_users_tts_results;
  // Both functions must keep the same signature, or this choice no longer compiles.
  auto* lookup = token->text.starts_with("TR:") ? legacy_result_lookup : modern_media_file_lookup;
  auto file = TRY(lookup(call, token, can_see_deleted));
  return GetMediaFileSuccessResponse{.media_file = std::move(file)};
}

}  // namespace

http::Response get_media_file_handler(Call& call) { return answer(call, get_media_file); }
