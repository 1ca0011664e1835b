/*
 * Deletes the media files of one user as a moderator, in batches with a pause after each. The user
 * is looked up first, and the deletion starts only if a profile was found.
 */
#include "cli/production/purge-tool/operations/operations.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "schema/database/mysql_queries/queries/media_files/list_media_files.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"

// Always reads the first page, because deleted files disappear from the list and the others move up.
static Result<void> delete_all_files(std::string_view username, const mysql::Pool& mysql) {
  mysql_queries::MediaFileFilters filters{.viewer_scope = mysql_queries::ViewerScope::Privileged};
  // The number only counts the rounds for the log and isn't part of the query.
  for (uint64_t page_number = 0;; ++page_number) {
    log_info("Querying page {} of files...", page_number);
    auto files = TRY(mysql_queries::list_media_files_for_user(mysql, username, filters, {.limit = files_per_page}));
    if (files.empty()) return {};
    for (const auto& file : files) {
      log_info("Deleting file: {}", debug(file.token));
      // A failure has to end the run: a file that can't be deleted would stay on the first page,
      // and the loop would meet it again in each round.
      TRY(mysql_queries::delete_media_file_as_mod(mysql, file.token, MOD_USER_TOKEN));
    }
    runtime::sleep_for(pause_between_batches);
  }
}

Result<void> delete_user_files(const std::optional<std::string>& username, const mysql::Pool& mysql) {
  log_info("delete user files for username: {}", debug(username));
  // The option isn't required on the command line, because the other actions don't use it.
  if (!username) return fail("username is required");
  auto profile = mysql_queries::get_user_profile_by_username(mysql, *username);
  if (!profile) return fail("query error", profile.error());
  // The query can succeed without finding anyone. This check keeps a misspelt name from looking
  // like a user without files.
  if (!*profile) return fail("user not found");
  log_info("user_profile: {}", debug(**profile));
  return delete_all_files(*username, mysql);
}
