#pragma once
// Types and functions that the folder endpoints share.
#include "schema/database/mysql_queries/queries/folders/folders.h"
#include "schema/public/enums/media_files.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"

struct FolderThumbnail {
  MediaFileToken token;
  MediaFileClass media_class;
  MediaFileType media_type;
  reflect::Flattened<MediaLinks> links;
};

// A folder as its owner sees it. Deleted files have no thumbnails.
struct FolderInfo {
  FolderToken token;
  std::string name;
  UserToken owner_user_token;
  std::optional<FolderToken> maybe_parent_folder_token;
  std::vector<FolderThumbnail> last_media_thumbnails;  // at most four, of the files added last
  std::optional<FolderThumbnail> maybe_custom_cover_thumbnail;
  std::optional<std::string> maybe_color_code;
  bool has_star;
  DateTime created_at, updated_at;
  bool is_orphaned;
};
Result<std::vector<FolderInfo>, CommonWebError> folder_infos(const Call& call,
                                                             const std::vector<mysql_queries::FolderRow>& folders);

// Fails with `if_missing` if the folder doesn't exist or belongs to another user.
Result<mysql_queries::FolderRow, CommonWebError> find_folder(
    const Call& call, const FolderToken& folder, const UserToken& owner,
    const CommonWebError& if_missing = CommonWebError::NotFound);

// Returns the name without surrounding white space, or an error if it is empty or too long.
Result<std::string, CommonWebError> clean_folder_name(std::string_view name);
// `longest` is in bytes.
Result<void, CommonWebError> check_color_code(std::string_view code, size_t longest);
