#pragma once
// The input files of prompts, in the order in which they were inserted. A prompt may contain the same file twice.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"
#include "schema/public/enums/prompts.h"

namespace mysql_queries {

struct PromptContextItem {
  MediaFileToken media_token;
  PromptContextSemanticType context_semantic_type;
};
// If this fails, the whole transaction may have been rolled back (see Transaction::is_deadlocked).
Result<void, DatabaseError> insert_batch_prompt_context_items(mysql::Transaction& transaction,
                                                              const PromptToken& prompt,
                                                              const std::vector<PromptContextItem>& items);

// An item with the columns that a link to its file needs. Items whose file was deleted are returned, too.
struct StoredPromptContextItem {
  PromptToken prompt_token;
  MediaFileToken media_token;
  PromptContextSemanticType context_semantic_type;
  MediaFileLocation location;
  std::optional<UserToken> maybe_creator_user_token;  // of the file, like the rest
  Visibility creator_set_visibility;
  bool is_deleted;
  DateTime created_at;
};
Result<std::vector<StoredPromptContextItem>, DatabaseError> list_prompt_context_items(Transactor db,
                                                                                      const PromptToken& prompt);
Result<std::vector<StoredPromptContextItem>, DatabaseError> batch_list_prompt_context_items(
    Transactor db, const std::vector<PromptToken>& prompts);

// Returns the prompt's first image that is neither deleted nor private, whatever its semantic type.
Result<std::optional<MediaFileToken>, DatabaseError> get_first_imageref_for_prompt(Transactor db,
                                                                                   const PromptToken& prompt);

}  // namespace mysql_queries
