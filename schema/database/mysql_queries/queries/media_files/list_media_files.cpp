/*
 * Builds and runs the SQL for lists of media files. Most lists collect their restrictions in a
 * Conditions object, which holds SQL text and the values for its placeholders, and hand it to
 * fetch_page or count_rows with a table source and a page. The filter helpers are shared, so that
 * a list and its count see the same files. The values must stay in the order in which their
 * placeholders appear in the final text. The last two lists write their own statement, so they
 * must state themselves whether deleted rows count.
 */
#include "schema/database/mysql_queries/queries/media_files/list_media_files.h"

#include "schema/database/mysql_queries/queries/media_files/select_media_files.h"

namespace mysql_queries {

// The conditions that the lists of all users' files and of one user's library have in common. Each
// one narrows the result further, so a file must satisfy every filter that is set, and one of the
// values within it.
static void add_filters(Conditions& conditions, const MediaFileFilters& filters) {
  conditions.add_any_of("m.media_type", filters.media_types);
  conditions.add_any_of("m.media_class", filters.media_classes);
  conditions.add_any_of("m.maybe_engine_category", filters.engine_categories);
  conditions.add_any_of("m.origin_product_category", filters.product_categories);
  if (!filters.include_user_uploads) conditions.add("NOT m.is_user_upload");
  conditions.add("NOT m.is_intermediate_system_file");
  // This leaves out hidden files as well as private ones. Owner and Privileged get no condition on
  // visibility, so callers must choose the scope only after they know who is asking.
  if (filters.viewer_scope == ViewerScope::Anyone) conditions.add("m.creator_set_visibility = 'public'");
}

// Projects are public by default, but they name the private files in them.
static void leave_out_projects(Conditions& conditions, const MediaFileFilters& filters) {
  if (filters.viewer_scope == ViewerScope::Anyone) conditions.add("m.media_class != 'project'");
}

// ---- all users' files ----

static Result<std::vector<MediaFileListItem>, DatabaseError> list_everybodys_files(Transactor db,
                                                                                   std::string_view joins,
                                                                                   Conditions conditions,
                                                                                   KeysetPage page) {
  // The page is a copy, so the caller's page keeps its flag. A reversed request without a cursor
  // is answered as a request for the first page.
  if (!page.maybe_cursor_id) page.cursor_is_reversed = false;  // there is nothing before the first page
  return fetch_page<MediaFileListItem>(db, everybodys_media_files, {joins}, std::move(conditions), page);
}

Result<std::vector<MediaFileListItem>, DatabaseError> list_media_files(Transactor db, const MediaFileFilters& filters,
                                                                       const KeysetPage& page) {
  Conditions conditions;
  add_filters(conditions, filters);
  leave_out_projects(conditions, filters);
  return list_everybodys_files(db, "", std::move(conditions), page);
}

Result<std::vector<MediaFileListItem>, DatabaseError> list_featured_media_files(Transactor db,
                                                                                const MediaFileFilters& filters,
                                                                                const KeysetPage& page) {
  Conditions conditions;
  add_filters(conditions, filters);
  // Projects stay in this list even for Anyone, so leave_out_projects isn't called. The inner join
  // drops files without a live featured_items row. It has no placeholders, so the values of the
  // conditions still line up.
  return list_everybodys_files(db, R"(
      INNER JOIN featured_items ON featured_items.entity_type = 'media_file' AND featured_items.entity_token = m.token
        AND featured_items.deleted_at IS NULL)",
                               std::move(conditions), page);
}

// ---- one user's library ----

static Conditions files_of(std::string_view username, const MediaFileFilters& filters) {
  Conditions conditions;
  // For an unknown username the subquery yields NULL, and a comparison with NULL is not true, so
  // the list is empty and the count is 0 instead of an error.
  conditions.add("m.maybe_creator_user_token = (SELECT token FROM users WHERE username = ?)", username);
  add_filters(conditions, filters);
  leave_out_projects(conditions, filters);
  return conditions;
}

Result<std::vector<MediaFileListItem>, DatabaseError> list_media_files_for_user(Transactor db,
                                                                                std::string_view username,
                                                                                const MediaFileFilters& filters,
                                                                                const OffsetPage& page) {
  // MySQL rejects a statement that forces an index which doesn't exist, so renaming this index
  // breaks the list and the count below.
  return fetch_page<MediaFileListItem>(db, media_files, {"FORCE INDEX (idx_creator_created_at)"},
                                       files_of(username, filters), page);
}

Result<uint64_t, DatabaseError> count_media_files_for_user(Transactor db, std::string_view username,
                                                           const MediaFileFilters& filters) {
  return count_rows(db, media_files, {"FORCE INDEX (idx_creator_created_at)"}, files_of(username, filters));
}

// ---- the signed-in user's own files ----

