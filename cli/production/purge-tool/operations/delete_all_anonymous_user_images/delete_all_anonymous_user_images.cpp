/*
 * Goes through all image files page by page and deletes, as a moderator, those that have no
 * creator. The id of the last file on a page is the cursor for the next one. The first query or
 * deletion that fails ends the run, and a new run begins at the first page again.
 */
#include "cli/production/purge-tool/operations/operations.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "schema/database/mysql_queries/queries/media_files/list_media_files.h"

static Result<void> delete_if_anonymous(const mysql::Pool& mysql, const mysql_queries::MediaFileListItem& image) {
  if (const auto& author = image.creator.maybe_creator_user_token) {
    log_info("Skipping file: {} , which has author: {}", debug(image.token), debug(*author));
    return {};
  }
  log_info("Deleting image file: {}", debug(image.token));
  return mysql_queries::delete_media_file_as_mod(mysql, image.token, MOD_USER_TOKEN);
}

Result<void> delete_all_anonymous_user_images(const mysql::Pool& mysql) {
  log_info("delete anonymous user images");
  mysql_queries::MediaFileFilters filters{.media_types = {MediaFileType::Image},
                                          .viewer_scope = mysql_queries::ViewerScope::Privileged};
  mysql_queries::KeysetPage page{.limit = files_per_page};
  for (uint64_t page_number = 0;; ++page_number) {
    log_info("Querying page {} of files...", page_number);
    auto images = TRY(mysql_queries::list_media_files(mysql, filters, page));
    if (images.empty()) return {};
    for (const auto& image : images) TRY(delete_if_anonymous(mysql, image));
    // Must advance even if the whole page was skipped. Images with an author stay in the list, so
    // reading the same page again would never end.
    page.maybe_cursor_id = images.back().id;
    runtime::sleep_for(pause_between_batches);
  }
}
