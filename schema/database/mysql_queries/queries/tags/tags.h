#pragma once
// A user's own labels for media files. Texts that differ only in letter case are one tag, which keeps its first
// spelling. A deleted tag keeps its row and token for the day on which somebody applies it again. How many files have a
// tag, deleted files left out, is kept in step by each change.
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
// A text is trimmed, not empty and at most 255 characters long, in both forms.
struct NewTagValue {
  std::string tag_value;
  std::string tag_value_lowercase;
};

// ---- reading; deleted tags are hidden ----

Result<std::optional<TagRow>, DatabaseError> get_tag_for_owner(Transactor db, const TagToken& tag,
                                                               const UserToken& owner);
// Newest first; the next page holds only smaller ids than the cursor.
Result<std::vector<TagRow>, DatabaseError> list_tags_for_user(Transactor db, const UserToken& owner,
                                                              std::optional<uint64_t> maybe_cursor, uint32_t limit);
// In alphabetical order.
Result<std::vector<TagRow>, DatabaseError> list_tags_for_media_file(Transactor db, const MediaFileToken& file);

struct MediaFileTagPairRow {
  MediaFileToken media_file_token;
  TagToken token;
  std::string tag_value;
  std::string tag_value_lowercase;
  uint32_t use_count;
};
// A row for each tag of each file, in no particular order.
Result<std::vector<MediaFileTagPairRow>, DatabaseError> bulk_list_tags_for_media_files(
    Transactor db, const std::vector<MediaFileToken>& files);

// ---- which files somebody may tag, or see the tags of; deleted ones never ----

struct MediaFileAccessFields {
  std::optional<UserToken> maybe_creator_user_token;
  Visibility creator_set_visibility;
};
Result<std::optional<MediaFileAccessFields>, DatabaseError> get_media_file_access_fields(Transactor db,
                                                                                         const MediaFileToken& file);
// Those of the files that the user made.
Result<std::vector<MediaFileToken>, DatabaseError> filter_owned_media_file_tokens(
    Transactor db, const UserToken& creator, const std::vector<MediaFileToken>& files);
// Those that are not private, or the viewer's own.
Result<std::vector<MediaFileToken>, DatabaseError> filter_visible_media_file_tokens(
    Transactor db, const UserToken& viewer, const std::vector<MediaFileToken>& files);

// ---- changes ----

struct ApplyTagsOutcome {
  std::vector<TagRow> tags;  // the applied ones, in the order of the values
  uint64_t removed_link_count;
};
// Gives files of the user these tags, each value once. When they replace, the files lose all others.
Result<ApplyTagsOutcome, DatabaseError> apply_tags_to_media_files(mysql::Transaction& transaction,
                                                                  const UserToken& user,
                                                                  const std::vector<MediaFileToken>& files,
                                                                  const std::vector<NewTagValue>& values, bool replace);
// False when the user has no such tag. A name that another of the user's tags has is a duplicate.
Result<bool, DatabaseInsertError> rename_tag(mysql::Transaction& transaction, const TagToken& tag,
                                             const UserToken& owner, const NewTagValue& value);
// Gives the number of files, deleted ones too, that had the tag; none when the user has no such tag.
Result<std::optional<uint64_t>, DatabaseError> delete_tag(mysql::Transaction& transaction, const TagToken& tag,
                                                          const UserToken& owner);
// Runs a change that deletes or restores files, or takes tags from them or gives them new ones, and keeps the counts of
// the tags in step with it. The files stay locked until the transaction's end.
Result<void, DatabaseError> change_and_count_tags(mysql::Transaction& transaction,
                                                  const std::vector<MediaFileToken>& files,
                                                  const std::function<Result<void, DatabaseError>()>& change,
                                                  std::vector<TagToken> new_tags = {});

}  // namespace mysql_queries
