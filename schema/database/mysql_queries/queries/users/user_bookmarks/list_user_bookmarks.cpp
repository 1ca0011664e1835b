/*
 * Builds pages of bookmarks with details of the entities they point to. The tables at the top say
 * which joins and expressions fill a UserBookmark. The listing turns the filter into conditions,
 * plus the extra joins that those conditions need, counts the matches and then fetches one page
 * with the same joins and conditions. Private entities of other users are left out in SQL, so they
 * are missing from the count as well as from the page. Media files get their descriptive text
 * afterwards, from their type.
 */
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

// Pairs a member of UserBookmark with the SQL that fills it, so a renamed member must be renamed
// here too. The CASE has no branch for some kinds, such as media_file, and yields NULL for them.
static constexpr RecordSource::Field fields[] = {
    {"username", "owner.username"},
    {"user_display_name", "owner.display_name"},
    {"user_gravatar_hash", "owner.email_gravatar_hash"},
    {"maybe_descriptive_text",
     "CASE m.entity_type"
     " WHEN 'user' THEN bookmarked_user.display_name"
     " WHEN 'tts_model' THEN tts_model.title"
     " WHEN 'tts_result' THEN tts_result.raw_inference_text"
     " WHEN 'model_weight' THEN weight.title"
     " WHEN 'voice_conversion_model' THEN voice_conversion_model.title"
     " WHEN 'zs_voice' THEN zs_voice.title"
     " END"},
    {"maybe_ratings_positive_count", "stats.ratings_positive_count"},
    {"maybe_ratings_negative_count", "stats.ratings_negative_count"},
    {"maybe_bookmark_count", "stats.bookmark_count"},
    {"maybe_media_file_type", "file.media_type"},
    {"maybe_media_file_origin_category", "file.origin_category"},
    {"maybe_media_file_origin_product", "file.origin_product_category"},
    {"maybe_media_file_public_bucket_hash", "file.public_bucket_directory_hash"},
    {"maybe_media_file_public_bucket_prefix", "file.maybe_public_bucket_prefix"},
    {"maybe_media_file_public_bucket_extension", "file.maybe_public_bucket_extension"},
    {"maybe_media_file_thumbnail_version", "file.maybe_thumbnail_version"},
    {"maybe_media_file_created_at", "file.created_at"},
    {"maybe_media_file_cover_image_public_bucket_hash", "file_cover_image.public_bucket_directory_hash"},
    {"maybe_media_file_cover_image_public_bucket_prefix", "file_cover_image.maybe_public_bucket_prefix"},
    {"maybe_media_file_cover_image_public_bucket_extension", "file_cover_image.maybe_public_bucket_extension"},
    {"maybe_media_file_creator_user_token", "file_creator.token"},
    {"maybe_media_file_creator_username", "file_creator.username"},
    {"maybe_media_file_creator_display_name", "file_creator.display_name"},
    {"maybe_media_file_creator_gravatar_hash", "file_creator.email_gravatar_hash"},
    {"maybe_model_weight_type", "weight.weights_type"},
    {"maybe_model_weight_category", "weight.weights_category"},
    {"maybe_model_weight_cover_image_public_bucket_hash", "weight_cover_image.public_bucket_directory_hash"},
    {"maybe_model_weight_cover_image_public_bucket_prefix", "weight_cover_image.maybe_public_bucket_prefix"},
    {"maybe_model_weight_cover_image_public_bucket_extension", "weight_cover_image.maybe_public_bucket_extension"},
    {"maybe_model_weight_creator_user_token", "weight_creator.token"},
    {"maybe_model_weight_creator_username", "weight_creator.username"},
    {"maybe_model_weight_creator_display_name", "weight_creator.display_name"},
    {"maybe_model_weight_creator_gravatar_hash", "weight_creator.email_gravatar_hash"},
};

