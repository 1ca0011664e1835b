// Stores new documents of each editor, and new versions of existing ones.
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/project_file.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::ReplaceableMediaFile;

static constexpr std::string_view when_repeated = "invalid or duplicate idempotency token";

// Scenes that were saved before there were project types have none.
static bool is_of_kind(const ReplaceableMediaFile& file, const ProjectUploadSettings& kind) {
  if (file.maybe_project_type) return file.maybe_project_type == kind.project_type;
  return kind.project_type == MediaFileProjectType::Scene3d && file.media_type == MediaFileType::SceneJson;
}

static Result<void, CommonWebError> check_project(const Call& call, const ProjectUploadSettings& kind,
                                                  const Uploader& uploader, const MediaFileToken& token) {
  auto file = TRY(mysql_queries::log_failure(LogLevel::Error, "Error looking up media file for project update",
                                             mysql_queries::find_media_file_to_replace(call.server.mysql, token)));
  if (!file) return fail(CommonWebError(CommonWebError::NotFound));
  if (!is_of_kind(*file, kind))
    return fail(CommonWebError::bad_input(fmt::format("media file is not a {} project", kind.project_type)));
  auto owner = check_creator_tokens(file->maybe_creator_user_token, uploader.user,
                                    file->maybe_creator_anonymous_visitor_token, uploader.visitor);
  if (owner == CreatorTokenCheck::UserMatch || owner == CreatorTokenCheck::VisitorMatch) return {};
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

template <const ProjectUploadSettings& kind>
static Result<UploadMediaSuccessResponse, CommonWebError> save_new_project(Call& call,
                                                                           Form<NewProjectMultipartForm> form) {
  auto uploader = TRY(read_web_upload_session(call));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token, when_repeated));
  auto row = upload_row(uploader, form->maybe_visibility, std::nullopt);
  row.maybe_title = trim_or_empty(form->maybe_title);
  return TRY(store_project(call, kind, form.file, std::move(row)));
}

template <const ProjectUploadSettings& kind>
static Result<UploadMediaSuccessResponse, CommonWebError> update_project(Call& call,
                                                                         Form<UpdateProjectMultipartForm> form,
                                                                         PathToken<MediaFileToken> token) {
  auto uploader = TRY(read_web_upload_session(call));
  TRY(check_project(call, kind, uploader, token));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token, when_repeated));
  return TRY(replace_project(call, kind, form.file, uploader, token, KeepsMediaType::No));
}

http::Response upload_new_scene_3d_project_handler(Call& call) { return answer(call, save_new_project<scene_3d>); }
http::Response upload_new_editor_2d_project_handler(Call& call) { return answer(call, save_new_project<editor_2d>); }
http::Response upload_new_mood_board_project_handler(Call& call) { return answer(call, save_new_project<mood_board>); }
http::Response upload_new_video_timeline_project_handler(Call& call) {
  return answer(call, save_new_project<video_timeline>);
}

http::Response upload_updated_scene_3d_project_handler(Call& call) { return answer(call, update_project<scene_3d>); }
http::Response upload_updated_editor_2d_project_handler(Call& call) { return answer(call, update_project<editor_2d>); }
http::Response upload_updated_mood_board_project_handler(Call& call) {
  return answer(call, update_project<mood_board>);
}
http::Response upload_updated_video_timeline_project_handler(Call& call) {
  return answer(call, update_project<video_timeline>);
}
