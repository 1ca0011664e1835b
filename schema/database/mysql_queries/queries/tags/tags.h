#pragma once
// Tags for media files. Each user has their own. Texts that differ only in letter case are the same tag, which keeps
// its first spelling. A deleted tag keeps its row and its token, and is restored if the user applies it again. Each
// change also updates the tags' use counts: the numbers of files with the tag, not counting deleted files.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct TagRow {
  uint64_t id;
  TagToken token;
  std::string tag_value;
  std::string tag_value_lowercase;
  uint32_t use_count;
};
// Both texts must be trimmed, not empty, and at most 255 characters long.
struct NewTagValue {
  std::string tag_value;
  std::string tag_value_lowercase;
};

// ---- reading, without deleted tags ----

Result<std::optional<TagRow>, DatabaseError> get_tag_for_owner(Transactor db, const TagToken& tag,
                                                               const UserToken& owner);
// Returns the newest tags first. For the next page, pass the id of the last tag as the cursor.
Result<std::vector<TagRow>, DatabaseError> list_tags_for_user(Transactor db, const UserToken& owner,
                                                              std::optional<uint64_t> maybe_cursor, uint32_t limit);
// Returns the tags in alphabetical order.
Result<std::vector<TagRow>, DatabaseError> list_tags_for_media_file(Transactor db, const MediaFileToken& file);

struct MediaFileTagPairRow {
  MediaFileToken media_file_token;
  TagToken token;
  std::string tag_value;
  std::string tag_value_lowercase;
  uint32_t use_count;
};
// Returns one row per file and tag, in no particular order.
Result<std::vector<MediaFileTagPairRow>, DatabaseError> bulk_list_tags_for_media_files(
    Transactor db, const std::vector<MediaFileToken>& files);

// ---- which files a user may tag, or see the tags of; never deleted ones ----

struct MediaFileAccessFields {
  std::optional<UserToken> maybe_creator_user_token;
  Visibility creator_set_visibility;
};
Result<std::optional<MediaFileAccessFields>, DatabaseError> get_media_file_access_fields(Transactor db,
                                                                                         const MediaFileToken& file);
// Returns those of the files that the user created.
Result<std::vector<MediaFileToken>, DatabaseError> filter_owned_media_file_tokens(
    Transactor db, const UserToken& creator, const std::vector<MediaFileToken>& files);
// Returns those of the files that are not private, or that the viewer created.
Result<std::vector<MediaFileToken>, DatabaseError> filter_visible_media_file_tokens(
    Transactor db, const UserToken& viewer, const std::vector<MediaFileToken>& files);

// ---- changes ----

struct ApplyTagsOutcome {
  std::vector<TagRow> tags;  // the applied ones, in the order of the values
  uint64_t removed_link_count;
};
// Adds tags to files of the user, and creates those that don't exist yet. If `replace` is true, removes all other tags
// from the files.
Result<ApplyTagsOutcome, DatabaseError> apply_tags_to_media_files(mysql::Transaction& transaction,
                                                                  const UserToken& user,
                                                                  const std::vector<MediaFileToken>& files,
                                                                  const std::vector<NewTagValue>& values, bool replace);
// Returns false if the user has no such tag. Fails with DuplicateKeyError if another of the user's tags has that name.
Result<bool, DatabaseInsertError> rename_tag(mysql::Transaction& transaction, const TagToken& tag,
                                             const UserToken& owner, const NewTagValue& value);
// Returns how many files, including deleted ones, had the tag, or nullopt if the user has no such tag.
Result<std::optional<uint64_t>, DatabaseError> delete_tag(mysql::Transaction& transaction, const TagToken& tag,
                                                          const UserToken& owner);
// Runs a change that deletes or restores the files, or changes their tags, and updates the tags' use counts. Pass
// existing tags that the change may add to the files as `new_tags`. The files stay locked until the transaction ends.
Result<void, DatabaseError> change_and_count_tags(mysql::Transaction& transaction,
                                                  const std::vector<MediaFileToken>& files,
                                                  const std::function<Result<void, DatabaseError>()>& change,
                                                  std::vector<TagToken> new_tags = {});

}  // namespace mysql_queries