// The text starts after the word JOIN, so that it serves both as an optional join for details and
// as an inner join for filters. The deletion checks belong to the ON clause: in an optional join,
// a deleted weight then only leaves its columns NULL, while a check in WHERE would drop the
// bookmark.
static constexpr std::string_view live_weight =
    "model_weights AS weight ON weight.token = m.entity_token"
    " AND weight.user_deleted_at IS NULL AND weight.mod_deleted_at IS NULL";
// Works like live_weight: details of a deleted file become NULL, but a filter on the file type
// drops the bookmark.
static constexpr std::string_view live_file =
    "media_files AS file ON file.token = m.entity_token"
    " AND file.user_deleted_at IS NULL AND file.mod_deleted_at IS NULL";

// Tokens of different kinds never match, so all kinds are joined, whatever kind the bookmark has. If the bookmarked
// entity was deleted, only the bookmark itself is shown.
static constexpr RecordSource::Join joins[] = {
    {"owner", "users AS owner ON owner.token = m.user_token", true},
    {"stats", "entity_stats AS stats ON stats.entity_type = m.entity_type AND stats.entity_token = m.entity_token"},
    {"weight", live_weight},
    live({"weight_cover_image",
          "media_files AS weight_cover_image ON weight_cover_image.token = weight.maybe_cover_image_media_file_token"}),
    {"weight_creator", "users AS weight_creator ON weight_creator.token = weight.creator_user_token"},
    {"file", live_file},
    live({"file_cover_image",
          "media_files AS file_cover_image ON file_cover_image.token = file.maybe_cover_image_media_file_token"}),
    {"file_creator", "users AS file_creator ON file_creator.token = file.maybe_creator_user_token"},
    live({"tts_model", "tts_models AS tts_model ON tts_model.token = m.entity_token"}),
    live({"tts_result", "tts_results AS tts_result ON tts_result.token = m.entity_token"}),
    live({"bookmarked_user", "users AS bookmarked_user ON bookmarked_user.token = m.entity_token"}),
    {"voice_conversion_model",
     "voice_conversion_models AS voice_conversion_model ON voice_conversion_model.token = m.entity_token"},
    {"zs_voice", "zs_voices AS zs_voice ON zs_voice.token = m.entity_token"},
};

// The last condition keeps removed bookmarks out of the list and the count. In the joins, weight
// and file stand before the entries that use their columns, because in MySQL an ON clause can only
// refer to tables that are already joined.
static constexpr RecordSource user_bookmarks{"user_bookmarks", fields, joins, "m.deleted_at IS NULL"};

namespace {

// The tables whose rows can be private, with the column of their creator.
struct KindWithVisibility {
  std::string_view table, creator_column;
};
// These names are pasted into SQL. A table added here is filtered without further changes, if it
// has the columns token and creator_set_visibility.
constexpr KindWithVisibility kinds_with_visibility[] = {
    {"media_files", "maybe_creator_user_token"},
    {"model_weights", "creator_user_token"},
    {"tts_models", "creator_user_token"},
    {"tts_results", "maybe_creator_user_token"},
};

}  // namespace

// Adds one condition per table to conditions and returns the joins that these conditions refer to.
// The caller must use both together, or the marked_ aliases are unknown to the query.
static std::string leave_out_private(Conditions& conditions, const std::optional<UserToken>& maybe_viewer) {
  std::string joins;
  for (const auto& [table, creator_column] : kinds_with_visibility) {
    // The alias has its own prefix to stay apart from weight and file. Deletion isn't checked
    // here, so a private entity stays hidden from others even after it was deleted.
    joins += fmt::format("LEFT JOIN {0} AS marked_{0} ON marked_{0}.token = m.entity_token ", table);
    // The operator <=> treats NULL as a plain value, so the condition is never NULL. With no
    // matching row, visibility <=> 'private' is 0 and the bookmark stays. For a private file of
    // ben viewed by ann, it is NOT (1 AND NOT 0) = 0, and the bookmark is dropped; viewed by ben,
    // it is NOT (1 AND NOT 1) = 1.
    conditions.add(fmt::format("NOT (marked_{0}.creator_set_visibility <=> 'private' AND NOT marked_{0}.{1} <=> ?)",
                               table, creator_column),
                   maybe_viewer.value_or(UserToken("")));  // NULL would match anonymous creators
  }
  return joins;
}

