/*
 * Builds the folder replies and holds the lookup and the input checks that the folder endpoints
 * have in common. folder_infos gathers the file tokens of all given folders, fetches those files
 * with one query and then fills in each folder from the resulting map. The checks return errors
 * ready to be passed on to the client.
 */
#include "service/web/lumora_web/http_server/endpoints/folders/folder_info.h"

#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::FolderRow;
using mysql_queries::log_failure;

using Thumbnails = std::map<MediaFileToken, FolderThumbnail>;

// The pointers lead into the given row, so they must not outlive it. Their order is the order in
// which the thumbnails are shown.
static std::array<const std::optional<MediaFileToken>*, 4> last_media_files(const FolderRow& folder) {
  return {&folder.maybe_last_media_file_token_1, &folder.maybe_last_media_file_token_2,
          &folder.maybe_last_media_file_token_3, &folder.maybe_last_media_file_token_4};
}

static Result<Thumbnails, CommonWebError> build_folder_thumbnails_lookup(const Call& call,
                                                                         const std::vector<FolderRow>& folders) {
  // A set, so that a file which is both a cover and a recent file, or appears in several folders,
  // is asked for once.
  std::set<MediaFileToken> tokens;
  for (const FolderRow& folder : folders) {
    for (const auto* file : last_media_files(folder))
      if (*file) tokens.insert(**file);
    if (folder.maybe_cover_image_custom_media_token) tokens.insert(*folder.maybe_cover_image_custom_media_token);
  }
  auto files = TRY(log_failure(
      LogLevel::Warn, "Folder thumbnail lookup failed",
      mysql_queries::batch_get_media_file_thumbnails_by_tokens(call.server.mysql, {tokens.begin(), tokens.end()})));

  Thumbnails thumbnails;
  for (const auto& file : files) {
    auto links = MediaLinks::from_rooted_path(call.server.media_host, file.location.bucket_path().full_object_path(),
                                              {file.created_at, file.location.maybe_thumbnail_version});
    thumbnails[file.token] = {file.token, file.media_class, file.media_type, std::move(links)};
  }
  return thumbnails;
}

// Empty if there is no token or if the query returned no such file, as with deleted files.
static std::optional<FolderThumbnail> thumbnail_of(const Thumbnails& thumbnails,
                                                   const std::optional<MediaFileToken>& file) {
  auto found = file ? thumbnails.find(*file) : thumbnails.end();
  return found == thumbnails.end() ? std::nullopt : std::optional(found->second);
}

Result<std::vector<FolderInfo>, CommonWebError> folder_infos(const Call& call, const std::vector<FolderRow>& folders) {
  auto thumbnails = TRY(build_folder_thumbnails_lookup(call, folders));
  std::vector<FolderInfo> infos;
  for (const FolderRow& folder : folders) {
    // The reference is used only until the next emplace_back, which may move the elements.
    auto& info = infos.emplace_back(FolderInfo{
        .token = folder.token,
        .name = folder.name,
        .owner_user_token = folder.owner_user_token,
        .maybe_parent_folder_token = folder.maybe_parent_folder_token,
        .maybe_custom_cover_thumbnail = thumbnail_of(thumbnails, folder.maybe_cover_image_custom_media_token),
        .maybe_color_code = folder.maybe_color_code,
        .has_star = folder.has_star,
        .created_at = folder.created_at,
        .updated_at = folder.updated_at,
        .is_orphaned = folder.is_orphaned});
    // Files without a thumbnail are skipped and leave no gap: with the second of three files
    // deleted, the list holds the first and the third.
    for (const auto* file : last_media_files(folder))
      if (auto thumbnail = thumbnail_of(thumbnails, *file)) info.last_media_thumbnails.push_back(*thumbnail);
  }
  return infos;
}

Result<FolderRow, CommonWebError> find_folder(const Call& call, const FolderToken& folder, const UserToken& owner,
                                              const CommonWebError& if_missing) {
  auto found = TRY(log_failure(LogLevel::Warn, "Folder lookup failed",
                               mysql_queries::get_folder_for_owner(call.server.mysql, folder, owner)));
  // A missing row is not a database error, so it isn't logged, and the caller chooses how to
  // report it.
  if (!found) return fail(if_missing);
  return *std::move(found);
}

Result<std::string, CommonWebError> clean_folder_name(std::string_view name) {
  // Trimming first means that surrounding blanks don't count towards the limit and that a name of
  // blanks only is empty. The limit is in bytes: 128 characters of two bytes each make 256 and are
  // too long.
  name = trim(name);
  if (name.empty()) return fail(CommonWebError::bad_input("name is empty"));
  if (name.size() > 255) return fail(CommonWebError::bad_input("name too long (max 255 chars)"));
  return std::string(name);
}

Result<void, CommonWebError> check_color_code(std::string_view code, size_t longest) {
  // A code of exactly `longest` bytes passes, and so does an empty one, which callers pass when
  // there is no code.
  if (code.size() <= longest) return {};
  return fail(CommonWebError::bad_input(fmt::format("color_code too long (max {} chars)", longest)));
}
