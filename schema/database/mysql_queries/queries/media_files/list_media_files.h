#pragma once
// Lists of media files. Unless a comment says otherwise, they contain neither deleted files nor the system's
// intermediate files.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"

namespace mysql_queries {

// Who views the list: the owner of the files, a user who may see all files, or anyone else, who sees only public files,
// and projects only if they are featured.
enum class ViewerScope : uint8_t { Owner, Privileged, Anyone };

struct MediaFileFilters {
  std::set<MediaFileType> media_types;  // an empty set accepts all values
  std::set<MediaFileClass> media_classes;
  std::set<MediaFileEngineCategory> engine_categories;
  std::set<MediaFileOriginProductCategory> product_categories;
  bool include_user_uploads = true;
  ViewerScope viewer_scope = ViewerScope::Anyone;
};

// ---- all users' files, in pages by id ----

// In these lists, a file keeps its creator's token even if that user no longer exists. Only files of signed-out
// visitors have none.
Result<std::vector<MediaFileListItem>, DatabaseError> list_media_files(Transactor db, const MediaFileFilters& filters,
                                                                       const KeysetPage& page);
Result<std::vector<MediaFileListItem>, DatabaseError> list_featured_media_files(Transactor db,
                                                                                const MediaFileFilters& filters,
                                                                                const KeysetPage& page);

// ---- one user's library, in numbered pages by age ----

Result<std::vector<MediaFileListItem>, DatabaseError> list_media_files_for_user(Transactor db,
                                                                                std::string_view username,
                                                                                const MediaFileFilters& filters,
                                                                                const OffsetPage& page);
Result<uint64_t, DatabaseError> count_media_files_for_user(Transactor db, std::string_view username,
                                                           const MediaFileFilters& filters);

// ---- the signed-in user's own files, in pages by id ----

// Returns projects, of one type or of all types.
Result<std::vector<SessionMediaFileListItem>, DatabaseError> list_session_project_media_files(
    Transactor db, const UserToken& user, std::optional<MediaFileProjectType> maybe_project_type,
    const KeysetPage& page);
Result<std::vector<SessionMediaFileListItem>, DatabaseError> list_session_media_files_by_class(
    Transactor db, const UserToken& user, MediaFileClass media_class, const KeysetPage& page);

// ---- files of one batch or job ----

// Who views a batch. Other users' private files are left out, unless the viewer may see all of them.
struct BatchViewer {
  std::optional<UserToken> maybe_user;
  std::optional<AnonymousVisitorTrackingToken> maybe_visitor;  // finds only files that were created signed out
  bool can_see_private = false;
};
struct MediaFileBatchPage {
  std::vector<MediaFileListItem> records;
  uint64_t total_page_count;  // the number of full pages plus 1, so never 0
};
// Includes intermediate files.
Result<MediaFileBatchPage, DatabaseError> list_media_files_by_batch_token(Transactor db,
                                                                          const BatchGenerationToken& batch,
                                                                          const BatchViewer& viewer,
                                                                          const OffsetPage& page);
// Returns the whole batch, including intermediate files.
Result<std::vector<BatchMediaFile>, DatabaseError> list_batch_generated_redux_media_files(
    Transactor db, const BatchGenerationToken& batch, const BatchViewer& viewer, bool include_deleted);
// Returns the user's files from one job, oldest first.
Result<std::vector<JobMediaFileRecord>, DatabaseError> list_media_files_by_source_job(Transactor db,
                                                                                      const InferenceJobToken& job,
                                                                                      const UserToken& creator,
                                                                                      uint32_t limit);

}  // namespace mysql_queries
