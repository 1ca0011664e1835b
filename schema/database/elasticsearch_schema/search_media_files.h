#pragma once
// Searches media files by title. A program outside this system fills the index.
#include "lib/elasticsearch/elasticsearch.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/tokens/tokens.h"

namespace elasticsearch_schema {

struct MediaFileDocument {
  MediaFileToken token;
  MediaFileClass media_class;
  MediaFileType media_type;
  std::optional<MediaFileEngineCategory> maybe_engine_category;
  std::optional<std::string> maybe_mime_type;
  std::string public_bucket_directory_hash;
  std::optional<std::string> maybe_public_bucket_prefix;
  std::optional<std::string> maybe_public_bucket_extension;
  std::optional<MediaFileAnimationType> maybe_animation_type;
  Visibility creator_set_visibility;
  std::optional<std::string> maybe_title;
  std::optional<std::string> maybe_title_as_keyword;
  std::optional<MediaFileToken> maybe_cover_image_media_file_token;
  std::optional<std::string> maybe_cover_image_public_bucket_hash;
  std::optional<std::string> maybe_cover_image_public_bucket_prefix;
  std::optional<std::string> maybe_cover_image_public_bucket_extension;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> maybe_creator_username;
  std::optional<std::string> maybe_creator_display_name;
  std::optional<std::string> maybe_creator_gravatar_hash;
  DateTime created_at;
  DateTime updated_at;
  std::optional<DateTime> user_deleted_at;
  std::optional<DateTime> mod_deleted_at;
  bool is_featured;
  std::optional<bool> is_user_upload;
  std::optional<bool> is_intermediate_system_file;
  DateTime database_read_time;
  bool is_deleted;
};

struct SearchArgs {
  std::string search_term;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<bool> maybe_is_featured;
  std::set<MediaFileClass> media_classes;  // an empty set accepts all values
  std::set<MediaFileType> media_types;
  std::set<MediaFileEngineCategory> engine_categories;
};
// Returns the 30 best matches among the files that pass the filters. A file whose title doesn't match is only ranked
// lower.
Result<std::vector<MediaFileDocument>> search_media_files(const elasticsearch::Client& client, const SearchArgs& args);

}  // namespace elasticsearch_schema
