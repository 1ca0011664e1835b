#pragma once
// The input files of a prompt, in the order in which they were given. A file may be there twice.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"
#include "schema/public/enums/prompts.h"

namespace mysql_queries {

struct PromptContextItem {
  MediaFileToken media_token;
  PromptContextSemanticType context_semantic_type;
};
// A failure may have undone the whole transaction (see Transaction::is_deadlocked).
Result<void, DatabaseError> insert_batch_prompt_context_items(mysql::Transaction& transaction,
                                                              const PromptToken& prompt,
                                                              const std::vector<PromptContextItem>& items);

// With what links to the file need. Items whose file was deleted are there, too.
struct StoredPromptContextItem {
  PromptToken prompt_token;
  MediaFileToken media_token;
  PromptContextSemanticType context_semantic_type;
  MediaFileLocation location;
  std::optional<UserToken> maybe_creator_user_token;  // this and the rest of the file
  Visibility creator_set_visibility;
  DateTime created_at;
};
Result<std::vector<StoredPromptContextItem>, DatabaseError> list_prompt_context_items(Transactor db,
                                                                                      const PromptToken& prompt);
Result<std::vector<StoredPromptContextItem>, DatabaseError> batch_list_prompt_context_items(
    Transactor db, const std::vector<PromptToken>& prompts);

// The first that is an image and not deleted, whatever it was to the prompt.
Result<std::optional<MediaFileToken>, DatabaseError> get_first_imageref_for_prompt(Transactor db,
                                                                                   const PromptToken& prompt);

}  // namespace mysql_queries
