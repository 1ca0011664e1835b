#pragma once
// The actions. None removes a row or a stored file. Each statement is committed on its own, so an action that has
// failed can be run again for what is left.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

// Whom the deletions are credited to. No such account need exist.
inline const UserToken MOD_USER_TOKEN("U:PURGETOOL0000");

inline constexpr uint64_t files_per_page = 100;
// The database has its users to serve as well.
inline constexpr std::chrono::seconds pause_between_batches(1);

// Only files of the media type "image"; those stored as "png", "jpg" and so on stay.
Result<void> delete_all_anonymous_user_images(const mysql::Pool& mysql);
Result<void> delete_user_files(const std::optional<std::string>& username, const mysql::Pool& mysql);
// Videos of an unknown class get the class "video".
Result<void> migrate_media_files_enum_values(const mysql::Pool& mysql);
