// Endpoints that change one media file. Its creator and moderators may use them.
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/cover_images.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using mysql_queries::MediaFile;
using SimpleResult = Result<SimpleGenericJsonSuccess, CommonWebError>;

namespace {

// ---- What all of them share ----

Result<MediaFile, CommonWebError> find_file(const Call& call, const MediaFileToken& token, bool can_see_deleted) {
  auto file = TRY(log_failure(LogLevel::Warn, "Error looking up media_file",
                              mysql_queries::get_media_file(call.server.mysql, token, can_see_deleted)));
  if (file) return *std::move(file);
  log_warn("MediaFile not found: {}", debug(token));
  return fail(CommonWebError(CommonWebError::NotFound));
}

struct Edit {
  SessionUserRecord user;
  bool by_moderator;
  MediaFile file;

  bool by_creator() const { return file.creator.maybe_creator_user_token == user.user_token; }
};

Result<void, CommonWebError> require_right(const Edit& edit, std::string_view to_do = "edit") {
  if (edit.by_creator() || edit.by_moderator) return {};
  log_warn("user is not allowed to {} this media_file: {}", to_do, debug(edit.user.user_token));
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

// Admins count as moderators here only if they can ban users.
Result<Edit, CommonWebError> begin_edit(const Call& call, const MediaFileToken& token) {
  auto user = TRY(require_user_session_even_if_banned(call));
  bool by_moderator = user.permissions.can_ban_users;
  auto file = TRY(find_file(call, token, by_moderator));
  return Edit{std::move(user), by_moderator, std::move(file)};
}

SimpleResult saved(Result<void, DatabaseError> update, std::string_view failure = "Update MediaFile DB error") {
  TRY(log_failure(LogLevel::Warn, failure, std::move(update)));
  return SimpleGenericJsonSuccess{};
}

// ---- Title, visibility and cover ----

struct RenameMediaFileRequest {
  std::optional<std::string> name;
};

SimpleResult rename_media_file(Call& call, PathToken<MediaFileToken> token, RenameMediaFileRequest request) {
  TRY(require_right(TRY(begin_edit(call, token))));
  return saved(mysql_queries::rename_media_file(call.server.mysql, token, request.name), "Error renaming media_file");
}

struct ChangeMediaFileVisibilityRequest {
  std::optional<std::string> creator_set_visibility;
};

SimpleResult change_media_file_visibility(Call& call, PathToken<MediaFileToken> token,
                                          ChangeMediaFileVisibilityRequest request) {
  auto edit = TRY(begin_edit(call, token));
  TRY(require_right(edit));
  auto visibility = TRY(read_record_visibility(request.creator_set_visibility));
  auto maybe_moderator = edit.by_moderator ? std::optional(edit.user.user_token) : std::nullopt;
  return saved(mysql_queries::update_media_file_visibility(call.server.mysql, token, visibility, maybe_moderator));
}

struct SetMediaFileCoverImageRequest {
  std::optional<MediaFileToken> cover_image_media_file_token;
};

SimpleResult set_media_file_cover_image(Call& call, PathToken<MediaFileToken> token,
                                        SetMediaFileCoverImageRequest request) {
  TRY(require_right(TRY(begin_edit(call, token))));
  auto cover_image = empty_media_file_token_to_null(std::move(request.cover_image_media_file_token));
  log_info("Delete media file cover image? : {}", !cover_image);
  if (cover_image) {
    auto file = TRY(find_file(call, *cover_image, false));
    if (!can_be_cover_image(file.media_type)) return fail(CommonWebError::bad_input("Invalid media file token."));
    cover_image = std::move(file.token);
  }
  return saved(mysql_queries::set_media_file_cover_image(call.server.mysql, token, cover_image));
}

// ---- Data for the 3D engine: not for banned users, but for all staff ----

Result<Edit, CommonWebError> begin_engine_edit(const Call& call, const MediaFileToken& token) {
  auto user = TRY(require_user_session(call));
  bool by_moderator = is_moderator(user);
  auto file = TRY(find_file(call, token, by_moderator));
  return Edit{std::move(user), by_moderator, std::move(file)};
}

struct ChangeMediaFileAnimationTypeRequest {
  std::optional<MediaFileAnimationType> maybe_animation_type;
};

SimpleResult change_media_file_animation_type(Call& call, PathToken<MediaFileToken> token,
                                              ChangeMediaFileAnimationTypeRequest request) {
  using enum MediaFileEngineCategory;
  auto edit = TRY(begin_engine_edit(call, token));
  auto category = edit.file.maybe_engine_category;
  if (category != Character && category != Animation && category != Expression)
    return fail(CommonWebError::bad_input("this media file engine category does not support animation"));
  if (category != Character && !request.maybe_animation_type)
    return fail(CommonWebError::bad_input("animation type can only be cleared for character types"));
  TRY(require_right(edit));
  return saved(mysql_queries::update_media_file_animation_type(call.server.mysql, token, request.maybe_animation_type));
}

struct ChangeMediaFileEngineCategoryRequest {
  MediaFileEngineCategory engine_category;
};

bool is_interchangeable(MediaFileEngineCategory category) {
  using enum MediaFileEngineCategory;
  constexpr MediaFileEngineCategory categories[] = {Creature, Location, SetDressing, Object, Skybox};
  return std::ranges::count(categories, category) > 0;
}

SimpleResult change_media_file_engine_category(Call& call, PathToken<MediaFileToken> token,
                                               ChangeMediaFileEngineCategoryRequest request) {
  auto edit = TRY(begin_engine_edit(call, token));
  auto before = edit.file.maybe_engine_category;
  if (!before) return fail(CommonWebError::bad_input("No engine category on existing object"));
  if (!is_interchangeable(*before))
    return fail(CommonWebError::bad_input(fmt::format("Invalid engine category on existing object: {}", *before)));
  if (!is_interchangeable(request.engine_category))
    return fail(CommonWebError::bad_input(fmt::format("Invalid engine category: {}", request.engine_category)));
  TRY(require_right(edit));
  return saved(mysql_queries::update_media_file_engine_category(call.server.mysql, token, request.engine_category));
}

// ---- Deletion, which can be undone ----

struct DeleteMediaFileRequest {
  bool set_delete;
  std::optional<bool> as_mod;  // only matters if a moderator is also the creator
};

Result<void, DatabaseError> set_deleted(const mysql::Pool& db, const Edit& edit,
                                        const DeleteMediaFileRequest& request) {
  const auto& token = edit.file.token;
  if (edit.by_creator() && !(edit.by_moderator && request.as_mod.value_or(true)))
    return request.set_delete ? mysql_queries::delete_media_file_as_user(db, token)
                              : mysql_queries::undelete_media_file_as_user(db, token);
  return request.set_delete ? mysql_queries::delete_media_file_as_mod(db, token, edit.user.user_token)
                            : mysql_queries::undelete_media_file_as_mod(db, token, edit.user.user_token);
}

SimpleResult delete_media_file(Call& call, PathToken<MediaFileToken> token, DeleteMediaFileRequest request) {
  auto edit = TRY(begin_edit(call, token));
  TRY(require_right(edit, "delete"));
  return saved(set_deleted(call.server.mysql, edit, request));
}

}  // namespace

http::Response rename_media_file_handler(Call& call) { return answer(call, rename_media_file); }
// Two routes make the same change.
http::Response update_media_file_handler(Call& call) { return answer(call, change_media_file_visibility); }
http::Response change_media_file_visibility_handler(Call& call) { return answer(call, change_media_file_visibility); }
http::Response set_media_file_cover_image_handler(Call& call) { return answer(call, set_media_file_cover_image); }
http::Response change_media_file_animation_type_handler(Call& call) {
  return answer(call, change_media_file_animation_type);
}
http::Response change_media_file_engine_category_handler(Call& call) {
  return answer(call, change_media_file_engine_category);
}
http::Response delete_media_file_handler(Call& call) { return answer(call, delete_media_file); }