static std::string_view description_of(MediaFileType type) {
  using enum MediaFileType;
  // There is no default, so that a compiler can warn about an enumerator without a case. A value
  // that matches no case gets the general text after the switch.
  switch (type) {
    case Audio:
    case Wav:
    case Mp3:
    case Opus:
    case Ogg:
    case Aac:
    case M4a:
    case Flac: return "audio media file";
    case Image:
    case Jpg:
    case Png:
    case Gif:
    case Webp: return "image media file";
    case Video:
    case Mp4:
    case Webm:
    case Mov: return "video media file";
    case Bvh:
    case Fbx:
    case Obj:
    case Glb:
    case Gltf: return "3d file";
    case Ply:
    case Spz: return "3d splat";
    case SceneRon:
    case SceneJson: return "3d scene";
    case MoodJson: return "mood board";
    case TimelineJson: return "video timeline";
    case EditorJson: return "2d editor project";
    case Pmd: return "polygon data";
    case Vmd: return "motion data";
    case Pmx: return "pmx data";
    case Csv: return "animation data";
    case Json: return "project file";
  }
  return "media file";
}

// Without a username, the bookmarks of all users are listed. An unknown username makes the
// subquery NULL, which equals nothing, so the page is empty and the count is 0.
Result<UserBookmarkPage, DatabaseError> list_user_bookmarks_by_maybe_entity_type(Transactor db,
                                                                                 const UserBookmarkFilter& filter) {
  Conditions conditions;
  if (filter.maybe_username)
    conditions.add("m.user_token = (SELECT token FROM users WHERE username = ?)", *filter.maybe_username);
  conditions.add_equal("m.entity_type", filter.maybe_entity_type);
  conditions.add_equal("weight.weights_type", filter.maybe_weights_type);
  conditions.add_equal("weight.weights_category", filter.maybe_weights_category);
  conditions.add_equal("file.media_type", filter.maybe_media_file_type);
  std::string joins;
  if (!filter.can_see_private) joins += leave_out_private(conditions, filter.maybe_viewer);
  // The conditions on weight need this alias in the query. As an inner join it also drops
  // bookmarks whose weight was deleted. The space at the end separates it from the join that may
  // follow.
  if (filter.maybe_weights_type || filter.maybe_weights_category) joins += fmt::format("JOIN {} ", live_weight);
  if (filter.maybe_media_file_type) joins += fmt::format("JOIN {}", live_file);

  // The count has to come first, because the fetch below moves the conditions away. It covers all
  // pages, whatever the page size.
  auto count = TRY(count_rows(db, user_bookmarks, {joins}, conditions));
  UserBookmarkPage page{count, {}};
  // With a page size of 2 and a page index of 1, the first two matches are skipped and the next
  // two returned.
  page.bookmarks = TRY(fetch_page<UserBookmark>(
      db, user_bookmarks, {joins}, std::move(conditions),
      OffsetPage{filter.page_size, page_offset(filter.page_size, filter.page_index), filter.sort_ascending}));
  // The query left the text of media files empty. Without a type, as when the file was deleted, it
  // stays empty. The entity type is checked too, so that titles of other kinds aren't overwritten.
  for (auto& bookmark : page.bookmarks)
    if (bookmark.entity_type == UserBookmarkEntityType::MediaFile && bookmark.maybe_media_file_type)
      bookmark.maybe_descriptive_text = description_of(*bookmark.maybe_media_file_type);
  return page;
}

}  // namespace mysql_queries
