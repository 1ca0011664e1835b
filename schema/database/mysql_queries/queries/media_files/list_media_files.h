#pragma once
// Lists of media files. None shows deleted files, unless it says so, or the system's intermediate ones.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"

namespace mysql_queries {

// Who looks: the files' owner, somebody who may see all, or anybody, who sees public files only.
enum class ViewerScope : uint8_t { Owner, Privileged, Anyone };

struct MediaFileFilters {
  std::set<MediaFileType> media_types;  // empty sets stand for any
  std::set<MediaFileClass> media_classes;
  std::set<MediaFileEngineCategory> engine_categories;
  std::set<MediaFileOriginProductCategory> product_categories;
  bool include_user_uploads = true;
  ViewerScope viewer_scope = ViewerScope::Anyone;
};

// ---- everybody's files, in pages by id ----

// Here only the files of signed-out visitors lack a creator's token, not those whose creator is gone.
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

// Projects, of one type or of any.
Result<std::vector<SessionMediaFileListItem>, DatabaseError> list_session_project_media_files(
    Transactor db, const UserToken& user, std::optional<MediaFileProjectType> maybe_project_type,
    const KeysetPage& page);
Result<std::vector<SessionMediaFileListItem>, DatabaseError> list_session_media_files_by_class(
    Transactor db, const UserToken& user, MediaFileClass media_class, const KeysetPage& page);

// ---- what was made together ----

struct MediaFileBatchPage {
  std::vector<MediaFileListItem> records;
  uint64_t total_page_count;  // one more than are full, so never 0
};
Result<MediaFileBatchPage, DatabaseError> list_media_files_by_batch_token(Transactor db,
                                                                          const BatchGenerationToken& batch,
                                                                          ViewerScope viewer_scope,
                                                                          const OffsetPage& page);
// The whole batch, intermediate files too.
Result<std::vector<BatchMediaFile>, DatabaseError> list_batch_generated_redux_media_files(
    Transactor db, const BatchGenerationToken& batch, bool include_deleted);
// A user's files of one job, the oldest first.
Result<std::vector<JobMediaFileRecord>, DatabaseError> list_media_files_by_source_job(Transactor db,
                                                                                      const InferenceJobToken& job,
                                                                                      const UserToken& creator,
                                                                                      uint32_t limit);

}  // namespace mysql_queries