static Result<std::vector<SessionMediaFileListItem>, DatabaseError> list_own_files(Transactor db, const UserToken& user,
                                                                                   MediaFileClass media_class,
                                                                                   Conditions conditions,
                                                                                   const KeysetPage& page) {
  // These conditions follow those of the caller, whose values therefore come first. Visibility
  // isn't restricted, because users may see their own private files.
  conditions.add("m.maybe_creator_user_token = ?", user);
  conditions.add("m.media_class = ?", media_class);
  conditions.add("NOT m.is_intermediate_system_file");
  return fetch_page<SessionMediaFileListItem>(db, media_files, {own_files_of_a_class_by_id}, std::move(conditions),
                                              page);
}

Result<std::vector<SessionMediaFileListItem>, DatabaseError> list_session_project_media_files(
    Transactor db, const UserToken& user, std::optional<MediaFileProjectType> maybe_project_type,
    const KeysetPage& page) {
  Conditions conditions;
  // Without a type, projects whose type is NULL are left out. They are found only by
  // list_session_media_files_by_class.
  if (maybe_project_type) conditions.add("m.maybe_project_type = ?", *maybe_project_type);
  else conditions.add("m.maybe_project_type IS NOT NULL");
  return list_own_files(db, user, MediaFileClass::Project, std::move(conditions), page);
}

Result<std::vector<SessionMediaFileListItem>, DatabaseError> list_session_media_files_by_class(
    Transactor db, const UserToken& user, MediaFileClass media_class, const KeysetPage& page) {
  return list_own_files(db, user, media_class, {}, page);
}

// ---- files of one batch or job ----

static Conditions files_of_batch(const BatchGenerationToken& batch, const BatchViewer& viewer) {
  Conditions conditions;
  conditions.add("m.maybe_batch_token = ?", batch);
  // The rule on private files is the last condition, so a viewer who may see them needs only the
  // batch.
  if (viewer.can_see_private) return conditions;
  // The outer parentheses keep the OR branches from escaping the batch condition. AND binds more
  // tightly than OR, so the visitor's token counts only for files without a creator. Hidden files
  // are shown to everyone here, unlike in the filtered lists.
  conditions.add(R"((
        m.creator_set_visibility != 'private'
        OR m.maybe_creator_user_token = ?
        OR m.maybe_creator_user_token IS NULL AND m.maybe_creator_anonymous_visitor_token = ?))",
                 viewer.maybe_user);
  // The condition has two placeholders, but add received only the user. The visitor must be
  // appended directly after it, before another condition adds a value.
  conditions.values.emplace_back(viewer.maybe_visitor);
  return conditions;
}

Result<MediaFileBatchPage, DatabaseError> list_media_files_by_batch_token(Transactor db,
                                                                          const BatchGenerationToken& batch,
                                                                          const BatchViewer& viewer,
                                                                          const OffsetPage& page) {
  auto conditions = files_of_batch(batch, viewer);
  // Count first: the next call moves the conditions away.
  uint64_t count = TRY(count_rows(db, media_files, {}, conditions));
  auto records = TRY(fetch_page<MediaFileListItem>(db, media_files, {}, std::move(conditions), page));
  // For example, 4 files at a limit of 3 give 4 / 3 + 1 = 2. A limit of 0 is treated as 1, which
  // avoids a division by zero.
  return MediaFileBatchPage{std::move(records), count / std::max<uint64_t>(page.limit, 1) + 1};
}

Result<std::vector<BatchMediaFile>, DatabaseError> list_batch_generated_redux_media_files(
    Transactor db, const BatchGenerationToken& batch, const BatchViewer& viewer, bool include_deleted) {
  auto conditions = files_of_batch(batch, viewer);
  // The text of the conditions follows the first term directly, so it has to bring its own AND.
  // That is why TRUE stands in when deleted files are included: the WHERE clause needs a first
  // term. The text and the moved values are separate members, so the order in which the arguments
  // are evaluated doesn't matter.
  return db.fetch_all<BatchMediaFile>(fmt::format("{}WHERE {}{} ORDER BY m.id", select_media_files<BatchMediaFile>(),
                                                  include_deleted ? "TRUE" : row_is_live, conditions.sql),
                                      std::move(conditions.values));
}

Result<std::vector<JobMediaFileRecord>, DatabaseError> list_media_files_by_source_job(Transactor db,
                                                                                      const InferenceJobToken& job,
                                                                                      const UserToken& creator,
                                                                                      uint32_t limit) {
  // The two braces take the SELECT part and the check for live rows. The job, the creator and the
  // limit are bound to the question marks in this order.
  return db.fetch_all<JobMediaFileRecord>(fmt::format(R"({}
      WHERE m.maybe_source_job_token = ? AND m.maybe_creator_user_token = ? AND {} AND NOT m.is_intermediate_system_file
      ORDER BY m.id
      LIMIT ?)",
                                                      select_media_files<JobMediaFileRecord>(), row_is_live),
                                          job, creator, limit);
}

}  // namespace mysql_queries
