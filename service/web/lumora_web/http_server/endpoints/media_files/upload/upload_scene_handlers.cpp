// Stores what the 3D editor saves: new scenes, new versions of scenes, and snapshots.
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/project_file.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct UploadSceneSnapshotMediaFileForm {
  std::string uuid_idempotency_token;
  std::optional<MediaFileToken> maybe_scene_source_media_file_token;
  std::optional<std::string> maybe_title;
};

// Saved scenes have always had their own prefix.
constexpr ProjectUploadSettings saved_scene{MediaFileProjectType::Scene3d, MediaFileType::SceneJson, "upload_",
                                            ".scn.json"};

Result<void, MediaFileUploadError> check_owner(const Call& call, const Uploader& uploader,
                                               const MediaFileToken& token) {
  auto file = mysql_queries::find_media_file_to_replace(call.server.mysql, token);
  if (!file) return upload_server_error("Error getting media file", file.error());
  using enum MediaFileUploadError::Kind;
  if (!*file) return fail(MediaFileUploadError(NotFoundVerbose, "media file not found with that token"));
  switch (check_creator_tokens((*file)->maybe_creator_user_token, uploader.user,
                               (*file)->maybe_creator_anonymous_visitor_token, uploader.visitor)) {
    case CreatorTokenCheck::UserMatch:
    case CreatorTokenCheck::VisitorMatch: return {};
    case CreatorTokenCheck::UserMismatch:
      return fail(MediaFileUploadError(NotAuthorizedVerbose, "user tokens do not match"));
    case CreatorTokenCheck::VisitorMismatch:
    case CreatorTokenCheck::NoTokens: break;
  }
  return fail(MediaFileUploadError(NotAuthorizedVerbose, "anonymous visitor tokens do not match"));
}

Result<Uploader, MediaFileUploadError> read_scene_uploader(const Call& call) {
  auto uploader = TRY(read_web_upload_session(call));
  TRY(rate_limit_upload(call, uploader));
  return uploader;
}

Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_new_scene(Call& call,
                                                                          Form<NewProjectMultipartForm> form) {
  auto uploader = TRY(read_scene_uploader(call));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  auto row = upload_row(uploader, form->maybe_visibility, std::nullopt);
  row.maybe_engine_category = MediaFileEngineCategory::Scene;
  row.maybe_title = trim_or_empty(form->maybe_title);
  return store_project(call, scene_3d, form.file, std::move(row));
}

Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_scene_snapshot(
    Call& call, Form<UploadSceneSnapshotMediaFileForm> form) {
  auto uploader = TRY(read_scene_uploader(call));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  auto row = upload_row(uploader, Visibility::Hidden, std::nullopt);
  row.maybe_engine_category = MediaFileEngineCategory::Scene;
  row.is_intermediate_system_file = true;
  row.maybe_scene_source_media_file_token = form->maybe_scene_source_media_file_token;
  row.maybe_title = trim_or_empty(form->maybe_title);
  return store_project(call, scene_3d, form.file, std::move(row));
}

// Replaces a file of any media type, because old scenes are stored with other types, which they keep.
Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_saved_scene(Call& call,
                                                                            Form<UpdateProjectMultipartForm> form,
                                                                            PathToken<MediaFileToken> token) {
  auto uploader = TRY(read_scene_uploader(call));
  TRY(check_owner(call, uploader, token));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  return replace_project(call, saved_scene, form.file, uploader, token, KeepsMediaType::Yes);
}

}  // namespace

http::Response upload_new_scene_media_file_handler(Call& call) { return answer(call, upload_new_scene); }
http::Response upload_scene_snapshot_media_file_handler(Call& call) { return answer(call, upload_scene_snapshot); }
http::Response upload_saved_scene_media_file_handler(Call& call) { return answer(call, upload_saved_scene); }
