#pragma once
// The actions of the tool. None of them removes a row or a stored file. Each statement is committed separately, so if
// an action fails, you can run it again for the rest.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

// The moderator who is recorded for the deletions. This account need not exist.
inline const UserToken MOD_USER_TOKEN("U:PURGETOOL0000");

inline constexpr uint64_t files_per_page = 100;
// Leaves the database time for its other clients.
inline constexpr std::chrono::seconds pause_between_batches(1);

// Deletes only files of the media type "image", not those stored as "png", "jpg" and so on.
Result<void> delete_all_anonymous_user_images(const mysql::Pool& mysql);
Result<void> delete_user_files(const std::optional<std::string>& username, const mysql::Pool& mysql);
// Changes the class of videos from "unknown" to "video".
Result<void> migrate_media_files_enum_values(const mysql::Pool& mysql);
