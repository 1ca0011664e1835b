/*
 * Stores the media files that accompany a prompt and reads them back with what a link to them
 * needs. The rows hold no explicit position: the insert passes them on in the vector's order, and
 * the reads sort by row id to restore it. The reads also join media_files, so an item whose file
 * has no row there is silently left out.
 */
#include "schema/database/mysql_queries/queries/prompt_context_items/prompt_context_items.h"

#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/insert_rows.h"
#include "schema/database/mysql_queries/log_failure.h"

namespace mysql_queries {

namespace {

// The insert statement names no columns, so these members have to correspond to the table's
// columns.
struct PromptContextItemRow {
  PromptToken prompt_token;
  MediaFileToken media_token;
  PromptContextSemanticType context_semantic_type;
};

}  // namespace

Result<void, DatabaseError> insert_batch_prompt_context_items(mysql::Transaction& transaction,
                                                              const PromptToken& prompt,
                                                              const std::vector<PromptContextItem>& items) {
  std::vector<PromptContextItemRow> rows;
  for (const auto& item : items) rows.push_back({prompt, item.media_token, item.context_semantic_type});
  TRY(log_failure(LogLevel::Error, "Error with prompt context item insert query",
                  insert_rows(transaction, "INSERT INTO prompt_context_items", rows)));
  return {};
}

Result<std::vector<StoredPromptContextItem>, DatabaseError> batch_list_prompt_context_items(
    Transactor db, const std::vector<PromptToken>& prompts) {
  // Sorting by id runs across the prompts, so items of different prompts may alternate, and
  // callers have to tell them apart by prompt_token.
  return fetch_in<StoredPromptContextItem>(db, R"(
      SELECT
        pci.prompt_token,
        pci.media_token,
        pci.context_semantic_type,
        m.public_bucket_directory_hash,
        m.maybe_public_bucket_prefix,
        m.maybe_public_bucket_extension,
        m.maybe_thumbnail_version,
        m.maybe_creator_user_token,
        m.creator_set_visibility,
        m.user_deleted_at IS NOT NULL OR m.mod_deleted_at IS NOT NULL AS is_deleted,
        m.created_at
      FROM prompt_context_items AS pci
      JOIN media_files AS m ON pci.media_token = m.token
      WHERE pci.prompt_token IN ({})
      ORDER BY pci.id)",
                                           {}, prompts);
}

Result<std::vector<StoredPromptContextItem>, DatabaseError> list_prompt_context_items(Transactor db,
                                                                                      const PromptToken& prompt) {
  // Uses the batch query with a list of one, so both functions return the same columns in the same
  // order. A prompt without items gives an empty vector, not an error.
  return log_failure(LogLevel::Warn, "Error querying prompt context items",
                     batch_list_prompt_context_items(db, {prompt}));
}

Result<std::optional<MediaFileToken>, DatabaseError> get_first_imageref_for_prompt(Transactor db,
                                                                                   const PromptToken& prompt) {
  // Hidden files qualify, since only 'private' is ruled out. The conditions apply before LIMIT, so
  // unsuitable items at the front are passed over: given a video, a deleted image and a public
  // image, the third is returned.
  return db.fetch_optional<MediaFileToken>(R"(
      SELECT pci.media_token
      FROM prompt_context_items AS pci
      JOIN media_files AS m ON pci.media_token = m.token
      WHERE pci.prompt_token = ?
        AND m.media_class = 'image'
        AND m.creator_set_visibility != 'private'
        AND m.user_deleted_at IS NULL
        AND m.mod_deleted_at IS NULL
      ORDER BY pci.id
      LIMIT 1)",
                                           prompt);
}

}  // namespace mysql_queries
